#pragma once

#include "Framework/Core/Geometry.h"

#include <vector>

namespace vx {

/// By how many pixels parallel lines descend from the left edge of a page to its right edge; negative when they rise.
/// Most of the points lie on these lines, which are `spacing` apart and no steeper than about six degrees.
int FindDropOfLines(const std::vector<CPoint>& points, CSize page, int spacing);

} // namespace vx
