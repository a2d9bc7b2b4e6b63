#pragma once

#include "Recognition/lines/ArcheInfo.h"
#include "Recognition/page/RunLengthImage.h"

namespace vx {

// The lines and hooks of brackets.

/// The widest breaks in a line that are passed over on the way to each of its ends, in pixels.
struct LineBreaks
{
    int left = 0;
    int right = 0;
};

/// Follows a thin line from a black run of it to both its ends, also when it slants. The right end is the column behind
/// its last one.
ArcSegment ExtendBracketLine(const StaffGauge& staff, const CRect& seed, LineBreaks breaks = {});

struct VerticalStroke
{
    int x = 0;
    int extent = 0; ///< from the row
    bool down = true;
};

/// The stroke that reaches furthest from a row, up or down, in the columns from left to right - 1.
VerticalStroke LongestVerticalStroke(const CRunLengthImage& image, int left, int right, int y);

} // namespace vx
