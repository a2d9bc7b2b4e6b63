#pragma once

namespace vx {

class CLocMgrSet;

/// Finds the rests of prints from before 1820 or so: upright strokes with a hook at their top, at its left for an
/// eighth and at its right for a quarter rest. Needs the stems with their heads; these rests are strokes without any.
void FindUprightRests(CLocMgrSet& set);

} // namespace vx
