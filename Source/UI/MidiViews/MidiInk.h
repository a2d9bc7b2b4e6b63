#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/ColorRef.h"

#include <algorithm>

class QPainter;

/// What the views that plot events draw with. Coordinates are pixels from the origin of the device context.
namespace vx {

class CDC;
class CString;

namespace midi_colour {
constexpr ColorRef White = 0xFFFFFF;
constexpr ColorRef Black = 0;
} // namespace midi_colour

/// Truncates, and stays far enough inside 32 bits for two such values to be added.
inline int ScaleValue(double value, double scale) { return int(std::clamp(value * scale, -1e9, 1e9)); }

/// Pixels for a tick across, and for a vertical unit down.
struct MidiScales
{
    double x = 1;
    double y = 1;

    CPoint ToPixels(CPoint point) const { return {ScaleValue(point.x, x), ScaleValue(point.y, y)}; }
    CRect ToPixels(const CRect& rect) const { return {ToPixels(rect.TopLeft()), ToPixels({rect.right, rect.bottom})}; }
};

void FillPixels(CDC& dc, const CRect& area, ColorRef colour);
// Lines lie around their row or column, and end before right and bottom.
void DrawLevelLine(CDC& dc, int left, int right, int y, ColorRef colour, int thickness = 1);
void DrawUprightLine(CDC& dc, int x, int top, int bottom, ColorRef colour, int thickness = 1);
int LabelWidth(CDC& dc, const CString& text, int height);
/// In black, in the middle of the area's height. A text that is too long is cut short.
void DrawLabel(CDC& dc, const CString& text, const CRect& area, int height, Qt::Alignment across);

/// For as long as it lives, drawing is kept inside an area of the window, and has another origin.
class ClippedDrawing
{
public:
    ClippedDrawing(CDC& dc, const CRect& area, CPoint origin);
    ~ClippedDrawing();
    ClippedDrawing(const ClippedDrawing&) = delete;
    ClippedDrawing& operator=(const ClippedDrawing&) = delete;

private:
    CDC& dc;
    CPoint formerOrigin;
};

} // namespace vx
