#pragma once

#include "Recognition/localisation/SmallManagers.h"
#include "Recognition/signatures/ClefScorers.h"
#include "Recognition/staves/BarlineTable.h"

namespace vx {

struct FoundClef : ClefScore
{
    int kind = ClefCode::None;
    CRect eight = {};     ///< the small one above or below it, which its box holds too
    CRect wornEight = {}; ///< what may be left of one below it
};

FoundClef DetectStartClef(const CRunLengthImage& image, const StaffRecord& staff);

/// Stores the clef at the start of every staff, and those that change it, in the set.
void FindClefs(CLocMgrSet& set, const BarlineTable& barlines);

} // namespace vx
