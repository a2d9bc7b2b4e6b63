/*
 * Turns layout positions into window pixels and back, to paint a strip with page, scale and
 * markers and to let the mouse move a marker along it. SetPage supplies the offset and zoom on
 * which painting, hit testing and dragging all depend, so it has to come before them. A drag runs
 * from BeginDrag through Drag to EndDrag and is remembered by the marker's id alone. Painting only
 * reads this state.
 */
#include "UI/ScoreView/ScoreRuler.h"

#include "Score/ProgramSettings.h"
#include "Score/ScoreUnits.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPalette>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// In pixels. Across the strip they count from its outer edge.
constexpr int GripReach = 5;
constexpr int PageBarTop = 3, PageBarBottom = 17;
constexpr int LeastLabelDistance = 30;
constexpr int LabelHeight = 10;

struct HandleColours
{
    // Written without alpha, which QColor ignores when it is built from a QRgb, so the handles
    // come out opaque.
    QRgb fill, light, dark;
};
/// In the order of RulerMarker::Shape.
constexpr HandleColours ColoursOfHandles[] = {
    {0x00C400, 0x00FF00, 0x008000},
    {0xFF0000, 0xFFCCCC, 0x330000},
    {0x0000FF, 0xCCCCFF, 0x000033},
};

// Layout units in a centimetre or an inch. The setting is read anew at each call, so a change
// shows at the next painting.
double GetUnitLength()
{
    const bool metric = ProgramSettings().GetPageInt(app_setting::PageUnits) == app_setting::Centimetres;
    return metric ? 10 * UnitsPerMillimetre : UnitsPerInch;
}

} // namespace

// The zoom must be above zero, because Drag and PaintScale divide by it.
void ScoreRuler::SetPage(int start, int length, double zoomFactor)
{
    pageStart = start;
    pageLength = length;
    zoom = zoomFactor;
}

void ScoreRuler::AddMarker(RulerMarker marker)
{
    marker.position = std::max(marker.position, 0);
    markers.push_back(marker);
}

// Dragging

void ScoreRuler::BeginDrag(CPoint point)
{
    const int along = vertical ? point.y : point.x, across = vertical ? point.x : point.y;
    const auto edge = across < Thickness / 2 ? RulerMarker::Edge::Outer : RulerMarker::Edge::Inner;
    // A press that hits nothing must leave no earlier marker in the drag.
    draggedMarker = 0;
    for (const RulerMarker& marker : markers) { // the last one is painted on top
        if (marker.edge == edge && std::abs(ToWindow(marker.position) - along) < GripReach) {
            draggedMarker = marker.id;
            positionBeforeDrag = marker.position;
        }
    }
}

// Looks the marker up by id each time, since a pointer kept during the drag would dangle once the
// vector is cleared or grows. Ids must therefore be unique. The result is null when no drag is on
// or the marker has gone.
RulerMarker* ScoreRuler::FindDraggedMarker()
{
    const auto found = std::find_if(markers.begin(), markers.end(),
                                    [this](const RulerMarker& marker) { return marker.id == draggedMarker; });
    return found != markers.end() ? &*found : nullptr;
}

// The reverse of ToWindow: with the page at pixel 40 and a zoom of 50, pixel 90 gives (90 - 40) *
// 100 / 50 = 100 units. Points before the page give 0.
void ScoreRuler::Drag(CPoint point)
{
    if (RulerMarker* marker = FindDraggedMarker())
        marker->position = std::max(int(((vertical ? point.y : point.x) - pageStart) * 100 / zoom), 0);
}

std::optional<RulerMarker> ScoreRuler::EndDrag()
{
    const RulerMarker* marker = FindDraggedMarker();
    // Only after the lookup, which needs the id.
    draggedMarker = 0;
    return marker != nullptr && marker->position != positionBeforeDrag ? std::optional(*marker) : std::nullopt;
}

// Painting. It is all done as for the horizontal ruler; for the other one the painter exchanges x and y.

void ScoreRuler::Paint(QPainter& painter, CSize window) const
{
    const QPalette colours = QGuiApplication::palette();
    const int length = vertical ? window.cy : window.cx;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, false);
    if (vertical)
        painter.setTransform(QTransform(0, 1, 1, 0, 0, 0), true);

    painter.fillRect(0, 0, length, Thickness, colours.button());
    painter.fillRect(0, 0, length, 1, colours.light());
    painter.fillRect(Thickness - 1, Thickness - 1, length, 1, colours.mid());
    // Set after the background is filled, so that this still covers the first stretch of the
    // strip, while page, scale and markers stay out of it.
    painter.setClipRect(Thickness, 0, length, Thickness, Qt::IntersectClip);

    const QRect page(QPoint(pageStart, PageBarTop), QPoint(ToWindow(pageLength), PageBarBottom));
    painter.fillRect(page, colours.dark());
    painter.fillRect(page.adjusted(1, 1, -1, -1), colours.base());
    PaintScale(painter, length);
    for (const RulerMarker& marker : markers)
        PaintMarker(painter, marker);
    painter.restore();
}

void ScoreRuler::PaintScale(QPainter& painter, int length) const
{
    const double unit = GetUnitLength() * zoom / 100;
    // Labels skip units until they are at least 30 pixels apart: a unit of 12 pixels gives ceil(30
    // / 12) = 3, so the labels read 0, 3, 6 and stand 36 pixels apart.
    const int unitsPerLabel = int(std::ceil(LeastLabelDistance / unit));
    const double distance = unitsPerLabel * unit;
    const QColor ink = QGuiApplication::palette().color(QPalette::Text);
    QFont font = QGuiApplication::font();
    font.setPixelSize(LabelHeight);
    painter.setFont(font);
    painter.setPen(ink);

    // Starts with the label at or before the window's edge and goes one past its end, as labels
    // and quarter ticks reach beyond their own position. Before the page the labels are negative
    // and are painted without their sign.
    for (int label = int(std::floor(-pageStart / distance)); pageStart + (label - 1) * distance < length; ++label) {
        const double x = pageStart + label * distance;
        for (int quarter = 1; quarter < 4 && unitsPerLabel == 1; ++quarter) {
            const int reach = quarter == 2 ? 2 : 1;
            painter.fillRect(int(x + quarter * distance / 4), Thickness / 2 - reach, 1, 2 * reach + 1, ink);
        }
        painter.save();
        painter.translate(std::floor(x), Thickness / 2);
        if (vertical)
            painter.scale(-1, 1); // so that the numbers are turned, not mirrored
        painter.drawText(QRect(-LeastLabelDistance, -Thickness / 2, 2 * LeastLabelDistance, Thickness), Qt::AlignCenter,
                         QString::number(std::abs(label) * unitsPerLabel));
        painter.restore();
    }
}

void ScoreRuler::PaintMarker(QPainter& painter, const RulerMarker& marker) const
{
    painter.save();
    painter.translate(ToWindow(marker.position) + 0.5, 0.5);
    // Flips the handle across the strip, so that it hangs from the inner edge and points to the
    // middle.
    if (marker.edge == RulerMarker::Edge::Inner)
        painter.setTransform(QTransform(1, 0, 0, -1, 0, Thickness - 1), true);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::black);
    if (marker.shape == RulerMarker::Shape::Plain) {
        painter.setBrush(QColor(Qt::lightGray));
        painter.drawRect(-1, 2, 2, 5);
        painter.drawRect(-5, 2, 10, 2);
    }
    else {
        // The shape is the index here, so a new coloured shape needs its row in the table, and
        // Plain must stay behind them all.
        const HandleColours& colours = ColoursOfHandles[size_t(marker.shape)];
        painter.setBrush(QColor(colours.fill));
        painter.drawPolygon(QPolygon({{0, 9}, {-5, 4}, {-5, 2}, {5, 2}, {5, 4}}));
        painter.setPen(QColor(colours.light));
        painter.drawPolyline(QPolygon({{-1, 7}, {-4, 4}, {-4, 3}, {3, 3}}));
        painter.setPen(QColor(colours.dark));
        painter.drawPolyline(QPolygon({{4, 3}, {4, 4}, {0, 8}}));
    }
    painter.restore();
}

} // namespace vx
