/*
 * Gives the widgets inside a form, at any depth, the control ids that their dynamic properties
 * name.
 */
#include "Framework/Dialogs/VXQtFormWidget.h"

#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/Wnd.h"

#include <QLineEdit>

namespace vx {

void AssignControlIds(QWidget& form)
{
    for (QWidget* widget : form.findChildren<QWidget*>()) {
        // A property that is not set reads as an invalid QVariant, and the widget is passed over.
        if (const QVariant id = widget->property("controlId"); id.isValid())
            AssignControlId(widget, id.toInt());
        const QVariant editId = widget->property("editControlId");
        if (const auto* spinBox = qobject_cast<VXQtSpinBox*>(widget); spinBox != nullptr && editId.isValid())
            AssignControlId(spinBox->GetLineEdit(), editId.toInt(), tag::Edit);
    }
}

} // namespace vx
