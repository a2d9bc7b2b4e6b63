// The scan view window, which shows the printed page around the place under the mouse. While it is open the image pane
// is closed, and comes back as it was.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/GDI/DC.h"
#include "Framework/WinApi/Numbers.h"
#include "ImageEditor/ZoomWnd.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"

#include <QPainter>

#include <utility>

namespace vx {

namespace {

// The desk behind a scan, or behind nothing when no bitmap is loaded; a drawn score gets
// DeskColour instead.
constexpr uint32_t ScanPaperColour = 0xC0FFFF;

// The window is the main frame's, so the score views share it. Attaching and detaching therefore
// look first at which view it belongs to.
CZoomWnd& ScanWindow() { return TheApp().GetFrame()->GetZoomWindow(); }

ViewCommand ScanZoomCommand(CommandId command)
{
    // Worked out once, when the command is made. Both functions below carry a copy, so the tick
    // and the action cannot mean different zooms.
    const int index = CZoomWnd::ZoomIndexOfCommand(command);
    const auto zoom = [=](ScoreContext& editing) {
        editing.GetView().ShowScanView(true); // first, because the window comes back with the zoom that it had
        ScanWindow().SetZoomMode(index);
    };
    return OptionCommand(command, zoom, [=](ScoreContext&) { return ScanWindow().IsZoomSet(index); });
}

// The two modes exclude each other, since SwitchScanViewMode passes both bits as the mask and only
// the chosen one as the value.
ViewCommand ScanModeCommand(CommandId command, uint32_t mode)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { editing.GetView().SwitchScanViewMode(mode); },
        [=](ScoreContext&) { return ScanWindow().HasOption(mode); });
}

} // namespace

void RegisterScanViewCommands()
{
    const auto isShown = [](ScoreContext&) { return ScanWindow().IsVisible(); };
    const auto toggle = [=](ScoreContext& editing) { editing.GetView().ShowScanView(!isShown(editing)); };
    RegisterCommandTable<CVexmora4View>(CommandTarget::View,
                                        {
                                            OptionCommand(commands::ScanViewWindow, toggle, isShown),
                                            ScanZoomCommand(commands::ScanViewZoomNormal),
                                            ScanZoomCommand(commands::ScanViewZoomHalf),
                                            ScanZoomCommand(commands::ScanViewZoomQuarter),
                                            ScanModeCommand(commands::ScanViewImage, CZoomWnd::ShowImage),
                                            ScanModeCommand(commands::ScanViewScore, CZoomWnd::ShowScore),
                                        });
}

// Showing and hiding it

void CVexmora4View::ShowScanView(bool show)
{
    // A repeated wish must change nothing. Showing the window twice would find the image pane
    // already closed and replace the remembered sizes with an empty list.
    if (show == ScanWindow().IsVisible())
        return;
    // Each real change forgets who opened the window. AutoShowScanView sets the flag again
    // afterwards, so a window that the user has opened or closed himself is not hidden later by
    // HideAutoShownScanView.
    scanViewAutoShown = false;
    ScanWindow().ShowWindow(show ? show::Show : show::Hide);
    if (show)
        AttachScanView();
    // In the print preview the panes belong to previewState, which keeps sizes of its own to go
    // back to.
    if (previewState || !HasPageImages(GetScore()))
        return;
    CEMFSplitter& splitter = GetSplitter();
    if (show) {
        const bool hadImagePane = splitter.GetVisiblePanes() == CEMFSplitter::Panes::Both;
        // An empty list stands for an image pane that was not open, so that closing the scan does
        // not bring up one that nobody had.
        panesBeforeScanView = hadImagePane ? splitter.GetPaneSizes() : QList<int>();
        splitter.ShowPanes(CEMFSplitter::Panes::ScoreOnly);
    }
    else if (const QList<int> sizes = std::exchange(panesBeforeScanView, {}); !sizes.isEmpty() && !IsOverlay()) {
        // The exchange has emptied the memory even where an overlay keeps the sizes from being
        // used, so a later closing cannot return to outdated ones.
        splitter.SetPaneSizes(sizes);
    }
}

// Stands in for an image pane that is open beside the score. With no such pane, or with the scan
// already there, nothing is opened and the flag stays as it is.
void CVexmora4View::AutoShowScanView()
{
    if (GetSplitter().GetVisiblePanes() != CEMFSplitter::Panes::Both || ScanWindow().IsVisible())
        return;
    ShowScanView(true);
    // Only after ShowScanView, which clears the flag.
    scanViewAutoShown = ScanWindow().IsVisible();
}

void CVexmora4View::HideAutoShownScanView()
{
    if (std::exchange(scanViewAutoShown, false))
        ShowScanView(false);
}

/// Once the music has moved, the scanned pages no longer line up with those of the score. It waits until the user has
/// finished: the pane must not grow under his mouse, nor for an edit that he then cancels. When he takes it back, they
/// return.
void CVexmora4View::FollowPrintedLayout()
{
    // These returns come before the exchange below, so hadPrintedLayout keeps its old value and a
    // change made meanwhile is still noticed at a later call.
    if (isImagePane || previewState || GetScoreDocument().GetTransaction().IsStepOpen())
        return;
    const bool hasPrintedLayout = GetScore().laidOutByRecognition;
    if (std::exchange(hadPrintedLayout, hasPrintedLayout) == hasPrintedLayout || !HasPageImages(GetScore()))
        return;
    if (!hasPrintedLayout) {
        // Remembered for the way back, which restores either the overlay or the pane sizes.
        wasOverlay = IsOverlay();
        if (wasOverlay)
            GetSplitter().SetSplitMode(CEMFSplitter::SplitMode::Horizontal);
        ShowScanView(true);
        // Nobody has asked for the scan, so it does not come back when the user closes this.
        panesOfPrintedLayout = std::exchange(panesBeforeScanView, {});
    }
    else if (const QList<int> sizes = std::exchange(panesOfPrintedLayout, {});
             !sizes.isEmpty() && ScanWindow().IsVisible()) {
        // panesBeforeScanView was emptied when the scan was opened for the moved music, so the
        // panes are put back by the lines below. If the user has closed the scan meanwhile, this
        // branch is not reached and the panes stay as he left them.
        ShowScanView(false);
        if (wasOverlay)
            GetSplitter().SetSplitMode(CEMFSplitter::SplitMode::Overlay);
        else
            GetSplitter().SetPaneSizes(sizes);
    }
}

void CVexmora4View::AttachScanView()
{
    // Lets DetachScanView find the window without asking the main frame for it, and find nothing
    // if this view was never attached.
    scanWindow = &ScanWindow();
    if (ScanWindow().GetView() != this)
        ScanWindow().ClearImage(); // it is a page of another score
    ScanWindow().SetView(this);
}

// Another view may have taken the window over since. Its image must stay, so only the view that
// still has the window lets go of it.
void CVexmora4View::DetachScanView()
{
    if (auto* window = static_cast<CZoomWnd*>(scanWindow.Get()); window != nullptr && window->GetView() == this) {
        window->SetView(nullptr);
        window->ClearImage();
    }
}

// What it shows

void CVexmora4View::SwitchScanViewMode(uint32_t mode)
{
    ScanWindow().SetOptionBits(CZoomWnd::ShowImage | CZoomWnd::ShowScore, mode);
    // Which of the two is shown also decides how the view point is found, so it is found anew for
    // the last place of the mouse.
    FollowMouseInScanView(ToCanvas(mousePosition));
}

void CVexmora4View::FollowMouseInScanView(CPoint canvasPoint)
{
    CZoomWnd& window = ScanWindow();
    if (isImagePane || !window.IsVisible() || !window.HasOption(CZoomWnd::FollowMouse))
        return;
    const ScoreContext* editing = GetContext();
    if (editing == nullptr || editing->IsDragging())
        return;
    // Before SetImage, because taking the window over from another view clears its image.
    // DrawScanView later uses scanViewPage to know which page to draw.
    AttachScanView();
    scanViewPage = editing->GetPageIndex();

    // A recognised measure knows where it was printed. For all else, the page's image is thought to lie behind it.
    const PageImageList& images = editing->GetActivePart().pageImages;
    std::optional<ScoreContext::ImagePoint> printed = editing->ImagePointAt(canvasPoint);
    // A measure can name a page for which the part has no image. It is then treated like one that
    // was not recognised. A negative number becomes a huge one as size_t and is caught as well.
    if (printed && size_t(printed->page) >= images.size())
        printed.reset();
    const PageImage* source = printed ? &images[size_t(printed->page)] : editing->GetPageImageInfo();
    if (source != nullptr)
        window.SetImage(source->path, source->page + 1);
    else
        window.ClearImage();

    const CGear* scan = window.GetLoadedImage();
    // Without an image there is no width to scale by, so the window is only drawn again.
    if (scan == nullptr)
        return window.Invalidate();
    // The exact pixel fits only the image. A drawn score follows its own layout, so there the
    // place on the page counts.
    if (printed && !window.HasOption(CZoomWnd::ShowScore))
        return window.SetViewPoint(printed->pixel);
    const CRect page = editing->GetPageRect();
    // One scale, taken from the widths, serves both directions. With an image 2400 pixels wide and
    // a page 600 wide on the canvas it is 4, so a point 100 to the right of the page's corner and
    // 50 below it becomes pixel (400, 200).
    const double scale = double(scan->GetImageSize().cx) / std::max(page.Width(), 1);
    window.SetViewPoint({int((canvasPoint.x - page.left) * scale), int((canvasPoint.y - page.top) * scale)});
}

void CVexmora4View::DrawScanView(CDC& device)
{
    CZoomWnd& window = ScanWindow();
    const int percent = window.GetZoomPercent();
    const CRect area = window.GetClientArea();
    const CPoint centre = window.GetViewPoint();
    // Puts the view point in the middle of the window. With an area 400 wide, a view point at 1000
    // and a zoom of 50 percent, the corner lies at 200 - 500 = -300, outside on the left.
    const CPoint pageCorner(area.Width() / 2 - ScaleRounded(centre.x, percent, 100),
                            area.Height() / 2 - ScaleRounded(centre.y, percent, 100));
    const CBitmap* bitmap = window.GetZoomedBitmap(percent);
    // The page was noted when the mouse last moved, and the score may have fewer pages by now. The
    // bitmap is needed here too, because its width sets the size of the drawn page.
    const bool showsScore = bitmap != nullptr && window.HasOption(CZoomWnd::ShowScore) && GetContext() != nullptr &&
                            size_t(scanViewPage) < GetScore().GetPages().size();

    QPainter& painter = *device.GetPainter();
    painter.fillRect(area.ToQRect(), QColorFromColorRef(showsScore ? DeskColour : ScanPaperColour));
    if (showsScore) {
        const int pageWidth = GetScore().GetPages()[size_t(scanViewPage)]->GetSize().cx;
        // The resolution at which the page comes out as wide as the zoomed scan: a page of 8
        // inches beside a bitmap of 800 pixels gives 100 dots per inch.
        PagePrinter printer(GetScore(), double(bitmap->GetSize().cx) * UnitsPerInch / std::max(pageWidth, 1));
        painter.fillRect(CRect(pageCorner, printer.GetPageSize(scanViewPage)).ToQRect(), Qt::white);
        // The page is printed from its own corner, so the origin has to be there first.
        device.SetOriginPoint(pageCorner);
        printer.Print(device, scanViewPage);
    }
    else if (bitmap != nullptr) {
        device.DrawBitmap({pageCorner, bitmap->GetSize()}, *bitmap);
    }
}

} // namespace vx
