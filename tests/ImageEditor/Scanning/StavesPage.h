/*
 * Draws five-line staves with notes onto a white page, turned about its centre, so that tests know
 * the spacing and the angle they should measure. A page too low for a staff stays blank.
 */
#pragma once

#include <QImage>
#include <QPainter>

namespace vx {

/// A grey page of staves with a few notes, turned clockwise.
inline QImage DrawStaves(QSize size, double spacing, double degrees)
{
    QImage page(size, QImage::Format_Grayscale8);
    page.fill(Qt::white);
    QPainter painter(&page);
    painter.translate(size.width() / 2., size.height() / 2.);
    painter.rotate(degrees);
    painter.translate(-size.width() / 2., -size.height() / 2.);
    painter.setPen(QPen(Qt::black, std::max(spacing / 8, 2.)));
    painter.setBrush(Qt::black);
    const double left = size.width() / 12., right = size.width() - left;
    for (double top = 6 * spacing; top + 10 * spacing < size.height(); top += 11 * spacing) {
        for (int line = 0; line < 5; ++line)
            painter.drawLine(QLineF(left, top + line * spacing, right, top + line * spacing));
        int step = int(top);
        for (double x = left + 2 * spacing; x < right; x += 5.3 * spacing, step += 4) {
            // step % 9 goes from 0 to 8, from the top line to the bottom one in half spacings.
            // Steps of 4 visit all nine before one returns.
            const QPointF head(x, top + step % 9 * spacing / 2);
            painter.drawEllipse(head, 0.55 * spacing, 0.4 * spacing);
            painter.drawLine(head + QPointF(0.55 * spacing, 0), head + QPointF(0.55 * spacing, -3 * spacing));
        }
    }
    return page;
}

} // namespace vx
