#pragma once

#include "Recognition/notes/LocStem.h"

#include <climits>

namespace vx {

struct StaffLocData;

/// A head before which an accidental is looked for, and what stands there.
struct AccidentalOfHead
{
    CRect head; ///< the search begins at its left edge: for a head right of its stem, give that of the stem
    int position = 0;
    int columnsLeft = INT_MAX; ///< where the accidentals of the chord begin that an earlier search has found
    CRect known;               ///< the one that it has found before this head

    int code = AccidentalCode::None;
    CRect rect;
    float weight = 0; ///< how plainly the network has seen it
};

/// The heads of one stem, from the top down.
using AccidentalsOfHeads = FixedList<AccidentalOfHead, CLocStem::MostNotes>;

/// Fills in code and rect of every head that has an accidental; no two heads get the same. Returns whether any has one.
bool FindAccidentals(const StaveParams& staff, AccidentalsOfHeads& heads);

/// Shows them to the network, which corrects their kinds and takes back what is none (AccidentalCheck.cpp). Unless it
/// is only to confirm, it also looks before the heads that have none.
void CheckAccidentals(const StaffLocData& staff, AccidentalsOfHeads& heads, bool onlyConfirm);

/// Whether a shape like a flat is one. The slur from a small note down to the lowest head of its chord bends towards it
/// like a flat, but has no stem.
bool HasStemOfFlat(const CRunLengthImage& image, const CRect& box);

} // namespace vx
