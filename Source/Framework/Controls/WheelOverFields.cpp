/*
 * Puts one event filter on the page's spin boxes, combo boxes and sliders, to turn away the wheel
 * while they lack the focus.
 */
#include "Framework/Controls/WheelOverFields.h"

#include "Framework/Windows/LambdaEventFilter.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QSlider>

namespace vx {

void LetWheelPassFields(QWidget& page)
{
    auto* filter = new LambdaEventFilter(&page);
    filter->SetHandler(QEvent::Wheel, [](QObject* field, QEvent* event) {
        if (static_cast<QWidget*>(field)->hasFocus())
            return false;
        event->ignore(); // so it goes on to the page
        return true;
    });
    // Finds the fields that exist now, at any depth; those added later are not covered.
    for (QWidget* widget : page.findChildren<QWidget*>()) {
        if (qobject_cast<QAbstractSpinBox*>(widget) == nullptr && qobject_cast<QComboBox*>(widget) == nullptr &&
            qobject_cast<QSlider*>(widget) == nullptr)
            continue;
        widget->installEventFilter(filter);
        // With WheelFocus the wheel itself would give the field the focus, and the filter would
        // then let it through.
        if (widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus);
    }
}

} // namespace vx
