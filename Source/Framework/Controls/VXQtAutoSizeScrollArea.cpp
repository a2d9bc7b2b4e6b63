/*
 * Asks for the size of the contents, yet lets a layout shrink the area to nothing in the direction
 * in which it scrolls.
 */
#include "Framework/Controls/VXQtAutoSizeScrollArea.h"

#include <QCoreApplication>
#include <QScrollBar>
#include <QWheelEvent>

namespace vx {

VXQtAutoSizeScrollArea::VXQtAutoSizeScrollArea(QWidget* parent, Qt::Orientation orientation)
    : QScrollArea(parent), orientation(orientation)
{}

QSize VXQtAutoSizeScrollArea::sizeHint() const
{
    return widget() != nullptr ? widget()->sizeHint() : QScrollArea::sizeHint();
}

QSize VXQtAutoSizeScrollArea::minimumSizeHint() const
{
    QSize size = QAbstractScrollArea::minimumSizeHint();
    orientation == Qt::Horizontal ? size.setWidth(0) : size.setHeight(0);
    return size;
}

void VXQtAutoSizeScrollArea::wheelEvent(QWheelEvent* event)
{
    // Sent straight to the bar, so an ordinary vertical wheel turn also moves a horizontal area.
    QCoreApplication::sendEvent(orientation == Qt::Horizontal ? horizontalScrollBar() : verticalScrollBar(), event);
}

} // namespace vx
