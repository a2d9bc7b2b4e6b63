/*
 * Keeps the last painted rectangle of the canvas as a pixmap and draws only what it lacks. Paint
 * decides whether the kept pixels still hold, shifts those that stay in view, has Redraw fill the
 * rest, and copies the result to the device. An empty covered rectangle means that nothing kept is
 * valid.
 */
#include "UI/ScoreView/NotationPicture.h"

#include "Framework/GDI/DC.h"

#include <QPainter>

#include <cmath>

namespace vx {

void NotationPicture::Paint(CDC& device, const CRect& window, const NotationLook& look, const Drawing& draw)
{
    const QRect wanted = window.ToQRect();
    if (wanted.isEmpty())
        return;
    const qreal density = device.GetPainter()->device()->devicePixelRatioF();
    if (pixels.size() != wanted.size() * density || pixels.devicePixelRatioF() != density) {
        pixels = QPixmap(wanted.size() * density);
        pixels.setDevicePixelRatio(density);
        Drop();
    }
    // At a fractional density the shift could end between two device pixels, so a moved window is
    // drawn afresh.
    const bool scrollsByWholePixels = density == std::floor(density);
    if (look.Values() != drawnLook.Values() || (wanted != covered && !scrollsByWholePixels))
        Drop();

    if (wanted != covered) {
        if (wanted.intersects(covered)) {
            // The pixels move against the window: when it goes down by 10 at density 2, they shift
            // by -20.
            const QPoint shift = (covered.topLeft() - wanted.topLeft()) * density;
            pixels.scroll(shift.x(), shift.y(), pixels.rect());
        }
        const QRegion missing = QRegion(wanted) - covered;
        covered = wanted;
        drawnLook = look;
        Redraw(missing, draw);
    }
    device.GetPainter()->drawPixmap(wanted.topLeft() + device.GetOrigin().ToQPoint(), pixels);
}

/// Each piece is drawn on a picture of its own: the notation sets clip regions as it likes.
void NotationPicture::Redraw(const QRegion& missing, const Drawing& draw)
{
    const auto drawOn = [&](QPixmap& target, const QRect& area) {
        CDC device(nullptr, std::make_unique<QPainter>(&target));
        device.SetOriginPoint(-CPoint::FromQPoint(area.topLeft()));
        draw(device, CRect::FromQRect(area));
    };
    // Nothing old is left to protect here, so the drawing may go straight onto the whole pixmap.
    if (missing == covered)
        return drawOn(pixels, covered);
    for (const QRect& area : missing) {
        QPixmap piece(area.size() * pixels.devicePixelRatioF());
        piece.setDevicePixelRatio(pixels.devicePixelRatioF());
        drawOn(piece, area);
        QPainter(&pixels).drawPixmap(area.topLeft() - covered.topLeft(), piece);
    }
}

} // namespace vx
