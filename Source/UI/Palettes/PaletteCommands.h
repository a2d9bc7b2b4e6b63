#pragma once

#include "Resources/ResourceTables.h"
#include "Resources/SymbolCommands.h"

namespace vx {

/// Commands with numbers in a row; both ends belong to it.
struct CommandRange
{
    CommandId first;
    CommandId last;

    constexpr bool Contains(CommandId command) const { return first <= command && command <= last; }
};

/// The families of symbols on the palettes.
namespace symbols {

/// A new symbol takes the next number, and All ends there.
constexpr CommandRange All = {commands::PaletteNoteBreve, commands::PaletteRehearsalMark};
constexpr CommandRange Notes = {commands::PaletteNoteBreve, commands::PaletteNote128th};
constexpr CommandRange FlaggedNotes = {commands::PaletteNote8th, commands::PaletteNote128th};
constexpr CommandRange Rests = {commands::PaletteRestBreve, commands::PaletteRest128th};
constexpr CommandRange Beams = {commands::PaletteBeamRight, commands::PaletteBeamLeft};
constexpr CommandRange Dots = {commands::PaletteDot, commands::PaletteDoubleDot};
constexpr CommandRange Graces = {commands::PaletteAcciaccatura, commands::PaletteAppoggiatura};
constexpr CommandRange Heads = {commands::PaletteHeadDefault, commands::PaletteHeadX};

} // namespace symbols
} // namespace vx
