#pragma once

#include <vector>

namespace vx {

/// Chooses a string for each key of a chord, so that the hand moves little and stretches little, low on the neck.
///
/// The keys are MIDI keys from the lowest up, the open strings those of the lines from the lowest up, and there are no
/// more keys than strings. The hand is at the reference fret. The result has another string for each key; where nothing
/// better can be found, a key may lie below its string.
std::vector<int> ChooseTabStrings(const std::vector<int>& keys, const std::vector<int>& openStrings, int referenceFret);

/// A stopped or open string.
struct StringFret
{
    int string;
    int fret;
};
/// Whether the hand can move so many frets up or down the neck, with each finger on its string.
bool CanMoveHand(const std::vector<StringFret>& chord, int frets);

} // namespace vx
