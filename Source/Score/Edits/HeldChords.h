#pragma once

#include <cstdint>
#include <optional>

namespace vx {

class CEditTransaction;
class CSystem;

/// Before a bar is cut at x, from its left edge: a chord that is held over the new barline becomes several that are
/// tied, and a rest becomes several rests. Those beside a tuplet that the barline goes through need one as well. Frets,
/// and bars in which the staves do not end together, stay as they are.
void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x);

/// Returns the place nearest to x where a barline leaves all notes as they sound. It cannot go through a tremolo
/// between two chords, nor through every chord that is held over a tuplet within another. Nothing when the bar has no
/// such place.
std::optional<int32_t> FindPlaceOfNewBarline(const CSystem& bar, int32_t x);

} // namespace vx
