/*
 * Supplies the outlines of musical symbols and digits in many styles, from installed fonts, from
 * shapes cut by code and from bent copies of either. Chosen picks the fonts of a Design and may
 * then call MakeOld, which fills the design's own shapes, digits and height scales. Find and Digit
 * look at those own shapes first and go to the fonts after that, so whatever is stored in a Design
 * overrides its fonts. The tables are tied together by position: Glyph indexes the rows of Glyphs,
 * and a design's musicFont indexes MusicFonts. Held-back designs use font files that the others do
 * not, and they never borrow from them.
 */
#include "Design.h"

#include "Punches.h"

#include <iterator>

namespace vx::training {

namespace {

/// One row for each Glyph: its names in the fonts, its size.
struct GlyphRow
{
    // Null here, or 0 in the two fields below, means that the symbol cannot be looked up under
    // that naming.
    const char* name;   // in the fonts that name their glyphs
    char32_t character; // in fonts with the musical block of Unicode
    char32_t layout;    // in fonts with the standard music layout
    GlyphSize size;
};

// Row n belongs to the Glyph with value n, so rows and enum have to change together and in the
// same order.
constexpr GlyphRow Glyphs[] = {
    {"noteheads.s2", 0x1D158, 0xE0A4, {1.08, 0.5}},
    {"noteheads.s1", 0x1D157, 0xE0A3, {1.08, 0.5}},
    {"noteheads.s0", 0x1D15D, 0xE0A2, {1.08, 0.5}},
    {"accidentals.sharp", 0x266F, 0xE262, {2.9, 0.5}},
    {"accidentals.flat", 0x266D, 0xE260, {2.5, 0.76}},
    {"accidentals.natural", 0x266E, 0xE261, {3.0, 0.5}},
    {"accidentals.flatflat", 0x1D12B, 0xE264, {2.5, 0.76}},
    {"accidentals.doublesharp", 0x1D12A, 0xE263, {1.05, 0.5}},
    {"rests.2", 0x1D13D, 0xE4E5, {2.9, 0.5}},
    {"rests.2classical", 0, 0, {1.9, 0.5}},
    {"rests.3", 0x1D13E, 0xE4E6, {1.9, 0.5}},
    {"rests.4", 0x1D13F, 0xE4E7, {2.9, 0.34}},
    {"rests.5", 0x1D140, 0xE4E8, {3.9, 0.5}},
    {"rests.6", 0x1D141, 0xE4E9, {4.9, 0.4}},
    {"rests.7", 0x1D142, 0xE4EA, {5.9, 0.5}},
    {"timesig.C44", 0x1D134, 0xE08A, {2.1, 0.5}},
    {"timesig.C22", 0x1D135, 0xE08B, {2.8, 0.5}},
    {"clefs.G", 0x1D11E, 0xE050, {7.2, 0.62}},
    {"clefs.F", 0x1D122, 0xE062, {3.2, 0.32}},
    {"clefs.C", 0x1D121, 0xE05C, {4.05, 0.5}},
    {"clefs.percussion", 0x1D125, 0xE069, {2.0, 0.5}},
    {"flags.u3", 0x1D16E, 0, {3.05, 0}},
    {"flags.u4", 0x1D16F, 0, {3.4, 0}},
    {"flags.u5", 0x1D170, 0, {4.15, 0}},
    {"flags.u6", 0x1D171, 0, {5.0, 0}},
    {"flags.u7", 0x1D172, 0, {5.9, 0}},
    {"flags.d3", 0, 0, {2.8, 1}},
    {"flags.d4", 0, 0, {3.0, 1}},
    {"flags.d5", 0, 0, {3.75, 1}},
    {"flags.d6", 0, 0, {4.5, 1}},
    {"flags.d7", 0, 0, {5.5, 1}},
    {"pedal.Ped", 0x1D1AE, 0xE650, {2.1, 0.5}},
    {"pedal.*", 0x1D1AF, 0xE655, {1.6, 0.5}},
    {"scripts.trill", 0x1D196, 0, {2.2, 0.5}},
    {"scripts.coda", 0x1D10C, 0xE048, {2.8, 0.5}},
    {"scripts.segno", 0x1D10B, 0xE047, {3.0, 0.5}},
    {nullptr, 0x1D10E, 0xE500, {2.0, 0.5}},
    {"scripts.ufermata", 0x1D110, 0xE4C0, {1.5, 0.5}},
    {"scripts.sforzato", 0x1D17B, 0xE4A0, {0.9, 0.5}},
    {"scripts.umarcato", 0x1D17F, 0xE4AC, {1.1, 0.5}},
    {"scripts.dstaccatissimo", 0x1D17E, 0, {0.9, 0.5}},
    {"scripts.upbow", 0x1D1AB, 0, {1.7, 0.5}},
    {"scripts.downbow", 0x1D1AA, 0, {1.2, 0.5}},
    {"scripts.turn", 0x1D197, 0xE567, {1.0, 0.5}},
    {"scripts.mordent", 0x1D19D, 0xE56D, {1.1, 0.5}},
    {"scripts.prall", 0x1D19C, 0xE56C, {0.8, 0.5}},
    {"scripts.arpeggio", 0x1D183, 0, {2.4, 0.5}},
    {"p", 0x1D18F, 0, {1.7, 0.5}},
    {"m", 0x1D190, 0, {1.1, 0.5}},
    {"f", 0x1D191, 0, {2.3, 0.5}},
    {"s", 0x1D18D, 0, {1.1, 0.5}},
    {"z", 0x1D18E, 0, {1.1, 0.5}},
    {"r", 0x1D18C, 0, {1.1, 0.5}},
};
// Catches a missing or surplus row, but not two rows in the wrong order.
static_assert(std::size(Glyphs) == std::size_t(Glyph::Count));

// Names by which fonts such as Emmentaler know their digits, indexed by the digit. SmallDigit puts
// a prefix before them.
const char* const DigitNames[] = {"zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};

// Tells Lookup which column of GlyphRow holds the key for a font.
enum class Naming
{
    ByName,
    Unicode,
    MusicLayout
};
struct MusicFont
{
    const char* file;
    Naming naming;
};

// Joined from neighbouring string literals, so size must be a literal as well.
#define EMMENTALER(size) "/usr/share/lilypond/2.24.1/fonts/otf/emmentaler-" size ".otf"
// The order matters: the constants below divide the table into the held-back font at 0, the
// Emmentaler sizes at 1 to 5 and the others from 6 to the end. A font added to a group shifts
// those that follow.
constexpr MusicFont MusicFonts[] = {
    {"/usr/share/fonts/truetype/noto/NotoMusic-Regular.ttf", Naming::Unicode}, // held back
    {EMMENTALER("11"), Naming::ByName},
    {EMMENTALER("14"), Naming::ByName},
    {EMMENTALER("16"), Naming::ByName},
    {EMMENTALER("20"), Naming::ByName},
    {EMMENTALER("26"), Naming::ByName},
    {"/usr/share/fonts/truetype/euterpe/Euterpe.ttf", Naming::Unicode},
    {"/usr/share/fonts/opentype/freefont/FreeSerif.otf", Naming::Unicode},
    {"/usr/share/abcm2ps/abc2svg.ttf", Naming::MusicLayout},
};
// Positions in MusicFonts. Chosen and SmallDigit take FirstOther - 1 as the last Emmentaler, and
// Find counts from FirstEmmentaler to its preferred substitute.
constexpr int HeldBack = 0, FirstEmmentaler = 1, FirstOther = 6;

// The lambda runs once, before main, and builds full paths from the face names. None of these
// faces may also stand in HeldBackTextFonts, or a held-back design would no longer be new.
const std::vector<std::string> TextFonts = [] {
    std::vector<std::string> files;
    const std::string urw = "/usr/share/fonts/opentype/urw-base35/", truetype = "/usr/share/fonts/truetype/";
    for (const char* face : {"C059-Roman",
                             "C059-Bold",
                             "C059-Italic",
                             "C059-BdIta",
                             "NimbusRoman-Regular",
                             "NimbusRoman-Bold",
                             "NimbusRoman-Italic",
                             "NimbusRoman-BoldItalic",
                             "NimbusSans-Regular",
                             "NimbusSans-Bold",
                             "NimbusSans-Italic",
                             "NimbusSansNarrow-Regular",
                             "P052-Roman",
                             "P052-Bold",
                             "P052-Italic",
                             "P052-BoldItalic",
                             "URWBookman-Light",
                             "URWBookman-Demi",
                             "URWBookman-LightItalic",
                             "URWGothic-Book",
                             "URWGothic-Demi"})
        files.push_back(urw + face + ".otf");
    for (const char* face :
         {"Serif-Regular", "Serif-Bold", "Serif-Italic", "Serif-BoldItalic", "Sans-Regular", "Sans-Bold"})
        files.push_back(truetype + "liberation2/Liberation" + face + ".ttf");
    for (const char* face : {"Serif", "Serif-Bold", "Sans", "Sans-Bold"})
        files.push_back(truetype + "dejavu/DejaVu" + face + ".ttf");
    return files;
}();

// Drawn from only when heldBack is set. The music font and the number font of such a design are of
// the same Noto family, which the other lists leave out.
const std::vector<std::string> HeldBackTextFonts = [] {
    std::vector<std::string> files;
    for (const char* face : {"Serif-Regular", "Serif-Bold", "Serif-Italic", "Sans-Regular", "Sans-Italic"})
        files.push_back(std::string("/usr/share/fonts/truetype/noto/Noto") + face + ".ttf");
    return files;
}();

/// Bold and heavy faces, as time signatures are set.
const std::vector<std::string> NumberFonts = {
    "/usr/share/fonts/opentype/urw-base35/C059-Bold.otf",
    "/usr/share/fonts/opentype/urw-base35/C059-Roman.otf",
    "/usr/share/texmf/fonts/opentype/public/tex-gyre/texgyrebonum-bold.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Bold.otf",
    "/usr/share/fonts/opentype/urw-base35/URWBookman-Demi.otf",
    "/usr/share/fonts/opentype/urw-base35/P052-Bold.otf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSerif-Bold.ttf",
};

/// As in music that looks written by hand.
const std::vector<std::string> HandwrittenFonts = [] {
    std::vector<std::string> files;
    for (const char* file :
         {"opentype/comic-neue/ComicNeue-Bold.otf", "opentype/comic-neue/ComicNeue-Italic.otf",
          "truetype/fifthhorseman/dkgBI.ttf", "truetype/fifthhorseman/dkgBd.ttf", "truetype/breip/Breip.ttf",
          "opentype/bwht/BecauseWeBuild-Regular.otf", "opentype/bwht/BecauseWeConnect-Regular.otf",
          "opentype/bwht/BecauseWeCreate-Regular.otf", "opentype/bwht/BecauseWeLearn-Regular.otf",
          "opentype/bwht/BecauseWeOrganize-Regular.otf", "truetype/humor-sans/Humor-Sans.ttf"})
        files.push_back(std::string("/usr/share/fonts/") + file);
    return files;
}();

/// Faces with sharps, flats and naturals of their own.
const std::vector<std::string> AccidentalFonts = {
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf",
    "/usr/share/fonts/opentype/freefont/FreeSans.otf",
    "/usr/share/fonts/opentype/freefont/FreeSerifBold.otf",
    "/usr/share/texmf/fonts/opentype/public/tex-gyre/texgyrepagella-regular.otf",
    "/usr/share/texmf/fonts/opentype/public/tex-gyre/texgyreadventor-regular.otf",
};

// Looks in this one font and nowhere else. A null result may mean that the row has no key for the
// font's naming, as with the down flags in Unicode; substitutes are the business of Find.
const Outline* Lookup(const MusicFont& font, const GlyphRow& glyph)
{
    switch (font.naming) {
    case Naming::ByName:
        return glyph.name ? NamedOutline(font.file, glyph.name) : nullptr;
    case Naming::Unicode:
        return glyph.character ? CharacterOutline(font.file, glyph.character) : nullptr;
    case Naming::MusicLayout:
        return glyph.layout ? CharacterOutline(font.file, glyph.layout) : nullptr;
    }
    return nullptr;
}

} // namespace

// The glyph must be a real one: Glyph::Count would read past the table.
GlyphSize SizeOf(Glyph glyph) { return Glyphs[int(glyph)].size; }

const Outline* Design::Find(Glyph glyph) const
{
    // A pointer into the design itself, so it must not outlive the design or a change to that
    // shape. MakeOld relies on this coming first for its shapes to be seen.
    if (const auto own = ownShapes.find(glyph); own != ownShapes.end())
        return &own->second;
    const GlyphRow& row = Glyphs[int(glyph)];
    // These three alone come from the separate font, by their Unicode character whatever the music
    // font's naming is. Its answer is final, with no search in the music font. Double sharps and
    // double flats still come from the music font.
    if (!accidentals.empty() && (glyph == Glyph::Sharp || glyph == Glyph::Flat || glyph == Glyph::Natural))
        return CharacterOutline(accidentals, row.character);
    if (const Outline* own = Lookup(MusicFonts[musicFont], row))
        return own;
    // No substitute for the held-back font, since a borrowed shape would be one that other designs
    // also show. Callers have to expect null: the row "rests.2classical", for one, has no Unicode
    // character.
    if (musicFont == HeldBack)
        return nullptr;
    // What a font lacks comes from one that has it.
    const Outline* main = Lookup(MusicFonts[FirstEmmentaler + 3], row);
    return main ? main : Lookup(MusicFonts[FirstOther], row);
}

// Passes over the design's own shapes, its accidental font and all substitutes, so null tells that
// the music font itself lacks the glyph.
const Outline* Design::FontOutline(Glyph glyph) const { return Lookup(MusicFonts[musicFont], Glyphs[int(glyph)]); }

// Own digits come first, then the font in numbers. With numbers empty, the music font is asked by
// glyph name, so Chosen leaves numbers empty only with an Emmentaler font. The digit must be from
// 0 to 9.
const Outline* Design::Digit(int digit) const
{
    if (const auto own = ownDigits.find(digit); own != ownDigits.end())
        return &own->second;
    return numbers.empty() ? NamedOutline(MusicFonts[musicFont].file, DigitNames[digit])
                           : CharacterOutline(numbers, U'0' + digit);
}

double Design::HeightOf(Glyph glyph) const
{
    // A glyph without an entry keeps the height of the table. A sharp scaled by 1.1 becomes 2.9 *
    // 1.1 = 3.19 high.
    const auto scale = heightScales.find(glyph);
    return SizeOf(glyph).height * (scale != heightScales.end() ? scale->second : 1);
}

// Down flags have a key only in the column for named glyphs. As soon as MakeOld has stored any
// shape, the answer is false, even for an Emmentaler font.
bool Design::HasDownFlags() const { return MusicFonts[musicFont].naming == Naming::ByName && ownShapes.empty(); }

/// Some shapes are invented, the others bent; rests and flags may be much longer than in today's fonts.
void Design::MakeOld(Random& random)
{
    // The comparisons in this loop take ranges of Glyph, such as the rests or the flags, so they
    // depend on the order of the enum. A new glyph placed inside a range is treated like its
    // neighbours.
    for (int index = 0; index < int(Glyph::Count); ++index) {
        const auto glyph = Glyph(index);
        const bool isFlag = glyph >= Glyph::Flag1 && glyph <= Glyph::FlagDown5;
        // Tried for 55 of 100 glyphs, but CutPunch may also return nothing. Either way the glyph
        // then falls through to a bent copy of what Find gives, and if that is null too, it gets
        // no shape of its own.
        std::optional<Outline> punch = random.Chance(0.55) ? CutPunch(glyph, random) : std::nullopt;
        const bool isPunched = punch.has_value();
        if (isPunched)
            ownShapes[glyph] = std::move(*punch);
        else if (const Outline* ofFont = Find(glyph))
            ownShapes[glyph] = Bent(*ofFont, isFlag, random);
        // Flags and rests vary most, heads and accidentals less, and what is in none of these
        // ranges gets no entry. For an invented whole head or sharp the scale is then multiplied
        // by the shape's own height over the table's: a sharp with a box 3.19 high gains a factor
        // of 1.1.
        if (isFlag || (glyph >= Glyph::QuarterRest && glyph <= Glyph::SixteenthRest))
            heightScales[glyph] = random.Between(0.85, 1.18);
        else if (glyph <= Glyph::WholeHead)
            heightScales[glyph] = random.Between(0.92, 1.17);
        else if (glyph >= Glyph::Sharp && glyph <= Glyph::DoubleSharp)
            heightScales[glyph] = random.Between(0.82, 1.12);
        // Their punches are not all equally high.
        if (isPunched && (glyph == Glyph::WholeHead || glyph == Glyph::Sharp))
            heightScales[glyph] *= ownShapes[glyph].box.Height() / SizeOf(glyph).height;
    }
    // Bends what Digit gives at this moment, so the fonts must be chosen before. Digit must not
    // return null here, as the result is used unchecked. Calling this twice would bend digits that
    // are already bent.
    for (int digit = 0; digit <= 9; ++digit)
        ownDigits[digit] = Bent(*Digit(digit), false, random);
    // Half of these designs stay at their natural weight.
    boldness = random.Chance(0.5) ? 0 : random.Between(0, 0.12);
}

void Design::WriteDigitsByHand(Random& random)
{
    // Replaces the number font for good, even when the digits below are drawn by WriteDigit; those
    // are still found first, as they are stored as own digits.
    numbers = random.Pick(HandwrittenFonts);
    // Drawn once, like the pen, so that all ten digits look as if one hand had written them.
    const bool isWritten = random.Chance(0.7);
    const double pen = random.Between(0.06, 0.16);
    // Every digit is replaced, including those that MakeOld may have stored, and boldness is drawn
    // anew after it. The musical symbols stay as they are. A font in HandwrittenFonts must have
    // all ten digits, since its outline is used unchecked.
    for (int digit = 0; digit <= 9; ++digit)
        ownDigits[digit] =
            Bent(isWritten ? WriteDigit(digit, pen, random) : *CharacterOutline(numbers, U'0' + digit), false, random);
    boldness = random.Chance(0.5) ? 0 : random.Between(0, 0.12);
}

Design Design::Chosen(Random& random, bool heldBack)
{
    // Apart from the text font nothing is left to chance here, and MakeOld is not called, so the
    // shapes are those of the held-back fonts themselves.
    if (heldBack)
        return {HeldBack, ChosenTextFont(random, true), "/usr/share/fonts/truetype/noto/NotoSerif-Bold.ttf", {}};
    Design design{0, ChosenTextFont(random, false), {}, {}};
    // In the other three quarters the accidentals come from the music font.
    if (random.Chance(0.25))
        design.accidentals = random.Pick(AccidentalFonts);
    if (random.Chance(0.45)) {
        // An Emmentaler size in 45 of 100 designs. These fonts have digits of their own, so a
        // separate number font is taken for just 30 of 100 of them.
        design.musicFont = random.Whole(FirstEmmentaler, FirstOther - 1);
        if (random.Chance(0.3))
            design.numbers = random.Pick(NumberFonts);
    }
    else {
        design.musicFont = random.Whole(FirstOther, int(std::size(MusicFonts)) - 1);
        // Always set for these fonts, because Digit would otherwise ask them for glyph names such
        // as "zero".
        design.numbers = random.Pick(NumberFonts);
    }
    // Has to be last: it bends copies of the outlines that the fonts chosen above provide, and
    // later changes to those fonts would not reach the copies.
    if (random.Chance(0.65))
        design.MakeOld(random);
    return design;
}

const Outline* SmallDigit(int digit, Random& random)
{
    // Gives names such as "fattened.three". For 4 and 7 there is a second form, so
    // "fattened.four.alt" is taken half of the time.
    const std::string name = std::string("fattened.") + DigitNames[digit];
    // Chosen anew at each call and without regard to any Design, so two digits of one number may
    // come from different sizes of Emmentaler.
    const MusicFont& font = MusicFonts[random.Whole(FirstEmmentaler, FirstOther - 1)];
    return NamedOutline(font.file, (digit == 4 || digit == 7) && random.Chance(0.5) ? name + ".alt" : name);
}

const std::string& ChosenTextFont(Random& random, bool heldBack)
{
    // The reference points into a list that lasts as long as the program, so it may be kept.
    return random.Pick(heldBack ? HeldBackTextFonts : TextFonts);
}

} // namespace vx::training
