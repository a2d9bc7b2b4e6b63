/*
 * Draws filled areas, lines and labels with the painter of a device context, and adds the origin
 * of that context to the coordinates it is given. Both kinds of line end in FillPixels, so they
 * are rectangles and need no pen. ClippedDrawing changes origin and clipping together and puts
 * both back when it ends.
 */
#include "UI/MidiViews/MidiInk.h"

#include "Framework/Core/String.h"
#include "Framework/GDI/DC.h"

#include <QPainter>

namespace vx {

void FillPixels(CDC& dc, const CRect& area, ColorRef colour)
{
    if (!area.IsEmpty())
        dc.GetPainter()->fillRect(area.Moved(dc.GetOrigin()).ToQRect(), QColorFromColorRef(colour));
}

void DrawLevelLine(CDC& dc, int left, int right, int y, ColorRef colour, int thickness)
{
    // At y = 10 a thickness of 3 fills rows 9 to 11, and a thickness of 2 fills rows 9 and 10.
    const int top = y - thickness / 2;
    FillPixels(dc, {left, top, right, top + thickness}, colour);
}

void DrawUprightLine(CDC& dc, int x, int top, int bottom, ColorRef colour, int thickness)
{
    const int left = x - thickness / 2;
    FillPixels(dc, {left, top, left + thickness, bottom}, colour);
}

static QFont LabelFont(const QPainter& painter, int height)
{
    QFont font = painter.font();
    // Qt does not accept a pixel size of zero or less.
    font.setPixelSize(std::max(height, 1));
    return font;
}

int LabelWidth(CDC& dc, const CString& text, int height)
{
    return QFontMetrics(LabelFont(*dc.GetPainter(), height)).horizontalAdvance(text.ToQString());
}

void DrawLabel(CDC& dc, const CString& text, const CRect& area, int height, Qt::Alignment across)
{
    if (height < 1 || area.Width() < 2)
        return;
    QPainter& painter = *dc.GetPainter();
    painter.setFont(LabelFont(painter, height));
    painter.setPen(Qt::black);
    painter.drawText(area.Moved(dc.GetOrigin()).ToQRect(),
                     int(across | Qt::AlignVCenter) | Qt::TextSingleLine | Qt::TextDontClip,
                     painter.fontMetrics().elidedText(text.ToQString(), Qt::ElideRight, area.Width()));
}

ClippedDrawing::ClippedDrawing(CDC& dc, const CRect& area, CPoint origin)
    : dc(dc), formerOrigin(dc.SetOriginPoint(origin))
{
    dc.GetPainter()->save();
    // The area is not moved by the new origin: it is in pixels of the window.
    dc.GetPainter()->setClipRect(area.ToQRect());
}

ClippedDrawing::~ClippedDrawing()
{
    // Also brings back the pen and font that labels have set meanwhile.
    dc.GetPainter()->restore();
    dc.SetOriginPoint(formerOrigin);
}

} // namespace vx
