#pragma once

namespace vx {

class CEditTransaction;
class CScore;

/// A tie leads from one chord to the next of its voice, and so does a glissando. When the step that is open has put a
/// bar, a chord or a rest between them, this leads it to the note that comes next now, or deletes it: otherwise the
/// last note of the tie would not be struck. Those that passed over something before the step stay.
void RelinkPartedNotes(CEditTransaction& transaction, CScore& score);

} // namespace vx
