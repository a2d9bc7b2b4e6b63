#include "Framework/Dialogs/VXQtDialog.h"

#include "Framework/Dialogs/ControlNames.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

namespace vx {

namespace {

/// The control that the keys go to when the dialog opens; null when it has none.
QWidget* FindFirstControl(QWidget& dialog)
{
    if (dialog.focusWidget() != nullptr)
        return dialog.focusWidget();
    for (QWidget* control = dialog.nextInFocusChain(); control != &dialog; control = control->nextInFocusChain()) {
        const bool takesTab = (control->focusPolicy() & Qt::TabFocus) != 0 && control->focusProxy() == nullptr;
        if (takesTab && control->isEnabled() && control->isVisibleTo(&dialog))
            return control;
    }
    return nullptr;
}

} // namespace

VXQtDialog::VXQtDialog(QWidget* parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setAttribute(Qt::WA_QuitOnClose, false); // the last window is the main one, even while it is hidden
}

void VXQtDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        QDialog::keyPressEvent(event);
}

void VXQtDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    NameControlsByLabels(*this);

    // What is typed first replaces the value that stands there, as it does after Tab.
    QWidget* first = FindFirstControl(*this);
    if (auto* text = qobject_cast<QLineEdit*>(first))
        text->selectAll();
    else if (auto* number = qobject_cast<QAbstractSpinBox*>(first))
        number->selectAll();
    else if (auto* list = qobject_cast<QComboBox*>(first); list != nullptr && list->isEditable())
        list->lineEdit()->selectAll();
}

} // namespace vx
