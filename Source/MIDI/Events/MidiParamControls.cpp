/*
 * Watches the widget of an edit control and moves what the user enters into its CMidiParam. Enter,
 * a picked list entry and the loss of focus lead to TakeValue, which reads the control and posts
 * MidiParamTaken to the owner, or beeps when the text is not valid. The event itself is not
 * changed here.
 */
#include "MIDI/Events/MidiParamControls.h"

#include "Framework/WinApi/Display.h"
#include "MIDI/Events/MidiParam.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QTimer>

namespace vx {

namespace {

bool IsCancelButton(QWidget* widget)
{
    auto* button = qobject_cast<QAbstractButton*>(widget);
    const auto* box = button != nullptr ? qobject_cast<QDialogButtonBox*>(button->parentWidget()) : nullptr;
    return box != nullptr && box->buttonRole(button) == QDialogButtonBox::RejectRole;
}

} // namespace

// Needs the widget to exist, so it comes after CreateControl.
void MidiParamInput::Watch()
{
    control.GetWidget()->installEventFilter(this);
    if (const auto* box = qobject_cast<QComboBox*>(control.GetWidget()))
        connect(box, qOverload<int>(&QComboBox::activated), this, [this] {
            if (!isSearching)
                TakeValue();
        });
}

bool MidiParamInput::eventFilter(QObject*, QEvent* event)
{
    if (control.GetWidget() == nullptr)
        return false;
    if (event->type() == QEvent::KeyPress)
        return SwallowsKey(static_cast<QKeyEvent&>(*event)) || SearchesList(*event);
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress)
        decimals.Restart();
    if (event->type() == QEvent::FocusOut) {
        // A list that drops down, or another window, only borrows the focus.
        const Qt::FocusReason reason = static_cast<QFocusEvent&>(*event).reason();
        // The focus is still on its way to another widget at this point, so taking it back waits
        // until the event loop runs again.
        if (reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason && !TakeValue())
            QTimer::singleShot(0, this, &MidiParamInput::KeepFocus);
    }
    return false;
}

bool MidiParamInput::TakeValue()
{
    if (!param.ReadFromControl(control)) {
        PlayMessageBeep();
        return false;
    }
    // The message is posted and carries a bare pointer, so param must still exist when the owner
    // handles it.
    if (CWnd* owner = control.GetOwner())
        owner->PostMessage(MidiParamTaken, 0, reinterpret_cast<intptr_t>(&param));
    return true;
}

bool MidiParamInput::SwallowsKey(const QKeyEvent& key)
{
    const bool isList = qobject_cast<QComboBox*>(control.GetWidget()) != nullptr;
    // Held back when the value is refused; otherwise the key travels on to the widget.
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter)
        return !TakeValue();
    if (key.key() == Qt::Key_Escape && isList)
        param.Reload();
    const QString accepted = param.GetAcceptedChars().ToQString();
    const QString typed = key.text();
    const bool isText = !typed.isEmpty() && typed[0].isPrint() && !key.modifiers().testFlag(Qt::ControlModifier);
    // Asked outside the condition below, so that it sees keys without text as well.
    const bool isDecimal = decimals.Refuses(key);
    const bool isRefused = isText && !accepted.isEmpty() && (isDecimal || !accepted.contains(typed[0]));
    if (isRefused)
        PlayMessageBeep();
    return isRefused;
}

/// A list that has not dropped down reports each entry that the arrows and the letters of a name pass. The user means
/// only the last one.
bool MidiParamInput::SearchesList(QEvent& key)
{
    QObject* box = qobject_cast<QComboBox*>(control.GetWidget());
    if (box == nullptr)
        return false;
    const QScopedValueRollback<bool> searching(isSearching, true);
    // Delivers the key directly, past the filter, while isSearching mutes the activated signal.
    // Returning true then prevents a second delivery. The entry reached is taken on Enter or when
    // the focus leaves.
    box->event(&key);
    return true;
}

// Cancel may keep the focus, or invalid text would hold the user in the control.
void MidiParamInput::KeepFocus()
{
    if (control.GetWidget() != nullptr && !IsCancelButton(QApplication::focusWidget()))
        control.GetWidget()->setFocus();
}

int CColorCombo::AddColor(ColorRef colour, const CString& name)
{
    QPixmap patch(GetComboBox()->iconSize());
    patch.fill(QColorFromColorRef(colour));
    const int item = AppendItem(name);
    GetComboBox()->setItemIcon(item, patch);
    return item;
}

} // namespace vx
