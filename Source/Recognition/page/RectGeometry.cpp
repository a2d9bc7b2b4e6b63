/*
 * Intersects and joins rectangles, tests whether straight lines meet, and writes points and boxes
 * as text. SegmentsIntersect first compares the bounding boxes, then treats parallel lines by
 * exact integer products and hands the others to Meeting. Meeting deals with upright lines
 * separately, since they have no slope. IntersectsSegment applies the same test to the four edges
 * of a box.
 */
#include "Recognition/page/RectGeometry.h"

#include <optional>

namespace vx {

namespace {

/// A straight line whose first point is not right of its last.
struct Segment
{
    // Only x is put in order; y may run either way, which is why Top and Bottom compare the ends.
    Segment(CPoint a, CPoint b) : first(a.x <= b.x ? a : b), last(a.x <= b.x ? b : a) {}

    // Wide, so that the products of two differences are not cut to 32 bits.
    long long Dx() const { return last.x - first.x; }
    long long Dy() const { return last.y - first.y; }
    int Top() const { return std::min(first.y, last.y); }
    int Bottom() const { return std::max(first.y, last.y); }
    bool CoversX(int x) const { return first.x <= x && x <= last.x; }
    bool CoversY(int y) const { return Top() <= y && y <= Bottom(); }
    // Must not be asked of an upright line, whose Dx is 0.
    float Slope() const { return float(Dy()) / float(Dx()); }
    float Intercept() const { return (float(first.y + last.y) - float(first.x + last.x) * Slope()) * 0.5f; }

    CPoint first, last;
};

// Tests only the first point of b. If a is a single point this holds for any b, so the caller asks
// both ways round.
bool LieOnOneLine(const Segment& a, const Segment& b)
{
    return a.Dx() * (b.first.y - a.first.y) == a.Dy() * (b.first.x - a.first.x);
}

std::optional<CPoint> MeetingWithUpright(const Segment& upright, const Segment& other)
{
    const int x = upright.first.x;
    // Reckons from the middle of the other line, whose Dx is not 0, as two uprights count as
    // parallel. At x = 5, a line from (0, 0) to (10, 4) gives (4 + 0) / 2 = 2.
    const int y =
        int(other.first.y + other.last.y + other.Dy() * (2 * x - other.first.x - other.last.x) / other.Dx()) / 2;
    return upright.CoversY(y) ? std::optional(CPoint(x, y)) : std::nullopt;
}

std::optional<CPoint> Meeting(const Segment& a, const Segment& b)
{
    if (a.Dx() == 0)
        return MeetingWithUpright(a, b);
    if (b.Dx() == 0)
        return MeetingWithUpright(b, a);
    const float exactX = (b.Intercept() - a.Intercept()) / (a.Slope() - b.Slope());
    // Tested before the conversion to int, which is undefined for values out of range; the negated
    // form also turns away a result that is not a number.
    if (!(exactX > a.first.x - 1 && exactX < a.last.x + 1))
        return std::nullopt;
    const int x = int(exactX);
    if (!a.CoversX(x) || !b.CoversX(x))
        return std::nullopt;
    return CPoint(x, int(float(x) * a.Slope() + a.Intercept()));
}

} // namespace

bool IntersectRect16(Rect16& result, const Rect16& a, const Rect16& b)
{
    if (a.IsEmpty() || b.IsEmpty())
        return false;
    // Rectangles that are apart still overwrite the result, with an empty one.
    result = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
              std::min(a.bottom, b.bottom)};
    return !result.IsEmpty();
}

bool UnionRect16(Rect16& result, const Rect16& a, const Rect16& b)
{
    // The union comes last, so an empty rectangle leaves the result untouched.
    return !a.IsEmpty() && !b.IsEmpty() && result.Union(a, b);
}

bool OverlapsHorizontally(const Rect16& a, const Rect16& b)
{
    return !a.IsEmpty() && !b.IsEmpty() && a.left <= b.right && b.left <= a.right;
}

bool SegmentsIntersect(CPoint a1, CPoint a2, CPoint b1, CPoint b2, bool* parallel, CPoint* meeting)
{
    const Segment a(a1, a2), b(b1, b2);
    const bool areParallel = b.Dx() * a.Dy() == b.Dy() * a.Dx();
    // Set before any return, so it is valid even when the lines do not meet; the meeting point is
    // written only when there is one.
    if (parallel)
        *parallel = areParallel;
    if (a.last.x < b.first.x || b.last.x < a.first.x || a.Bottom() < b.Top() || b.Bottom() < a.Top())
        return false;
    // The bounding boxes already meet, so lying on one line is enough. A line of no length also
    // counts as parallel and comes through here.
    if (areParallel)
        return LieOnOneLine(a, b) && LieOnOneLine(b, a);
    const std::optional<CPoint> point = Meeting(a, b);
    if (point && meeting)
        *meeting = *point;
    return point.has_value();
}

bool IntersectsSegment(const XYWHRect& box, CPoint from, CPoint to)
{
    // Right and Bottom lie one past the box, so the edges run through its last pixels.
    const int right = box.Right() - 1, bottom = box.Bottom() - 1;
    const CPoint corners[] = {{box.x, box.y}, {right, box.y}, {right, bottom}, {box.x, bottom}};
    for (int i = 0; i < 4; ++i)
        if (SegmentsIntersect(corners[i], corners[(i + 1) % 4], from, to))
            return true;
    return false;
}

std::string PointText(CPoint point) { return "[" + std::to_string(point.x) + " " + std::to_string(point.y) + "]"; }

std::string RectText(const XYWHRect& box)
{
    return "[" + std::to_string(box.x) + " " + std::to_string(box.y) + " " + std::to_string(box.width) + " " +
           std::to_string(box.height) + "]";
}

} // namespace vx
