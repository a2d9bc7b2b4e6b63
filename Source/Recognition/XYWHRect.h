#pragma once

namespace vx {

/// A rectangle of the page by its top left pixel and its size.
struct XYWHRect
{
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    bool IsEmpty() const { return width <= 0 || height <= 0; }
};

inline bool operator==(const XYWHRect& a, const XYWHRect& b)
{
    return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
}
inline bool operator!=(const XYWHRect& a, const XYWHRect& b) { return !(a == b); }

} // namespace vx
