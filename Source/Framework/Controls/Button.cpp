/*
 * Creates the Qt button that the style asks for, then reads and sets its checked state. Each call
 * finds the widget anew by a cast, so without a fitting one reading answers unchecked and setting
 * does nothing. Single buttons are set through SetCheckedSilently, while a VXQtRadioButtonG is
 * asked for the index of its checked button instead.
 */
#include "Framework/Controls/Button.h"

#include "Framework/Controls/VXQtRadioButtonG.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QPushButton>

namespace vx {

namespace {

// An unknown kind gives null and leaves typeTag as it was.
QWidget* MakeButton(uint32_t kind, const QString& title, QWidget* parent, uint32_t& typeTag)
{
    const auto make = [&typeTag](QWidget* widget, uint32_t tagOfKind) {
        typeTag = tagOfKind;
        return widget;
    };
    switch (kind) {
    case CButton::PushButton:
        return make(new QPushButton(title, parent), tag::PushButton);
    case CButton::CheckBox:
        return make(new QCheckBox(title, parent), tag::CheckBox);
    case CButton::GroupBox:
        return make(new QGroupBox(title, parent), tag::GroupBox);
    case CButton::RadioButton:
        return make(new QRadioButton(title, parent), tag::RadioButton);
    case CButton::RadioButtonGroup:
        return make(new VXQtRadioButtonG(parent), tag::RadioButtonG);
    default:
        return nullptr;
    }
}

} // namespace

CButton::CButton() { typeTag = tag::PushButton; }

bool CButton::CreateControl(const char* title, uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create(title, style, rect, parentWindow, id);
}

bool CButton::CreateQtWidget(QWidget* parentWidget, CreateRecord& record)
{
    // Only the low four bits choose: style 0x10009 gives 9, a radio button, while 1 has no case
    // and makes the creation fail.
    controlWidget = MakeButton(record.style & 0xF, record.title.ToQString(), parentWidget, typeTag);
    return controlWidget != nullptr;
}

QAbstractButton* CButton::GetButton() const { return qobject_cast<QAbstractButton*>(widget); }

bool CButton::IsChecked() const
{
    const QAbstractButton* button = GetButton();
    return button != nullptr && button->isChecked();
}

void CButton::SetChecked(bool checked)
{
    if (QAbstractButton* button = GetButton())
        SetCheckedSilently(*button, checked);
}

int CButton::GetCheckState() const
{
    const auto* group = qobject_cast<VXQtRadioButtonG*>(widget);
    // For a single button the bool turns into 0 or 1.
    return group != nullptr ? group->GetCheckedIndex() : IsChecked();
}

void CButton::SetCheckState(int state)
{
    if (auto* group = qobject_cast<VXQtRadioButtonG*>(widget))
        group->SetCheckedIndex(state);
    else
        SetChecked(state > 0);
}

void SetCheckedSilently(QAbstractButton& button, bool checked)
{
    // Checking one radio button unchecks another, which would tell about it as well
    std::vector<QObject*> affected{&button};
    // The group sends signals of its own, so it is silenced along with its buttons.
    if (QButtonGroup* group = button.group()) {
        affected.push_back(group);
        for (QAbstractButton* other : group->buttons())
            affected.push_back(other);
    }
    else if (button.autoExclusive() && button.parentWidget() != nullptr) {
        // Auto-exclusive buttons without a group exclude their siblings, so the direct children of
        // the same parent are enough.
        for (auto* other : button.parentWidget()->findChildren<QAbstractButton*>(QString(), Qt::FindDirectChildrenOnly))
            affected.push_back(other);
    }
    const WidgetSignalBlocker silent(affected);
    // Qt ignores setChecked on a button that is not checkable, so this has to come first.
    if (!button.isCheckable())
        button.setCheckable(true);
    button.setChecked(checked);
}

} // namespace vx
