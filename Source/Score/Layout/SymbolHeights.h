#pragma once

#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SymbolSides.h"

#include <cstddef>
#include <vector>

namespace vx {

class CPart;
class CSystem;

/// Gives the stems of a bar their usual lengths, and puts marks at the ends of stems where other voices need the room
/// at their heads.
void PlaceStems(const CSystem& bar);

/// Finds how far the notes of a bar reach on each staff, once its stems are placed. That is known of a bar with nothing
/// but notes as long as it keeps its width.
void KeepNotes(const CSystem& bar, std::vector<StaffObstacles>& knownNotes);

/// For a part that is paginated and spaced, in new music and after edits, when all its stems are placed: gives beams,
/// tuplets, slurs, signs and lyrics their heights, and each staff of each line the spaces that all this needs. Paginate
/// again afterwards. What KeepNotes has found is given by staff, or nothing. After an edit that keeps all bars in their
/// lines, the pages keep so many of these as they had, if they can.
void PlaceHeightsAtStems(CPart& part, const SymbolSides& sides, const std::vector<StaffObstacles>& knownNotes = {},
                         const std::vector<size_t>& linesOfPages = {});

/// The same for all stems and what is at them.
void PlaceSymbolHeights(CPart& part, const SymbolSides& sides, const std::vector<size_t>& linesOfPages = {});

/// Puts the beams that lead from one staff to another halfway between the two, as these stand on the filled pages, and
/// the signs beside them again. The staves keep their spaces.
void CentreBeamsOnPages(CPart& part, const SymbolSides& sides);

/// Gives the slurs that lead from one staff to another their shapes on the filled pages. Signs make way for them.
void PlaceSlursOnPages(CPart& part, const SymbolSides& sides);

} // namespace vx
