/*
 * Keeps a floating tool window that shows part of a scanned page. OnDraw leaves the drawing to a
 * painter set from outside; the window itself holds the loaded page, one scaled bitmap, the view
 * point and the flags. SetImage loads a page, and GetZoomedBitmap scales it when asked and keeps
 * the result until the percentage or the page changes. The flags and the place are read from the
 * profile on each show and written on each hide, so a show replaces flags that were set while the
 * window was hidden.
 */
#include "ImageEditor/ZoomWnd.h"

#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/ProfileEntries.h"
#include "Framework/WinApi/Display.h"
#include "Framework/WinApi/Numbers.h"
#include "Resources/Commands.h"
#include "forms/ui_CZoomWnd.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr TextId FlagsEntry = 296;
constexpr TextId PlaceEntry = 297;
constexpr MenuId ContextMenu = 380;

constexpr uint32_t ZoomMask = 0xFF;
constexpr int ZoomCount = 3;
constexpr uint32_t ZoomBit(int index) { return 1U << index; }

/// Moves the rectangle, whose size stays, until it lies on the screen: at least with its top left corner.
CRect MoveInto(const CRect& area, CRect rect)
{
    // The outer max wins, so a rectangle larger than the area keeps its top left corner visible.
    // With an area from 0 to 1920 and a width of 256, a left edge of 1800 becomes 1664.
    rect.PlaceAt(std::max(area.left, std::min(rect.left, area.right - rect.Width())),
                 std::max(area.top, std::min(rect.top, area.bottom - rect.Height())));
    return rect;
}

} // namespace

CZoomWnd::CZoomWnd(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CZoomWnd>(*this, [this](Ui::CZoomWnd& form) {
        form.frame->SetPaintWindow(this);
        frame = form.frame;
    });
}

CZoomWnd::~CZoomWnd()
{
    // This has to happen here: in the base destructor, virtual calls no longer reach the
    // OnShowWindow of this class, which writes the profile.
    if (IsVisible())
        ShowWindow(show::Hide); // keeps its place
}

QWidget* CZoomWnd::GetCanvas() const { return frame; }

void CZoomWnd::OnInitDialog()
{
    CDialog::OnInitDialog();
    widget->setWindowFlags(Qt::Tool);
    widget->setAttribute(Qt::WA_ShowWithoutActivating);
    RouteQtEvents({QEvent::Show, QEvent::Hide});
    RouteQtEvents({QEvent::MouseButtonPress}, frame);
}

void CZoomWnd::SetView(ScanViewPainter* newPainter)
{
    if (std::exchange(painter, newPainter) != newPainter)
        Invalidate();
}

void CZoomWnd::OnDraw(CDC& context)
{
    if (painter)
        painter->DrawScanView(context);
}

/// Keys are for the score, also after a click on this window.
void CZoomWnd::Refresh()
{
    CWnd* mainWindow = GetMainWindow();
    // Focus is handed back only when this window has it, so a refresh does not pull the main
    // window in front of another program.
    if (widget && widget->isActiveWindow() && mainWindow && mainWindow->GetWidget())
        mainWindow->GetWidget()->activateWindow();
    Invalidate();
}

// The page image

bool CZoomWnd::SetImage(const CString& path, int page)
{
    if (!imagePath.IsEmpty() && page == imagePage && SamePath(path, imagePath))
        return false;
    ClearImage();
    // Remembered before the load is tried, so a page that failed to load is not tried again until
    // ClearImage or another page comes between.
    imagePath = path;
    imagePage = page;
    if (gear.LoadPage(path, page) != 0)
        return false;
    gear.MakePixelsSquare();
    return true;
}

void CZoomWnd::ClearImage()
{
    gear.ReleaseImages();
    imagePath.Clear();
    // Marks the bitmap as stale. Without this, GetZoomedBitmap would return the old page when the
    // new one is asked for at the same percentage.
    zoomedPercent = 0;
}

const CGear* CZoomWnd::GetLoadedImage() const { return gear.HasPixelData() ? &gear : nullptr; }

const CBitmap* CZoomWnd::GetZoomedBitmap(int percent)
{
    if (!gear.HasPixelData())
        return nullptr;
    if (std::exchange(zoomedPercent, percent) != percent) {
        const ToolkitImage& page = gear.GetPage();
        const CSize size = gear.GetImageSize();
        // A page 2480 pixels wide becomes 1240 wide at 50 percent. The rows fill the block from
        // bitsOffset to its end, hence the byte count.
        zoomedBitmap.CreateFromBits1(ScaleRounded(size.cx, percent, 100), ScaleRounded(size.cy, percent, 100), size.cx,
                                     size.cy, ImageBits(page), page.dib.size() - page.bitsOffset, true, true);
    }
    return &zoomedBitmap;
}

// What is shown of it

void CZoomWnd::SetViewPoint(CPoint point)
{
    viewPoint = point;
    Refresh();
}

int CZoomWnd::GetZoomPercent() const
{
    // Index 1 gives 50 and index 2 gives 25. The initial flags 0x10102 have 2 in the low byte,
    // which is ZoomBit(1), so 50 percent. Any other low byte counts as 100.
    for (int index = 1; index < ZoomCount; ++index)
        if ((flags & ZoomMask) == ZoomBit(index))
            return 100 >> index;
    return 100;
}

int CZoomWnd::ZoomIndexOfCommand(uint32_t command)
{
    const int index = int(command) - int(commands::ScanViewZoomNormal);
    return index >= 0 && index < ZoomCount ? index : -1;
}

bool CZoomWnd::IsZoomSet(int index) const { return index >= 0 && (flags & ZoomMask) == ZoomBit(index); }

void CZoomWnd::SetZoomMode(int index)
{
    if (index < 0 || index >= ZoomCount)
        return;
    // Clears the whole low byte first, since IsZoomSet compares it with a single bit.
    flags = (flags & ~ZoomMask) | ZoomBit(index);
    Refresh();
}

void CZoomWnd::SetOptionBits(uint32_t mask, uint32_t bits)
{
    // The zoom byte is taken out of the mask, so options cannot disturb it. With mask 0x300 and
    // bits 0x200, flags of 0x10102 become 0x10202.
    mask &= ~ZoomMask;
    flags = (flags & ~mask) | (bits & mask);
}

// The window

void CZoomWnd::OnShowWindow(bool shown, uint32_t reason)
{
    CDialog::OnShowWindow(shown, reason);
    if (shown) {
        RestorePlace();
        return;
    }
    // Without its frame, of which nothing is known yet when the window gets its place again.
    WriteProfileRectById(PlaceEntry, CRect::FromQRect(widget->geometry()));
    WriteProfileIntById(FlagsEntry, int(flags));
}

void CZoomWnd::RestorePlace()
{
    constexpr int Side = 256;
    constexpr int FromTop = 100;
    const CRect area = GetAvailableScreenRect();
    CRect place(CPoint(area.right - Side, area.top + FromTop), CSize(Side, Side));
    ReadProfileRectById(PlaceEntry, place);
    // The stored place may come from a larger screen, so it is moved into the present one.
    widget->setGeometry(MoveInto(area, place).ToQRect());
    flags = uint32_t(ReadProfileIntById(FlagsEntry));
}

void CZoomWnd::OnClose()
{
    // With a painter the window does not hide itself but leaves that to the handler of the
    // command.
    if (painter)
        GetAcceleratorManager().PostCommand(commands::ScanViewWindow);
    else
        ShowWindow(show::Hide);
}

void CZoomWnd::OnRightButtonDown(uint32_t, CPoint point)
{
    CMenu menu;
    LoadMenuById(menu, ContextMenu);
    menu.TrackPopup(MapPointToScreen(point));
}

} // namespace vx
