/*
 * Draws a page of music with Qt, the same on every call, since notes and stems are placed by
 * arithmetic and not by chance. Each of the 12 staves is drawn from back to front: lines,
 * barlines, notes with stems and beams, and a slur below. Nearly all sizes are multiples of the
 * distance between two staff lines.
 */
#pragma once

#include <QImage>
#include <QPainter>
#include <QPainterPath>

namespace vx {

/// A4 at 300 dpi in grey with smooth edges, as a good scanner gives it: staves with notes in beams, barlines and slurs.
inline QImage DrawEngravedPage()
{
    constexpr int Width = 2480, Height = 3508, Space = 21, Left = 180, Right = Width - 180;
    QImage image(Width, Height, QImage::Format_Grayscale8);
    image.fill(Qt::white);
    image.setDotsPerMeterX(11811);
    image.setDotsPerMeterY(11811);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::black);
    const auto thick = [&](double width) { painter.setPen(QPen(Qt::black, width, Qt::SolidLine, Qt::FlatCap)); };
    for (int staff = 0; staff < 12; ++staff) {
        const int top = 260 + staff * 265;
        thick(2.6);
        for (int line = 0; line < 5; ++line)
            painter.drawLine(QLineF(Left, top + line * Space, Right, top + line * Space));
        thick(4);
        for (int bar = 0; bar <= 4; ++bar) {
            const int x = Left + bar * (Right - Left) / 4;
            painter.drawLine(QLineF(x, top, x, top + 4 * Space));
        }
        for (int note = 0; note < 32; ++note) {
            // After each eight notes 0.4 of a step is added, about 26 pixels, so that the next
            // note clears the barline. The step from 0 to 8 counts half spaces up from the bottom
            // line.
            const double x = Left + 40 + (note + note / 8 * 0.4) * 64, step = (note * 5 + staff * 3) % 9;
            const double y = top + 4 * Space - step * Space / 2, stemTop = top - 1.5 * Space - note % 4 * 4;
            painter.save();
            painter.translate(x, y);
            painter.rotate(-20);
            painter.setPen(Qt::NoPen);
            painter.drawEllipse(QPointF(), 0.62 * Space, 0.44 * Space);
            painter.restore();
            thick(3);
            painter.drawLine(QLineF(x + 0.56 * Space, y, x + 0.56 * Space, stemTop));
            if (note % 4 == 0) {
                painter.setPen(Qt::NoPen);
                const double end = x + 3 * 64 + 0.56 * Space;
                // The beam rises by 12 over three notes, as the stems do by 4 for each note, so
                // they all end in it.
                painter.drawPolygon(QPolygonF({{x + 0.56 * Space, stemTop},
                                               {end, stemTop - 12},
                                               {end, stemTop - 2},
                                               {x + 0.56 * Space, stemTop + 10}}));
            }
        }
        // Two curves between the same ends, filled, make a slur that is thin at its tips and
        // thicker in the middle.
        QPainterPath slur(QPointF(Left + 100, top + 5.5 * Space));
        slur.quadTo(Left + 400, top + 8 * Space, Left + 700, top + 5.5 * Space);
        slur.quadTo(Left + 400, top + 8.5 * Space, Left + 100, top + 5.5 * Space);
        painter.drawPath(slur);
    }
    return image;
}

} // namespace vx
