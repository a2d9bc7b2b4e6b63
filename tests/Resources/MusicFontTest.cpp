/*
 * Measures the characters of the built-in music font and compares them with the places where a
 * score expects their ink. The fixture loads the font from the resources at a large size; its
 * helpers turn a character code into a glyph, and the outline and advance of that glyph into staff
 * spaces with y running up. The tests then look at the bounds of single characters, at flags
 * against the ends of their stems, and at wavy pieces that are strung together. The last test asks
 * instead which fonts Qt picks for the names that scores use.
 */
#include "Framework/GuiTest.h"
#include "Resources/ResourceTables.h"

#include <QFontInfo>
#include <QPainterPath>
#include <QRawFont>

#include <cmath>

using namespace vx;

namespace {

/// Where the ink of a character must lie, in staff spaces above the baseline; `any` where the score does not care.
struct Place
{
    int code;
    double bottom;
    double top;
    double centre;
    double advance;
};

// Far beyond what a character a few staff spaces high can measure, so it cannot be mistaken for a
// wanted value.
constexpr double Any = 1000;
// In staff spaces; at 300 pixels to a space this allows 15 pixels.
constexpr double Tolerance = 0.05;

// clang-format off
const Place Places[] = {
    // breath mark, ends of a bracket, digits
    {0x21, Any, Any, Any, 0.61},
    {0x24, 0, Any, Any, 1.13}, {0x25, Any, 0, Any, 1.13},
    {0x26, 0, 1, Any, 1.02}, {0x2E, 0, 1, Any, 1.02}, {0x2F, 0, 1, Any, 1.02},
    {0x30, 0, 2, Any, Any}, {0x35, 0, 2, Any, Any}, {0x39, 0, 2, Any, Any},
    // flags of grace notes: the stem ends at 0
    {0x3A, Any, 0, Any, 0.65}, {0x3B, 0, Any, Any, 0.65}, {0xC9, Any, 0, Any, 0.65}, {0xCA, 0, Any, Any, 0.7},
    {0xB4, Any, 0, Any, 0.65}, {0xB5, 0, Any, Any, 0.65}, {0xCB, Any, 0, Any, 0.65}, {0xCC, 0, Any, Any, 0.7},
    {0xB6, Any, 0, Any, 0.65}, {0xB7, 0, Any, Any, 0.65}, {0xCD, Any, 0, Any, 0.65}, {0xCE, 0, Any, Any, 0.7},
    // notes with their stems, heads, dots
    {0x3E, 0, 4, Any, 1.25}, {0x40, 0, 4, Any, 1.25},
    {0x42, Any, Any, 0.33, 0.4},
    {0x44, 0, 1, Any, 1.69}, {0x45, 0, 1.5, Any, 1.66}, {0x4D, 0, 1, Any, 1.18}, {0x4F, 0, 1, Any, 1.18},
    {0x5B, 0, 0.5, Any, 0.59},
    {0xC4, 0, 1, Any, Any}, {0xC5, 0, 1, Any, Any}, {0xC6, 0, 1, Any, Any}, {0xC7, 0, 1, Any, Any},
    {0xC8, 0, 1, Any, Any},
    // pedal
    {0x4B, 0, Any, Any, 3.0}, {0x59, 0, Any, Any, 1.62}, {0x81, 0, Any, Any, 1.62}, {0x8A, 0, Any, Any, 1.62},
    // articulations and ornaments
    {0x50, Any, Any, Any, 1.35}, {0x51, 0, 1, Any, 0.94}, {0x52, 0, 1, Any, 0.94}, {0x53, 0, 1, Any, 1.36},
    {0x77, Any, Any, Any, 2.3}, {0x78, 0, Any, Any, 2.3}, {0x79, 0, Any, Any, 1.84},
    {0x7A, 0, Any, Any, 2.42}, {0x7C, 0, Any, Any, 2.42}, {0xB1, 0, Any, Any, Any}, {0xB2, 0, Any, Any, Any},
    {0x8F, 0, Any, Any, 0.96}, {0x90, 0, Any, Any, 0.96}, {0x91, 0, Any, Any, 0.96}, {0x92, 0, Any, Any, 0.96},
    {0x9B, 0, Any, Any, 2}, {0x9C, 0, Any, Any, 2}, {0x9D, 0, Any, Any, 2}, {0x9E, 0, Any, Any, 2},
    {0x5E, Any, Any, 0.26, 0.95}, {0x60, 0, 2.35, Any, 0.6},
    // rests
    {0x61, Any, 0, Any, Any}, {0x62, 0, 1, Any, Any}, {0x63, 0, Any, Any, Any}, {0x64, 0, 3, Any, Any},
    {0x65, 0, Any, Any, 1}, {0x66, Any, Any, Any, Any}, {0x67, Any, Any, Any, Any}, {0x68, Any, Any, Any, Any},
    {0x69, Any, Any, Any, 1.94}, {0x7B, Any, Any, 0.75, 3.14}, {0x8B, Any, Any, 0.05, 2.13},
    // time signatures, clefs
    {0x6A, Any, Any, 1, Any}, {0x6B, Any, Any, 1, Any},
    {0x6C, Any, Any, Any, Any}, {0x6D, Any, Any, Any, Any}, {0x6E, -1.5, 1.5, Any, Any},
    {0x6F, Any, Any, Any, Any}, {0x70, Any, Any, Any, Any}, {0x71, -2, 2, Any, Any},
    {0xB3, Any, Any, 0, 1.53}, {0xB8, Any, Any, 0, 1.15},
    // accidentals, in parentheses, small
    {0x72, Any, Any, 0, Any}, {0x73, Any, Any, 0, Any}, {0x74, Any, Any, Any, Any}, {0x75, Any, Any, Any, Any},
    {0x76, Any, Any, 0, Any},
    {0xA0, Any, Any, 0, 1.7}, {0xA1, -1, 1, Any, 1.7}, {0xA2, -1, Any, Any, 1.7}, {0xA3, -1, Any, Any, 2.25},
    {0xA4, Any, Any, 0, 1.7},
    {0xA5, Any, Any, 0, Any}, {0xA6, Any, Any, 0, Any}, {0xA7, Any, Any, Any, Any}, {0xA8, Any, Any, Any, Any},
    {0xA9, Any, Any, 0, Any}, {0xAA, Any, Any, 0, 1.02}, {0xAB, Any, Any, 0, 1.02}, {0xAC, Any, Any, Any, 1.02},
    {0xAD, Any, Any, Any, 1.35}, {0xAE, Any, Any, 0, 1.02},
    // jumps, program changes
    {0x7D, 0, 1.9, Any, 1.72}, {0x7E, 0, 1.9, Any, 1.34},
    {0xD0, Any, Any, 0, 1}, {0xCF, Any, Any, 3.5, 1},
};
// clang-format on

class MusicFont : public GuiTest
{
protected:
    MusicFont()
    {
        // Must come first: the font file is read from a resource path.
        InitResources();
        // The size is that of the em in pixels: 440 / 75 * 300 = 1760. Hinting would shift
        // outlines to whole pixels and spoil the measures.
        font.loadFromFile(QStringLiteral(":/fonts/Brevicor12.ttf"), EmInSpaces * Unit, QFont::PreferNoHinting);
    }

    // The font has its characters from U+F000 on, so code 0x21 is asked for as U+F021. The result
    // is 0, the glyph for missing characters, also when the font returns no index at all.
    quint32 Glyph(int code) const { return font.glyphIndexesForString(QChar(0xF000 + code)).value(0); }

    /// The ink in staff spaces, with y running up.
    QPainterPath Ink(int code) const
    {
        // Glyph paths come in pixels with y running down. A point at y = -600 becomes 2, two
        // spaces above the baseline.
        return QTransform::fromScale(1 / Unit, -1 / Unit).map(font.pathForGlyph(Glyph(code)));
    }

    double Advance(int code) const { return font.advancesForGlyphIndexes({Glyph(code)}).value(0).x() / Unit; }

    // Pixels to a staff space.
    static constexpr double Unit = 300;
    static constexpr double EmInSpaces = 440.0 / 75;
    QRawFont font;
};

} // namespace

TEST_F(MusicFont, EveryCharacterSitsWhereTheScorePutsIt)
{
    // Without a font every later line would fail as well, so the test ends here.
    ASSERT_TRUE(font.isValid());
    for (const Place& place : Places) {
        // Prints the code in hexadecimal, as the table writes it.
        SCOPED_TRACE(testing::Message() << "character " << std::hex << place.code);
        ASSERT_NE(Glyph(place.code), 0u);
        const QRectF ink = Ink(place.code).boundingRect();
        // A glyph may exist and still be blank. This also checks the rows that ask for nothing but
        // `Any`.
        EXPECT_GT(ink.width() * ink.height(), 0.01);
        // Ink() has turned y round, so top(), the smallest y, is the lower edge of the ink and
        // bottom() the upper one. For 0x64 the row wants 0 and 3: top() near 0 and bottom() near
        // 3.
        const std::pair<double, double> checks[] = {{place.bottom, ink.top()},
                                                    {place.top, ink.bottom()},
                                                    {place.centre, ink.center().y()},
                                                    {place.advance, Advance(place.code)}};
        for (const auto& [wanted, is] : checks) {
            // Comparing doubles exactly is right here, as `Any` is copied from the table and not
            // calculated.
            if (wanted != Any) {
                EXPECT_NEAR(wanted, is, Tolerance);
            }
        }
    }
}

TEST_F(MusicFont, FlagsFitTheStem)
{
    // How far the flags may reach along the stem from its end, by index. At index 4 the flags of
    // an up stem, which ends at 3, may go down to 3 - 4 = -1, and those of a down stem, which ends
    // at 0.5, up to 4.5.
    const double longest[] = {3, 3, 3.5, 3.5, 4};
    const double upStemEnd = 3;
    const double downStemEnd = 0.5;
    for (int flags = 0; flags < 5; ++flags) {
        const QRectF up = Ink(0x46 + flags).boundingRect();
        const QRectF down = Ink(0x54 + flags).boundingRect();
        EXPECT_LT(upStemEnd - up.top(), longest[flags] + Tolerance) << flags;
        EXPECT_LT(down.bottom() - downStemEnd, longest[flags] + Tolerance) << flags;
        // The ink has to reach the end of the stem or pass it, or the tip would stick out behind
        // the flag.
        EXPECT_GE(up.bottom(), upStemEnd) << flags;
        EXPECT_LE(down.top(), downStemEnd) << flags;
        // The stem is at x = 0, so a flag that began farther right would hang loose, and one
        // farther left would cross it.
        EXPECT_NEAR(up.left(), 0, Tolerance) << flags;
        EXPECT_NEAR(down.left(), 0, Tolerance) << flags;
    }
}

TEST_F(MusicFont, ArticulationsStayInTheirSpace)
{
    // The table leaves the upper edge of these open. Here they may lie anywhere within the one
    // space above the baseline.
    for (const int code : {0x50, 0x77, 0x79}) {
        const QRectF ink = Ink(code).boundingRect();
        EXPECT_GE(ink.top(), -Tolerance) << code;
        EXPECT_LE(ink.bottom(), 1 + Tolerance) << code;
    }
}

TEST_F(MusicFont, WavesJoinWithoutAGap)
{
    const QPainterPath trill = Ink(0x5E);
    // A long trill repeats the character at its advance, so one shifted by just that much has to
    // meet the first.
    EXPECT_TRUE(trill.intersects(trill.translated(Advance(0x5E), 0)));
    const QPainterPath arpeggio = Ink(0x60);
    // The pieces of an arpeggio are stacked upwards; 2.35 is also the upper edge that the table
    // wants for 0x60.
    EXPECT_TRUE(arpeggio.intersects(arpeggio.translated(0, 2.35)));
}

TEST_F(MusicFont, ScoresGetTheBuiltInFonts)
{
    // QFontInfo tells the family that Qt really uses, not the one asked for, so a name without a
    // font of its own shows its replacement.
    const std::pair<const char*, const char*> fonts[] = {
        {"Brevicor12", "Brevicor12"}, {"Times New Roman", "Liberation Serif"}, {"Arial", "Liberation Sans"}};
    for (const auto& [asked, given] : fonts)
        EXPECT_EQ(QFontInfo(QFont(QString::fromUtf8(asked))).family(), QString::fromUtf8(given));
}
