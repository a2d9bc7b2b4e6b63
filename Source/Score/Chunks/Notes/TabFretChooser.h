#pragma once

#include <vector>

namespace vx {

/// Chooses a string for each key of a chord, so that the hand moves little and stretches little, low on the neck.
///
/// The keys and the open strings are MIDI keys from the lowest up, and there are no more keys than strings. The hand is
/// at the reference fret. The result has a string for each key, rising like them; where nothing better can be found, a
/// key may lie below its string.
std::vector<int> ChooseTabStrings(const std::vector<int>& keys, const std::vector<int>& openStrings, int referenceFret);

} // namespace vx
