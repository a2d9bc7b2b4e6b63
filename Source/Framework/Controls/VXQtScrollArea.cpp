/*
 * Lets a view draw into the viewport of a scroll area and works out how much room scroll bars
 * leave.
 */
#include "Framework/Controls/VXQtScrollArea.h"

#include "Framework/GDI/DC.h"

#include <QPainter>
#include <QScrollBar>

namespace vx {

VXQtScrollArea::VXQtScrollArea(QWidget* parent, CWnd& view) : QAbstractScrollArea(parent), view(&view)
{
    setFrameShape(NoFrame); // positions in the viewport are also positions in the view
    // Move events then arrive without a button held down.
    viewport()->setMouseTracking(true);
    setAttribute(Qt::WA_InputMethodEnabled);
}

QSize VXQtScrollArea::GetRoomFor(QSize contents) const
{
    const QSize whole = maximumViewportSize();
    const int barHeight =
        horizontalScrollBarPolicy() == Qt::ScrollBarAsNeeded ? horizontalScrollBar()->sizeHint().height() : 0;
    const int barWidth =
        verticalScrollBarPolicy() == Qt::ScrollBarAsNeeded ? verticalScrollBar()->sizeHint().width() : 0;
    // Each bar takes room that the other direction may then lack
    bool tooWide = contents.width() > whole.width();
    // For 390 x 310 in 400 x 300 with bars of 15: too high, so only 385 of width remain, which
    // makes it too wide as well. The result is 385 x 285.
    const bool tooHigh = contents.height() > whole.height() - (tooWide ? barHeight : 0);
    tooWide = contents.width() > whole.width() - (tooHigh ? barWidth : 0);
    return whole - QSize(tooHigh ? barWidth : 0, tooWide ? barHeight : 0);
}

void VXQtScrollArea::paintEvent(QPaintEvent* event)
{
    // The widget may outlive its view; then nothing is drawn.
    if (!view)
        return;
    CDC context(view.Get(), std::make_unique<QPainter>(viewport()), event);
    // The background comes first, or it would cover the drawing.
    view->OnEraseBackground(&context);
    view->OnDraw(context);
}

} // namespace vx
