#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <optional>

namespace vx {

/// A rest as a row of old signs: blocks that hang from the second line and last one, two or four bars.
struct RestBlocks
{
    CRect box;
    int blocks = 0;
    int bars = 0;        ///< all together
    bool isAlone = true; ///< nothing else stands in the measure, not even a signature
};

/// Looks for them at the end of a measure.
std::optional<RestBlocks> FindRestBlocks(const CRunLengthImage& image, const StaffRecord& staff, const CRect& measure);

} // namespace vx
