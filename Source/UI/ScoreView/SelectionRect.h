#pragma once

#include "Framework/Document/ScrollZoomView.h"

#include <set>
#include <utility>

namespace vx {

class SystemLine;

struct LineCorner
{
    const SystemLine* line;
    CPoint corner;
};

/// The rubber band, from where the button went down to where the mouse is now.
class CSelectionRect
{
public:
    explicit CSelectionRect(const ViewPosition& position) : start(position), end(position) {}

    const ViewPosition& GetStart() const { return start; }
    const ViewPosition& GetEnd() const { return end; }
    void Update(const ViewPosition& position) { end = position; }

    bool IsUpward() const { return end.device.y < start.device.y; }
    bool IsClick() const { return GetDeviceRect().Width() <= 3 && GetDeviceRect().Height() <= 3; }
    /// Over several lines a frame holds the music from one of its corners to the other, like a text that is marked.
    /// Returns the two in the order of the music, each with the one of these lines at which it lies. Where pages lie
    /// side by side, the frame meets many lines that do not stand between them.
    std::pair<LineCorner, LineCorner> FindCorners(const std::set<const SystemLine*>& lines) const;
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
