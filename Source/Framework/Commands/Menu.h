#pragma once

#include "Framework/Core/Geometry.h"
#include "Resources/ResourceTables.h"

#include <QMenu>

namespace vx {

class CString;

/// A menu made from a definition. Its items are the program's shared commands: what enables, checks or renames a
/// command shows in every menu that has it. Sub-menus belong to their menu; the commands do not.
class CMenu : public QMenu
{
public:
    using QMenu::QMenu;

    /// Shows the menu at the point on the screen and runs the command that is chosen.
    void TrackPopup(CPoint point);
};

/// Fills the menu from a shared menu. False, and the menu left alone, when there is none with this id.
bool LoadMenuById(QMenu& menu, MenuId id);
void BuildMenuFromDefinition(QMenu& menu, const MenuItemDefinition& definition);

/// Puts a title above the items of a context menu.
void AddContextMenuTitle(QMenu& menu, const CString& text);

} // namespace vx
