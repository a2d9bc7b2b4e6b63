#pragma once

#include "Recognition/page/PageEraser.h"

namespace vx {

class CLocMgrSet;

/// Erases what has been located from the set's copy of the page. There the staff lines are drawn again, so that rests
/// and whole notes stand on them alone; the copy that it returns is without them.
CPageEraser EraseLocatedSymbols(CLocMgrSet& set);

/// For a page without its staff lines: what then stays was not read.
void EraseAllSymbols(const CLocMgrSet& set, CPageEraser& page);

} // namespace vx
