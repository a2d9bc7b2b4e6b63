#pragma once

namespace vx {

class CLocMgrSet;

/// Finds the dynamics and pedal marks between the staves by their shapes, before the stems are looked for.
void FindDynamicsByShape(CLocMgrSet& set);

} // namespace vx
