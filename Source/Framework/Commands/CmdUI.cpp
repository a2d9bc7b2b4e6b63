/*
 * Carries an update handler's decisions to a QAction, or for a mere test into a flag.
 * QueryTargetState routes the update first, and enableChanged tells it afterwards whether a
 * handler has settled the enabling.
 */
#include "Framework/Commands/CmdUI.h"

#include "Framework/Core/String.h"
#include "Framework/Windows/CmdTarget.h"

#include <QAction>

namespace vx {

void CCmdUI::SetEnabled(bool on)
{
    if (action) {
        if (action->menu())
            return; // an item that opens a menu stays open to the mouse
        action->setEnabled(on);
    }
    enableChanged = true;
}

void CCmdUI::SetChecked(bool on)
{
    if (!action)
        return;
    // QAction ignores setChecked while it is not checkable.
    action->setCheckable(true);
    action->setChecked(on);
}

void CCmdUI::SetRadioState(bool on) { SetChecked(on); }

void CCmdUI::SetItemText(const CString& text)
{
    if (action)
        action->setText(text.ToQString());
}

bool CCmdUI::QueryTargetState(CCmdTarget& target, bool disableIfNoHandler)
{
    // Id 0 and ids whose low 16 bits are all set, such as 0x1FFFF, count as handled without asking
    // the target.
    if (id == 0 || (id & 0xFFFF) == 0xFFFF)
        return true;
    enableChanged = false;
    const bool handled = target.RouteCommand(id, CCmdTarget::UpdateCommand, this, nullptr);
    if (disableIfNoHandler && !enableChanged) {
        HandlerInfo handler;
        SetEnabled(target.RouteCommand(id, CCmdTarget::RunCommand, this, &handler));
    }
    return handled;
}

void CTestCmdUI::SetEnabled(bool on)
{
    enabled = on;
    enableChanged = true;
}

} // namespace vx
