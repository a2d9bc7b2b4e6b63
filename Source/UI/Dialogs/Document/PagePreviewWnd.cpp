/*
 * Draws a sheet scaled to fit the window, centred, with a shadow and four margin lines. Drawing
 * and the conversion of pointer positions share GetPageRect and GetScale, so a point on the drawn
 * sheet maps back to the matching place on the page.
 */
#include "UI/Dialogs/Document/PagePreviewWnd.h"

#include "Framework/GDI/DC.h"

#include <algorithm>

namespace vx {

void CPagePreviewWnd::SetPage(const PageFormat& format)
{
    page = format;
    Invalidate();
}

double CPagePreviewWnd::GetScale() const
{
    constexpr double ShareOfWindow = 0.95;
    const CRect area = GetClientArea();
    // The tighter direction decides: a page of 1000 by 2000 in a window of 200 by 200 gets 0.95 *
    // 0.1 pixels per unit. Both page sides must be above 0.
    return ShareOfWindow * std::min(double(area.Width()) / page.width, double(area.Height()) / page.height);
}

CRect CPagePreviewWnd::GetPageRect() const
{
    const CRect area = GetClientArea();
    const int width = int(page.width * GetScale());
    const int height = int(page.height * GetScale());
    const int left = (area.Width() - width) / 2;
    const int top = (area.Height() - height) / 2;
    return {left, top, left + width, top + height};
}

CPoint CPagePreviewWnd::ClientToPage(CPoint point) const
{
    const CRect sheet = GetPageRect();
    // Points outside the sheet are not limited: they give negative values or values beyond the
    // page.
    return {int((point.x - sheet.left) / GetScale()), int((point.y - sheet.top) / GetScale())};
}

void CPagePreviewWnd::OnDraw(CDC& device)
{
    constexpr ColorRef White = 0xFFFFFF;
    constexpr ColorRef Grey = 0xDCDCDC;
    constexpr ColorRef Black = 0;
    constexpr int ShadowOffset = 4;
    const CRect sheet = GetPageRect();
    const int width = sheet.Width();
    const int height = sheet.Height();
    // The order matters, as each fill covers part of the one before: what stays visible is a strip
    // of shadow and a black border one pixel wide.
    device.FillAreaColor(sheet.left + ShadowOffset, sheet.top + ShadowOffset, width, height, Grey);
    device.FillAreaColor(sheet.left - 1, sheet.top - 1, width + 2, height + 2, Black);
    device.FillRectColor(sheet, White);

    // Keeps lines on the sheet even for negative margins or ones wider than the page.
    const auto toPixel = [&](int32_t length, int side) { return std::clamp(int(length * GetScale()), 0, side - 1); };
    for (const int32_t x : {page.leftMargin, page.width - page.rightMargin})
        device.FillAreaColor(sheet.left + toPixel(x, width), sheet.top, 1, height, Grey);
    for (const int32_t y : {page.topMargin, page.height - page.bottomMargin})
        device.FillAreaColor(sheet.left, sheet.top + toPixel(y, height), width, 1, Grey);
}

} // namespace vx
