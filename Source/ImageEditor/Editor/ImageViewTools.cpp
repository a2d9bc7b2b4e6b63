// What the mouse does with each tool of the image editor, and the commands that work on the selection.

#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/SystemCursors.h"
#include "ImageEditor/Editor/ImageView.h"
#include "Resources/ResourceTables.h"

namespace vx {

namespace {

using Hit = SelectionTracker::Hit;

constexpr CursorId DrawingCursor = 292;
constexpr CursorId ZoomCursor = 20603;
constexpr int ScrollMargin = 10; // pixels; a drag that comes this near to an edge of the window scrolls by as many
// A right click zooms out only from above this index, so clicking stops at 10 percent. The 8
// percent step is still reached by command, key or wheel.
constexpr int LeastClickedZoomIndex = 1;

// Returns -10, 0 or 10. In a window 500 wide, place 495 gives 10, place 5 gives -10 and the middle
// 0; places beyond the edge count as near it. In a window so narrow that both margins hold the
// pointer, the two steps cancel out.
int AutoScrollStep(int place, int extent)
{
    return (place > extent - ScrollMargin ? ScrollMargin : 0) - (place < ScrollMargin ? ScrollMargin : 0);
}

} // namespace

// The mouse

void CImageView::OnLeftButtonDown(uint32_t, CPoint point)
{
    if (!HasPage())
        return;
    switch (GetImageDocument().GetTool()) {
    case ImageTool::Select:
        return BeginSelecting(PointerInView(point), false);
    case ImageTool::Line:
    case ImageTool::Brush:
    case ImageTool::Deskew:
        return BeginStroke(PointerInView(point));
    case ImageTool::Zoom:
        return ZoomAround(PointerInView(point), +1);
    default:
        break;
    }
}

void CImageView::OnRightButtonDown(uint32_t, CPoint point)
{
    if (!HasPage())
        return;
    if (GetImageDocument().GetTool() == ImageTool::Select)
        BeginSelecting(PointerInView(point), true);
    else if (GetImageDocument().GetTool() == ImageTool::Zoom && zoomIndex > LeastClickedZoomIndex)
        ZoomAround(PointerInView(point), -1);
}

void CImageView::OnMouseMove(uint32_t flags, CPoint point)
{
    CScrollView::OnMouseMove(flags, point);
    if (!HasPage())
        return;
    // With no drag going on this call does nothing, so it can be made at each move without a
    // button.
    if ((flags & (held::LeftButton | held::RightButton)) == 0)
        OnLeftButtonUp(flags, point); // a menu or a dialog may have got the release
    if (!tracker.IsTracking() && stroke.points.empty())
        return ShowPosition(ToPage(PointerInView(point)));
    // Scrolling comes first, because PointerInView adds the scroll position and the drag has to
    // reach the place that is under the pointer afterwards.
    AutoScroll(point);
    if (tracker.IsTracking())
        DragSelection(PointerInView(point));
    else
        DragStroke(PointerInView(point));
}

void CImageView::OnLeftButtonUp(uint32_t, CPoint)
{
    // The release does not say which drag it ends, so both are asked; each returns at once when it
    // has nothing under way.
    EndSelecting();
    EndStroke();
}

void CImageView::OnRightButtonUp(uint32_t flags, CPoint)
{
    // If the left button is still down, a selection being dragged goes on until that one is
    // released.
    if ((flags & held::LeftButton) == 0)
        EndSelecting();
}

bool CImageView::OnCursorRequest(CWnd*, int, uint32_t)
{
    int32_t cursor = system_cursor::Arrow;
    switch (HasPage() ? GetImageDocument().GetTool() : ImageTool::None) {
    case ImageTool::Select:
        // A floating selection can be moved but not resized, so on its outline and beside it the
        // arrow stays.
        if (const Hit hit = tracker.HitTest(PointerInView(mousePosition));
            hit == Hit::Inside || !GetImageDocument().HasFloatingSelection())
            cursor = SelectionTracker::CursorOf(hit);
        break;
    case ImageTool::Line:
    case ImageTool::Brush:
    case ImageTool::Deskew:
        cursor = DrawingCursor;
        break;
    case ImageTool::Zoom:
        cursor = ZoomCursor;
        break;
    default:
        break;
    }
    return ApplyCursor(LoadCursorById(cursor));
}

void CImageView::AutoScroll(CPoint clientPoint)
{
    const CRect window = GetClientArea();
    ScrollByOffset({AutoScrollStep(clientPoint.x, window.Width()), AutoScrollStep(clientPoint.y, window.Height())},
                   true);
}

/// Brings the point into the middle of the window.
void CImageView::ZoomAround(CPoint viewPoint, int step)
{
    // The place is kept in page pixels from before the zoom. SetZoomIndex scrolls to keep the
    // corner of the window, and the line below replaces that by half a pageSize left of and above
    // the place. If there is no further step nothing scrolls.
    const CPoint anchor = ToPage(viewPoint);
    if (SetZoomIndex(zoomIndex + step))
        ScrollToPosition(ToView(anchor) - CSize(pageSize.cx / 2, pageSize.cy / 2));
}

// Line, brush and deskew tool

void CImageView::BeginStroke(CPoint point)
{
    const CImageDoc& document = GetImageDocument();
    // The first point alone marks a stroke as under way, for OnMouseMove and EndStroke. DragStroke
    // adds a second at once, so a mere click is a stroke of two equal points.
    stroke = {{ToPage(point)}, document.GetPenWidth(), document.GetPenColour()};
    DragStroke(point);
}

void CImageView::DragStroke(CPoint point)
{
    const CPoint place = ToPage(point);
    if (GetImageDocument().GetTool() == ImageTool::Brush) {
        // Only the newest piece of a brush stroke is repainted, as the earlier ones stay. Line and
        // deskew keep just start and end, and the previous line has to be wiped, so they repaint
        // the whole window.
        const CRect changed = Stroke{{stroke.points.back(), place}, stroke.width}.GetBounds();
        CRect shown(ToView(changed.TopLeft()), ToView({changed.right, changed.bottom}));
        shown.Grow(2, 2); // for what the zoom has rounded
        InvalidateViewRect(shown);
        stroke.points.push_back(place);
        ShowPosition(place);
    }
    else {
        stroke.points = {stroke.points.front(), place};
        Invalidate();
        ShowPosition(stroke.points.front());
        ShowSize(place);
    }
}

void CImageView::EndStroke()
{
    // The stroke is emptied before the document is called. Should that call lead back here, there
    // are no points left and nothing is drawn twice.
    const Stroke drawn = std::exchange(stroke, {});
    if (drawn.points.empty())
        return;
    if (CImageDoc& document = GetImageDocument(); document.GetTool() == ImageTool::Deskew)
        document.DeskewByLine(drawn.points.front(), drawn.points.back());
    else
        document.DrawStroke(drawn);
    Invalidate();
}

// The select tool

/// The left button lifts what is selected, and drops it with a click beside it. The right one lifts a copy.
void CImageView::BeginSelecting(CPoint point, bool withRightButton)
{
    if (tracker.IsTracking()) // with the other button
        return;
    CImageDoc& document = GetImageDocument();
    const Hit hit = tracker.HitTest(point);
    if (hit == Hit::Inside) {
        // A right press lifts without removing the original. What already floats is simply moved,
        // with either button. If lifting fails, no drag begins.
        if (!document.HasFloatingSelection() && !document.LiftSelection(GetAreaInsideOutline(), !withRightButton))
            return;
        // Read after lifting, which is what gives the selection its place in the document.
        movingOrigin = document.GetSelectionPlace();
        pressedAt = point;
    }
    else if (document.HasFloatingSelection()) {
        // A press on the outline of a floating selection, or a right click beside it, does
        // nothing.
        if (hit != Hit::Outside || withRightButton)
            return;
        // The document may keep the selection floating; then no new outline is begun, as it would
        // take the tracker away from it.
        document.DropSelection();
        if (document.HasFloatingSelection())
            return;
    }
    tracker.Track(point, hit);
    Invalidate();
}

void CImageView::DragSelection(CPoint point)
{
    if (CImageDoc& document = GetImageDocument(); document.HasFloatingSelection()) {
        // The offset is measured from the press and not from the last move, so that rounding does
        // not add up. At 33 percent a drag of 100 view pixels gives 303 page pixels, while a
        // hundred moves of one, converted singly, would give 300.
        const CSize offset = ToPage(point - pressedAt);
        document.MoveSelection(movingOrigin + offset);
        ShowPosition(ToPage(point));
        ShowSize(offset);
        return;
    }
    InvalidateViewRect(tracker.GetNormalized());
    tracker.Drag(point);
    InvalidateViewRect(tracker.GetNormalized());
    if (const CRect area = GetSelectedArea(); !area.IsEmpty()) {
        ShowPosition(area.TopLeft());
        ShowSize(area.GetSize());
    }
}

void CImageView::EndSelecting()
{
    if (!tracker.IsTracking())
        return;
    tracker.EndTrack(true);
    // A drawn outline is cut to the page and its border. A floating selection may hang over the
    // edge, and its outline has to keep the full size.
    if (!GetImageDocument().HasFloatingSelection())
        tracker.rect.IntersectWith(GetOutlineOfPage());
    Invalidate();
}

bool CImageView::HasSelection() const
{
    return HasPage() && (GetImageDocument().HasFloatingSelection() || !GetSelectedArea().IsEmpty());
}

/// What is lifted or erased, in page pixels: the selection without what its outline covers.
CRect CImageView::GetAreaInsideOutline() const
{
    // Normalized first, because a drag to the left or upwards leaves the corners swapped and
    // shrinking would then work the wrong way.
    CRect inside = tracker.GetNormalized();
    inside.Shrink(1, 1);
    return ToPageArea(inside);
}

CRect CImageView::GetOutlineOfPage() const
{
    CRect outline(CPoint(), pagePicture.GetSize());
    // One pixel outside the page on each side, so that GetAreaInsideOutline, which takes that
    // pixel off again, yields the whole page.
    outline.Grow(1, 1);
    return outline;
}

// Commands

/// A floating selection is thrown away: where it was lifted the page stays white until that is undone.
void CImageView::ResetSelection()
{
    GetImageDocument().DiscardSelection();
    tracker = {};
    Invalidate();
}

void CImageView::OnCancelSelection()
{
    stroke = {};
    ResetSelection();
}

void CImageView::OnCrop()
{
    if (GetImageDocument().Crop(GetSelectedArea()))
        ResetSelection();
}

void CImageView::OnCopy()
{
    // A drag still under way is ended first, so that the area is taken from a finished outline.
    EndSelecting();
    GetImageDocument().CopyToClipboard(GetSelectedArea());
}

void CImageView::OnCut()
{
    // Nothing is erased unless the copy has succeeded, or the pixels would be lost.
    if (GetImageDocument().CopyToClipboard(GetSelectedArea()))
        OnErase();
}

void CImageView::OnErase()
{
    if (!HasSelection())
        return;
    // A floating selection has no pixels in the page to whiten; ResetSelection throws it away,
    // which is all that is needed.
    if (CImageDoc& document = GetImageDocument(); !document.HasFloatingSelection())
        document.EraseRect(GetAreaInsideOutline());
    ResetSelection();
}

void CImageView::OnPaste()
{
    EndSelecting();
    stroke = {};
    // The pasted image goes to the page place at the window's top-left corner, so it appears where
    // the user is looking.
    GetImageDocument().PasteFromClipboard(ToPage(GetDeviceScrollPosition()));
}

void CImageView::OnSelectAll()
{
    if (!HasPage())
        return;
    GetImageDocument().DropSelection();
    GetImageDocument().SetModeAndRefresh(ImageTool::Select);
    // The outline is set last, because an update set off by the two calls above could clear the
    // tracker again.
    tracker = {};
    tracker.rect = GetOutlineOfPage();
}

} // namespace vx
