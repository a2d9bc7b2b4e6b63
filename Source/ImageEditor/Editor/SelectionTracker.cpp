/*
 * Keeps a rectangle that the mouse draws, moves and resizes. HitTest names the part under the
 * pointer, Track starts a drag with that part, Drag follows the pointer and EndTrack finishes. The
 * dragged part is the state they share: Outside means that no drag is going on.
 */
#include "ImageEditor/Editor/SelectionTracker.h"

#include "Framework/Windows/SystemCursors.h"

#include <QPainter>

namespace vx {

namespace {

using Hit = SelectionTracker::Hit;

constexpr int Grab = 4; // pixels to each side of an edge

} // namespace

CRect SelectionTracker::GetNormalized() const
{
    CRect normalized = rect;
    normalized.Normalize();
    return normalized;
}

Hit SelectionTracker::HitTest(CPoint point) const
{
    if (IsTracking())
        return dragged;
    // With edges at 100 and 200, the zone for grabbing runs from 96 to 104 and from 196 to 204.
    CRect outer = rect, inner = rect;
    outer.Grow(Grab, Grab);
    inner.Shrink(Grab, Grab);
    if (rect.IsEmpty() || !outer.Contains(point))
        return Hit::Outside;
    if (inner.Contains(point))
        return Hit::Inside;

    const bool isLow = point.y >= inner.bottom, isHigh = point.y < inner.top;
    // In a rectangle narrower than 8 pixels the inner sides cross. Testing right and bottom first
    // lets these win there, so that a tiny rectangle can be pulled larger.
    if (point.x >= inner.right)
        return isLow ? Hit::BottomRight : isHigh ? Hit::TopRight : Hit::Right;
    if (point.x <= inner.left)
        return isLow ? Hit::BottomLeft : isHigh ? Hit::TopLeft : Hit::Left;
    return isLow ? Hit::Bottom : Hit::Top;
}

int32_t SelectionTracker::CursorOf(Hit hit)
{
    switch (hit) {
    case Hit::Inside:
        return system_cursor::AllDirections;
    case Hit::Left:
    case Hit::Right:
        return system_cursor::WestEast;
    case Hit::Top:
    case Hit::Bottom:
        return system_cursor::NorthSouth;
    case Hit::TopLeft:
    case Hit::BottomRight:
        return system_cursor::NorthWestSouthEast;
    case Hit::TopRight:
    case Hit::BottomLeft:
        return system_cursor::NorthEastSouthWest;
    default:
        return system_cursor::Arrow;
    }
}

void SelectionTracker::Track(CPoint start, Hit hit)
{
    if (hit == Hit::Outside)
        rect = {start, start};
    // A new rectangle starts as a point and grows by its bottom right corner. Outside can't be
    // stored, as it would mean no drag.
    dragged = hit == Hit::Outside ? Hit::BottomRight : hit;
    lastPoint = start;
}

void SelectionTracker::Drag(CPoint point)
{
    // A move adds the way since the last call, so lastPoint must be kept up to date. An edge goes
    // to the pointer itself, and a corner meets two of these conditions.
    if (dragged == Hit::Inside)
        rect.Offset(point - lastPoint);
    if (dragged == Hit::Left || dragged == Hit::TopLeft || dragged == Hit::BottomLeft)
        rect.left = point.x;
    if (dragged == Hit::Right || dragged == Hit::TopRight || dragged == Hit::BottomRight)
        rect.right = point.x;
    if (dragged == Hit::Top || dragged == Hit::TopLeft || dragged == Hit::TopRight)
        rect.top = point.y;
    if (dragged == Hit::Bottom || dragged == Hit::BottomLeft || dragged == Hit::BottomRight)
        rect.bottom = point.y;
    lastPoint = point;
}

bool SelectionTracker::EndTrack(bool normalize)
{
    dragged = Hit::Outside;
    // A line keeps its sides as they are, since they hold its direction.
    if (!normalize)
        return true;
    rect.Normalize();
    // A drag straight down leaves a width of 0; both ends then fall together in one point.
    if (rect.IsEmpty())
        rect = {rect.TopLeft(), rect.TopLeft()};
    return !rect.IsEmpty();
}

void SelectionTracker::DrawOutline(QPainter& painter) const
{
    const CRect frame = GetNormalized();
    if (frame.IsEmpty())
        return;
    painter.setBrush(Qt::NoBrush);
    // The white line shows through the gaps of the black dashes drawn over it.
    for (const QPen& pen : {QPen(Qt::white, 1), QPen(Qt::black, 1, Qt::DashLine)}) {
        painter.setPen(pen);
        // Qt's one-pixel outline reaches a pixel beyond the given size, hence the -1.
        painter.drawRect(frame.left, frame.top, frame.Width() - 1, frame.Height() - 1);
    }
}

} // namespace vx
