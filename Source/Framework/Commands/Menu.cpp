/*
 * Builds Qt menus from definitions and shows them as popups. Building recurses: a sub-menu is
 * filled from its own items or from a shared definition. Commands are not created here but looked
 * up in the accelerator manager, so one action can stand in many menus.
 */
#include "Framework/Commands/Menu.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/String.h"
#include "Framework/ShellServices.h"

#include <QLabel>
#include <QWidgetAction>

namespace vx {

void CMenu::TrackPopup(CPoint point)
{
    // The items are shared actions whose state may be out of date, and exec blocks until the menu
    // closes.
    GetAcceleratorManager().UpdateCommandStates();
    connect(this, &QMenu::aboutToHide, [] { Shell().ShowCommandPrompt(0); });
    exec(point.ToQPoint());
}

bool LoadMenuById(QMenu& menu, MenuId id)
{
    MenuItemDefinition definition;
    if (!FindMenuDefinition(definition, id))
        return false;
    BuildMenuFromDefinition(menu, definition);
    return true;
}

void BuildMenuFromDefinition(QMenu& menu, const MenuItemDefinition& definition)
{
    menu.setTitle(definition.text);
    for (const MenuItemDefinition& item : definition.items) {
        if (item.kind == MenuItemKind::Separator) {
            menu.addSeparator();
        }
        else if (item.kind == MenuItemKind::Popup) {
            auto* subMenu = new CMenu(&menu);
            if (item.sharedMenu == 0)
                BuildMenuFromDefinition(*subMenu, item);
            else
                LoadMenuById(*subMenu, item.sharedMenu);
            menu.addMenu(subMenu);
        }
        else if (item.call) {
            // Belongs to this menu alone and has no command id, so UpdateCommandStates does not
            // reach it.
            menu.addAction(item.text, &menu, item.call);
        }
        else if (VXQtAction* action = GetAcceleratorManager().FindAction(static_cast<int>(item.command))) {
            action->setText(item.text);
            menu.addAction(action);
        }
        else {
            menu.addAction(item.text)->setEnabled(false); // no class answers the command
        }
    }
}

void AddContextMenuTitle(QMenu& menu, const CString& text)
{
    auto* label = new QLabel(text.ToQString());
    label->setStyleSheet(Shell().ContextMenuTitleStyleSheet());
    auto* title = new QWidgetAction(&menu);
    title->setDefaultWidget(label);
    // In an empty menu value(0) is null, and insertAction then appends the title.
    menu.insertAction(menu.actions().value(0), title);
}

} // namespace vx
