/*
 * Supplies the outline and width of a music glyph by its code, in staff spaces. The first request
 * reads the whole font into a static table, and later ones only index it.
 */
#include "Score/Drawing/MusicGlyphs.h"

#include "Resources/ResourceTables.h"

#include <QPainterPath>
#include <QRawFont>
#include <QTransform>

#include <vector>

namespace vx {

namespace {

struct Glyph
{
    QPainterPath outline;
    double width = 0;
};

std::vector<Glyph> ReadGlyphs()
{
    constexpr double StaffSpace = 300; // pixels: as many as the font has units, so that nothing is rounded
    // The font file lies in the Qt resources, which must be registered before its path can be
    // opened.
    InitResources();
    const QRawFont font(QStringLiteral(":/fonts/Brevicor12.ttf"), StaffSpace * MusicFontHeight, QFont::PreferNoHinting);
    std::vector<Glyph> glyphs(256);
    for (size_t code = 0; code < glyphs.size(); ++code) {
        const QVector<quint32> indexes = font.glyphIndexesForString(MusicFontChar(uint8_t(code)));
        // Glyph 0 stands for a missing character; such a code keeps its empty outline and a width
        // of 0.
        if (indexes.isEmpty() || indexes.first() == 0)
            continue;
        glyphs[code].outline =
            QTransform::fromScale(1 / StaffSpace, 1 / StaffSpace).map(font.pathForGlyph(indexes.first()));
        glyphs[code].width = font.advancesForGlyphIndexes(indexes, QRawFont::UseDesignMetrics).first().x() / StaffSpace;
    }
    return glyphs;
}

const Glyph& GetGlyph(uint8_t code)
{
    static const std::vector<Glyph> glyphs = ReadGlyphs();
    // An 8-bit code cannot pass the end of the 256 entries.
    return glyphs[code];
}

} // namespace

const QPainterPath& GetGlyphOutline(uint8_t code) { return GetGlyph(code).outline; }

double GetGlyphWidth(uint8_t code) { return GetGlyph(code).width; }

} // namespace vx
