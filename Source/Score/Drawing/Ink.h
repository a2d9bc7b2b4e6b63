#pragma once

#include <QColor>
#include <QPointF>
#include <QVector>

#include <array>

class QPainter;
class QPainterPath;

namespace vx {

class CDC;
class InkFont;

/// The strokes that all symbols are made of, on a device context and in its text colour. Level and upright bars cover
/// whole pixels, so that they are sharp and equally thick wherever they lie. Everything else is smooth, and its
/// coordinates have fractions: the pixel (0, 0) reaches from (0, 0) to (1, 1).
class Ink
{
public:
    explicit Ink(const CDC& dc); ///< which must have a painter
    ~Ink();
    Ink(const Ink&) = delete;
    Ink& operator=(const Ink&) = delete;

    /// Until the ink ends, only these columns show, within whatever the device context clips to.
    void ClipToColumns(int left, int right);

    // Sharp. Right and bottom lie outside; corners may be given either way round.
    void FillBox(int left, int top, int right, int bottom);
    void LevelLine(int left, int right, int y, int thickness); ///< through the row y
    void UprightLine(int x, int top, int bottom, int thickness);

    // Smooth
    void FillPolygon(const QVector<QPointF>& corners);
    void FillPath(const QPainterPath& path, QPointF at = {}, double scale = 1);
    void StrokeLine(const QVector<QPointF>& points, double thickness);
    void StrokePath(const QPainterPath& path, double thickness);
    /// A curve from its first to its last point that swells toward its middle, like a slur.
    void DrawBezier(const std::array<QPointF, 4>& points, double thickness);
    void Write(const InkFont& font, QPointF baseline, const QString& text);

    bool IsOnPixels() const; ///< else on a printer or in a PDF file

private:
    QPainter& painter;
    QColor colour;
    QPoint origin;
    bool clipped = false;
};

/// The middle of a sharp line of this thickness that runs through the row or column.
inline double MiddleOfLine(int pixel, int thickness) { return pixel + (thickness % 2 != 0 ? 0.5 : 0); }

} // namespace vx
