#pragma once

#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;

/// In a measure without notes a block below the second line is a whole rest, even where it is too thin or too worn to
/// be taken for one by itself. One that reaches the middle line is a double whole rest.
void FindRestsOfSilentMeasures(CLocMgrSet& set, const BarlineTable& barlines);

} // namespace vx
