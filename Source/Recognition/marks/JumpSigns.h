#pragma once

#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;

/// Gives the coda and segno signs above every staff to the set's manager of jumps.
void FindJumpSigns(CLocMgrSet& set, const BarlineTable& bars);

} // namespace vx
