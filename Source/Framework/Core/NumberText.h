#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// The number as the user writes it, with a comma in German. Never for files or settings.
CString DecimalText(double value, int decimals);

} // namespace vx
