#pragma once

#include "Recognition/lines/ArcheInfo.h"
#include "Recognition/page/RunLengthImage.h"

namespace vx {

// The lines and hooks of brackets.

/// Follows a thin line from a black run of it to both its ends, also when it slants. The right end is the column behind
/// its last one.
ArcSegment ExtendBracketLine(const StaffGauge& staff, const CRect& seed, bool bridgeGaps = false);

struct VerticalStroke
{
    int x = 0;
    int extent = 0; ///< from the row
    bool down = true;
};

/// The stroke that reaches furthest from a row, up or down, in the columns from left to right - 1.
VerticalStroke LongestVerticalStroke(const CRunLengthImage& image, int left, int right, int y);

} // namespace vx
