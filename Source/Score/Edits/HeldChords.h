#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CStemChunk;
class CSystem;

/// A value that begins at a time of its measure, in duration units.
struct TimedValue
{
    int32_t start;
    int32_t durationCode;
    int32_t dots;
};
/// What lasts from one time to the other: one value where there is one, else several that begin on their beats. Nothing
/// for what no values last.
std::vector<TimedValue> ListValuesBetween(int32_t start, int32_t end);
void SetValueWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, const TimedValue& value);

/// The notes go on in another chord, still without any, which also takes over the ties to the next one.
void TieOverWithUndo(CEditTransaction& transaction, CStemChunk& held, CStemChunk& next);

/// Before a bar is cut at x, from its left edge: a chord that is held over the new barline becomes several that are
/// tied, and a rest becomes several rests. Those beside a tuplet that the barline goes through need one as well. Frets,
/// and bars in which the staves do not end together, stay as they are.
void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x);

/// Returns the place nearest to x where a barline leaves all notes as they sound. It cannot go through a tremolo
/// between two chords, nor through every chord that is held over a tuplet within another. Nothing when the bar has no
/// such place.
std::optional<int32_t> FindPlaceOfNewBarline(const CSystem& bar, int32_t x);

} // namespace vx
