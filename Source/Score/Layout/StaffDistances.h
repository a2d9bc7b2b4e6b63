#pragma once

#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SignTable.h"

#include <vector>

/// How far the staves of a line of music stand apart.
namespace vx {

class StaffObstacles;
class SystemLine;

/// What two staves keep free between them, each its half.
struct RoomOfStaves
{
    int32_t betweenLines;
    int32_t betweenSigns;
    bool usesMissingLines = false; ///< Empty staves of few lines may come as near to each other as those of five.
};
constexpr RoomOfStaves UsualStaves = {LeastSpace, GapBetweenSigns};
// In a line that is higher than its page empty staves move together first, then signs, and those of single lines.
constexpr RoomOfStaves TighterStaves[] = {{Steps(4.5), GapBetweenSigns}, {Steps(4.5), Steps(0.75), true}};

/// Returns the height that the line will have with the spaces that its staves have been given.
int64_t FindNewHeight(const SystemLine& line);

/// Brings the staves of a line together, as far as what stands between them allows.
void CloseUp(const SystemLine& line, const std::vector<StaffObstacles>& obstacles, RoomOfStaves least);

/// What still lacks a little height gets slightly smaller staves.
void ShrinkToPage(const SystemLine& line, int32_t room);

} // namespace vx
