#pragma once

#include "Framework/Core/Geometry.h"

#include <cstdint>

namespace vx {

constexpr uint32_t QueryWorkArea = 48;

/// Answers one question only: the part of the first screen that task bars and docks leave free.
bool SystemParametersInfoA(uint32_t action, uint32_t parameter, CRect* area, uint32_t updateFlags);

bool PlayMessageBeep();

} // namespace vx
