/*
 * Reads and sets the checked button of a whole group by index, and passes this button's enabled
 * state on to the others.
 */
#include "Framework/Controls/VXQtRadioButtonG.h"

#include "Framework/Controls/Button.h"

#include <QButtonGroup>
#include <QEvent>

namespace vx {

int VXQtRadioButtonG::GetCheckedIndex() const
{
    // With no button checked, indexOf looks for null and gives -1.
    return group() != nullptr ? group()->buttons().indexOf(group()->checkedButton()) : -1;
}

void VXQtRadioButtonG::SetCheckedIndex(int index)
{
    // value() gives null for an index out of range, so -1 leaves the group as it is.
    QAbstractButton* button = group() != nullptr ? group()->buttons().value(index) : nullptr;
    if (button != nullptr)
        SetCheckedSilently(*button, true);
}

void VXQtRadioButtonG::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange && group() != nullptr)
        for (QAbstractButton* button : group()->buttons())
            if (button != this)
                button->setEnabled(isEnabled());
    QRadioButton::changeEvent(event);
}

} // namespace vx
