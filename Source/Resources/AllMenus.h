#pragma once

#include "Resources/ResourceTables.h"

namespace vx {

/// The menus of all menu bars, and then the shared ones.
std::vector<MenuItemDefinition> ListAllMenus();

} // namespace vx
