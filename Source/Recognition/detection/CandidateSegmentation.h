#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// Cuts a page into the boxes of its glyphs, by where their ink stands out from the staff lines: always those between
/// and around the staves, and if asked those on the staves too. Boxes that touch at a corner become one.
std::vector<Rect16> CollectCandidates(const CRunLengthImage& image, const StaffTable& staves, bool alsoOnStaves);

} // namespace vx
