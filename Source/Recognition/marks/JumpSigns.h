#pragma once

#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;

/// Gives the coda and segno signs above every staff to the set's manager of jumps.
void FindJumpSigns(CLocMgrSet& set, const BarlineTable& bars);
/// Heads and ledger lines on both sides of a stem look like a coda, until they have been read as a chord.
void DropJumpSignsOnNotes(CLocMgrSet& set);

} // namespace vx
