/*
 * Zooms a scrolling view around a point of its contents. The wheel, a drawn rectangle and the zoom
 * commands work out a factor and a centre in logical units, and end in CenterOnLogicalPoint(),
 * which sets the factor, has the contents updated and then scrolls. The factor divided by 100
 * gives the pixels of a logical unit, so callers take the visible centre while the old factor
 * still holds. The percent that the user reads is the factor times a scale from the settings.
 */
#include "Framework/Document/ScrollZoomView.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/Commands.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vx {

namespace {

constexpr double WheelStep = 1.189207115002721;  ///< four of them double the size
constexpr double ClickStep = 1.4142135623730951; ///< two of them do

/// Of the commands from commands::Zoom8 on.
constexpr int Percents[] = {8, 10, 12, 14, 16, 20, 25, 33, 50, 100, 200, 400, 800, 1600};
// The command ids from Zoom8 to Zoom1600 must follow one another in the order of Percents, as
// PercentOf() uses the distance from Zoom8 as its index.
constexpr bool IsPercentCommand(CommandId command)
{
    return command >= commands::Zoom8 && command <= commands::Zoom1600;
}
constexpr int PercentOf(CommandId command) { return Percents[command - commands::Zoom8]; }

CPoint Scaled(CPoint point, double scale)
{
    return {int(std::lround(point.x * scale)), int(std::lround(point.y * scale))};
}
CPoint MiddleOf(CPoint a, CPoint b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

} // namespace

void CScrollZoomView::RegisterCommands()
{
    RegisterCommandTable<CScrollZoomView>(CommandTarget::View, {{{commands::Zoom8, commands::ZoomMaximum},
                                                                 &CScrollZoomView::OnZoomCommand,
                                                                 &CScrollZoomView::ZoomCommandForScale}});
}

// The factor

void CScrollZoomView::SetZoomFactor(double factor) { zoomFactor = std::clamp(factor, SmallestZoom, LargestZoom); }

// With no settings the scale is 4.3 * 0.291 * 72, about 90.1, so a factor of 1 reads as 90
// percent. A unit other than 0 or 1 gives 0, at which ZoomCommandForScale() disables the percent
// commands.
double CScrollZoomView::GetZoomPercentScale()
{
    constexpr uint32_t DisplayUnit = 48;
    constexpr uint32_t ZoomCalibration = 49;
    constexpr double PerUnit[] = {72, 28.346456692913385}; // points in an inch, in a centimetre
    constexpr double PerPoint = 0.291;
    constexpr double UsualCalibration = 4.3;
    const IPropertiesOwner* settings = GetModuleState().settings;
    if (!settings)
        return UsualCalibration * PerPoint * PerUnit[0];
    const int unit = settings->GetPageInt(DisplayUnit);
    return unit == 0 || unit == 1 ? settings->GetPageDouble(ZoomCalibration) * PerPoint * PerUnit[unit] : 0;
}

CPoint CScrollZoomView::ToDevice(CPoint logical) const { return Scaled(logical, zoomFactor / 100); }

CPoint CScrollZoomView::GetVisibleCentre()
{
    return Scaled(GetDeviceScrollPosition() + CSize(pageSize.cx / 2, pageSize.cy / 2), 100 / zoomFactor);
}

// Zooming

void CScrollZoomView::CenterOnLogicalPoint(double zoom, CPoint point, bool byPage, bool)
{
    SetZoomFactor(zoom);
    OnDocumentUpdate(nullptr, 0, nullptr); // gives the scroll bars the new size of the contents
    const int height = byPage ? int(GetLayoutSize().cy * zoomFactor / 100) : pageSize.cy;
    // ToDevice() has to run after SetZoomFactor(), to place the point by the new, clamped factor.
    // By page, half the height of the layout is taken off, so a point halfway down the layout
    // brings its top to the top of the window.
    ScrollToPosition(ToDevice(point) - CSize(pageSize.cx / 2, height / 2));
}

void CScrollZoomView::ScrollToDevicePoint(CPoint point, bool toCorner, bool)
{
    ScrollToPosition(toCorner ? point : point - CSize(pageSize.cx / 2, pageSize.cy / 2));
}

void CScrollZoomView::ZoomByFactor(CPoint point, double factor)
{
    // The centre moves to 1 / factor of its distance from the point. With factor 2, point 100 and
    // centre 300 it becomes 50 + 150 = 200: half as many units away, at twice the pixels each.
    const CPoint centre = GetVisibleCentre();
    CenterOnLogicalPoint(zoomFactor * factor, Scaled(point, 1 - 1 / factor) + Scaled(centre, 1 / factor), false, true);
}

void CScrollZoomView::ZoomToFit(const ViewPosition& start, const ViewPosition& end, bool byPage)
{
    constexpr int ClickReach = 40;
    const CPoint middle = MiddleOf(start.logical, end.logical);
    const CSize drag = end.device - start.device;
    if (std::abs(drag.cx) <= ClickReach && std::abs(drag.cy) <= ClickReach) {
        ZoomByFactor(middle, ClickStep);
        return;
    }
    // A line without height is fitted by its width, one without width by its height
    const CSize size = end.logical - start.logical;
    // For a window of 800 by 600 and a rectangle of 10000 by 5000 units, across is 0.08 and down
    // 0.12; the smaller makes the factor 8, and both sides fit. A side of 0 divides to infinity,
    // so std::min takes the other.
    const double across = double(pageSize.cx) / std::abs(size.cx);
    const double down = double(pageSize.cy) / std::abs(size.cy);
    CenterOnLogicalPoint(std::min(across, down) * 100, {middle.x, byPage ? start.logical.y : middle.y}, byPage, true);
}

void CScrollZoomView::OnControlWheelUp()
{
    CenterOnLogicalPoint(zoomFactor * WheelStep, GetVisibleCentre(), false, true);
}

void CScrollZoomView::OnControlWheelDown()
{
    CenterOnLogicalPoint(zoomFactor / WheelStep, GetVisibleCentre(), false, true);
}

// The zoom commands

void CScrollZoomView::OnZoomCommand(uint32_t command)
{
    const auto fitLine = [this](CSize from, CSize to, bool byPage) {
        const CPoint start = GetPageLayoutSize() + from;
        const CPoint end = GetPageLayoutSize() + to;
        ZoomToFit({ToDevice(start), start}, {ToDevice(end), end}, byPage);
    };
    const CSize layout = GetLayoutSize();
    if (IsPercentCommand(command))
        CenterOnLogicalPoint(PercentOf(command) / GetZoomPercentScale(), GetVisibleCentre(), false, true);
    else if (command == commands::ZoomPageWidth)
        fitLine({0, layout.cy / 2}, {layout.cx, layout.cy / 2}, true);
    else if (command == commands::ZoomPageHeight)
        fitLine({layout.cx / 2, 0}, {layout.cx / 2, layout.cy}, false);
    else if (command == commands::ZoomMaximum)
        CenterOnLogicalPoint(LargestZoom, GetVisibleCentre(), false, true);
}

void CScrollZoomView::ZoomCommandForScale(CCmdUI* ui)
{
    if (!IsPercentCommand(ui->id)) {
        ui->SetEnabled(true);
        return;
    }
    const int percent = PercentOf(ui->id);
    const double scale = GetZoomPercentScale();
    ui->SetRadioState(std::lround(GetZoomPercent()) == percent);
    // Without settings the limits read as about 19.5 and 1271 percent: 20 to 800 are enabled, 8 to
    // 16 and 1600 are not.
    ui->SetEnabled(percent >= SmallestZoom * scale && percent <= LargestZoom * scale);
}

} // namespace vx
