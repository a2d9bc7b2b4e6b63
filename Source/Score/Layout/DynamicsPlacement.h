#pragma once

#include "Score/Layout/SymbolSides.h"

#include <cstdint>
#include <vector>

namespace vx {

class CLongChunkData;
class CMeasureSimplePosChunk;
class CStaff;
class StaffObstacles;

/// A dynamic mark, or else a hairpin or the word of a crescendo.
struct DynamicSign
{
    CMeasureSimplePosChunk* mark;
    CLongChunkData* hairpin;
};

/// Gives the dynamic marks and the hairpins of a staff their heights. Where it is sung, by bar, the words have the room
/// below it. The guests are signs of the staff above that stand below this one; returned are those that have no room
/// between this staff and the next, because stems go from one to the other. The letters have the size that they have at
/// a staff with the typical space.
std::vector<DynamicSign> PlaceDynamics(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides,
                                       const std::vector<bool>& sung, const std::vector<DynamicSign>& guests,
                                       int32_t typicalStaffSpace);

} // namespace vx
