#pragma once

#include <cstdint>

namespace vx {

class ScoreDrawContext;

/// Whether stems, beams, rests and tuplets are drawn beside a tablature. When the user has switched them off, they
/// still show on the active staff of the screen: the flags then get DrawHidden.
bool ShowsTablatureRhythm(const ScoreDrawContext& context, uint32_t& drawFlags);

} // namespace vx
