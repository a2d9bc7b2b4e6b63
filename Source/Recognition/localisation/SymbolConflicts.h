#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx {

class CLocMgrSet;

/// Finds the rests and whole notes on the erased page, and then settles whose the ink is that two recognisers claim.
/// Returns the glyphs that are still unexplained.
std::vector<XYWHRect> ResolveSymbolConflicts(CLocMgrSet& set);

} // namespace vx
