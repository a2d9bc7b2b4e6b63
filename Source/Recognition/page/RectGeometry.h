#pragma once

#include "Framework/Core/Geometry.h"
#include "Recognition/XYWHRect.h"

#include <algorithm>
#include <string>

namespace vx {

// The small geometry of recognition, in pixels of the page.

/// A rectangle as the run-length image takes it. Like every place on a page, its sides fit into 16 bits.
using Rect16 = CRect;

inline CRect RectFromXYWH(const XYWHRect& box) { return {box.x, box.y, box.Right(), box.Bottom()}; }
inline XYWHRect RectToXYWH(const CRect& rect) { return {rect.left, rect.top, rect.Width(), rect.Height()}; }

/// An empty area has no share of anything.
inline int PerMille(int part, int area) { return area > 0 ? int(part * 1000LL / area) : 0; }
inline int RoundedMean(int sum, int count) { return count > 0 ? (sum + count / 2) / count : 0; }

// The columns, rows and pixels that two boxes share
inline int HorizontalOverlap(const XYWHRect& a, const XYWHRect& b)
{
    return std::max(0, std::min(a.Right(), b.Right()) - std::max(a.x, b.x));
}
inline int VerticalOverlap(const XYWHRect& a, const XYWHRect& b)
{
    return std::max(0, std::min(a.Bottom(), b.Bottom()) - std::max(a.y, b.y));
}
inline int RectIntersectionArea(const XYWHRect& a, const XYWHRect& b)
{
    return HorizontalOverlap(a, b) * VerticalOverlap(a, b);
}

inline int RectIntersectionArea(const CRect& a, const CRect& b)
{
    return RectIntersectionArea(RectToXYWH(a), RectToXYWH(b));
}
inline bool RectsOverlap(const CRect& a, const CRect& b) { return RectIntersectionArea(a, b) > 0; }
/// What two rectangles share, in per mille of the smaller one.
inline int OverlapOfSmaller(const CRect& a, const CRect& b)
{
    return PerMille(RectIntersectionArea(a, b), std::min(a.Width() * a.Height(), b.Width() * b.Height()));
}
inline bool MostlyOverlaps(const CRect& a, const CRect& b) { return OverlapOfSmaller(a, b) >= 500; }

/// The smallest rectangle around both, also when one is empty.
inline CRect BoundsOf(const CRect& a, const CRect& b)
{
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}
inline bool Encloses(const CRect& outer, const CRect& inner) { return BoundsOf(outer, inner) == outer; }

// From the last pixel of one box to the first of the other: 1 when they touch, 0 when they overlap
inline int HorizontalGap(const XYWHRect& a, const XYWHRect& b)
{
    return std::max({0, b.x - a.Right() + 1, a.x - b.Right() + 1});
}
inline int VerticalGap(const XYWHRect& a, const XYWHRect& b)
{
    return std::max({0, b.y - a.Bottom() + 1, a.y - b.Bottom() + 1});
}

/// Whether two rectangles overlap or only touch at an edge.
inline bool RectsMeet(const CRect& a, const CRect& b)
{
    return a.top <= b.bottom && b.top <= a.bottom && a.left <= b.right && b.left <= a.right;
}

// With an empty rectangle these two return false and leave the result alone.
bool IntersectRect16(Rect16& result, const Rect16& a, const Rect16& b); ///< also false when nothing is shared
bool UnionRect16(Rect16& result, const Rect16& a, const Rect16& b);
bool OverlapsHorizontally(const Rect16& a, const Rect16& b); ///< touching counts; never for an empty one

/// Whether two straight lines, their ends included, meet. Lines that lie along each other have no meeting point.
bool SegmentsIntersect(CPoint a1, CPoint a2, CPoint b1, CPoint b2, bool* parallel = nullptr, CPoint* meeting = nullptr);
/// Whether a straight line meets one of the edges of the box; one that lies wholly inside does not.
bool IntersectsSegment(const XYWHRect& box, CPoint from, CPoint to);

std::string PointText(CPoint point);       ///< "[x y]"
std::string RectText(const XYWHRect& box); ///< "[x y width height]"

} // namespace vx
