#pragma once

#include "Recognition/notes/LocStem.h"

namespace vx {

struct StaveParams;

/// Moves those heads of a stem by a step that are plainly at another position than that of the slot which found them.
void SettleHeadPositions(CLocStem& stem, const StaveParams& staff);

} // namespace vx
