/*
 * Expands a table of font families into a flat list of font files, each with its serifs, slant,
 * held-out mark and weight. TextFaces builds the list at its first call, and all callers then
 * share it. Traits belong to a whole family, so its faces are either all learned from or all held
 * out. The paths are only put together here, not looked up on the disk.
 */
#include "Faces.h"

namespace vx::training {

namespace {

// Bits that can be combined. Sans is 0 and so cannot be tested for: a family is sans when the
// Serif bit is missing.
enum Traits
{
    Sans = 0,
    Serif = 1,
    LikeLyrics = 2, // as most engravers print them
    HeldOut = 4,
};

// A path is the stem, a style and the extension joined without separators, so any hyphen or
// underscore has to be in the stem or the style: "C059-", "Bold" and ".otf" make "C059-Bold.otf".
struct Family
{
    const char* stem; // of the files, below /usr/share
    const char* extension;
    int traits;
    // The regular style must come first in upright, since WeightOf favours that one. A family
    // without italics has an empty list and gives upright faces only.
    std::vector<const char*> upright, italic;
};

const Family Families[] = {
    {"fonts/opentype/urw-base35/C059-", ".otf", Serif | LikeLyrics, {"Roman", "Bold"}, {"Italic", "BdIta"}},
    {"fonts/opentype/urw-base35/NimbusRoman-",
     ".otf",
     Serif | LikeLyrics,
     {"Regular", "Bold"},
     {"Italic", "BoldItalic"}},
    {"fonts/opentype/urw-base35/P052-", ".otf", Serif, {"Roman", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/opentype/urw-base35/URWBookman-", ".otf", Serif, {"Light", "Demi"}, {"LightItalic", "DemiItalic"}},
    {"fonts/opentype/urw-base35/NimbusSans-", ".otf", Sans, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/opentype/urw-base35/NimbusSansNarrow-", ".otf", Sans, {"Regular", "Bold"}, {"Oblique", "BoldOblique"}},
    {"fonts/opentype/urw-base35/URWGothic-", ".otf", Sans, {"Book", "Demi"}, {"BookOblique", "DemiOblique"}},
    {"fonts/truetype/liberation/LiberationSerif-", ".ttf", Serif, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/liberation/LiberationSans-", ".ttf", Sans, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/opentype/linux-libertine/LinLibertine_", ".otf", Serif, {"R", "RB"}, {"RI", "RBI"}},
    {"texmf/fonts/opentype/public/lm/lmroman10-", ".otf", Serif, {"regular", "bold"}, {"italic", "bolditalic"}},
    {"texmf/fonts/opentype/public/lm/lmsans10-", ".otf", Sans, {"regular", "bold"}, {"oblique"}},
    {"fonts/truetype/fonts-oldstandard/OldStandard-", ".ttf", Serif, {"Regular", "Bold"}, {"Italic"}},
    {"fonts/opentype/didot/GFSDidot", ".otf", Serif, {"", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/adf/BaskervaldADFStd", ".otf", Serif, {"", "-Bold"}, {"-Italic", "-BoldItalic"}},
    {"fonts/truetype/gentium/Gentium-", ".ttf", Serif, {"R"}, {"I"}},
    {"fonts/truetype/vollkorn/Vollkorn-", ".ttf", Serif, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/crosextra/Carlito-", ".ttf", Sans, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/dejavu/DejaVuSerif", ".ttf", Serif, {"", "-Bold"}, {}},
    {"fonts/truetype/dejavu/DejaVuSans", ".ttf", Sans, {"", "-Bold"}, {}},
    {"fonts/opentype/cabin/Cabin-", ".otf", Sans, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},

    {"fonts/truetype/charis/CharisSIL-", ".ttf", Serif | HeldOut, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/crosextra/Caladea-", ".ttf", Serif | HeldOut, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/opentype/ebgaramond/EBGaramond12-", ".otf", Serif | HeldOut, {"Regular"}, {"Italic"}},
    {"fonts/truetype/freefont/FreeSerif", ".ttf", Serif | HeldOut, {"", "Bold"}, {"Italic", "BoldItalic"}},
    {"fonts/truetype/open-sans/OpenSans-", ".ttf", Sans | HeldOut, {"Regular", "Bold"}, {"Italic", "BoldItalic"}},
};

// A regular face counts twice as much as a bold or italic one, and families like those of printed
// lyrics twice as much again: 4 and 2 for them, 2 and 1 for others. A held-out face has 1 whatever
// its style.
int WeightOf(const Family& family, bool isRegular)
{
    return family.traits & HeldOut ? 1 : (family.traits & LikeLyrics ? 2 : 1) * (isRegular ? 2 : 1);
}

} // namespace

const std::vector<Face>& TextFaces()
{
    // Built once, even if several threads ask first, and never changed, so the returned reference
    // stays valid.
    static const std::vector<Face> faces = [] {
        std::vector<Face> all;
        // The regular style is recognised by comparing pointers, not texts. That works because
        // style is copied from the very list whose first entry it is compared with.
        for (const Family& family : Families)
            for (bool italic : {false, true})
                for (const char* style : italic ? family.italic : family.upright)
                    all.push_back({std::string("/usr/share/") + family.stem + style + family.extension,
                                   (family.traits & Serif) != 0, italic, (family.traits & HeldOut) != 0,
                                   WeightOf(family, !italic && style == family.upright[0])});
        return all;
    }();
    return faces;
}

} // namespace vx::training
