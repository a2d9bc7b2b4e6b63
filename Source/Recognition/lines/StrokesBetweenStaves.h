#pragma once

#include "Recognition/lines/ThinStrokes.h"

namespace vx {

/// A slur that leads from one staff to the next is found by both, and where it crosses a beam, each may have followed
/// another piece. Leaves one whole stroke of it.
void JoinStrokesBetweenStaves(const StaffGauge& upper, std::vector<ThinStroke>& ofUpper,
                              std::vector<ThinStroke>& ofLower);

} // namespace vx
