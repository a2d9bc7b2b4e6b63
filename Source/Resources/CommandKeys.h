#pragma once

#include "Resources/ResourceTables.h"

#include <array>
#include <vector>

/// The keys of the commands, in English; the translations may have others.
namespace vx {

/// Keys of a command that menus show beside it; the first is the one shown.
struct MenuKeys
{
    CommandId command;
    std::array<const char*, 2> keys;
};
const std::vector<MenuKeys>& GetKeysOfMenus();

/// Keys that work anywhere in the program and stand in no menu: single keys, digits, function keys.
struct ProgramKey
{
    CommandId command;
    const char* keys;
};
const std::vector<ProgramKey>& GetProgramKeys();

} // namespace vx
