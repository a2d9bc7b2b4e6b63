#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

// What follows when the staves of a page have been found, by whichever method.

/// The columns in which the staves drop by a pixel, negative when they rise; 0 unless nearly all agree on a slope
/// that is worth straightening.
int EstimatePageSkew(const StaffTable& table, const PageScale& scale);

/// Joins the staves into systems by the lines at their left ends, notes where barlines may run on from one staff into
/// the next, and makes the ends of the staves exact.
void GroupStaves(const CRunLengthImage& image, StaffTable& table);

/// On a page of two-staff systems most of which have barlines through their gap, gives them to the others too.
void PairGrandStaves(StaffTable& table);

} // namespace vx
