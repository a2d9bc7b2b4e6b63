/*
 * Turns a mouse press, its moves and its release into a frame. BeginDrag stores the edges that the
 * hit test finds, Drag moves those sides, and EndDrag makes the last move and puts the sides in
 * order. CursorAt uses the same hit test, so the cursor agrees with what a press would take.
 */
#include "ImageEditor/Scanning/ScanAreaSelection.h"

#include "Framework/Windows/SystemCursors.h"

#include <algorithm>

namespace vx {

namespace {

enum Edge
{
    Left = 1,
    Top = 2,
    Right = 4,
    Bottom = 8
};

constexpr int WidestGrab = 8; // pixels to each side of an edge; a small frame has less, so that its edges stay apart

int32_t CursorForHit(int edges)
{
    switch (edges) {
    case Left:
    case Right:
        return system_cursor::WestEast;
    case Top:
    case Bottom:
        return system_cursor::NorthSouth;
    case Left | Top:
    case Right | Bottom:
        return system_cursor::NorthWestSouthEast;
    case Right | Top:
    case Left | Bottom:
        return system_cursor::NorthEastSouthWest;
    default:
        return system_cursor::Cross;
    }
}

} // namespace

/// Returns the edges that are near the point.
int ScanAreaSelection::HitTestSelection(CPoint point) const
{
    if (rect.IsEmpty())
        return 0;
    // In a frame 20 wide and 100 high this is 20 / 4 = 5, so 10 pixels between the left and right
    // edges stay free.
    const int grab = std::min(std::min(rect.Width(), rect.Height()) / 4, WidestGrab);
    const auto hit = [&](Edge edge, CRect line) {
        line.Grow(grab, grab);
        return line.Contains(point) ? int(edge) : 0;
    };
    return hit(Left, {rect.left, rect.top, rect.left, rect.bottom}) |
           hit(Top, {rect.left, rect.top, rect.right, rect.top}) |
           hit(Right, {rect.right, rect.top, rect.right, rect.bottom}) |
           hit(Bottom, {rect.left, rect.bottom, rect.right, rect.bottom});
}

int32_t ScanAreaSelection::CursorAt(CPoint point) const
{
    return CursorForHit(draggedEdges.value_or(HitTestSelection(point)));
}

void ScanAreaSelection::BeginDrag(CPoint point)
{
    // Zero edges are still a drag, unlike an empty optional: Drag then moves right and bottom,
    // while left and top stay at this point.
    draggedEdges = HitTestSelection(point);
    if (draggedEdges == 0)
        rect = {point, point};
}

void ScanAreaSelection::Drag(CPoint point)
{
    if (!draggedEdges)
        return;
    const int edges = draggedEdges == 0 ? Right | Bottom : *draggedEdges;
    const auto follow = [&](Edge edge, int32_t& side, int place) { side = (edges & edge) != 0 ? place : side; };
    follow(Left, rect.left, point.x);
    follow(Top, rect.top, point.y);
    follow(Right, rect.right, point.x);
    follow(Bottom, rect.bottom, point.y);
}

void ScanAreaSelection::EndDrag(CPoint point)
{
    Drag(point);
    draggedEdges.reset();
    // A frame drawn up or to the left has negative sizes until here, which the next hit test could
    // not use.
    rect.Normalize();
}

} // namespace vx
