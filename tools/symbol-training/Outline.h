#pragma once

#include <algorithm>
#include <string>
#include <vector>

namespace vx::training {

struct Point
{
    double x = 0, y = 0;
};

/// A rectangle in fractions of a pixel, y downwards.
struct Box
{
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;

    bool IsEmpty() const { return left >= right || top >= bottom; }
    double Width() const { return right - left; }
    double Height() const { return bottom - top; }
    Point Centre() const { return {(left + right) / 2, (top + bottom) / 2}; }
    Box Grown(double by) const { return {left - by, top - by, right + by, bottom + by}; }
    bool Touches(const Box& other) const
    {
        return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
    }
    Box Union(const Box& other) const
    {
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
};

/// A filled shape: closed curves of straight, conic and cubic pieces, as fonts have them.
struct Outline
{
    std::vector<Point> points;
    std::vector<char> tags;      // on the curve, or which kind of control point
    std::vector<short> contours; // the last point of each
    Box box;                     // exact
    double advance = 0;

    static Outline Polygon(const std::vector<Point>& corners);
    static Outline Ellipse(Point centre, double radiusX, double radiusY);
    static Outline Ring(Point centre, double radiusX, double radiusY, double thickness);
    /// A slur: two arcs between its ends, the outer one higher. A negative height lets it hang down.
    static Outline Crescent(Point from, Point to, double height, double thickness);
    void FindBox();
};

/// x' = a x + b y + e, y' = c x + d y + f
struct Transform
{
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
    Point operator()(Point p) const { return {a * p.x + b * p.y + e, c * p.x + d * p.y + f}; }
};

/// The outlines of a font file, by character or by glyph name; null where it has none. May be used on all threads:
/// an outline is read once and then never changes.
const Outline* CharacterOutline(const std::string& fontFile, char32_t character);
const Outline* NamedOutline(const std::string& fontFile, const std::string& glyphName);

} // namespace vx::training
