#pragma once

namespace vx::trevakin {

/// A straight bar from column x0 to column x1 whose top edge runs from row y0 to row y1.
struct SlantedBar
{
    int x0 = 0;
    int y0 = 0;
    int x1 = 0;
    int y1 = 0;
    int thickness = 0; // measured upright
};

} // namespace vx::trevakin
