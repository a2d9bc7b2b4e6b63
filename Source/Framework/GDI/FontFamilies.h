#pragma once

#include "Framework/Core/String.h"

#include <vector>

namespace vx {

/// Replaces the list by the names of the fonts that have Latin letters, sorted.
void FillFontFamilies(std::vector<CString>& families);

} // namespace vx
