#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx {

class CLocMgrSet;

/// Finds the rests, whole notes, arpeggios, measure repeats, trills and digits: on the erased page they stand alone.
/// Returns the glyphs that are something else.
std::vector<XYWHRect> FindLooseSymbols(CLocMgrSet& set);

} // namespace vx
