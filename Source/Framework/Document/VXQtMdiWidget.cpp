#include "Framework/Document/VXQtMdiWidget.h"

#include <QApplication>
#include <QMdiArea>
#include <QMdiSubWindow>

namespace vx {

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
    // Keys are for the document under the pointer, also after a click into a floating tool window.
    if (QApplication::activeWindow() || QApplication::focusWidget())
        window()->activateWindow();
    QWidget::enterEvent(event);
}

} // namespace vx
