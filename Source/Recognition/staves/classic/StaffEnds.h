#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// Moves the lines of all staves onto their ink, their starts behind brackets, and their ends out of the scanner's
/// black margin.
void RefineStaffEnds(const CRunLengthImage& image, StaffTable& table);

/// Makes two systems of the first one that has a wide gap, as before a coda.
void SplitSystemAtGap(const CRunLengthImage& image, StaffTable& table);

} // namespace vx
