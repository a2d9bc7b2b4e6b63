#pragma once

#include "Recognition/page/RectGeometry.h"

#include <vector>

namespace vx {

class CLocMgrSet;

/// Takes those glyphs for rests that look like the ones which the page has elsewhere: its own print tells more about it
/// than any test that is made for all. They leave the list.
void FindRepeatedRests(CLocMgrSet& set, std::vector<XYWHRect>& unexplained);

/// Two voices may have no room for a rest, which is then printed over the head of the other voice: part of its ink
/// belongs to both. It is known by the other rests of the page, too.
void FindRestsOnHeads(CLocMgrSet& set);

} // namespace vx
