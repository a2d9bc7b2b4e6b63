#pragma once

namespace vx {

class CLocMgrSet;

void DropSpecksAmongDots(CLocMgrSet& set); ///< and what else looks like a staccato dot

/// A staccato dot that the digit of a fingering touches from above is no glyph of its own. Thin digits leave most of it
/// to see: a solid spot in their lower half, above the head. Where digits are printed bold, they have such spots
/// themselves.
void FindDotsUnderFingerings(CLocMgrSet& set);

} // namespace vx
