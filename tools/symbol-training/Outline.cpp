/*
 * Supplies glyph outlines, either read from font files through FreeType or built from simple
 * shapes. CharacterOutline and NamedOutline find a glyph's index and share GlyphOutline, which
 * converts a glyph once and keeps it. One mutex guards the fonts, their caches and FreeType's
 * state. The outlines handed out are not changed afterwards and stay in place until the program
 * ends, so callers may read them without the lock. In all shapes y runs downwards.
 */
#include "Outline.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BBOX_H
#include FT_OUTLINE_H

#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <stdexcept>

namespace vx::training {

namespace {

/// One open font file with the outlines that were asked for.
struct Font
{
    FT_Face face = nullptr;
    std::map<unsigned, std::unique_ptr<Outline>> outlines;
    std::map<std::string, unsigned> names; // FreeType would go through all glyphs for each
};

std::mutex fontsMutex;

// The caller must hold fontsMutex. Where a file cannot be opened, its entry keeps a null face, so
// a later call tries again.
Font& OpenFont(const std::string& file)
{
    static std::map<std::string, Font> fonts;
    static FT_Library library = nullptr;
    if (!library)
        FT_Init_FreeType(&library);
    Font& font = fonts[file];
    if (!font.face && FT_New_Face(library, file.c_str(), 0, &font.face))
        throw std::runtime_error("cannot open the font " + file);
    return font;
}

const Outline* GlyphOutline(Font& font, unsigned index)
{
    // FreeType uses index 0 for a glyph that the font lacks.
    if (index == 0)
        return nullptr;
    std::unique_ptr<Outline>& outline = font.outlines[index];
    if (outline)
        return outline.get();
    if (FT_Load_Glyph(font.face, index, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP))
        return nullptr;
    outline = std::make_unique<Outline>();
    const FT_Outline& source = font.face->glyph->outline;
    const double unit = 1.0 / font.face->units_per_EM;
    // Without scaling the points come in font units with y upwards. At 1000 units per em, (500,
    // 700) becomes (0.5, -0.7). They are copied because the next load overwrites the face's only
    // glyph slot.
    for (int i = 0; i < source.n_points; ++i)
        outline->points.push_back({source.points[i].x * unit, -source.points[i].y * unit});
    outline->tags.assign(source.tags, source.tags + source.n_points);
    outline->contours.assign(source.contours, source.contours + source.n_contours);
    outline->advance = font.face->glyph->metrics.horiAdvance * unit;
    outline->FindBox();
    return outline.get();
}

} // namespace

Outline Outline::Polygon(const std::vector<Point>& corners)
{
    Outline shape;
    shape.points = corners;
    shape.tags.assign(corners.size(), FT_CURVE_TAG_ON);
    // A contour is given by the index of its last point, 3 for four corners, so there must be at
    // least one corner.
    shape.contours = {short(corners.size() - 1)};
    shape.FindBox();
    return shape;
}

Outline Outline::Ellipse(Point centre, double radiusX, double radiusY)
{
    Outline shape;
    for (int i = 0; i < 16; ++i) { // conic pieces: corners of a regular figure between the points on the curve
        // The tangents at two curve points 45 degrees apart meet halfway between them, 1 /
        // cos(22.5°) or about 1.082 radii from the centre. The pieces leave a true circle by only
        // some 0.3 %.
        const double angle = i * M_PI / 8, reach = i % 2 ? 1 / std::cos(M_PI / 8) : 1;
        shape.points.push_back(
            {centre.x + radiusX * reach * std::cos(angle), centre.y + radiusY * reach * std::sin(angle)});
        shape.tags.push_back(i % 2 ? FT_CURVE_TAG_CONIC : FT_CURVE_TAG_ON);
    }
    shape.contours = {15};
    shape.FindBox();
    return shape;
}

Outline Outline::Ring(Point centre, double radiusX, double radiusY, double thickness)
{
    Outline shape = Ellipse(centre, radiusX, radiusY);
    // The negative radius mirrors the points, and the opposite direction keeps the hole empty when
    // the shape is filled. The thickness must be less than both radii; the box of the outer
    // ellipse then still holds.
    const Outline hole = Ellipse(centre, -(radiusX - thickness), radiusY - thickness); // runs the other way round
    shape.points.insert(shape.points.end(), hole.points.begin(), hole.points.end());
    shape.tags.insert(shape.tags.end(), hole.tags.begin(), hole.tags.end());
    shape.contours.push_back(short(shape.points.size() - 1));
    return shape;
}

Outline Outline::Crescent(Point from, Point to, double height, double thickness)
{
    // A cubic curve rises to three quarters of the height of its control points, hence the 4 / 3.
    // With a height of 3 and a thickness of 1, the outer controls lie 5.33 up and that curve peaks
    // at 4, the inner one at 3. A negative height bends the shape downwards.
    const double reach = (to.x - from.x) * 0.25;
    const double outer = height + (height > 0 ? thickness : -thickness);
    Outline shape;
    shape.points = {from, {from.x + reach, from.y - outer * 4 / 3}, {to.x - reach, to.y - outer * 4 / 3},
                    to,   {to.x - reach, to.y - height * 4 / 3},    {from.x + reach, from.y - height * 4 / 3}};
    const char on = FT_CURVE_TAG_ON, control = FT_CURVE_TAG_CUBIC;
    shape.tags = {on, control, control, on, control, control};
    shape.contours = {5};
    shape.FindBox();
    return shape;
}

void Outline::FindBox()
{
    // FreeType computes in whole numbers, so this keeps fractions down to 1/65536. The box follows
    // the curve itself, not the control points beyond it. Points, tags and contours must be
    // complete before the call.
    const double fine = 65536;
    std::vector<FT_Vector> scaled;
    for (const Point& point : points)
        scaled.push_back({FT_Pos(std::lround(point.x * fine)), FT_Pos(std::lround(point.y * fine))});
    FT_Outline outline{short(contours.size()), short(points.size()), scaled.data(), tags.data(), contours.data(), 0};
    FT_BBox found{0, 0, 0, 0};
    FT_Outline_Get_BBox(&outline, &found);
    box = {found.xMin / fine, found.yMin / fine, found.xMax / fine, found.yMax / fine};
}

const Outline* CharacterOutline(const std::string& fontFile, char32_t character)
{
    const std::lock_guard lock(fontsMutex);
    Font& font = OpenFont(fontFile);
    return GlyphOutline(font, FT_Get_Char_Index(font.face, character));
}

const Outline* NamedOutline(const std::string& fontFile, const std::string& glyphName)
{
    const std::lock_guard lock(fontsMutex);
    Font& font = OpenFont(fontFile);
    // A name that the font lacks is remembered too, as index 0, and is not searched for again.
    const auto [known, isNew] = font.names.try_emplace(glyphName, 0);
    if (isNew)
        known->second = FT_Get_Name_Index(font.face, glyphName.c_str());
    return GlyphOutline(font, known->second);
}

} // namespace vx::training
