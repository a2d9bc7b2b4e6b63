#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

// Two voices may meet on one stem, or their heads on one another. Then print shows the second one only by what does not
// suit a single chord.

/// Whether there is only paper where the dot of this head would stand beside those of its chord.
bool HasNoDotAmongDotted(const CLocNote& head, const CLocStem& chord, const StaveParams& staff);
/// Whether a dotted and a plain note stand on one stem: the voices of the bar end together only so.
bool IsDottedForOneVoice(const CLocStem& chord, const StaffLocData& staff);

/// In spaces, with the staff lines that touch them.
double HeightOfHighestHeads(const CLocMgrSet& page);
/// Whether such a chord has something of another voice, which was not read.
bool HidesAnotherVoice(const CLocStem& chord, const StaffLocData& staff, double highestHead);

} // namespace vx
