#pragma once

#include "Framework/Document/ScrollZoomView.h"

namespace vx {

/// The rubber band, from where the button went down to where the mouse is now.
class CSelectionRect
{
public:
    explicit CSelectionRect(const ViewPosition& position) : start(position), end(position) {}

    const ViewPosition& GetStart() const { return start; }
    const ViewPosition& GetEnd() const { return end; }
    void Update(const ViewPosition& position) { end = position; }

    bool IsUpward() const { return end.device.y < start.device.y; }
    CRect GetDeviceRect() const { return Between(start.device, end.device); }
    CRect GetLayoutRect() const { return Between(start.logical, end.logical); }

private:
    static CRect Between(CPoint a, CPoint b)
    {
        CRect rect(a, b);
        rect.Normalize();
        return rect;
    }

    ViewPosition start;
    ViewPosition end;
};

} // namespace vx
