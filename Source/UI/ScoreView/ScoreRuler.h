#pragma once

#include "Framework/Core/Geometry.h"

#include <optional>
#include <vector>

class QPainter;

namespace vx {

/// Something on a ruler that the user can drag.
struct RulerMarker
{
    enum class Edge
    {
        Outer, ///< The half of the strip that lies away from the score.
        Inner
    };
    enum class Shape
    {
        Green,
        Red,
        Blue,
        Plain ///< A tick in place of a coloured handle.
    };

    int id = 0;       ///< Not 0.
    int position = 0; ///< In layout units from the edge of the page.
    Edge edge = Edge::Outer;
    Shape shape = Shape::Green;
};

/// The strip along the top or the left of a score: the current page as a white bar, a scale, and markers. Points are
/// those of the window.
class ScoreRuler
{
public:
    static constexpr int Thickness = 20;

    explicit ScoreRuler(bool vertical) : vertical(vertical) {}

    /// Where the page begins in the window, how long it is in layout units, and the pixels for 100 of those.
    void SetPage(int start, int length, double zoomFactor);

    const std::vector<RulerMarker>& GetMarkers() const { return markers; }
    void ClearMarkers() { markers.clear(); }
    void AddMarker(RulerMarker marker);
    int ToWindow(int position) const { return pageStart + int(position * zoom / 100); }

    void BeginDrag(CPoint point); ///< Of the marker there, if there is one.
    bool IsDragging() const { return draggedMarker != 0; }
    void Drag(CPoint point);
    std::optional<RulerMarker> EndDrag(); ///< Returns the marker, if it has moved.

    void Paint(QPainter& painter, CSize window) const;

private:
    RulerMarker* FindDraggedMarker();
    void PaintScale(QPainter& painter, int length) const;
    void PaintMarker(QPainter& painter, const RulerMarker& marker) const;

    const bool vertical;
    int pageStart = 0;
    int pageLength = 0;
    double zoom = 1;
    std::vector<RulerMarker> markers;
    int draggedMarker = 0;
    int positionBeforeDrag = 0;
};

} // namespace vx
