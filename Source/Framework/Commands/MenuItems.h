#pragma once

#include <cstdint>

class QAction;
class QWidget;

namespace vx {

class CString;

// Changing single items of a menu that has been built. The item is given by its command or, with ByPosition among the
// flags, by its place from 0 on. Items of sub-menus are not searched. What changes a command changes it wherever it is
// shown, until the command's state is next refreshed.

namespace menuflag {

constexpr uint32_t Greyed = 1;
constexpr uint32_t Disabled = 2;
constexpr uint32_t Checked = 8;
constexpr uint32_t ByPosition = 0x400;
constexpr uint32_t Separator = 0x800;

} // namespace menuflag

constexpr int NoMenuItem = -1; ///< the answer when there is no such item

QAction* FindMenuAction(const QWidget& menu, int item, uint32_t flags); ///< null when there is none
int CheckMenuItem(QWidget& menu, int item, uint32_t flags);             ///< answers Checked when it was, else 0
int EnableMenuItem(QWidget& menu, int item, uint32_t flags); ///< answers Greyed | Disabled when it was, else 0
bool RemoveMenuItem(QWidget& menu, int item, uint32_t flags);

/// Puts a command, or with the flag Separator a line, before the item. False when there is no such item or command.
bool InsertMenuItem(QWidget& menu, int item, uint32_t flags, int command, const char* text);

int GetMenuItemCount(const QWidget& menu);
int GetMenuItemID(const QWidget& menu, int position);                            ///< the command; 0 for a separator
int GetMenuString(const QWidget& menu, int item, CString& text, uint32_t flags); ///< answers the text's length

} // namespace vx
