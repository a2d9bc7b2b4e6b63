#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <optional>

namespace vx {

struct TabDuration
{
    int code;
    int dots;
};

/// What a chord on a tablature shows by its stem, beams, flags and dot; nothing where it has no stem. Also wants the
/// column where the next number begins.
std::optional<TabDuration> ReadTabDuration(const CRunLengthImage& image, const StaffRecord& staff, const CRect& numbers,
                                           int nextNumber);

} // namespace vx
