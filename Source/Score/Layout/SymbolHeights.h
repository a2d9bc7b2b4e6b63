#pragma once

#include "Score/Layout/FirstLayout.h"

namespace vx {

class CTupletChunkData;
class StaffLine;

/// The last step of LayOutNewMusic, for a part that is paginated and spaced: gives beams, tuplets, slurs, signs and
/// lyrics their heights, and each staff of each line the spaces that all this needs. Paginate again afterwards.
void PlaceSymbolHeights(CPart& part, const SymbolSides& sides);

/// Puts the beams that lead from one staff to another halfway between the two, as these stand on the filled pages, and
/// the signs beside them again. The staves keep their spaces.
void CentreBeamsOnPages(CPart& part, const SymbolSides& sides);

/// Whether a tuplet usually lies below its notes. Over words it never does.
bool HasMostStemsDown(const CTupletChunkData& tuplet);

/// Whether the bracket of an ending runs over the bar. One that is never closed stands only over its first bar.
bool IsUnderEnding(const CSystem& bar);

/// Returns the height on which the endings of a staff line stand, when the other signs need the given one: over octave
/// lines, and over changes of tempo that their brackets would cross. A higher one stands over the bracket.
int32_t RaiseEndingsOverLines(const StaffLine& line, int32_t height);

} // namespace vx
