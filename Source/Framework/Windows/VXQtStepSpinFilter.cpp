/*
 * Turns wheel movements and the up and down keys into single steps of a spin box.
 */
#include "Framework/Windows/VXQtStepSpinFilter.h"

#include <QAbstractSpinBox>
#include <QKeyEvent>
#include <QPointer>
#include <QWheelEvent>

namespace vx {

VXQtStepSpinFilter::VXQtStepSpinFilter(QAbstractSpinBox* spinBox, QObject* parent) : LambdaEventFilter(parent)
{
    const auto step = [box = QPointer<QAbstractSpinBox>(spinBox)](QEvent* event, int steps) {
        // The spin box may go before the filter does.
        if (!box)
            return false;
        event->accept();
        box->stepBy(steps);
        return true;
    };
    SetHandler(QEvent::Wheel, [step](QObject*, QEvent* event) {
        // Only the sign counts: angles of 120 and 360 both give one step up.
        return step(event, static_cast<QWheelEvent*>(event)->angleDelta().y() > 0 ? 1 : -1);
    });
    SetHandler(QEvent::KeyPress, [step](QObject*, QEvent* event) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        // Other keys never reach step.
        return (key == Qt::Key_Up || key == Qt::Key_Down) && step(event, key == Qt::Key_Up ? 1 : -1);
    });
}

} // namespace vx
