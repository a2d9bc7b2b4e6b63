#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CSystem;

/// Before a bar is cut at x, from its left edge: a chord that is held over the new barline becomes several that are
/// tied, and a rest becomes several rests. Those beside a tuplet that the barline goes through need one as well. Frets,
/// and bars in which the staves do not end together, stay as they are.
void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x);

} // namespace vx
