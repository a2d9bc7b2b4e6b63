#pragma once

#include <QPixmap>
#include <QString>

#include <cstdint>
#include <functional>
#include <vector>

/// The program's built-in texts, menus, pictures and cursors, each found by its number.
/// The tables are made by the build from the text files under resources/; they are constant and may be read on any
/// thread.
namespace vx {

/// Write a constant that holds an id with its type (`constexpr TextId Untitled = 61443;`): the build then checks that
/// the tables have it. The commands have their names in Resources/Commands.h.
using TextId = uint32_t;
using CommandId = uint32_t;
using MenuId = uint32_t;    ///< of a shared menu
using MenuBarId = uint32_t; ///< also the resource id of the windows that show the menu bar
using ImageId = uint32_t;   ///< of an icon or bitmap
using CursorId = uint32_t;

/// Makes the files built into the program (":/fonts/...", ":/icons/...") known to Qt, the music font
/// and the text fonts too when there is a GUI application.
/// The constructor of the application object calls it first; calling it again does nothing.
void InitResources();

/// The text of a string id in the user's language; empty when there is none. A command's text is
/// "status line\ntool tip".
QString ResourceText(TextId id);

enum class MenuItemKind
{
    Command,
    Separator,
    Popup
};

struct MenuItemDefinition
{
    MenuItemKind kind = MenuItemKind::Popup;
    uint32_t command = 0;       ///< of a command; 0 when it calls a function instead
    std::function<void()> call; ///< of a command without an id
    uint32_t sharedMenu = 0;    ///< of a popup whose items are those of a shared menu; 0 when it has its own
    QString text;               ///< in the user's language, "&" before the letter that opens it
    std::vector<MenuItemDefinition> items;
};

/// The shared menu of an id. False, and the definition left alone, when there is none.
bool FindMenuDefinition(MenuItemDefinition& definition, MenuId menu);

/// The menus of a menu bar, from left to right; empty when the id names none.
std::vector<MenuItemDefinition> LoadMenuBar(MenuBarId menuBar);

/// The image id of a command's picture; 0 when it has none. Columns 0 to 3 are for light themes, 4 to 7 for dark
/// ones: normal, under the mouse, pressed, disabled. Pictures are outlines that fit every size, so all variants are
/// one. The alternative is the square drawing for lists, where the button's own is tall or wide.
ImageId GetCommandImageId(uint32_t command, int column, int variant = 0, bool alternative = false);

enum class ResourcePathTable
{
    Images,
    Cursors
};

/// The Qt resource path (":/icons/...", ":/cursors/...") of an image or cursor id; null when the table lacks it.
const char* FindResourcePath(ResourcePathTable table, uint32_t id);

/// The cursor of a palette tool: a pointer that carries the tool's symbol. It is drawn when it is asked for, so it has
/// no path. Null when the id is not that of a palette tool's cursor. The tip that clicks is at `hotSpot`.
QPixmap DrawToolCursor(CursorId id, QPoint& hotSpot);

} // namespace vx
