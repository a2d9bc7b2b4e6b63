#pragma once

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/StemArticulations.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>

namespace vx {

struct MarkCommand
{
    uint32_t command;
    ArticulationKind kind;
};

/// The symbols of the palettes that put marks at chords. Where several stand on one side of a chord, the first one here
/// names that place.
inline constexpr MarkCommand MarkCommands[] = {
    {commands::PaletteStaccato, ArticulationKind::Staccato},
    {commands::PaletteTenuto, ArticulationKind::Tenuto},
    {commands::PaletteAccent, ArticulationKind::Accent},
    {commands::PaletteStrongAccent, ArticulationKind::StrongAccent},
    {commands::PaletteMordent, ArticulationKind::Mordent},
    {commands::PaletteInvertedMordent, ArticulationKind::InvertedMordent},
    {commands::PaletteTurn, ArticulationKind::Turn},
    {commands::PaletteDownBow, ArticulationKind::DownBow},
    {commands::PaletteUpBow, ArticulationKind::UpBow},
    {commands::PaletteTremolo1, ArticulationKind::Tremolo1},
    {commands::PaletteTremolo2, ArticulationKind::Tremolo2},
    {commands::PaletteTremolo3, ArticulationKind::Tremolo3},
    {commands::PaletteTremolo4, ArticulationKind::Tremolo4},
    {commands::PaletteDynamicSf, ArticulationKind::Sforzato},
    {commands::PaletteDynamicSfz, ArticulationKind::Sforzando},
};

/// Returns nothing for any other command.
inline std::optional<ArticulationKind> ArticulationOf(uint32_t command)
{
    const auto* mark = std::find_if(std::begin(MarkCommands), std::end(MarkCommands),
                                    [=](const MarkCommand& row) { return row.command == command; });
    return mark == std::end(MarkCommands) ? std::nullopt : std::optional(mark->kind);
}

} // namespace vx
