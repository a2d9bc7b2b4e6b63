/*
 * Builds two menus from one definition and checks what comes out: the kinds of items, their
 * enabled state, and the functions that look up or change an item by command or by place. Both
 * menus hold an item for the same command, so a change made through one of them or through the
 * accelerator manager's action can be looked for in the other.
 */
#include "Framework/Commands/Menu.h"

#include "Framework/AppTest.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/MenuItems.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/String.h"
#include "Resources/Commands.h"

namespace vx {

namespace {

constexpr MenuId ZoomMenu = 63577;

class Menus : public AppTest
{
protected:
    Menus()
    {
        MenuItemDefinition exit;
        exit.kind = MenuItemKind::Command;
        exit.command = commands::Exit;
        exit.text = QStringLiteral("E&xit");
        MenuItemDefinition separator;
        separator.kind = MenuItemKind::Separator;
        // Copies exit and then swaps command and text. Command 1 has no handler, so the item must
        // appear in the menu but be disabled.
        MenuItemDefinition unknown = exit;
        unknown.command = 1;
        unknown.text = QStringLiteral("Nobody's");
        MenuItemDefinition zoom;
        // Only the shared menu's id is set, no kind and no text; the item turns into a submenu
        // filled from that shared menu.
        zoom.sharedMenu = ZoomMenu;
        MenuItemDefinition call;
        call.kind = MenuItemKind::Command;
        call.text = QStringLiteral("Call");
        // This item has no command, only a function, so triggering it must run the lambda
        // directly. The lambda keeps this, so the fixture has to outlive any trigger.
        call.call = [this] { ++calls; };

        MenuItemDefinition definition;
        definition.text = QStringLiteral("&File");
        definition.items = {exit, separator, unknown, zoom, call};
        for (QMenu* menu : {&first, &second})
            BuildMenuFromDefinition(*menu, definition);
    }

    CMenu first, second;
    int calls = 0;
};

} // namespace

TEST_F(Menus, AreBuiltFromTheirDefinition)
{
    EXPECT_EQ(first.title(), QStringLiteral("&File"));
    const QList<QAction*> items = first.actions();
    ASSERT_EQ(items.size(), 5);
    EXPECT_TRUE(items[1]->isSeparator());
    EXPECT_FALSE(items[2]->isEnabled()) << "no class answers the command";
    ASSERT_NE(items[3]->menu(), nullptr);
    EXPECT_GT(items[3]->menu()->actions().size(), 5);
    items[4]->trigger();
    EXPECT_EQ(calls, 1);

    CMenu other;
    EXPECT_FALSE(LoadMenuById(other, 1));
    EXPECT_TRUE(other.isEmpty());
}

TEST_F(Menus, ShareTheStateOfTheirCommands)
{
    CCmdUI(commands::Exit, GetAcceleratorManager().FindAction(commands::Exit)).SetEnabled(false);
    EXPECT_FALSE(first.actions().first()->isEnabled());
    EXPECT_FALSE(second.actions().first()->isEnabled());
}

TEST_F(Menus, ItemsAreFoundByCommandAndByPlace)
{
    using namespace menuflag;
    EXPECT_EQ(GetMenuItemID(first, 0), int(commands::Exit));
    // A separator exists but has no command and gives 0, while a place behind the last item gives
    // NoMenuItem.
    EXPECT_EQ(GetMenuItemID(first, 1), 0);
    EXPECT_EQ(GetMenuItemID(first, 9), NoMenuItem);
    CString text;
    // The result is the length of the text with its ampersand: "E&xit" has 5 characters.
    EXPECT_EQ(GetMenuString(first, commands::Exit, text, 0), 5);
    EXPECT_EQ(text, "E&xit");

    // The return value is the state before the call: 0 for an enabled item, then Greyed and
    // Disabled together, although only Greyed was passed.
    EXPECT_EQ(EnableMenuItem(first, 4, ByPosition | Greyed), 0);
    EXPECT_EQ(EnableMenuItem(first, 4, ByPosition), int(Greyed | Disabled));
    EXPECT_EQ(EnableMenuItem(first, 9, ByPosition), NoMenuItem);
    // Qt keeps an action unchecked as long as it is not checkable, so without this line the second
    // call below could not report Checked.
    first.actions().first()->setCheckable(true);
    EXPECT_EQ(CheckMenuItem(first, commands::Exit, Checked), 0);
    EXPECT_EQ(CheckMenuItem(first, commands::Exit, 0), int(Checked));

    EXPECT_TRUE(RemoveMenuItem(first, commands::Exit, 0));
    EXPECT_FALSE(RemoveMenuItem(first, commands::Exit, 0));
    // Four items are left after the removal, so place 1 is just behind the separator and the count
    // returns to 5. The new text also shows in the second menu, whose item was never touched.
    EXPECT_TRUE(InsertMenuItem(first, 1, ByPosition, commands::Exit, "Leave"));
    EXPECT_EQ(GetMenuItemID(first, 1), int(commands::Exit));
    EXPECT_EQ(GetMenuItemCount(first), 5);
    EXPECT_EQ(second.actions().first()->text(), QStringLiteral("Leave"));
}

} // namespace vx
