#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

/// Lays out a slot for every line and space along a stem, on both sides, unless it has them already. Counts its ledger
/// lines on the way. Returns the number of slots.
int MakeNoteSlots(CLocStem& stem, const StaveParams& staff);

/// Adds a head for every slot that holds one. Throws CLocExc_NoEmptyNote.
void TakeSlotHeads(CLocStem& stem, const StaffLocData& staff);

/// Keeps those heads that can stand together.
void ChooseHeads(CLocStem& stem, const StaveParams& staff);

} // namespace vx
