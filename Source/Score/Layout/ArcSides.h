#pragma once

#include <optional>

namespace vx {

class CDurationChunk;
class CNoteChunk;
class CStaff;

/// Returns on which side a tie from the note lies: away from the other notes of its chord, from the other voices, or
/// else from the stem.
bool TieLiesBelow(const CNoteChunk& note);

/// Among other voices a tie bends away from them.
void TurnTiesOutside(const CStaff& staff);

/// Returns whether the notes that the measure shows for another staff lie below the chord, or else above it; nothing
/// where it has none.
std::optional<bool> HasGuestsBelow(const CDurationChunk& chord);

/// Returns on which side of its chord an arc has no other voice. A whole note has no stem that would tell.
bool HasFreeSideBelow(const CDurationChunk& stem);

} // namespace vx
