#pragma once

#include "Score/Layout/SymbolSides.h"

#include <optional>
#include <vector>

namespace vx {

class CBeamChunkData;
class CEditTransaction;
class CLongTremoloChunkData;
class CStaff;
class CSystemManager;
class StaffObstacles;

/// Turns the beams that would cover the heads of a lower voice.
void TurnBeamsAwayFromLowerVoices(CEditTransaction& transaction, const CStaff& staff);

/// The strokes of a tremolo lie at the ends of both stems. From the end of one that leads down to that of one that
/// leads up they would cross the heads: the second one turns.
void TurnStemOfTremolo(CEditTransaction& transaction, const CLongTremoloChunkData& tremolo);
void TurnStemsOfTremolos(CEditTransaction& transaction, const CStaff& staff); ///< of all that are shown

/// Gives the beams of a staff their heights. One between two staves is level, near its own notes:
/// it waits for CentreBeamsBetweenStaves. One that the sides name lies over or under the notes of both.
void PlaceBeams(const CStaff& staff, const SymbolSides& sides);

/// Adds the beams of the staff to its obstacles, also those that lead to another one: a slur or the number of a tuplet
/// may have its place between two of their stems.
void AddBeams(StaffObstacles& obstacles, const CStaff& staff);

/// Returns all beams that lead from one staff to another and lie between the two.
std::vector<CBeamChunkData*> FindBeamsBetweenStaves(const CSystemManager& manager, const SymbolSides& sides);

/// Puts them halfway between their staves, so that their stems are about equally long on both sides, but clear of the
/// other staff's obstacles. Takes the distance of the staves from the spaces around their measures.
void CentreBeamsBetweenStaves(const std::vector<CBeamChunkData*>& beams, const std::vector<StaffObstacles>& obstacles);

/// Returns whether a beam with notes on two staves lies under all of them, or over all; nothing for any other beam.
std::optional<bool> FindSideOfBothStaves(const CBeamChunkData& beam);

} // namespace vx
