#include "Framework/Document/VXQtMdiWidget.h"

#include <QApplication>
#include <QCursor>
#include <QMdiArea>
#include <QMdiSubWindow>

namespace vx {

namespace {

constexpr const char* KeepsKeys = "keepsKeys";

}

void VXQtMdiWidget::LetKeepKeys(QWidget& toolWindow) { toolWindow.setProperty(KeepsKeys, true); }

QSize VXQtMdiWidget::sizeHint() const
{
    constexpr double Share = 0.8;
    const QSize own = QWidget::sizeHint();
    const auto* subWindow = qobject_cast<const QMdiSubWindow*>(parentWidget());
    const QMdiArea* area = subWindow ? subWindow->mdiArea() : nullptr;
    if (!area)
        return own;
    return own.expandedTo(QSize(int(area->width() * Share), int(area->height() * Share)));
}

void VXQtMdiWidget::enterEvent(QEvent* event)
{
    // Keys are for the document under the pointer, also after a click into a floating tool window. But a pointer that
    // rests only comes back because a list or a menu above it has closed, and that may have opened such a window.
    const bool hasMoved = QCursor::pos() != pointerWhenLeft;
    const QWidget* active = QApplication::activeWindow();
    if (hasMoved && (active ? !active->property(KeepsKeys).toBool() : QApplication::focusWidget() != nullptr))
        window()->activateWindow();
    QWidget::enterEvent(event);
}

void VXQtMdiWidget::leaveEvent(QEvent* event)
{
    pointerWhenLeft = QCursor::pos();
    QWidget::leaveEvent(event);
}

} // namespace vx
