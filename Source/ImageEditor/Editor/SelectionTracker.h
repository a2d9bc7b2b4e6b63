#pragma once

#include "Framework/Core/Geometry.h"

class QPainter;

namespace vx {

/// The rubber band of the image editor: a rectangle that the user draws, resizes and moves, or the two ends of a line.
class SelectionTracker
{
public:
    enum class Hit
    {
        Outside,
        Inside,
        Left,
        Right,
        Top,
        Bottom,
        TopLeft,
        BottomRight,
        TopRight,
        BottomLeft
    };

    /// As a line it goes from (left, top) to (right, bottom). During a drag its sides may stand the wrong way round.
    CRect rect;
    CRect GetNormalized() const;

    Hit HitTest(CPoint point) const; ///< During a drag it is the part that is dragged.
    static int32_t CursorOf(Hit hit);

    void Track(CPoint start, Hit hit); ///< Begins a drag; from outside it draws a new rectangle.
    void Drag(CPoint point);
    bool EndTrack(bool normalize); ///< Returns false when the normalised rectangle is empty.
    bool IsTracking() const { return dragged != Hit::Outside; }

    void DrawOutline(QPainter& painter) const; ///< Seen on black as on white.

private:
    CPoint lastPoint;
    Hit dragged = Hit::Outside;
};

} // namespace vx
