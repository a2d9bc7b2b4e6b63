// The commands of MIDI views that ask in a dialog, and then change the music.

#include "Framework/Document/View.h"
#include "MIDI/Events/MidiTrackEvent.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Score.h"
#include "UI/Dialogs/Midi/BarDialogs.h"
#include "UI/Dialogs/Midi/MidiEventDialog.h"
#include "UI/Dialogs/Midi/MidiPasteDialog.h"
#include "UI/Dialogs/Midi/MidiSelectionDialog.h"
#include "UI/Dialogs/Midi/MidiVelocityDurationDialog.h"
#include "UI/MidiViews/MidiView.h"

#include <algorithm>

namespace vx {

namespace {

/// The scope is a track or a part.
template <class Scope>
bool AskAndScale(CWnd* window, Scope* scope, void (*scale)(CEditTransaction&, Scope&, NoteFactors))
{
    // The dialog object is built first, but a null scope ends the test before the dialog can open.
    // Factors that change nothing count as a cancel, so no edit level is opened for them.
    CMidiVelocityDurationDialog dialog(window);
    if (scope == nullptr || dialog.RunModal() != answer::Ok || dialog.GetFactors().ChangeNothing())
        return false;
    CEditTransaction& transaction = scope->GetMidi().GetEditTransaction();
    {
        // The braces end the level before ShowMidiEdit tells the views, so they are told of a
        // closed edit.
        const EditLevel level(transaction, undo::ChangeVelocitiesAndDurations);
        scale(transaction, *scope, dialog.GetFactors());
        BringUpToDate(transaction, *scope);
    }
    ShowMidiEdit(scope->GetMidi());
    return true;
}

} // namespace

void CMidiView::OnSelect()
{
    // A drag ends even when there is no part to select in and the dialog stays away.
    EndDrag();
    if (GetMidi() != nullptr && GetMidi()->GetPartCount() > 0)
        CMidiSelectionDialog(*GetMidi(), &GetView()).RunModal();
}

void CMidiView::EditEvent(CMidiTrackEvent& event)
{
    EditMidiEventWithDialog(event, &GetView(), {false, GetValueMode()});
}

void CMidiView::EditBar(CMidiSystem& system, const CMidiTrack* track)
{
    CMidiSystemDialog dialog(BarSettings::Of(system, track), &GetView());
    if (dialog.RunModal() != answer::Ok)
        return;
    dialog.settings.ApplyWithUndo(GetMidi()->GetEditTransaction(), system, track);
    ShowMidiEdit(*GetMidi());
}

void CMidiView::OnFileSettings(CMidiPart& part, const CMidiTrack* track)
{
    CMidiFileDialog dialog(part, track, &GetView());
    if (dialog.RunModal() != answer::Ok)
        return;
    // Score, division and transaction all come from the part that was passed in, not from the
    // view's own GetMidi().
    CMidi& midi = part.GetMidi();
    CEditTransaction& transaction = midi.GetEditTransaction();
    {
        // One level holds the bar settings, the division and the instrument names, so all three go
        // under one undo name.
        const EditLevel level(transaction, undo::ChangeFileSettings);
        // The settings of the file are written to its first bar. A part without bars skips this,
        // but still gets its division.
        if (CMidiSystem* first = part.GetFirstSystem())
            dialog.settings.ApplyWithUndo(transaction, *first, track);
        midi.ChangeDivisionWithUndo(transaction, dialog.timeBase);
        const CScore* score = midi.GetScore();
        if (score != nullptr && score->instrumentTable.instrumentNameSet != dialog.identificationSystem) {
            // The table is changed as a copy and handed to the operation, so the score itself
            // changes only through the transaction.
            InstrumentTable table = score->instrumentTable;
            table.instrumentNameSet = static_cast<int16_t>(dialog.identificationSystem);
            transaction.Run<COpScoreVoicesChange>(*score, table);
        }
    }
    ShowMidiEdit(midi);
}

// A part

bool CMidiPerPartView::PasteSpecial(int32_t time, int trackIndex)
{
    if (GetPart() == nullptr)
        return false;
    CMidiPasteDialog dialog(*GetPart(), dynamic_cast<CWnd*>(this));
    dialog.options.time = time;
    // An index beyond the last track is drawn back to it: 5 in a part of 3 tracks becomes 2. A
    // part with no tracks gives -1.
    dialog.options.trackIndex = std::min(trackIndex, GetPart()->GetTrackCount() - 1);
    if (dialog.RunModal() != answer::Ok)
        return false;
    // An index of -1 is accepted only when the paste may create tracks.
    return (dialog.options.trackIndex >= 0 || dialog.options.createTracks) && PasteWithOptions(dialog.options);
}

bool CMidiPerPartView::ScaleVelocityDuration()
{
    // The cast goes sideways from this interface to the window that also implements it, and gives
    // null for a view that is no window.
    return AskAndScale(dynamic_cast<CWnd*>(this), GetPart(), &ScaleVelocityDurationInPart);
}

// A track

bool CMidiPerTrackView::PasteSpecial(int32_t time)
{
    if (GetTrack() == nullptr)
        return false;
    CMidiPasteDialog dialog(GetTrack()->GetPart(), dynamic_cast<CWnd*>(this));
    dialog.options.time = time;
    dialog.options.trackIndex = GetTrack()->GetIndex();
    // Everything goes to this one track, so the dialog is told not to offer tracks.
    // PasteWithOptions sets the index and this flag once more.
    dialog.options.allToOneTrack = true;
    dialog.offersTracks = false;
    return dialog.RunModal() == answer::Ok && PasteWithOptions(dialog.options);
}

bool CMidiPerTrackView::ScaleVelocityDuration()
{
    return AskAndScale(dynamic_cast<CWnd*>(this), GetTrack(), &ScaleVelocityDurationInTrack);
}

} // namespace vx
