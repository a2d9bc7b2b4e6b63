/*
 * Turns the flat menu rows into trees of items, with the texts translated at each call. A block
 * names a run of rows, ReadBlock finds its bounds, and ReadItems rebuilds the nesting from the
 * depths alone.
 */
#include "Resources/AllMenus.h"
#include "Resources/ResourceData.h"

#include <QObject>

namespace vx {

using namespace resources;

namespace {

QString MenuText(const char* text) { return *text == '\0' ? QString() : QObject::tr(text); }

/// The items from `row` on that lie at its depth, with all that lies deeper; `row` ends behind them.
std::vector<MenuItemDefinition> ReadItems(const MenuRow*& row, const MenuRow* end)
{
    std::vector<MenuItemDefinition> items;
    // The first row sets the depth of this level. Depths 0, 1, 1, 0 give two items, the first with
    // two children; a shallower row ends the loop and is left to the caller.
    const int depth = row == end ? 0 : row->depth;
    while (row != end && row->depth == depth) {
        MenuItemDefinition item;
        item.kind = row->kind;
        item.text = MenuText(row->text);
        if (row->kind == MenuItemKind::Command)
            item.command = row->id;
        else if (row->id != 0) {
            // The title comes from the shared block, but its items are not copied here;
            // FindMenuDefinition gives them for this id.
            item.sharedMenu = row->id;
            item.text = MenuText(FindRow(sharedMenus, sharedMenuCount, row->id)->title);
        }
        // Steps on before the recursion, which has to start at the first child.
        ++row;
        if (row != end && row->depth > depth)
            item.items = ReadItems(row, end);
        items.push_back(std::move(item));
    }
    return items;
}

std::vector<MenuItemDefinition> ReadBlock(const MenuBlock& block)
{
    const MenuRow* row = menuRows + block.first;
    return ReadItems(row, row + block.count);
}

} // namespace

bool FindMenuDefinition(MenuItemDefinition& definition, MenuId menu)
{
    const MenuBlock* block = FindRow(sharedMenus, sharedMenuCount, menu);
    if (!block)
        return false;
    // Cleared only after the lookup succeeded, so a failed call changes nothing.
    definition = {};
    definition.text = MenuText(block->title);
    definition.items = ReadBlock(*block);
    return true;
}

std::vector<MenuItemDefinition> LoadMenuBar(MenuBarId menuBar)
{
    const MenuBlock* block = FindRow(menuBars, menuBarCount, menuBar);
    return block ? ReadBlock(*block) : std::vector<MenuItemDefinition>();
}

std::vector<MenuItemDefinition> ListAllMenus()
{
    std::vector<MenuItemDefinition> menus;
    for (size_t bar = 0; bar < menuBarCount; ++bar)
        for (MenuItemDefinition& menu : ReadBlock(menuBars[bar]))
            menus.push_back(std::move(menu));
    for (size_t menu = 0; menu < sharedMenuCount; ++menu)
        FindMenuDefinition(menus.emplace_back(), sharedMenus[menu].id);
    return menus;
}

} // namespace vx
