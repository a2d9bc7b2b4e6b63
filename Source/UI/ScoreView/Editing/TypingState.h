#pragma once

#include "Framework/Core/String.h"
#include "Score/Files/RecordTags.h"
#include "Score/Operations/ScoreAtomOperation.h"

#include <QTimer>

#include <optional>

namespace vx {

/// What the user is typing into. It is named by ids, because a layout or an undo may come between two keys.
struct TypingState
{
    enum Kind
    {
        NewText, ///< The target is the measure that the text will stand in.
        Text,    ///< The target is the text, or the rehearsal mark.
        Lyric    ///< The target is the vertical event.
    };

    // While a text editor is open
    Kind kind = NewText;
    ScoreIdPath target;
    RecordTag tag = tags::Text; ///< This and the next two are those of a new text.
    int32_t position = 0;
    int32_t height = 0;
    int verse = 0;
    char separator = ' '; ///< What joins the syllable to the next one.

    CString lastStyle; ///< The name of the one that the user has chosen for a text. The next new text begins with it.

    /// A click has closed the editor or found no place for one. What is typed now was meant as text, and no key runs a
    /// command until the next click or Esc.
    bool lettersAreIdle = false;

    std::optional<ScoreIdPath> fretNote;
    QTimer fretTimer; ///< Ends the typing of a fret after a pause.
};

} // namespace vx
