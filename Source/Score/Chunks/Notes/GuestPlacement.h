#pragma once

namespace vx {

class CSystem;

/// Shifts chords on the staff above or below to the right where their heads would lie on those that stand there at the
/// same time, and moves their accidentals to the left of those. The times must be up to date.
void PlaceGuests(const CSystem& bar);

} // namespace vx
