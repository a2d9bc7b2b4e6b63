#pragma once

#include "Design.h"

#include <optional>

/// Old editions were stamped with punches that every engraver cut for himself. The few fonts that there are say little
/// about how much their shapes differ, so here shapes are invented, and those of the fonts are bent.
namespace vx::training {

/// A shape in staff spaces, with proportions of its own. Nothing for the glyphs that only fonts have.
std::optional<Outline> CutPunch(Glyph glyph, Random& random);

/// As high as 1, with a pen of that width.
Outline WriteDigit(int digit, double pen, Random& random);

/// Wider or narrower, leaning and curved a little; the left edge of a flag stays on its stem.
Outline Bent(Outline shape, bool keepsLeftEdge, Random& random);

} // namespace vx::training
