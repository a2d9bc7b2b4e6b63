#pragma once

#include <cstdint>

namespace vx {

/// Of the score files that the program writes. It reads all older ones.
constexpr uint16_t CurrentEnfVersion = 586;

} // namespace vx
