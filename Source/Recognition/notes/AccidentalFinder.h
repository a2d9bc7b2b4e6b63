#pragma once

#include "Recognition/notes/LocStem.h"

namespace vx {

/// A head before which an accidental is looked for, and what stands there.
struct AccidentalOfHead
{
    CRect head; ///< the search begins at its left edge: for a head right of its stem, give that of the stem
    int position = 0;

    int code = AccidentalCode::None;
    CRect rect;
};

/// The heads of one stem, from the top down.
using AccidentalsOfHeads = FixedList<AccidentalOfHead, CLocStem::MostNotes>;

/// Fills in code and rect of every head that has an accidental; no two heads get the same. Returns whether any has one.
bool FindAccidentals(const StaveParams& staff, AccidentalsOfHeads& heads);

} // namespace vx
