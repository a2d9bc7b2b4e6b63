#pragma once

#include "Recognition/notes/LocStem.h"
#include "Recognition/page/PageEraser.h"

#include <vector>

namespace vx {

struct StaffLocData;

/// What is erased from the page for a stem: itself and its heads, each with a margin, its flags and its accidentals.
std::vector<CRect> RectsToErase(const CLocStem& stem, const StaveParams& staff);
/// The parts of the stem and its heads above and below the staff, whose ledger lines a later search wants back.
std::vector<CRect> RectsOutsideStaff(const CLocStem& stem, const StaveParams& staff);

/// Also their dots, tremolos and articulations.
void EraseNotesWithMarks(const StaffLocData& staff, CPageEraser& page);

} // namespace vx
