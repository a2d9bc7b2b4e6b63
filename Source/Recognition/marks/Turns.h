#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <vector>

namespace vx {

class CLocMgrSet;

/// Gives the turns among some glyphs to their notes. Each glyph is the box of all ink that hangs together on the page
/// that the set shows. One may have been taken for a digit with a staccato before.
void FindTurns(CLocMgrSet& set, const std::vector<Rect16>& glyphs);

} // namespace vx
