#pragma once

#include "Recognition/staves/StaffMetrics.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// The second way to find staves, for pages that have only ordinary ones: long lines in the middle of the page are
/// gathered in fives and followed outwards. Fills the empty table, grouped into systems and with the page's skew.
/// False when there is no staff.
bool ClassicFindStaves(const CRunLengthImage& image, const StaffMetrics& metrics, StaffTable& table);

} // namespace vx
