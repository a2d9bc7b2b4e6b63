#pragma once

#include "Score/Layout/FirstLayout.h"

namespace vx {

/// The last step of LayOutNewMusic, for a part that is paginated and spaced: gives beams, tuplets, slurs, signs and
/// lyrics their heights, and each staff of each line the spaces that all this needs. Paginate again afterwards.
void PlaceSymbolHeights(CEditTransaction& transaction, CPart& part, const SlurSides& slurSides);

} // namespace vx
