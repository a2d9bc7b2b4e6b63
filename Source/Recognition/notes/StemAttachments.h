#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

// What hangs on the heads of a stem: accidentals, dots and articulation marks.

/// Returns how many heads got one. At a second look, the network has seen all places already.
int AttachAccidentals(CLocStem& stem, const StaffLocData& staff, bool isSecondLook = false);
void FindDots(CLocStem& stem, const StaffLocData& staff);
/// A second look for heads that are still without a dot, which keeps away from the dots of the whole staff.
/// For heads without a dot: one that a tie or a line touches, or that stands far away, as in old editions.
void FindHiddenDots(CLocStem& stem, const StaffLocData& staff);
void FindSharedDots(CLocStem& stem, const StaffLocData& staff);
void FindDotsAtFlag(CLocStem& stem, const StaffLocData& staff); ///< that hang on its end
bool FindMarks(CLocStem& stem, const StaffLocData& staff);      ///< whether it has any

/// Up to three dots in a row: the first in the band, each further one within so many columns of the one before.
struct DotRow
{
    int count = 0;
    CRect rect;
};
DotRow FindDotRow(const StaffLocData& staff, CRect band, int reach, int leastSize, int largestSize);

/// Whether both points lie at a fermata, such as the ends of what seemed to be a slur.
bool MarksContainPoints(const CLocStem& stem, CPoint first, CPoint second);
bool StaffMarksContainPoints(const StaffLocData& staff, CPoint first, CPoint second);

// Taking back what belongs to another symbol. Each returns whether it has changed the stem.
bool ClearLineMarks(CLocStem& stem, CRect ledgerLines, const StaveParams& staff); ///< tenutos
bool RemoveOverlappedAccidentals(CLocStem& stem, CLocStem& keeper, const StaveParams& staff);
bool RemoveOverlappedDots(CLocStem& stem, const CRect& symbol);

/// Settles whose the accidentals are that lie in a key signature. Returns true when one stands close before its head,
/// so that the signature is none; otherwise the heads lose them. A sure signature is not given up for a single head.
bool ResolveKeySignatureAccidentals(CLocStem& stem, const CRect& signature, bool isSure);

} // namespace vx
