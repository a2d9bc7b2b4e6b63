#pragma once

#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SymbolSides.h"

#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;
class CPart;

/// Adds the room of the slurs that lead past the chord to another staff. They have no shape before the staves have
/// their places, but these depend on it.
Extent WithSlursBetweenStaves(const CDurationChunk& chunk, Extent extent, const SymbolSides& sides);

/// A slur from another staff that passes over the measure there, or under it: from one position to another.
struct PassingSlur
{
    const CMeasure* measure;
    int32_t from;
    int32_t to;
    Extent extent;
};

/// Shapes the slurs that lead from one staff to another. The staves must have their places on the page. Returns what
/// these slurs take outside of the staves.
std::vector<PassingSlur> BendSlursBetweenStaves(CPart& part, const SymbolSides& sides);

} // namespace vx
