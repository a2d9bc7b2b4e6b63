#pragma once

#include "Framework/Document/ScrView.h"

namespace vx {

/// A scrolling view with page steps of its own, which can centre contents that are smaller than the window.
class CScrollView : public CScrView
{
    VX_CLASS(CScrollView, CScrView)

public:
    /// A page that is not given is a tenth of the contents, a line a tenth of a page.
    void SetScrollSizes(CSize contents, CSize page = {}, CSize line = {});

    CPoint GetDeviceScrollPosition() override; ///< negative in a direction in which the contents are centred
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;

protected:
    CSize GetPageStep() override { return pageStep; }

    bool centred = false;

private:
    CSize pageStep;
};

} // namespace vx
