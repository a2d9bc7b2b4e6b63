/*
 * Shows the current page at one of a fixed row of zoom steps and keeps the window in line with the
 * document. Changes arrive in OnDocumentUpdate, which renews the scaled pictures, the scroll
 * range, the outline and the status bar and asks for a repaint; OnDraw then paints from those
 * pictures. A new zoom takes the same way, called from SetZoomIndex. The tracker is in view pixels
 * and so depends on the zoom, while the stroke is in page pixels and is converted when drawn. Both
 * are shared with the mouse tools.
 */
#include "ImageEditor/Editor/ImageView.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Document/PrintJobInfo.h"
#include "Framework/GDI/DC.h"
#include "Framework/Platform/Clipboard.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/VirtualKeys.h"
#include "ImageEditor/ImageImport.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"

#include <QApplication>
#include <QPaintEvent>
#include <QPainter>
#include <QTimer>

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

using View = CImageView;

// A zoom is kept as its index here, and the index is also the distance of its command from Zoom8.
// The steps therefore have to stand in the order of the commands; the assertion checks only that
// their numbers agree. A new view starts at index 7, which is 33 percent.
constexpr int ZoomSteps[] = {8, 10, 12, 14, 16, 20, 25, 33, 50, 100, 200, 400}; // percent
static_assert(std::size(ZoomSteps) == commands::Zoom400 - commands::Zoom8 + 1);

enum StatusPane
{
    PagePane = 2,
    PositionPane = 3,
    SizePane = 4,
    FirstViewButtonPane = 5,
    ZoomPane = 10
};
constexpr int TextPaneWidth = 100;
constexpr int ZoomPaneWidth = 30;

constexpr TextId PageOfPages = 24695;
constexpr int DeskColourIndex = 12;
constexpr int RetryInterval = 200; // milliseconds

} // namespace

bool CImageFrame::CreateClientView(CreateContext* context)
{
    // Panes 1 to 4 get the width for text, panes 5 to 9 are closed to nothing, and pane 10 gets
    // its own width below. Pane 0 is left alone.
    for (int pane = 1; pane < ZoomPane; ++pane)
        GetStatusBar()->SetPaneWidth(pane, pane < FirstViewButtonPane ? TextPaneWidth : 0);
    GetStatusBar()->SetPaneWidth(ZoomPane, ZoomPaneWidth);
    return CMDIChildWnd::CreateClientView(context);
}

void CImageView::RegisterCommands()
{
    const auto needsSelection = [](View* view, CCmdUI* ui) { ui->SetEnabled(view->HasSelection()); };
    RegisterCommandTable<View>(
        CommandTarget::View,
        {
            {{commands::Zoom8, commands::Zoom400},
             [](View* view, int command) { view->SetZoomIndex(command - commands::Zoom8); },
             [](View* view, CCmdUI* ui) { ui->SetRadioState(int(ui->id - commands::Zoom8) == view->zoomIndex); }},
            {commands::CropImage, &View::OnCrop, needsSelection},
            {commands::Copy, &View::OnCopy, needsSelection},
            {commands::Cut, &View::OnCut, needsSelection},
            {commands::Paste, &View::OnPaste, [](View*, CCmdUI* ui) { ui->SetEnabled(ClipboardQueryImage()); }},
            {commands::Delete, &View::OnErase, needsSelection},
            {commands::SelectAll, &View::OnSelectAll},
            {commands::ChoosePropertiesTool, &View::OnCancelSelection},
            {commands::Print, &View::PrintDocument},
        });
}

// Page pixels and view pixels

int CImageView::GetZoom() const { return ZoomSteps[zoomIndex]; }

// The product comes before the division, as whole numbers would otherwise lose nearly everything.
// The rest is cut off, so the way there and back is not exact: at 33 percent page pixel 101 goes
// to view pixel 33, and that returns as 100.
CPoint CImageView::ToView(CPoint pagePoint) const
{
    return {pagePoint.x * GetZoom() / 100, pagePoint.y * GetZoom() / 100};
}

CPoint CImageView::ToPage(CPoint viewPoint) const
{
    return {viewPoint.x * 100 / GetZoom(), viewPoint.y * 100 / GetZoom()};
}

/// What reaches the edge of the zoomed page takes all up to the edge of the page, however the zoom has rounded.
CRect CImageView::ToPageArea(const CRect& viewRect) const
{
    // Needs a current page. If a page 1001 pixels wide has a picture of 330 at 33 percent, the
    // picture's right edge converts back to 1000 and the last column would be missed, hence the
    // two corrections. An empty rectangle, or one beside the page, gives an empty area.
    const CRect page = BoundsOf(*GetImageDocument().GetCurrentPageImage());
    CRect area(ToPage(viewRect.TopLeft()), ToPage({viewRect.right, viewRect.bottom}));
    if (viewRect.right >= pagePicture.GetSize().cx)
        area.right = page.right;
    if (viewRect.bottom >= pagePicture.GetSize().cy)
        area.bottom = page.bottom;
    return !viewRect.IsEmpty() && area.IntersectWith(page) ? area : CRect();
}

// Takes view pixels and subtracts the scroll position, because the window is invalidated in its
// own coordinates.
void CImageView::InvalidateViewRect(CRect viewRect) { UpdateRect(viewRect.Moved(-GetDeviceScrollPosition())); }

/// The corner of the window and the selection stay where they are on the page. Returns false when there is no such
/// zoom.
bool CImageView::SetZoomIndex(int index)
{
    if (index < 0 || index >= int(std::size(ZoomSteps)) || !HasPage())
        return false;
    // The current step counts as a success, but nothing is rebuilt.
    if (index == zoomIndex)
        return true;
    // A drag has to end before the zoom changes, since its starting point is in view pixels of the
    // old zoom.
    EndSelecting();
    // Corner and selection are turned into page pixels with the old zoom. After the new index is
    // set, ToView turns the same page places into new view pixels, so these lines cannot change
    // places with the assignment.
    const CPoint corner = ToPage(GetDeviceScrollPosition());
    const CRect selected = GetAreaInsideOutline();
    zoomIndex = index;
    tracker.rect = {ToView(selected.TopLeft()), ToView({selected.right, selected.bottom})};
    // Gives back the one pixel for the outline that GetAreaInsideOutline took off. An empty
    // selection is not grown, or it would become a small outline of its own.
    if (!selected.IsEmpty())
        tracker.rect.Grow(1, 1);
    // This renews the picture and the scroll range before the scrolling below, which would
    // otherwise be measured against the size of the old zoom. For a floating selection it also
    // places the outline anew from the document.
    OnDocumentUpdate(this, CImageDoc::PixelsChanged, nullptr);
    ScrollToPosition(ToView(corner));
    return true;
}

// Following the document

void CImageView::OnDocumentUpdate(CView*, int64_t hint, CObject*)
{
    if (!HasPage())
        return;
    // While a selection is dragged only its place changes, so the pictures need no new scaling and
    // just the old and the new place are repainted.
    if (hint == CImageDoc::SelectionMoved)
        return FollowFloatingSelection();

    const CImageDoc& document = GetImageDocument();
    // Read before UpdatePictures, which brings the floating picture up to date and so wipes out
    // the sign that there was one.
    const bool wasFloating = floatingPicture.GetSize() != CSize();
    if (hint != CImageDoc::ToolChanged)
        UpdatePictures();
    // A half-drawn stroke belongs to the tool and the page it was begun with and is dropped with
    // either.
    if (hint == CImageDoc::ToolChanged || hint == CImageDoc::OtherPage)
        stroke.points.clear();
    // An outline that was only drawn, with nothing lifted, survives a change of pixels or zoom. It
    // goes when a floating selection has ended, when another page comes up, or when the tool is no
    // longer Select.
    if (document.HasFloatingSelection())
        FollowFloatingSelection();
    else if (wasFloating || hint == CImageDoc::OtherPage || document.GetTool() != ImageTool::Select)
        tracker = {};

    UpdateStatusPanes();
    Invalidate();
    OfferConversion();
}

void CImageView::UpdatePictures()
{
    CImageDoc& document = GetImageDocument();
    pagePicture.Update(*document.GetCurrentPageImage(), GetZoom());
    floatingPicture.Update(document.GetSelectionImage(), GetZoom());
    SetScrollSizes(pagePicture.GetSize());
}

void CImageView::FollowFloatingSelection()
{
    // The area is invalidated twice, before and after the move, so that the old outline is wiped
    // and the new one painted.
    InvalidateViewRect(tracker.rect);
    tracker.rect = {ToView(GetImageDocument().GetSelectionPlace()), floatingPicture.GetSize()};
    // The outline runs one pixel outside the picture. At 50 percent a selection at page place
    // 100,200 is drawn at 50,100 and its outline starts at 49,99.
    tracker.rect.Grow(1, 1);
    InvalidateViewRect(tracker.rect);
}

void CImageView::OnViewActivation(bool activate, CView* activated, CView* deactivated)
{
    CScrollView::OnViewActivation(activate, activated, deactivated);
    if (activate && HasPage())
        OfferConversion();
}

/// Once, for the first grey page. Of several files that are opened together each waits until the user comes to it, and
/// all wait until he has answered another question.
void CImageView::OfferConversion()
{
    // The task runs later, when the view may be gone, so the pointer is tested before any member
    // is touched. The other conditions are tested only then too, because page, view in front and
    // flag may have changed since posting.
    PostTask([this, alive = WndPointer(this)] {
        if (!alive || wasConversionOffered || !HasPage() || GetImageDocument().IsCurrentPageBilevel() ||
            GetMainFrame() == nullptr || GetMainFrame()->GetCurrentFrame()->GetCurrentView() != this)
            return;
        if (QApplication::activeModalWidget() != nullptr || !GetAcceleratorManager().IsEnabled())
            return QTimer::singleShot(RetryInterval, GetWidget(), [this, alive] {
                if (alive) // Its widget may wait longer for its end.
                    OfferConversion();
            });
        // Set before the call, so that a task that runs during it finds the flag and returns.
        wasConversionOffered = true;
        GetImageDocument().OfferConversionOfNewPage();
    });
}

// The status bar

void CImageView::SetPaneText(int pane, const CString& text)
{
    FindParentFrame()->GetStatusBar()->SetPaneText(pane, text);
}

void CImageView::UpdateStatusPanes()
{
    const CImageDoc& document = GetImageDocument();
    CString page;
    page.FormatById(PageOfPages, document.GetCurrentPageIndex() + 1, document.GetPageCount());
    SetPaneText(PagePane, page);
    SetPaneText(ZoomPane, QStringLiteral("%1%").arg(GetZoom()));
    // The pane holds the size of the page until a drag puts its own figures there; the next update
    // brings the page size back.
    ShowSize(BoundsOf(*document.GetCurrentPageImage()).GetSize());
}

void CImageView::ShowPosition(CPoint pagePoint)
{
    SetPaneText(PositionPane, QStringLiteral("%1,%2").arg(pagePoint.x).arg(pagePoint.y));
}

void CImageView::ShowSize(CSize pageDistance)
{
    SetPaneText(SizePane, QStringLiteral("%1x%2").arg(pageDistance.cx).arg(pageDistance.cy));
}

// Drawing

void CImageView::OnDraw(CDC& context)
{
    QPainter& painter = *context.GetPainter();
    const QPaintEvent* event = context.GetPaintEvent();
    const CPoint scrolled = GetDeviceScrollPosition();
    // The part to be painted comes in window coordinates and is moved by the scroll position. With
    // the painter translated the other way, everything below can work in view pixels.
    const CRect needed = (event != nullptr ? CRect::FromQRect(event->rect()) : GetClientArea()).Moved(scrolled);
    painter.translate(-scrolled.ToQPoint());
    // The page's rectangle is taken out of the region, so no pixel of it is first filled with the
    // desk colour and then painted over, which could flicker.
    for (const QRect& desk : QRegion(needed.ToQRect()) - QRect(QPoint(), pagePicture.GetSize().ToQSize()))
        painter.fillRect(desk, QColorFromColorRef(GetSystemColor(DeskColourIndex)));
    if (!HasPage())
        return;

    CImageDoc& document = GetImageDocument();
    pagePicture.Draw(painter, *document.GetCurrentPageImage(), {}, needed);
    if (document.HasFloatingSelection()) {
        painter.save();
        // Multiplying leaves the page as it is under white and keeps black black, so the paper of
        // the selection seems clear. The painter is restored afterwards, or the outline would be
        // multiplied as well.
        if (document.IsSelectionTransparent())
            painter.setCompositionMode(QPainter::CompositionMode_Multiply);
        floatingPicture.Draw(painter, document.GetSelectionImage(), ToView(document.GetSelectionPlace()), needed);
        painter.restore();
    }
    DrawToolFeedback(painter, needed);
}

void CImageView::DrawToolFeedback(QPainter& painter, const CRect& needed) const
{
    // A ColorRef has red in its lowest byte.
    constexpr ColorRef Red = 0x0000FF;
    const ImageTool tool = GetImageDocument().GetTool();
    if (tool == ImageTool::Select)
        return tracker.DrawOutline(painter);

    // The width is rounded up, so that a thin stroke does not vanish: 1 pixel at 33 percent stays
    // 1, and 3 at 50 percent become 2.
    Stroke shown = {{}, (stroke.width * GetZoom() + 99) / 100, stroke.colour};
    // ToView gives the top-left corner of an enlarged pixel. The shift to its middle is 1 at 200
    // percent, 2 at 400 and 0 at smaller zooms.
    const int toMiddle = GetZoom() / 200; // of an enlarged pixel
    for (const CPoint point : stroke.points)
        shown.points.push_back(ToView(point) + CSize(toMiddle, toMiddle));
    if (tool == ImageTool::Line) // a white one would not be seen on its way over the paper
        shown.colour = BlackInk;
    else if (tool == ImageTool::Deskew)
        shown = {shown.points, 1, Red};
    shown.Draw(painter, needed);
}

// Keys and wheel

void CImageView::OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags)
{
    const bool byPages = QApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
    const uint32_t back = byPages ? scroll::PageUp : scroll::LineUp,
                   forth = byPages ? scroll::PageDown : scroll::LineDown;
    switch (virtualKey) {
    case VirtualKeyLeft:
        return OnHorizontalScrollCode(back, 0);
    case VirtualKeyRight:
        return OnHorizontalScrollCode(forth, 0);
    case VirtualKeyUp:
        return OnVerticalScrollCode(back, 0);
    case VirtualKeyDown:
        return OnVerticalScrollCode(forth, 0);
    case VirtualKeyAdd:
        return OnControlWheelUp();
    case VirtualKeySubtract:
        return OnControlWheelDown();
    case VirtualKeyEscape:
        return OnCancelSelection();
    default:
        CScrollView::OnKeyDown(virtualKey, repeats, flags);
    }
}

bool CImageView::OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint)
{
    return (flags & held::Control) != 0 ? CScrView::OnMouseWheel(flags, delta, screenPoint)
                                        : CScrollView::OnMouseWheel(flags, delta, screenPoint);
}

// Printing

bool CImageView::PreparePrinting(PrintJobInfo& job)
{
    // Set before the print dialog runs, so that it is there for the dialog to use. Without a page
    // no dialog appears and printing does not start.
    job.pageCount = GetImageDocument().GetPageCount();
    return HasPage() && RunPrintDialog(job);
}

void CImageView::OnPrintPage(CDC& context, PrintJobInfo& job)
{
    // Print jobs count pages from 1, the document from 0. A page that is missing or cannot be
    // copied is left blank.
    const ToolkitImage* page = GetImageDocument().GetPage(job.currentPage - 1);
    ToolkitImage printed;
    if (page == nullptr || CopyImage(printed, *page) != ImageOk)
        return;
    // The copy is stretched and the document's page stays untouched. A fax page of 204 by 98 dpi
    // would otherwise come out at about half its height.
    StretchToSquarePixels(printed);
    const QImage picture = ImageToQImage(printed);
    const QRectF room = job.drawRect.ToQRect();
    // The largest size that fits without distortion, then centred: a picture of 1000 by 2000 in a
    // room of 600 by 800 prints as 400 by 800, with 100 free on either side.
    QRectF target({}, QSizeF(picture.size()).scaled(room.size(), Qt::KeepAspectRatio));
    target.moveCenter(room.center());
    context.GetPainter()->setRenderHint(QPainter::LosslessImageRendering);
    context.GetPainter()->drawImage(target, picture);
}

} // namespace vx
