#pragma once

#include <cstdint>

namespace vx {

/// a x b / c, rounded to the nearest whole number; a half above zero is rounded down, and what lies between 0 and a
/// negative result is cut. -1 when c is 0.
int32_t ScaleRounded(int32_t a, int32_t b, int32_t c);

} // namespace vx
