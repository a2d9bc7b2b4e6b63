/*
 * Turns bars, lines, curves and texts into fills and text calls on the painter of a device
 * context. Colour and origin are copied when the ink is made, so later changes to the context do
 * not reach it, and coordinates are relative to that origin. Level and upright bars end in
 * FillBox, which works on whole pixels; polygons, strokes, curves and text symbols become paths
 * that end in FillPath, which smooths. The painter is borrowed: what is changed for smoothing,
 * clipping and the pen is put back afterwards.
 */
#include "Score/Drawing/Ink.h"

#include "Framework/GDI/DC.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Drawing/SymbolsInText.h"

#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr double CurveEndShare = 0.3125; // of a curve's thickness, at its ends
constexpr double ThinnestCurveEnd = 0.7; // pixels; thinner ends fade away
constexpr double CurveSectionLength = 3; // pixels
constexpr double FewestCurveSections = 12;
constexpr double MostCurveSections = 120;

/// Switches antialiasing on while it lives.
class Smooth
{
public:
    explicit Smooth(QPainter& painter) : painter(painter), before(painter.testRenderHint(QPainter::Antialiasing))
    {
        painter.setRenderHint(QPainter::Antialiasing);
    }
    // Restores the earlier setting instead of switching off, so a painter that was already
    // smoothing goes on doing so.
    ~Smooth() { painter.setRenderHint(QPainter::Antialiasing, before); }
    Smooth(const Smooth&) = delete;
    Smooth& operator=(const Smooth&) = delete;

private:
    QPainter& painter;
    bool before;
};

QPointF PointOnCurve(const std::array<QPointF, 4>& p, double t)
{
    const double s = 1 - t;
    return s * s * s * p[0] + 3 * s * s * t * p[1] + 3 * s * t * t * p[2] + t * t * t * p[3];
}

double Length(QPointF vector) { return std::hypot(vector.x(), vector.y()); }

/// Of length 1. Measured over a short stretch, because a curve has no tangent where a control point lies on its end.
QPointF NormalOfCurve(const std::array<QPointF, 4>& points, double t)
{
    // The stretch is cut off at the ends of the curve: at t = 0 it runs from 0 to 0.001, at t = 1
    // from 0.999 to 1.
    constexpr double Stretch = 0.001;
    const QPointF along =
        PointOnCurve(points, std::min(1.0, t + Stretch)) - PointOnCurve(points, std::max(0.0, t - Stretch));
    const double length = Length(along);
    // The direction is turned by a quarter: (1, 0) gives (0, -1), which is up on the page. The
    // same vector serves where the points coincide, which avoids a division by zero.
    return length > 0 ? QPointF(along.y(), -along.x()) / length : QPointF(0, -1);
}

} // namespace

Ink::Ink(const CDC& dc)
    : painter(*dc.GetPainter()), colour(QColorFromColorRef(dc.GetTextColour())), origin(dc.GetOrigin().ToQPoint())
{}

// Restores once, matching the single save in ClipToColumns.
Ink::~Ink()
{
    if (clipped)
        painter.restore();
}

bool Ink::IsOnPixels() const { return painter.paintEngine()->type() == QPaintEngine::Raster; }

void Ink::ClipToColumns(int left, int right)
{
    constexpr int FarAway = 1 << 20;
    // Further calls narrow the same clip. Saving again would leave a state on the painter's stack,
    // as the destructor takes back just one.
    if (!clipped)
        painter.save();
    clipped = true;
    // The rows reach so far both ways that only the columns limit anything. Columns given in
    // reverse leave a width of 0.
    painter.setClipRect(QRect(origin.x() + left, -FarAway, std::max(0, right - left), 2 * FarAway), Qt::IntersectClip);
}

void Ink::FillBox(int left, int top, int right, int bottom)
{
    // Built from a corner and a size, so the right column and bottom row stay outside: 2 to 5
    // covers columns 2, 3 and 4.
    const QRect box(std::min(left, right), std::min(top, bottom), std::abs(right - left), std::abs(bottom - top));
    if (!box.isEmpty())
        painter.fillRect(box.translated(origin), colour);
}

void Ink::LevelLine(int left, int right, int y, int thickness)
{
    // At y = 10 a thickness of 3 covers rows 9 to 11, and one of 2 covers rows 9 and 10.
    // MiddleOfLine gives the matching middles, 10.5 and 10.
    const int top = y - thickness / 2;
    FillBox(left, top, right, top + thickness);
}

void Ink::UprightLine(int x, int top, int bottom, int thickness)
{
    const int left = x - thickness / 2;
    FillBox(left, top, left + thickness, bottom);
}

void Ink::FillPolygon(const QVector<QPointF>& corners)
{
    QPainterPath path;
    // Keeps parts filled where an outline overlaps itself in the same direction; the default rule
    // would leave holes there.
    path.setFillRule(Qt::WindingFill);
    path.addPolygon(corners);
    FillPath(path);
}

void Ink::FillPath(const QPainterPath& path, QPointF at, double scale)
{
    const Smooth smooth(painter);
    at += origin;
    // The path is scaled about its own origin first and then moved, so the position is not scaled
    // with it.
    painter.fillPath(QTransform(scale, 0, 0, scale, at.x(), at.y()).map(path), colour);
}

void Ink::StrokeLine(const QVector<QPointF>& points, double thickness)
{
    QPainterPath path;
    path.addPolygon(points);
    StrokePath(path, thickness);
}

void Ink::StrokePath(const QPainterPath& path, double thickness)
{
    // Filled as an outline: Qt's quick way for thin lines makes them ragged.
    QPainterPathStroker stroker;
    stroker.setWidth(thickness);
    // Flat ends stop exactly at the outer points, so a line is no longer than asked for.
    stroker.setCapStyle(Qt::FlatCap);
    stroker.setJoinStyle(Qt::MiterJoin);
    stroker.setMiterLimit(1);
    FillPath(stroker.createStroke(path));
}

void Ink::DrawBezier(const std::array<QPointF, 4>& points, double thickness)
{
    if (points[0] == points[3])
        return;
    const double length = Length(points[1] - points[0]) + Length(points[2] - points[1]) + Length(points[3] - points[2]);
    // A printer's dots are tiny, and each corner costs bytes: these keep the edges within a quarter of a dot.
    const double bend =
        std::max(Length(points[0] - 2 * points[1] + points[2]), Length(points[1] - 2 * points[2] + points[3]));
    // On pixels a control polygon 150 long gives 50 sections. Elsewhere a section strays from the
    // curve by at most 0.75 * bend / sections², which is a quarter when sections² is 3 * bend; the
    // term with the thickness does the same for the swelling.
    const double wanted = IsOnPixels() ? length / CurveSectionLength : std::sqrt(3 * bend + 2 * thickness);
    const int sections = int(std::clamp(wanted, FewestCurveSections, MostCurveSections));
    // A thickness of 4 gives ends of 1.25; one of 2 would give 0.625 and is raised to 0.7.
    const double endThickness = std::max(thickness * CurveEndShare, ThinnestCurveEnd);

    // Along one edge and back along the other
    QPolygonF outline(2 * (sections + 1));
    for (int i = 0; i <= sections; ++i) {
        const double t = double(i) / sections;
        // 0 at both ends and 1 in the middle; a quarter of the way along it is already 0.75.
        const double swelling = 4 * t * (1 - t);
        const QPointF middle = PointOnCurve(points, t);
        const QPointF toEdge = NormalOfCurve(points, t) * (endThickness + (thickness - endThickness) * swelling) / 2;
        outline[i] = middle + toEdge;
        // Filled from the back so that the corners run round the shape: with 12 sections there are
        // 26, and the last step sets 12 and 13, which lie opposite each other.
        outline[outline.size() - 1 - i] = middle - toEdge;
    }
    FillPolygon(outline);
}

void Ink::Write(const InkFont& font, QPointF baseline, const QString& text)
{
    // Symbols are drawn as outlines in units of the font's height, strings by calling Write again.
    // The baseline moves on by the same widths that InkFont::Measure adds up, so a text ends where
    // it was measured to end.
    if (HasTextSymbols(text)) {
        for (const TextPiece& piece : SplitAtTextSymbols(text)) {
            if (const auto* symbol = std::get_if<const TextSymbol*>(&piece)) {
                const double height = font.GetHeight() * font.GetScale();
                FillPath((*symbol)->outline, baseline, height);
                baseline.rx() += (*symbol)->width * height;
            }
            else {
                Write(font, baseline, std::get<QString>(piece));
                baseline.rx() += font.Measure(std::get<QString>(piece));
            }
        }
        return;
    }
    const QPen pen = painter.pen();
    painter.setPen(colour);
    painter.setFont(font.GetQFont());
    if (font.GetScale() == 1) {
        painter.drawText(baseline + origin, text);
    }
    else {
        // The scale is put on the painter, since the font itself has a whole number of pixels.
        // Moving comes first, so that the baseline is not scaled.
        const QTransform before = painter.transform();
        painter.translate(baseline + origin);
        painter.scale(font.GetScale(), font.GetScale());
        painter.drawText(QPointF(), text);
        painter.setTransform(before);
    }
    painter.setPen(pen);
}

} // namespace vx
