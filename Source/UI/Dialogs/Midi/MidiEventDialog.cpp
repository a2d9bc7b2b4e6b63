/*
 * Runs the dialog for a single MIDI event and turns its answer into undoable edits. The dialog
 * places the controls made by MidiEventEditors and applies them at OK; deleting is left to
 * EditMidiEventWithDialog, which also ends or cancels a step its caller has begun.
 * EditProgramChangeAt begins such a step, so that a program change inserted for the dialog
 * vanishes again on cancelling. Views are told after the edit.
 */
#include "UI/Dialogs/Midi/MidiEventDialog.h"

#include "Framework/WinApi/Display.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/ChannelSetter.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/MidiViews/MidiView.h"
#include "forms/ui_CMidiEventDialog.h"

namespace vx {

namespace {

constexpr int FirstEventEditorId = 3;

// Ties the number of a value to the ids of its label and of the frame whose layout receives the
// editor.
struct EditorPlace
{
    int number;
    int label;
    int frame;
};
constexpr EditorPlace EditorPlaces[] = {
    {param::Channel, 20883, 20960}, {param::Time, 20962, 20961},  {param::Duration, 20881, 20963},
    {param::Pitch, 20886, 20964},   {param::Data1, 20965, 20966}, {param::Data2, 20967, 20968},
    {param::Data3, 20969, 20970},   {param::Data4, 20971, 20972}, {param::Data5, 20973, 20974},
};
static_assert(std::size(EditorPlaces) == param::Count - 1, "each column but the first, which is the dialog's title");

} // namespace

CMidiEventDialog::CMidiEventDialog(CMidiTrackEvent& event, CWnd* parentWindow) : CDialog(parentWindow), shown(event)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidiEventDialog>(*this, [this](Ui::CMidiEventDialog& form) {
        form.deleteBtn->setVisible(offersDelete);
        connect(form.deleteBtn, &QPushButton::clicked, this, [this] { EndWithResult(DeleteEvent); });
    });
}

void CMidiEventDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    CMidiTrackEvent& edited = *shown.GetEvent();
    widget->setWindowTitle(edited.FormatParamValue(param::Status, mode).ToQString());
    editors.emplace(edited, mode, *this, FirstEventEditorId);
    QWidget* previous = nullptr;
    for (const EditorPlace& place : EditorPlaces) {
        // A value without an editor has its label and frame hidden, so one form serves events of
        // different kinds.
        QWidget* editor = editors->GetWidget(place.number);
        for (const int id : {place.label, place.frame})
            GetDialogItemWidget(id)->setVisible(editor != nullptr);
        if (editor == nullptr)
            continue;
        SetDialogItemText(place.label, edited.GetParamText(place.number));
        GetDialogItemWidget(place.frame)->layout()->addWidget(editor);
        // Played values have editors too, but disabled ones.
        editor->setEnabled(mode == ValueMode::Original);
        editor->show();
        if (previous == nullptr)
            editor->setFocus();
        else
            QWidget::setTabOrder(previous, editor);
        previous = editor;
    }
}

void CMidiEventDialog::OnOK()
{
    // If the event has gone while the dialog was open, OK just closes it.
    if (const CMidiTrackEvent* edited = shown.GetEvent()) {
        // ReadControls gives -1 when every text is accepted, and GetWidget answers that with null.
        // Otherwise the first refused control gets the focus and the dialog stays open.
        if (QWidget* refused = editors->GetWidget(editors->ReadControls())) {
            PlayMessageBeep();
            return refused->setFocus();
        }
        const EditLevel level(edited->GetMidi()->GetEditTransaction(), undo::ChangeMidiEvent);
        editors->ApplyEventParams();
    }
    CDialog::OnOK();
}

void CMidiEventDialog::OnDestroy()
{
    // This comes before the base class, since the destructor of the editors still hides widgets
    // that sit in the frames of this dialog.
    editors.reset();
    CDialog::OnDestroy();
}

void EditMidiEventWithDialog(CMidiTrackEvent& event, CWnd* parentWindow, const EventDialogOptions& options)
{
    // Fetched before the dialog runs, because the event may no longer exist afterwards.
    CMidi& midi = *event.GetMidi();
    const MidiEventWatch watch(event);
    CMidiEventDialog dialog(event, parentWindow);
    // Both members must be set before RunModal, as the set-up of the form and OnInitDialog read
    // them.
    dialog.mode = options.mode;
    dialog.offersDelete =
        options.mode == ValueMode::Original && event.GetKind() == status::ProgramChange && !event.IsPinned();
    const int result = dialog.RunModal();
    if (options.hasOpenStep && result == answer::Ok)
        midi.GetEditTransaction().EndOperation();
    else if (options.hasOpenStep)
        midi.GetEditTransaction().CancelOperation();

    // An event that was inserted in the cancelled step is gone already.
    if (result == CMidiEventDialog::DeleteEvent && watch.GetEvent() != nullptr)
        DeleteMidiEventWithUndo(event);
    else if (result == answer::Ok || options.hasOpenStep)
        ShowMidiEdit(midi);
}

/// Where a new program has to stand for the notes from that time on. Those of MIDI files may begin a little early.
static int32_t FindTimeForProgram(const CMidiTrack& track, int32_t time)
{
    // A track with a staff keeps the given time, and so does one that already has a program change
    // there.
    const CMidiInstrument* player = track.GetStaff() != nullptr ? nullptr : track.GetInstrumentAt(time);
    if (player == nullptr || track.FindEventAt(time, status::ProgramChange) != nullptr)
        return time;
    const EarlyPlayers early = FindEarlyPlayers(track.GetPart(), time);
    const auto found = early.find(GetOutputOf(*player));
    // The lead found for the output is subtracted: with time 960 and a lead of 12 the program goes
    // to 948.
    return found == early.end() ? time : time - found->second;
}

void EditProgramChangeAt(CMidiTrack& track, int32_t time, CWnd& parentWindow)
{
    // The time is moved first, so that the search for an existing change and the insertion both
    // use the same place.
    time = FindTimeForProgram(track, time);
    CEditTransaction& transaction = track.GetMidi().GetEditTransaction();
    const bool isNew = track.FindEventAt(time, status::ProgramChange) == nullptr;
    transaction.BeginOperation(isNew ? undo::InsertMidiEvent : undo::ChangeMidiEvent);
    // The flag passed on says that a step is open, so the dialog function closes it. If there is
    // no event to edit, it has to be cancelled here.
    if (CMidiProgramChange* change = FindOrCreateProgramChange(transaction, track, 0, time))
        EditMidiEventWithDialog(*change, &parentWindow, {true});
    else
        transaction.CancelOperation();
}

void DeleteMidiEventWithUndo(CMidiTrackEvent& event)
{
    // Track and transaction are taken from the event now, as it cannot be asked after its
    // deletion.
    CMidiTrack& track = *event.GetTrack();
    CEditTransaction& transaction = track.GetMidi().GetEditTransaction();
    {
        const EditLevel level(transaction, undo::DeleteMidiEvent);
        // The watch has to begin before the deletion, to be run after it; it may be null. The
        // block closes the edit level before the views are told.
        const std::unique_ptr<LayoutRenewal> signs = WatchSigns(track.GetPart());
        event.DeleteWithUndo(transaction);
        BringUpToDate(transaction, track);
        if (signs != nullptr)
            signs->RunNearby(transaction);
    }
    ShowMidiEdit(track.GetMidi());
}

} // namespace vx
