#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

/// Without a beam to vouch for it, so short a stroke is a part of a head, a rest, an accidental or a letter.
bool IsTooShort(const CLocStem& stem, const StaveParams& staff);

/// Takes away the heads that do not suit a stem, cuts it to the others, and finds its dots' count and its marks.
/// Returns true when it cannot be a stem with notes, and must go.
bool CheckStem(CLocStem& stem, const StaffLocData& staff);

// Two stems that claim the same ink. Each of these takes from one of them what is the other's, and returns the stem
// that must go altogether; null when both stay.
const CLocStem* AccidentalCutsStem(CLocStem& a, CLocStem& b, const StaveParams& staff);
const CLocStem* FlagCoversHeads(CLocStem& a, CLocStem& b, const StaveParams& staff);
const CLocStem* ResolveStemPair(CLocStem& a, CLocStem& b, const StaveParams& staff);

/// Whether it is the stems of two voices in one line.
bool NeedsSplit(const CLocStem& stem, const StaveParams& staff);
/// The stem keeps the upper voice; returns the lower one.
CLocStem SplitStem(CLocStem& stem, const StaveParams& staff);

} // namespace vx
