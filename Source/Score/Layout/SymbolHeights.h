#pragma once

#include "Score/Layout/FirstLayout.h"

namespace vx {

/// For a part that is paginated and spaced, in new music and after edits: gives beams, tuplets, slurs, signs and lyrics
/// their heights, and each staff of each line the spaces that all this needs. Paginate again afterwards.
void PlaceSymbolHeights(CPart& part, const SymbolSides& sides);

/// Puts the beams that lead from one staff to another halfway between the two, as these stand on the filled pages, and
/// the signs beside them again. The staves keep their spaces.
void CentreBeamsOnPages(CPart& part, const SymbolSides& sides);

/// Gives the slurs that lead from one staff to another their shapes on the filled pages. Signs make way for them.
void PlaceSlursOnPages(CPart& part, const SymbolSides& sides);

} // namespace vx
