#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx::trevakin {

/// Dark pixels one below the other in a column: the first and the last row.
struct VerticalRun
{
    int column = 0;
    int start = 0;
    int end = 0;
};

/// A connected piece of ink: its runs by column, those of a column from top to bottom.
using VerObject = std::vector<VerticalRun>;

/// The smallest rectangle around the object, which has at least one run.
XYWHRect VerObjectBounds(const VerObject& object);

} // namespace vx::trevakin
