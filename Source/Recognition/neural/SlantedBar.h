#pragma once

#include "Recognition/XYWHRect.h"

#include <algorithm>

namespace vx::trevakin {

/// A straight bar from column x0 to column x1 whose top edge runs from row y0 to row y1.
struct SlantedBar
{
    int x0 = 0;
    int y0 = 0;
    int x1 = 0;
    int y1 = 0;
    int thickness = 0; // measured upright

    int MinY() const { return std::min(y0, y1); }
    int MaxY() const { return std::max(y0, y1); }
    XYWHRect Bounds() const { return {x0, MinY(), x1 - x0 + 1, thickness + MaxY() - MinY()}; }
};

} // namespace vx::trevakin
