#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

struct StemFlags
{
    int count = 0;
    CRect area;
};

/// Finds something like a flag at the free end of a stem, and lets the network count.
StemFlags CountStemFlags(const CRect& stem, bool isUp, const StaffLocData& staff);
/// For the straight, heavy flags of hymnals: counts the dark bands beside the stem.
StemFlags CountStemFlagBands(const CRect& stem, bool isUp, const StaveParams& staff);

} // namespace vx
