/*
 * Reduces a bilevel page to a grey bitmap, by counting the ink in square blocks of pixels, and
 * draws it centred in the control with an optional selection frame. All functions that show a page
 * end in Show, which replaces the bitmap and, through BuildPreviewBitmap, the scale.
 * DetectContentRect searches the kept page at full size and divides the result by that scale, so
 * the page shown last must be the kept one.
 */
#include "ImageEditor/PreviewWnd.h"

#include "Framework/GDI/DC.h"
#include "Framework/GDI/Pen.h"
#include "Framework/Windows/VXQtPaintFrame.h"
#include "ImageEditor/BitRow.h"

#include <QLabel>

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr ColorRef FrameColour = 0x7D0000;
constexpr int FrameWidth = 2;
constexpr int InvertingMode = 6;

// Finding the printed part of a page
constexpr double LeastContentShare = 0.005; // of a band's pixels; less is dust, and nearly all is the scanner's lid
constexpr int BandWidth = 8;
constexpr int LeastContentRows = 7; // one after the other; fewer are a scratch
constexpr int PageSidesPerMargin = 32;

// Starts from the quotients rounded down and goes up until both sides fit. A page of 2480 x 3508
// in a room of 200 x 280 starts at 12, which leaves a width of 206, and ends at 13 with 190 x 269.
// Neither side of the room may be 0; Show sees to that.
int FindScale(CSize page, CSize room)
{
    int scale = std::max({page.cx / room.cx, page.cy / room.cy, 1});
    while (page.cx / scale > room.cx || page.cy / scale > room.cy)
        ++scale;
    return scale;
}

int CountSetBits(const ToolkitImage& page, const CRect& area)
{
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y)
        count += CountBits(ImageRow(page, y), area.left, area.right);
    return count;
}

/// Lifts the faint tones, so that staff lines are still seen.
uint8_t GreyOfDarkness(int darkness, int darkest)
{
    // The lightest block becomes 255 and the darkest 0. Squaring darkens what lies between: half
    // the greatest darkness gives 64, not 128. A page without ink has darkest 0 and stays white.
    const double light = darkest == 0 ? 1 : 1 - double(darkness) / darkest;
    return uint8_t(255 - int(255 * (1 - light * light)));
}

bool HasContent(const ToolkitImage& page, const CRect& area)
{
    // In a row of 2000 pixels, content means more than 10 and fewer than 1990 set bits. Since the
    // limits are symmetrical, it does not matter whether set bits are paper or ink.
    const double share = CountSetBits(page, area) / (double(area.Width()) * area.Height());
    return share > LeastContentShare && share < 1 - LeastContentShare;
}

/// Walks from the first row to the end, in either direction. Returns the row that completes a run of content rows.
std::optional<int> FindContentRow(const ToolkitImage& page, const CRect& area, int first, int end)
{
    // One row without content starts the count again. If content begins in row 100, a walk
    // downwards returns 106, so the edge lies six rows inside the content; DetectContentRect adds
    // a margin afterwards.
    int run = 0;
    for (int y = first; y != end; y += first < end ? 1 : -1) {
        run = HasContent(page, {area.left, y, area.right, y + 1}) ? run + 1 : 0;
        if (run == LeastContentRows)
            return y;
    }
    return {};
}

/// Shrinks the area to what has content. Returns whether that changed it.
bool RefineContentRect(const ToolkitImage& page, CRect& area)
{
    if (area.IsEmpty())
        return false;
    // Upright strips over the full height of the area. A rest at the right that is narrower than a
    // band is not looked at.
    std::vector<int> bands;
    for (int x = area.left; x + BandWidth <= area.right; x += BandWidth)
        if (HasContent(page, {x, area.top, x + BandWidth, area.bottom}))
            bands.push_back(x);
    if (bands.empty())
        return false;
    // The right edge is where the last band begins, so a single band makes an empty rectangle. So
    // does a missing run of rows, which puts the bottom at 0.
    const CRect found(bands.front(), FindContentRow(page, area, area.top, area.bottom).value_or(0), bands.back(),
                      FindContentRow(page, area, area.bottom - 1, area.top).value_or(0));
    // An empty result leaves the area untouched, because the exchange is then not reached.
    return !found.IsEmpty() && std::exchange(area, found) != found;
}

} // namespace

void CPreviewWnd::OnWidgetAttached()
{
    CStatic::OnWidgetAttached();
    // A label needs nothing here, since Show hands it the pixmap.
    if (auto* frame = qobject_cast<VXQtPaintFrame*>(widget))
        frame->SetPaintWindow(this);
}

bool CPreviewWnd::ShowHolderImage(const CGear& holder, bool keepCopy)
{
    return ShowToolkitImage(&holder.GetPage(), keepCopy);
}

bool CPreviewWnd::ShowToolkitImage(const ToolkitImage* image, bool keepCopy)
{
    // A page that cannot be shown leaves the kept one as it was.
    if (!Show(image, Ink::ClearBits))
        return false;
    if (keepCopy) {
        keptPage.SetPageImage(*image);
        keptPage.FitToWindow({GetClientArea().Width(), GetClientArea().Height()});
    }
    return true;
}

bool CPreviewWnd::ShowBilevelImage(const ToolkitImage* image) { return Show(image, Ink::SetBits); }

bool CPreviewWnd::ShowImageFile(const CString& path, int pageNumber)
{
    CGear holder;
    if (!path.IsEmpty())
        holder.LoadPage(path, pageNumber);
    // Show reduces both directions by the same scale, so oblong pixels would distort the page.
    holder.MakePixelsSquare();
    return ShowHolderImage(holder, false);
}

bool CPreviewWnd::Show(const ToolkitImage* page, Ink ink)
{
    // Emptied first, because BuildPreviewBitmap can also return without making a bitmap.
    bitmap = CBitmap();
    if (page != nullptr && ImageBitCount(*page) == 1 && !GetClientArea().IsEmpty())
        BuildPreviewBitmap(*page, ink);
    if (QLabel* label = GetLabel())
        label->setPixmap(bitmap.HasPixmap() ? *bitmap.GetPixmap() : QPixmap());
    Invalidate();
    return bitmap.HasPixmap();
}

void CPreviewWnd::BuildPreviewBitmap(const ToolkitImage& page, Ink ink)
{
    const CRect room = GetClientArea();
    scale = FindScale({ImageWidth(page), ImageHeight(page)}, {room.Width(), room.Height()});
    const int width = ImageWidth(page) / scale, height = ImageHeight(page) / scale;
    const int firstRow = ImageHeight(page) - height * scale; // what does not fill a block is left out at the top
    // In 64 bits, since a count times 255 no longer fits into 32 bits once a block has sides of
    // 2902 pixels.
    const int64_t blockSize = int64_t(scale) * scale;

    std::vector<uint8_t> pixels;
    pixels.reserve(size_t(width) * height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int64_t set = CountSetBits(page, {CPoint(x * scale, firstRow + y * scale), CSize(scale, scale)});
            // The share of ink, from 0 to 255: with a scale of 4, a block with 4 ink pixels of 16
            // gives 63.
            pixels.push_back(uint8_t((ink == Ink::SetBits ? set : blockSize - set) * 255 / blockSize));
        }
    // A very long, narrow page can have a side shorter than one block. Then there is no greatest
    // element to read below.
    if (pixels.empty())
        return;
    const int darkest = *std::max_element(pixels.begin(), pixels.end());
    for (uint8_t& pixel : pixels)
        pixel = GreyOfDarkness(pixel, darkest);
    bitmap.CreateFromGray8(width, height, pixels.data(), pixels.size());
}

CPoint CPreviewWnd::GetOffset() const
{
    const CRect room = GetClientArea();
    return {(room.Width() - GetPreviewSize().cx) / 2, (room.Height() - GetPreviewSize().cy) / 2};
}

void CPreviewWnd::OnDraw(CDC& context)
{
    if (!bitmap.HasPixmap())
        return;
    if (inverted)
        context.SetRasterOperation(InvertingMode);
    context.DrawBitmap({GetOffset(), GetPreviewSize()}, bitmap);
    if (selectionFrame == CRect())
        return;
    CPen pen(PenSolid, FrameWidth, FrameColour);
    // The pen ends with this function, so the former one has to be selected again before that.
    CPen* const former = context.SelectPen(&pen);
    const CRect frame = selectionFrame.Moved(GetOffset());
    context.MoveTo(frame.left, frame.top);
    context.LineTo(frame.right, frame.top);
    context.LineTo(frame.right, frame.bottom);
    context.LineTo(frame.left, frame.bottom);
    context.LineTo(frame.left, frame.top);
    context.SelectPen(former);
}

bool CPreviewWnd::DetectContentRect(CRect& content) const
{
    content = {};
    if (!keptPage.HasPixelData())
        return false;
    const CSize size = keptPage.GetImageSize();
    CRect area(0, 0, size.cx - 1, size.cy - 1);
    if (RefineContentRect(keptPage.GetPage(), area))
        RefineContentRect(keptPage.GetPage(), area); // without the dark border, fainter content shows
    // In pixels of the page: 77 for one of 2480 x 3508. With a scale of 13, a left edge at 300
    // becomes (300 - 77) / 13 = 17 in the preview. The limits below keep the margin within the
    // page.
    const int margin = std::min(size.cx, size.cy) / PageSidesPerMargin;
    content = {std::max(area.left - margin, 0) / scale, std::max(area.top - margin, 0) / scale,
               std::min(area.right + margin, size.cx - 1) / scale, std::min(area.bottom + margin, size.cy - 1) / scale};
    return !content.IsEmpty();
}

} // namespace vx
