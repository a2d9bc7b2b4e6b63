#pragma once

#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SignTable.h"

#include <vector>

/// How far the staves of a line of music stand apart.
namespace vx {

class CEditTransaction;
class CPart;
class StaffLine;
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
constexpr RoomOfStaves ChosenStaves = {0, Steps(0.5)}; ///< The user wants them near to each other.
// In a line that is higher than its page empty staves move together first, then signs, and those of single lines.
constexpr RoomOfStaves TighterStaves[] = {{Steps(4.5), GapBetweenSigns}, {Steps(4.5), Steps(0.75), true}};

/// Returns the height that the line will have with the spaces that its staves have been given.
int64_t FindNewHeight(const SystemLine& line);

/// Brings the staves of a line together, as far as what stands between them allows.
void CloseUp(const SystemLine& line, const std::vector<StaffObstacles>& obstacles, RoomOfStaves least);

/// Returns what stands around each staff of a part, all of it where it is. The part must be paginated.
std::vector<StaffObstacles> FindObstacles(const CPart& part);

/// Returns the room that the words of a line take beyond its own space. They take less where the next staff stands
/// farther away.
int32_t FindRoomAddedForWords(const StaffLine& line);

/// Moves the staves of a line apart where the notes and signs of one would stand on those of the next.
void MoveApart(CEditTransaction& transaction, const SystemLine& line, const std::vector<StaffObstacles>& obstacles);

/// What still lacks a little height gets slightly smaller staves.
void ShrinkToPage(const SystemLine& line, int32_t room);

} // namespace vx
