#pragma once

#include <QPoint>
#include <QWidget>

namespace vx {

/// What a document's sub-window holds: the view lies in its layout. Asks for most of the area around it.
class VXQtMdiWidget : public QWidget
{
    Q_OBJECT

public:
    using QWidget::QWidget;

    /// While the user types into this tool window, the pointer passes over the documents without taking its keys.
    static void LetKeepKeys(QWidget& toolWindow);

    QSize sizeHint() const override;

protected:
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    QPoint pointerWhenLeft; ///< On the screen.
};

} // namespace vx
