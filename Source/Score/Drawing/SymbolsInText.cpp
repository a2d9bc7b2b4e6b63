/*
 * Recognises musical characters in a text and supplies them as outlines of the music font, sized
 * to the surrounding letters. A fixed table of characters is turned once into a map of finished
 * symbols, and both public functions look characters up in it. HasTextSymbols answers quickly for
 * ordinary text. SplitAtTextSymbols cuts a text into runs of letters and pointers into that map.
 */
#include "Score/Drawing/SymbolsInText.h"

#include "Score/Drawing/MusicGlyphs.h"

#include <QTransform>

#include <algorithm>
#include <map>

namespace vx {

namespace {

struct Row
{
    char32_t character;
    uint8_t glyph;
    int flags;
    double raise; ///< in staff spaces
};

constexpr Row Rows[] = {
    {U'\U0001D15C', glyph::BreveHead, 0, 0.5}, // notes
    {U'\U0001D15D', glyph::WholeHead, 0, 0.5}, {U'\U0001D15E', glyph::HalfNote, 0, 0},
    {U'\u2669', glyph::QuarterNote, 0, 0},     {U'\u266A', glyph::QuarterNote, 1, 0},
    {U'\U0001D161', glyph::QuarterNote, 2, 0}, {U'\U0001D162', glyph::QuarterNote, 3, 0},
    {U'\U0001D163', glyph::QuarterNote, 4, 0}, {U'\U0001D164', glyph::QuarterNote, 5, 0},
    {U'\U0001D10B', glyph::Segno, 0, 0},       {U'\U0001D10C', glyph::Coda, 0, 0},
};

TextSymbol Make(const Row& row)
{
    // Glyph outlines and widths are in staff spaces here; the scale at the end makes them heights
    // of the letters' font. A glyph 1.0 wide without flags thus takes (1.0 + 0.15) * 0.3 = 0.345.
    constexpr double StaffSpace = 0.3; // by the height of the letters' font
    constexpr double StemWidth = 0.11, HeightOfFlag = 1, Gap = 0.15;
    QPainterPath outline = GetGlyphOutline(row.glyph).translated(0, -row.raise);
    double width = GetGlyphWidth(row.glyph);
    if (row.flags > 0) {
        // The flag glyphs follow one another by number of flags, so a row with 2 flags takes
        // FirstUpFlag + 1. The flag is moved left by the stem's width so that it joins the stem.
        const uint8_t flag = static_cast<uint8_t>(glyph::FirstUpFlag + row.flags - 1);
        outline.addPath(GetGlyphOutline(flag).translated(width - StemWidth, -HeightOfFlag));
        width += GetGlyphWidth(flag);
    }
    return {QTransform::fromScale(StaffSpace, StaffSpace).map(outline), (width + Gap) * StaffSpace};
}

const TextSymbol* FindTextSymbol(char32_t character)
{
    // Built at the first call and never changed afterwards, so the pointers handed out stay valid
    // when pieces are kept.
    static const std::map<char32_t, TextSymbol> symbols = [] {
        std::map<char32_t, TextSymbol> made;
        for (const Row& row : Rows)
            made.emplace(row.character, Make(row));
        return made;
    }();
    const auto found = symbols.find(character);
    return found == symbols.end() ? nullptr : &found->second;
}

} // namespace

bool HasTextSymbols(const QString& text)
{
    // Tests single UTF-16 units, which avoids converting most texts. Other characters share the
    // same first unit of a pair, so a hit here still needs the full lookup below.
    const auto mayBeOne = [](QChar unit) {
        constexpr ushort StartOfPairs = 0xD834; // All rows beyond 0xFFFF begin with it.
        return unit == StartOfPairs || (unit >= u'\u2669' && unit <= u'\u266A');
    };
    if (std::none_of(text.begin(), text.end(), mayBeOne))
        return false;
    const QVector<uint> characters = text.toUcs4();
    return std::any_of(characters.begin(), characters.end(), &FindTextSymbol);
}

std::vector<TextPiece> SplitAtTextSymbols(const QString& text)
{
    std::vector<TextPiece> pieces;
    for (const uint character : text.toUcs4()) {
        if (const TextSymbol* symbol = FindTextSymbol(character)) {
            pieces.emplace_back(symbol);
            continue;
        }
        // Neighbouring letters gather in one string, while two symbols in a row get no empty
        // string between them. "♩. = ♪" gives a symbol, the string ". = " and a symbol.
        if (pieces.empty() || !std::holds_alternative<QString>(pieces.back()))
            pieces.emplace_back(QString());
        std::get<QString>(pieces.back()) += QString::fromUcs4(&character, 1);
    }
    return pieces;
}

} // namespace vx
