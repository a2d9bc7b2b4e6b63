#pragma once

#include "Recognition/page/RectGeometry.h"

#include <vector>

namespace vx {

class CLocMgrSet;

/// Takes those glyphs for rests that look like the ones which the page has elsewhere: its own print tells more about it
/// than any test that is made for all. They leave the list.
void FindRepeatedRests(CLocMgrSet& set, std::vector<XYWHRect>& unexplained);

} // namespace vx
