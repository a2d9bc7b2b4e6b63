#pragma once

namespace vx {

/// A rectangle of the page by its top left pixel and its size. A CRect, which is written in the same braces, has the
/// other two edges in place of the size.
struct XYWHRect
{
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    bool IsEmpty() const { return width <= 0 || height <= 0; }
    int Right() const { return x + width; }   ///< the column after the last one
    int Bottom() const { return y + height; } ///< the row after the last one
    int Area() const { return width * height; }
    int CentreX() const { return (2 * x + width - 1) / 2; }
    int CentreY() const { return (2 * y + height - 1) / 2; }

    void Inflate(int dx, int dy) { *this = {x - dx, y - dy, width + 2 * dx, height + 2 * dy}; }
};

inline bool operator==(const XYWHRect& a, const XYWHRect& b)
{
    return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
}
inline bool operator!=(const XYWHRect& a, const XYWHRect& b) { return !(a == b); }

} // namespace vx
