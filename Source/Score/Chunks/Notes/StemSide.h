#pragma once

#include "Score/ScoreUnits.h"

namespace vx {

/// Whether a chord whose voice is alone has its stem down: from the middle line upwards. The note position is that of a
/// single head, or the middle between the outer ones.
constexpr bool CallsForStemDown(int notePosition) { return notePosition >= NotePositionAt(4); }

} // namespace vx
