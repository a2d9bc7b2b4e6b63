#pragma once

#include "Score/Layout/SignTable.h"

namespace vx {

class StaffLine;

constexpr int32_t HeightOfEnding = SignOf(tags::Barline).above; ///< of its bracket with the hooks
constexpr int32_t GapUnderHook = Steps(0.75);                   ///< up to signs that stand under the bracket
constexpr int32_t LowestEnding = Steps(0.5);                    ///< from the top line of the staff to the hooks

/// Returns the height at which the hooks of the endings over a staff line end: over all that stands inside of them.
/// Returns 0 where there are none. One kind can be left out, to see where they would end without it.
int32_t FindFootOfEndings(const StaffLine& line, RecordTag without = 0);
/// The same when all signs have their heights: it is also over what the brackets would cross.
int32_t FindFinalFootOfEndings(const StaffLine& line, RecordTag without = 0);

} // namespace vx
