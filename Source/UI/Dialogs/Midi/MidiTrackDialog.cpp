/*
 * Changes one track directly in its model through the model's edit transaction. OnOK reads the
 * controls, renames and transposes where something has changed, shows the edit and closes;
 * OpenView runs it before opening a view. OnDeleteTrack does not read the controls, and OnNewTrack
 * reads them but leaves the current track's name and notes alone.
 */
#include "UI/Dialogs/Midi/MidiTrackDialog.h"

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/MidiViews/MidiView.h"
#include "forms/ui_CMidiTrackDialog.h"

namespace vx {

namespace {

enum TrackControl
{
    TrackNameEdit = 20928,
    TrackTranspositionBox = 20942
};

} // namespace

CMidiTrackDialog::CMidiTrackDialog(CMidiTrack& track, CWnd* parentWindow)
    : CDialog(parentWindow), track(track), name(track.GetName())
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidiTrackDialog>(*this, [this, &track](Ui::CMidiTrackDialog& form) {
        const bool hasLeadingTrack = HasLeadingTracks(track.GetMidi());
        // Where the model has leading tracks, a special track counts as one without music, so it
        // gets neither piano roll nor transposition. Without leading tracks, every track counts as
        // holding music.
        const bool holdsMusic = !hasLeadingTrack || !track.IsSpecial();
        form.btnPianoRoll->setEnabled(holdsMusic);
        form.btnDelete->setEnabled(track.IsEditable() && track.GetPart().CanDeleteTrack(track));
        form.btnNew->setEnabled(hasLeadingTrack);
        form.spinBoxTranspose->setEnabled(holdsMusic && track.IsEditable());
        form.labelTranspose->setEnabled(holdsMusic && track.IsEditable());
        form.lineEditName->setFocus(Qt::TabFocusReason);

        connect(form.btnDelete, &QPushButton::clicked, this, &CMidiTrackDialog::OnDeleteTrack);
        connect(form.btnNew, &QPushButton::clicked, this, &CMidiTrackDialog::OnNewTrack);
        connect(form.btnPianoRoll, &QPushButton::clicked, this, [this] { OpenView(MidiViewKind::PianoRoll); });
        connect(form.btnEventList, &QPushButton::clicked, this, [this] { OpenView(MidiViewKind::EventList); });
    });
}

void CMidiTrackDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeText(exchange, TrackNameEdit, name);
    DataExchangeInt(exchange, TrackTranspositionBox, transposition);
}

void CMidiTrackDialog::OnOK()
{
    if (!ExchangeDialogData(true))
        return;
    CEditTransaction& transaction = track.GetMidi().GetEditTransaction();
    // A name in another encoding keeps its bytes as long as the user leaves it alone.
    if (name.ToQString() != track.GetName().ToQString()) {
        // The level lasts to the end of this block, so renaming and transposing each run in a
        // level with their own undo text.
        const EditLevel level(transaction, undo::ChangeStaffName);
        track.SetNameWithUndo(transaction, name);
    }
    if (transposition != 0 && track.IsEditable()) {
        const EditLevel level(transaction, undo::Transpose);
        // The watch must be set up before the notes are transposed. It can be null, and then
        // nothing is renewed afterwards.
        const std::unique_ptr<LayoutRenewal> signs = WatchSigns(track.GetPart());
        track.TransposeNotesWithUndo(transaction, transposition, false);
        if (signs != nullptr)
            signs->RunNearby(transaction);
    }
    ShowMidiEdit(track.GetMidi());
    EndWithResult(answer::Ok);
}

void CMidiTrackDialog::OnDeleteTrack()
{
    // The model is fetched first, so that nothing after the deletion has to go through `track`.
    CMidi& midi = track.GetMidi();
    track.DeleteWithUndo(midi.GetEditTransaction());
    ShowMidiEdit(midi);
    EndWithResult(answer::Ok);
}

void CMidiTrackDialog::OnNewTrack()
{
    if (!ExchangeDialogData(true))
        return;
    CMidiPart& part = track.GetPart();
    // A name that was left alone is not passed on: with "Bass" still in the box the new track gets
    // an empty name, with "Lead" typed it gets "Lead".
    const bool isOwnName = name.ToQString() == track.GetName().ToQString();
    // The track count as index puts the new track last: in a part with three tracks it goes to
    // index 3.
    InsertMidiTrackOp(part.GetMidi().GetEditTransaction(), part, part.GetTrackCount(), isOwnName ? CString() : name);
    ShowMidiEdit(part.GetMidi());
    EndWithResult(answer::Ok);
}

void CMidiTrackDialog::OpenView(MidiViewKind kind)
{
    // The changes are applied first, so that the view opens on the edited track. `track` is still
    // read after the dialog has ended, so ending it must not destroy this object at once.
    OnOK();
    // The cast is unchecked: the model's document must be a CVexmora4Doc.
    TheApp().OpenMidiView(static_cast<CVexmora4Doc&>(track.GetMidi().GetDocument()), kind, &track.GetPart(), &track);
}

} // namespace vx
