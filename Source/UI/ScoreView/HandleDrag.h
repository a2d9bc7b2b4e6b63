#pragma once

#include "Score/Edits/KeptPitches.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/SignsBesideNotes.h"

#include <optional>

namespace vx {

class ScoreContext;
class StaffLine;
struct ViewPosition;

/// Drags the handles of symbols in one view. Its ScoreContext owns it, and calls it for one drag after the other.
///
/// One step of the history is open from the press to the release; Begin opens it, and whoever ends the drag closes it.
class HandleDrag
{
public:
    explicit HandleDrag(ScoreContext& context) : context(context) {}

    bool HasHandleAt(StaffLine& staffLine, const ViewPosition& position) const;
    /// Takes the handle on the current staff that is near the position. False when there is none.
    bool Begin(const ViewPosition& position, bool inAllLines);
    bool MoveTo(const ViewPosition& position); ///< False when the drag cannot go on.
    void Finish();                             ///< Before the step is closed.

private:
    ScoreContext& context;
    HandleKey handleKey; ///< Each move lays the line out anew, with other handles.
    bool inAllLines = false;
    bool hasMoved = false;
    // Of a note
    KeptPitches pitchesBefore;
    std::optional<LayoutRenewal> signs; ///< those that it may reach
    // Of a barline
    std::optional<SignsBesideNotes> signsOfBars;
    std::optional<NotesOfSigns> notesOfSigns;
};

} // namespace vx
