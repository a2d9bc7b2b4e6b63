#pragma once

#include "Score/Layout/SymbolSides.h"

namespace vx {

class CPart;
class ScorePage;

/// Spreads the lines of each full page down to its bottom margin. The last page of a movement ends where its music
/// does, and looks like the page before it.
void FillPages(CPart& part, const SymbolSides& sides);

/// Returns how much smaller the staves of a page that is not filled yet would have to be, so that its lines stand out
/// from their staves; 1 when they do.
double FindFactorForDistances(const ScorePage& page);

/// Returns whether each line stands farther from the next one on its page than the staves of these two stand apart.
bool AreLinesApart(const ScorePage& page);
bool AreLinesApart(const CPart& part); ///< The same for all pages.

} // namespace vx
