#pragma once

#include "Score/Layout/FirstLayout.h"

#include <optional>

namespace vx {

class CBeamChunkData;
class CStaff;
class CSystemManager;

/// Gives the beams of a staff their heights for the first layout. One between two staves is level, near its own notes:
/// it waits for CentreBeamsBetweenStaves. One that the sides name lies over or under the notes of both.
void PlaceBeams(const CStaff& staff, const SymbolSides& sides);

/// Puts the beams that lead from one staff to another halfway between the two, so that their stems are about equally
/// long on both sides. Takes the distance of the staves from the spaces around their measures. Returns whether there
/// are such beams.
bool CentreBeamsBetweenStaves(const CSystemManager& manager, const SymbolSides& sides);

/// Returns whether a beam with notes on two staves lies under all of them, or over all; nothing for any other beam.
std::optional<bool> FindSideOfBothStaves(const CBeamChunkData& beam);

} // namespace vx
