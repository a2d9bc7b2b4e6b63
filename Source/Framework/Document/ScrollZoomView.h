#pragma once

#include "Framework/Document/ScrView.h"

namespace vx {

class CCmdUI;

/// A place in a zooming view's contents.
struct ViewPosition
{
    CPoint device;  ///< in pixels
    CPoint logical; ///< in the units of the document: a pixel is 100 / zoom factor of them
};

/// A scrolling view that shows its contents larger or smaller: by the zoom commands, by Control and the wheel, and by a
/// rectangle that the user has drawn. What is in the middle of the window stays there.
class CScrollZoomView : public CScrView
{
    VX_CREATABLE_CLASS(CScrollZoomView, CScrView)

public:
    static constexpr double SmallestZoom = 0.2160763888888889;
    static constexpr double LargestZoom = 14.11111111111111;

    static void RegisterCommands();

    double GetZoomFactor() const { return zoomFactor; }
    virtual void SetZoomFactor(double factor); ///< kept within the limits; changes nothing that can be seen yet

    /// What the user reads, as the settings for units and zoom say: the factor times the scale.
    double GetZoomPercent() const { return zoomFactor * GetZoomPercentScale(); }
    static double GetZoomPercentScale();

    // Where the contents lie, in logical units
    virtual CSize GetLayoutSize() { return {}; }
    virtual CPoint GetPageLayoutSize() { return {}; } ///< its top left corner

    // Zooming. With byPage the height of the layout counts, not that of the window: its top becomes visible. A view
    // with a partner takes that along when mirror is on.

    virtual void CenterOnLogicalPoint(double zoom, CPoint point, bool byPage, bool mirror);
    /// Fits a rectangle, or a line, into the window. One that is too small to be meant is a click: a step closer to it.
    virtual void ZoomToFit(const ViewPosition& start, const ViewPosition& end, bool byPage);
    virtual void ZoomByFactor(CPoint point, double factor); ///< the point stays where it is in the window

    /// Brings the point to the middle of the window, or to its top left corner.
    virtual void ScrollToDevicePoint(CPoint point, bool toCorner, bool mirror);

    // The zoom commands
    virtual void OnZoomCommand(uint32_t command);
    virtual void ZoomCommandForScale(CCmdUI* ui);

protected:
    void OnControlWheelUp() override;
    void OnControlWheelDown() override;

private:
    CPoint ToDevice(CPoint logical) const;
    CPoint GetVisibleCentre(); ///< in logical units

    double zoomFactor = 1;
};

} // namespace vx
