#pragma once

#include "Recognition/localisation/StaffLocData.h"

#include <optional>

namespace vx {

// The two searches for heads that do not go by their shape. Both ask the networks, and both throw CLocExc_NoEmptyNote.

/// Notes the solid patches of a head's size along a stem as its candidates.
void FindProfileCandidates(CLocStem& stem, const StaveParams& staff);
/// Adds a head for each candidate that is none yet, and in which the network sees one.
void TakeCandidateHeads(CLocStem& stem, const StaffLocData& staff);

/// Tries every position that is still free once more, also with boxes that reach into the stem (StemNoteSearch.cpp).
void SearchMissedHeads(CLocStem& stem, const StaffLocData& staff);
/// The thin circle at an end of a stem without heads: so old print has its half notes.
std::optional<CLocNote> FindRingAtEnd(const CLocStem& stem, const StaffLocData& staff, bool mayBeWorn);

} // namespace vx
