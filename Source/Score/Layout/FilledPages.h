#pragma once

#include "Score/Layout/FirstLayout.h"

namespace vx {

/// Spreads the lines of each full page down to its bottom margin. The last page of a movement ends where its music
/// does, and looks like the page before it.
void FillPages(CPart& part, const SymbolSides& sides);

} // namespace vx
