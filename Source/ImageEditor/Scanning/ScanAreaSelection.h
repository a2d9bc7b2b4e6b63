#pragma once

#include "Framework/Core/Geometry.h"

#include <optional>

namespace vx {

/// The frame on the preview of a scan, in pixels of the preview. The user draws it, and drags its edges and corners.
/// It only shows where the music is: scans always take the whole bed.
class ScanAreaSelection
{
public:
    CRect rect; ///< Its sides may stand the wrong way round during a drag.

    void BeginDrag(CPoint point); ///< Takes the edges that are near the point; away from all it begins a new frame.
    void Drag(CPoint point);
    void EndDrag(CPoint point);
    bool IsDragging() const { return draggedEdges.has_value(); }

    int32_t CursorAt(CPoint point) const; ///< The id of the cursor that tells what a drag does.

private:
    int HitTestSelection(CPoint point) const;

    std::optional<int> draggedEdges; ///< A bit for each; none is set while a new frame is drawn.
};

} // namespace vx
