#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CSystem;

/// Before a bar is cut at x, from its left edge: a chord that is held over the new barline becomes two that are tied,
/// and a rest becomes two rests. Frets, tuplets, and bars in which the staves do not end together are left as they are.
void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x);

} // namespace vx
