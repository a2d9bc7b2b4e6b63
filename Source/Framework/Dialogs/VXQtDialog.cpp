#include "Framework/Dialogs/VXQtDialog.h"

#include "Framework/Dialogs/ControlNames.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

#include <algorithm>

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

QPushButton* FindDefaultButton(const QWidget& dialog)
{
    const auto buttons = dialog.findChildren<QPushButton*>();
    const auto found =
        std::find_if(buttons.begin(), buttons.end(), [](QPushButton* each) { return each->isDefault(); });
    return found == buttons.end() ? nullptr : *found;
}

/// Null for ticks and choices, which Enter leaves alone.
QAbstractButton* FindFocusedButton(const QWidget& dialog)
{
    auto* button = qobject_cast<QAbstractButton*>(dialog.focusWidget());
    const bool canBePressed =
        qobject_cast<QPushButton*>(button) != nullptr || qobject_cast<QToolButton*>(button) != nullptr;
    return canBePressed ? button : nullptr;
}

} // namespace

VXQtDialog::VXQtDialog(QWidget* parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setAttribute(Qt::WA_QuitOnClose, false); // the last window is the main one, even while it is hidden
}

void VXQtDialog::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->matches(QKeySequence::Cancel))
        close();
    // Whoever has clicked a button with the mouse goes on with the dialog.
    else if (QAbstractButton* button =
                 isEnter && testAttribute(Qt::WA_KeyboardFocusChange) ? FindFocusedButton(*this) : nullptr)
        button->click();
    else
        QDialog::keyPressEvent(event);
}

void VXQtDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    NameControlsByLabels(*this);

    // What is typed first replaces the value that stands there, as it does after Tab. Enter means the whole dialog, as
    // long as the user has not gone to another button.
    QWidget* first = FindFirstControl(*this);
    if (QPushButton* button = FindFocusedButton(*this) != nullptr ? FindDefaultButton(*this) : nullptr)
        button->setFocus();
    if (auto* text = qobject_cast<QLineEdit*>(first))
        text->selectAll();
    else if (auto* number = qobject_cast<QAbstractSpinBox*>(first))
        number->selectAll();
    else if (auto* list = qobject_cast<QComboBox*>(first); list != nullptr && list->isEditable())
        list->lineEdit()->selectAll();
}

} // namespace vx
