#pragma once

#include <QWidget>

namespace vx {

/// Makes controls of all widgets of a form that have the dynamic property "controlId", a number. In a VXQtSpinBox,
/// "editControlId" is the id of its text field. Forms of dialogs and form widgets have this done for them.
void AssignControlIds(QWidget& form);

/// A widget made from a form: a page of a dialog, for instance. Derived classes reach the form's widgets in it.
template <class Form>
class VXQtFormWidget : public QWidget
{
public:
    explicit VXQtFormWidget(QWidget* parent = nullptr) : QWidget(parent)
    {
        form.setupUi(this);
        AssignControlIds(*this);
    }

protected:
    Form form;
};

} // namespace vx
