#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

/// Returns the part of the first screen that task bars and docks leave free.
CRect GetAvailableScreenRect();

void PlayMessageBeep();

} // namespace vx
