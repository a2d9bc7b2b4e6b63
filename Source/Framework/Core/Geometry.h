#pragma once

#include <QPoint>
#include <QRect>
#include <QSize>

#include <cstdint>

namespace vx {

struct CPoint
{
    int32_t x = 0;
    int32_t y = 0;

    constexpr CPoint() = default;
    constexpr CPoint(int x, int y) : x(x), y(y) {}
    static constexpr CPoint FromQPoint(QPoint point) { return {point.x(), point.y()}; }
    static constexpr CPoint FromPacked(uint32_t packed) ///< x in the low 16 bits, y in the high ones, both signed
    {
        return {static_cast<int16_t>(packed & 0xFFFF), static_cast<int16_t>(packed >> 16)};
    }
    constexpr QPoint ToQPoint() const { return {x, y}; }

    constexpr void Set(int newX, int newY) { *this = {newX, newY}; }
    constexpr void Offset(int dx, int dy) { *this = {x + dx, y + dy}; }
};

/// A width and height, or a distance: a point that is given as a distance becomes one by itself.
struct CSize
{
    int32_t cx = 0;
    int32_t cy = 0;

    constexpr CSize() = default;
    constexpr CSize(int cx, int cy) : cx(cx), cy(cy) {}
    constexpr CSize(CPoint point) : cx(point.x), cy(point.y) {}
    static constexpr CSize FromQSize(QSize size) { return {size.width(), size.height()}; }
    constexpr QSize ToQSize() const { return {cx, cy}; }
};

constexpr bool operator==(CPoint a, CPoint b) { return a.x == b.x && a.y == b.y; }
constexpr bool operator!=(CPoint a, CPoint b) { return !(a == b); }
constexpr bool operator==(CSize a, CSize b) { return a.cx == b.cx && a.cy == b.cy; }
constexpr bool operator!=(CSize a, CSize b) { return !(a == b); }
constexpr CPoint operator-(CPoint point) { return {-point.x, -point.y}; }
constexpr CPoint operator+(CPoint point, CSize distance) { return {point.x + distance.cx, point.y + distance.cy}; }
constexpr CPoint operator-(CPoint point, CSize distance) { return {point.x - distance.cx, point.y - distance.cy}; }
constexpr CPoint& operator+=(CPoint& point, CSize distance) { return point = point + distance; }
constexpr CPoint& operator-=(CPoint& point, CSize distance) { return point = point - distance; }

/// The columns from left to right - 1 and the rows from top to bottom - 1.
struct CRect
{
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    constexpr CRect() = default;
    constexpr CRect(int left, int top, int right, int bottom) : left(left), top(top), right(right), bottom(bottom) {}
    constexpr CRect(CPoint topLeft, CPoint bottomRight) : CRect(topLeft.x, topLeft.y, bottomRight.x, bottomRight.y) {}
    constexpr CRect(CPoint topLeft, CSize size) : CRect(topLeft, topLeft + size) {}
    static constexpr CRect FromQRect(const QRect& rect)
    {
        return {CPoint(rect.x(), rect.y()), CSize(rect.width(), rect.height())};
    }
    constexpr QRect ToQRect() const { return {left, top, Width(), Height()}; }

    constexpr int Width() const { return right - left; }
    constexpr int Height() const { return bottom - top; }
    constexpr CSize GetSize() const { return {Width(), Height()}; }
    constexpr CPoint TopLeft() const { return {left, top}; }
    constexpr CPoint Center() const { return {(left + right) / 2, (top + bottom) / 2}; }
    constexpr bool IsEmpty() const { return Width() <= 0 || Height() <= 0; }
    constexpr bool IsNull() const { return left == 0 && top == 0 && right == 0 && bottom == 0; }
    constexpr bool Contains(CPoint point) const
    {
        return left <= point.x && point.x < right && top <= point.y && point.y < bottom;
    }

    constexpr void Set(int newLeft, int newTop, int newRight, int newBottom)
    {
        *this = {newLeft, newTop, newRight, newBottom};
    }
    constexpr void SetFromPoints(CPoint topLeft, CPoint bottomRight) { *this = {topLeft, bottomRight}; }
    constexpr void Clear() { *this = {}; }
    void Normalize(); ///< swaps sides that stand the wrong way round

    // Moving: the size stays
    constexpr void Offset(int dx, int dy) { *this = Moved({dx, dy}); }
    constexpr void Offset(CSize distance) { *this = Moved(distance); }
    constexpr CRect Moved(CSize distance) const { return {TopLeft() + distance, GetSize()}; }
    constexpr void PlaceLeft(int newLeft) { PlaceAt(newLeft, top); }
    constexpr void PlaceTop(int newTop) { PlaceAt(left, newTop); }
    constexpr void PlaceAt(int newLeft, int newTop) { PlaceAt({newLeft, newTop}); }
    constexpr void PlaceAt(CPoint topLeft) { *this = {topLeft, GetSize()}; }

    // Moving each side outward or inward
    constexpr void Grow(int dx, int dy) { Grow(dx, dy, dx, dy); }
    constexpr void Grow(int dLeft, int dTop, int dRight, int dBottom)
    {
        *this = {left - dLeft, top - dTop, right + dRight, bottom + dBottom};
    }
    constexpr void Shrink(int dx, int dy) { Grow(-dx, -dy); }
    constexpr void Shrink(int dLeft, int dTop, int dRight, int dBottom) { Grow(-dLeft, -dTop, -dRight, -dBottom); }

    /// Becomes what both cover; all sides 0, and false, when they do not meet. A rectangle without width or height
    /// meets another when it lies in it.
    bool Intersect(const CRect& a, const CRect& b);
    bool IntersectWith(const CRect& other) { return Intersect(*this, other); }

    /// Becomes the smallest rectangle around both. Empty ones are ignored: all sides 0, and false, when both are.
    bool Union(const CRect& a, const CRect& b);
    bool UnionWith(const CRect& other) { return Union(*this, other); }

    /// Becomes the rectangle around what is left of a without b; false, and left alone, when nothing is. Here right
    /// and bottom belong to the rectangles, those of the result too.
    bool Subtract(const CRect& a, const CRect& b);
};

constexpr bool operator==(const CRect& a, const CRect& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}
constexpr bool operator!=(const CRect& a, const CRect& b) { return !(a == b); }

} // namespace vx
