// The fonts of the set, and words in them. The music glyphs are in ScoreFontSetGlyphs.cpp.
#include "Score/Drawing/ScoreFontSet.h"

#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Drawing/MusicGlyphs.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace vx {

namespace {

// Makes the fonts of a score when they are first used, and writes and measures words in them. Each
// ScoreFont has a recipe, which DescribeFont combines with a size unit and the document's
// settings; CreateFont keeps the result until the units or the document change. The Put functions
// for words work out a baseline and end in PutString, except for chord names, which are put
// together from two fonts, and the boxes behind tablature text. SetFontScale has to come before
// any drawing, as it gives both the device and the units.
constexpr const char* Serif = "Times New Roman";
constexpr const char* SansSerif = "Arial";
constexpr int BoldWeight = 700;
constexpr int LargestPercent = 1000;
constexpr double DigitHeight = 0.7; // of a font's height

// Which unit of the set a height is counted in: staffUnit changes with the staff being drawn,
// textUnit is that of the typical staff, and zoomUnit depends on the scale alone.
enum Unit
{
    OfStaff,
    OfTypicalStaff,
    OfZoom
};

// Bits, so that DescribeFont can test bold and italic separately and let a setting replace just
// one of them.
enum Style
{
    Plain = 0,
    Bold = 1,
    Italic = 2,
    BoldItalic = Bold | Italic
};

/// A font as it usually looks, and the document's settings that change that; 0 where there is none.
struct FontRecipe
{
    const char* face;
    Style style;
    Unit unit;
    int height; ///< in 75ths of the unit
    setting::SymbolFont settings;
};

// With every id 0 nothing is asked of the document, and the recipe holds as it is.
constexpr setting::SymbolFont Fixed = {0, 0, 0, 0, 0};
constexpr setting::SymbolFont JumpSignSettings = {0, 0, 0, 0, setting::JumpFont.size};
constexpr setting::SymbolFont OctaveLineSettings = {setting::OctaveLineFace, 0, 0, 0, setting::OctaveLineSize};
constexpr setting::SymbolFont ChordNameSettings = {setting::ChordNameFace, setting::ChordNameBold,
                                                   setting::ChordNameItalic, 0, setting::ChordNameSize};
// The face is left out on purpose of the table: these recipes need the music font, whose codes
// another face would show as other characters. Weight, slant and size follow the chord names.
constexpr setting::SymbolFont ChordAccidentalSettings = {0, setting::ChordNameBold, setting::ChordNameItalic, 0,
                                                         setting::ChordNameSize};

/// In the order of ScoreFont
constexpr std::array<FontRecipe, size_t(ScoreFont::Count)> recipes = {{
    {MusicFontFace, Plain, OfStaff, 440, Fixed},
    {MusicFontFace, Plain, OfStaff, 576, JumpSignSettings},
    {Serif, BoldItalic, OfStaff, 160, Fixed}, // octave digit
    {Serif, BoldItalic, OfStaff, 240, Fixed}, // metronome
    {SansSerif, Plain, OfTypicalStaff, 120, setting::BarNumberFont},
    {SansSerif, Bold, OfStaff, 168, Fixed}, // endings
    {Serif, BoldItalic, OfTypicalStaff, 216, setting::TempoFont},
    {Serif, BoldItalic, OfStaff, 308, setting::MultiRestFont},
    {Serif, BoldItalic, OfStaff, 160, setting::TupletFont},
    {Serif, BoldItalic, OfTypicalStaff, 200, setting::DynamicFont},
    {Serif, BoldItalic, OfStaff, 208, setting::JumpFont},
    {Serif, Italic, OfTypicalStaff, 192, setting::ExpressionFont},
    {SansSerif, Plain, OfStaff, 160, Fixed}, // page numbers
    {SansSerif, Plain, OfStaff, 100, Fixed}, // tablature
    {Serif, BoldItalic, OfStaff, 144, OctaveLineSettings},
    {Serif, Plain, OfZoom, 200, ChordNameSettings},
    {MusicFontFace, Plain, OfZoom, 408, ChordAccidentalSettings},
    {Serif, Plain, OfZoom, 150, ChordNameSettings},
    {MusicFontFace, Plain, OfZoom, 306, ChordAccidentalSettings},
    {SansSerif, BoldItalic, OfStaff, 160, Fixed}, // tablature clef
}};

double ZoomUnitAt(double scale) { return scale * 16 / 3; }

// Without a document all ids become 0. PercentOf and DescribeFont rely on this, as they use the
// document for any id that is not 0.
const setting::SymbolFont& SettingsOf(const FontRecipe& recipe, const IPropertiesOwner* document)
{
    return document != nullptr ? recipe.settings : Fixed;
}

int PercentOf(const FontRecipe& recipe, const IPropertiesOwner* document)
{
    const uint32_t id = SettingsOf(recipe, document).size;
    // The clamp keeps a stored size of zero or less from giving an empty or negative height.
    return id != 0 ? std::clamp(document->GetPageInt(id), 1, LargestPercent) : 100;
}

FontDescription DescribeFont(const FontRecipe& recipe, int unit, const IPropertiesOwner* document)
{
    const setting::SymbolFont& ids = SettingsOf(recipe, document);
    const auto isOn = [&](uint32_t id, bool usually) { return id != 0 ? document->GetPageBool(id) : usually; };

    FontDescription font;
    font.SetFaceName(ids.face != 0 ? document->GetPageString(ids.face) : CString(recipe.face));
    // Each division cuts to a whole number, in this order: a unit of 8 and a height of 216 give
    // 23, and 50 percent of that is 11. The product is formed in 64 bits and capped, so a huge
    // zoom cannot overflow it.
    font.height =
        int(std::min<int64_t>(int64_t(unit) * recipe.height / 75 * PercentOf(recipe, document) / 100, INT32_MAX));
    font.weight = isOn(ids.bold, (recipe.style & Bold) != 0) ? BoldWeight : 0;
    font.italic = isOn(ids.italic, (recipe.style & Italic) != 0);
    font.underline = isOn(ids.underline, false);
    return font;
}

struct Word
{
    int kind;
    const char* text;
};

constexpr Word TempoChangeWords[] = {{3, "accel."}, {4, "decel."}, {9, "rit."}};
constexpr Word TempoWords[] = {{CTempoSymbolChunk::Lento, "Lento"},     {CTempoSymbolChunk::Largo, "Largo"},
                               {CTempoSymbolChunk::Adagio, "Adagio"},   {CTempoSymbolChunk::Andante, "Andante"},
                               {CTempoSymbolChunk::Allegro, "Allegro"}, {CTempoSymbolChunk::Allegretto, "Allegretto"},
                               {CTempoSymbolChunk::Presto, "Presto"},   {CTempoSymbolChunk::Prestissimo, "Prestissimo"},
                               {CTempoSymbolChunk::ATempo, "a tempo"}};
constexpr Word DynamicLetters[] = {
    {CDynaSymbolChunk::Ppp, "ppp"}, {CDynaSymbolChunk::Pp, "pp"},     {CDynaSymbolChunk::P, "p"},
    {CDynaSymbolChunk::Mp, "mp"},   {CDynaSymbolChunk::Mf, "mf"},     {CDynaSymbolChunk::F, "f"},
    {CDynaSymbolChunk::Ff, "ff"},   {CDynaSymbolChunk::Fff, "fff"},   {CDynaSymbolChunk::Sf, "sf"},
    {CDynaSymbolChunk::Sfz, "sfz"}, {CDynaSymbolChunk::Pppp, "pppp"}, {CDynaSymbolChunk::Ffff, "ffff"},
    {CDynaSymbolChunk::Fp, "fp"}};

// An unknown kind gives an empty string, for which PutString draws nothing.
template <size_t Count>
CString WordOf(const Word (&words)[Count], int kind)
{
    for (const Word& word : words)
        if (word.kind == kind)
            return word.text;
    return {};
}

} // namespace

// One slot for each recipe, null until CreateFont fills it. Being defined here, it keeps InkFont
// and the recipes out of the header.
struct ScoreFontSet::Fonts
{
    std::array<std::shared_ptr<const InkFont>, recipes.size()> made;
};

ScoreFontSet::ScoreFontSet() : fonts(std::make_unique<Fonts>()) {}

// Has to stand here, where Fonts is complete, or the unique_ptr could not delete it.
ScoreFontSet::~ScoreFontSet() = default;

// Fonts

void ScoreFontSet::SetDocument(const IPropertiesOwner* newDocument)
{
    document = newDocument;
    // Done even for the same document, so setting it again also picks up changed settings.
    ReleaseFonts();
}

void ScoreFontSet::SetFontScale(CDC* dc, int newStaffUnit, int newTextUnit, double scale)
{
    // Stored before the early return below, because the device can change while the units stay the
    // same. A context without a painter counts as none: measuring still works, drawing does
    // nothing.
    fontDevice = dc != nullptr && dc->GetPainter() != nullptr ? dc : nullptr;
    const double newZoomUnit = ZoomUnitAt(scale);
    // Equal units keep the fonts, which makes repeated calls cheap. Changed settings are not
    // noticed here; they need ReleaseFonts.
    if (newStaffUnit == staffUnit && newTextUnit == textUnit && newZoomUnit == zoomUnit)
        return;
    staffUnit = newStaffUnit;
    textUnit = newTextUnit;
    zoomUnit = newZoomUnit;
    ReleaseFonts();
}

// References that CreateFont returned earlier must not be used after this.
void ScoreFontSet::ReleaseFonts() { fonts->made = {}; }

const InkFont& ScoreFontSet::CreateFont(ScoreFont kind)
{
    std::shared_ptr<const InkFont>& font = fonts->made[size_t(kind)];
    if (font == nullptr) {
        const FontRecipe& recipe = recipes[size_t(kind)];
        if (recipe.unit == OfZoom) // On the screen a whole number of pixels could be a quarter less than on paper.
            font = InkFont::Get(DescribeFont(recipe, int(zoomUnit), document),
                                zoomUnit * recipe.height / 75 * PercentOf(recipe, document) / 100);
        else
            font = InkFont::Get(DescribeFont(recipe, recipe.unit == OfStaff ? staffUnit : textUnit, document));
    }
    return *font;
}

int ScoreFontSet::MeasureText(ScoreFont kind, const CString& text)
{
    return int(std::lround(CreateFont(kind).Measure(text.ToQString())));
}

double ScoreFontSet::MeasureTempoWord(const IPropertiesOwner& document, int kind, const CString& text)
{
    // A large unit makes the cut to whole pixels matter little: at 100 percent the tempo font is
    // 288 pixels high. Dividing by the same unit gives staff spaces, whatever units the set has.
    constexpr int StaffSpace = 100; // pixels
    const auto font = InkFont::Get(DescribeFont(recipes[size_t(ScoreFont::Tempo)], StaffSpace, &document));
    return font->Measure((text.IsEmpty() ? WordOf(TempoWords, kind) : text).ToQString()) / StaffSpace;
}

FontDescription ScoreFontSet::DescribeChordNames(const IPropertiesOwner& document, bool small)
{
    const ScoreFont kind = small ? ScoreFont::SmallChordNames : ScoreFont::ChordNames;
    return DescribeFont(recipes[size_t(kind)], int(ZoomUnitAt(100)), &document);
}

// Any text

double ScoreFontSet::StartOf(double x, double width, Align align)
{
    // For x = 100 and a width of 30 the text starts at 100, 85 or 70.
    return align == Align::Left ? x : align == Align::Centre ? x - width / 2 : x - width;
}

void ScoreFontSet::PutString(double x, double baseline, ScoreFont kind, const CString& text, Align align)
{
    if (fontDevice == nullptr || text.IsEmpty())
        return;
    const InkFont& font = CreateFont(kind);
    const QString letters = text.ToQString();
    // Text that starts at x does not need its width, so it is not measured.
    const double width = align == Align::Left ? 0 : font.Measure(letters);
    Ink(*fontDevice).Write(font, {StartOf(x, width, align), baseline}, letters);
}

void ScoreFontSet::PutText(double x, double baseline, ScoreFont kind, const CString& text)
{
    PutString(x, baseline, kind, text, Align::Centre);
}

void ScoreFontSet::PutTextLeft(double x, double baseline, ScoreFont kind, const CString& text)
{
    PutString(x, baseline, kind, text, Align::Left);
}

void ScoreFontSet::PutTextRight(double x, double baseline, ScoreFont kind, const CString& text)
{
    PutString(x, baseline, kind, text, Align::Right);
}

void ScoreFontSet::PutTextTopCentred(double x, double top, ScoreFont kind, const CString& text)
{
    // Lowers the baseline by the height of a digit, so that the top of digits, not of the font's
    // box, lies at the given place: 28 pixels for a height of 40.
    PutText(x, top + CreateFont(kind).GetHeight() * DigitHeight, kind, text);
}

void ScoreFontSet::PutChordName(double x, double baseline, const CString& text, bool small)
{
    if (fontDevice == nullptr)
        return;
    const InkFont& letters = CreateFont(small ? ScoreFont::SmallChordNames : ScoreFont::ChordNames);
    const InkFont& signs = CreateFont(small ? ScoreFont::SmallChordAccidentals : ScoreFont::ChordAccidentals);

    struct Piece
    {
        const InkFont* font;
        QString text;
        double raise;
        double gap; ///< behind it
    };
    // The signs have no room of their own around them.
    const double gap = letters.GetHeight() / 16.0;
    std::vector<Piece> pieces;
    // Each sign is a piece of its own, and letters in a row are joined: "Bbmaj7" gives "B", a flat
    // and "maj7". Only the small "b" is a flat, wherever it stands.
    for (const QChar character : text.ToQString()) {
        if (character == u'b')
            pieces.push_back({&signs, MusicFontChar(glyph::Flat), signs.GetHeight() / 10.0, gap});
        else if (character == u'#')
            pieces.push_back({&signs, MusicFontChar(glyph::Sharp), signs.GetHeight() / 6.0, gap});
        else if (!pieces.empty() && pieces.back().font == &letters)
            pieces.back().text += character;
        else
            pieces.push_back({&letters, character, 0, 0});
    }

    // A bold letter is as wide as its ink.
    for (size_t i = 0; i + 1 < pieces.size(); ++i) {
        // A sign brings the gap behind it along. Here a letter gets one too when a sign follows,
        // so that the two do not touch.
        if (pieces[i].font == &letters && pieces[i + 1].font == &signs)
            pieces[i].gap = gap;
    }
    // Moves x back by half the whole width: pieces of 11, 7 and 12 pixels with their gaps start 15
    // to the left. The loop below must advance by the same sums, or the name is no longer centred.
    for (const Piece& piece : pieces)
        x -= (piece.font->Measure(piece.text) + piece.gap) / 2;
    Ink ink(*fontDevice);
    for (const Piece& piece : pieces) {
        ink.Write(*piece.font, {x, baseline - piece.raise}, piece.text);
        x += piece.font->Measure(piece.text) + piece.gap;
    }
}

// Words

void ScoreFontSet::PutWord(double x, double y, ScoreFont kind, const CString& text, Align align)
{
    // y is the middle of the small letters, so the baseline lies half a staff space lower: 4
    // pixels for a unit of 8.
    PutString(x, y + Spaces(0.5), kind, text, align);
}

CString ScoreFontSet::GetTempoChangeWord(int kind) { return WordOf(TempoChangeWords, kind); }

void ScoreFontSet::PutTempoWord(double x, double y, int kind) { PutTempoText(x, y, WordOf(TempoWords, kind)); }

void ScoreFontSet::PutTempoText(double x, double y, const CString& text) { PutWord(x, y, ScoreFont::Tempo, text); }

void ScoreFontSet::PutDynamicLetters(double x, double y, int kind)
{
    const CString letters = WordOf(DynamicLetters, kind);
    // These mark a single chord and are centred on it; other letters begin at x.
    const bool belongsToOneChord = letters == "sf" || letters == "sfz";
    PutWord(x, y, ScoreFont::Dynamics, letters, belongsToOneChord ? Align::Centre : Align::Left);
}

void ScoreFontSet::PutDynamicText(double x, double y, const CString& text) { PutWord(x, y, ScoreFont::Dynamics, text); }

void ScoreFontSet::PutExpressionText(double x, double y, const CString& text)
{
    PutWord(x, y, ScoreFont::Expressions, text);
}

void ScoreFontSet::PutOctaveText(double x, double y, bool above)
{
    PutWord(x, y, ScoreFont::OctaveLines, above ? "8va" : "8vb");
}

// Texts on a line

void ScoreFontSet::PutOnLine(double x, double y, const CString& text, int halo, Align align)
{
    if (fontDevice == nullptr)
        return;
    const InkFont& font = CreateFont(ScoreFont::Tablature);
    // Centres digits on the line: with a font height of 20 the baseline lies 7 pixels below y.
    const double halfHeight = font.GetHeight() * DigitHeight / 2;
    if (halo == 0) {
        PutString(x, y + halfHeight, ScoreFont::Tablature, text, align);
        return;
    }
    // Measured in the font that writes the text, so that the box fits the text drawn later without
    // a halo.
    const double width = font.Measure(text.ToQString());
    const double left = StartOf(x, width, align);
    // The halo widens the box only to the sides. With left at 10.4, a width of 12 and a halo of 2
    // it reaches from 8 to 24.
    Ink(*fontDevice)
        .FillBox(qRound(left) - halo, qRound(y - halfHeight), qRound(left + width) + halo, qRound(y + halfHeight));
}

void ScoreFontSet::PutTabNumber(double x, double y, int number, int halo)
{
    PutOnLine(x, y, QString::number(number), halo, Align::Centre);
}

void ScoreFontSet::PutOutlinedText(double x, double y, const CString& text, int halo)
{
    PutOnLine(x, y, text, halo, Align::Left);
}

} // namespace vx
