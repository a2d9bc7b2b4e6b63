/*
 * Finds, changes, inserts and removes single actions of a built menu. FindMenuAction does the
 * lookup for the functions that take flags, so position and command are told apart in one place;
 * the state functions answer what held before the change. Inserted commands come from the
 * accelerator manager and are not owned by the menu.
 */
#include "Framework/Commands/MenuItems.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/String.h"

#include <QWidget>

#include <algorithm>

namespace vx {

QAction* FindMenuAction(const QWidget& menu, int item, uint32_t flags)
{
    const QList<QAction*> actions = menu.actions();
    // A position outside the list gives null.
    if ((flags & menuflag::ByPosition) != 0)
        return actions.value(item);
    const auto found = std::find_if(actions.begin(), actions.end(), [item](QAction* action) {
        // The cast gives null for separators and sub-menus, which are therefore found only by
        // position.
        const auto* command = qobject_cast<VXQtAction*>(action);
        return command && command->GetCommandId() == item;
    });
    return found == actions.end() ? nullptr : *found;
}

int CheckMenuItem(QWidget& menu, int item, uint32_t flags)
{
    QAction* action = FindMenuAction(menu, item, flags);
    if (!action)
        return NoMenuItem;
    const bool wasChecked = action->isChecked();
    action->setChecked((flags & menuflag::Checked) != 0);
    return wasChecked ? menuflag::Checked : 0;
}

int EnableMenuItem(QWidget& menu, int item, uint32_t flags)
{
    constexpr uint32_t Off = menuflag::Greyed | menuflag::Disabled;
    QAction* action = FindMenuAction(menu, item, flags);
    if (!action)
        return NoMenuItem;
    const bool wasEnabled = action->isEnabled();
    // Either flag disables: 0x401 & 3 is 1, while 0x400 & 3 is 0 and enables.
    action->setEnabled((flags & Off) == 0);
    return wasEnabled ? 0 : Off;
}

bool RemoveMenuItem(QWidget& menu, int item, uint32_t flags)
{
    QAction* action = FindMenuAction(menu, item, flags);
    // Only detaches the action; a shared command lives on in the manager and in other menus.
    if (action)
        menu.removeAction(action);
    return action != nullptr;
}

bool InsertMenuItem(QWidget& menu, int item, uint32_t flags, int command, const char* text)
{
    QAction* next = FindMenuAction(menu, item, flags);
    if (!next)
        return false;
    if ((flags & menuflag::Separator) != 0) {
        auto* separator = new QAction(&menu);
        separator->setSeparator(true);
        menu.insertAction(next, separator);
        return true;
    }
    VXQtAction* action = GetAcceleratorManager().FindAction(command);
    if (!action)
        return false;
    action->setText(QString::fromUtf8(text));
    // Inserting an action before itself would take it out first and lose its place.
    if (action != next)
        menu.insertAction(next, action);
    return true;
}

int GetMenuItemCount(const QWidget& menu) { return menu.actions().size(); }

int GetMenuItemID(const QWidget& menu, int position)
{
    const QAction* action = menu.actions().value(position);
    // Asked before the cast, which would turn a separator into NoMenuItem.
    if (action && action->isSeparator())
        return 0;
    const auto* command = qobject_cast<const VXQtAction*>(action);
    return command ? command->GetCommandId() : NoMenuItem;
}

int GetMenuString(const QWidget& menu, int item, CString& text, uint32_t flags)
{
    const QAction* action = FindMenuAction(menu, item, flags);
    if (!action)
        return 0;
    text = action->text();
    return text.GetLength();
}

} // namespace vx
