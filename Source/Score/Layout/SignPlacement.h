#pragma once

#include "Score/Layout/DynamicsPlacement.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SymbolSides.h"

namespace vx {

class CTupletChunkData;
class StaffLine;
class SystemLine;

constexpr int32_t LeastSpace = Steps(6); ///< above and below a staff

/// Adds all that the staff shows of notes in this measure, and the clefs between them.
void AddNotes(StaffObstacles& obstacles, const CMeasure& measure, const SymbolSides& sides);

/// Gives all that stands around a staff its height, from the notes outwards in the order of SignTable, and the staff in
/// each line the spaces that this needs. The obstacles, which may have some notes already, get all of it. The guests
/// are dynamic signs of the staff above; returned are those that this staff leaves to the next one.
std::vector<DynamicSign> PlaceSigns(CStaff& staff, const SymbolSides& sides, StaffObstacles& obstacles,
                                    const std::vector<SystemLine*>& lines, const std::vector<DynamicSign>& guests,
                                    int32_t typicalStaffSpace);

/// Whether a tuplet usually lies below its notes. Over words it never does.
bool HasMostStemsDown(const CTupletChunkData& tuplet);

} // namespace vx
