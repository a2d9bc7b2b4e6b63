/*
 * Creates a control for each changeable value of a MIDI event, reads the texts back and applies
 * the changes as an undoable step. Params, controls and texts share one index, the number of the
 * value. The event is reached through a watch, since it may disappear while the controls exist.
 * ApplyEventParams reads the controls, sorts the modified values and applies them; notes take a
 * longer way, because the score may need room for them and may replace them by new ones.
 */
#include "UI/Dialogs/Midi/MidiEventEditors.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/Wnd.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiParam.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/MidiViews/MidiNoteView.h"
#include "UI/MidiViews/MidiView.h"

#include <algorithm>

namespace vx {

namespace {

/// A new length or time takes a note from the score, so what the score itself can change comes before them.
int PlaceInOrderOfApplying(const CMidiParam* value)
{
    return value->GetKind() == param::Time ? 2 : value->GetKind() == param::Duration ? 1 : 0;
}

/// The note may be moved or stretched into bars of a score that cannot hold notes yet.
void MakeRoomFor(CEditTransaction& transaction, const CMidiNote& note, const std::vector<CMidiParam*>& modified)
{
    // Start and length are those of the whole tied chain, and the modified values then replace
    // them. The time of a note's end counts as a length: with a start of 480 and a new end at 1200
    // the length is 720.
    const CMidiNote& first = note.GetFirstTiedNote();
    int32_t start = first.GetOriginalAbsoluteTime();
    int32_t length = first.GetTiedDuration(ValueMode::Original);
    for (const CMidiParam* value : modified) {
        // The cast holds only for duration and time, so the value is fetched inside those
        // branches.
        const auto number = [=] { return static_cast<const CMidiNumericParam*>(value)->GetValue(); };
        if (value->GetKind() == param::Duration)
            length = number();
        else if (value->GetKind() == param::Time && value->GetEvent()->GetKind() == status::NoteOff)
            length = number() - start;
        else if (value->GetKind() == param::Time)
            start = number();
    }
    MakeRoomForNote(transaction, *first.GetTrack(), start, length);
}

int VoiceOf(const CMidiNote& note) { return note.GetNoteChunk() == nullptr ? -1 : note.GetNoteChunk()->GetVoice(); }

/// Only afterwards: the editors may be on their way out.
void TellOfFullVoice()
{
    PostTask([] {
        MessageBoxText(CString(QObject::tr("The note stays in its voice. At that time the other one has notes or "
                                           "tuplets of another length.")),
                       box::Information);
    });
}

} // namespace

// The given texts are read through the watch and the mode, so these two must stay declared before
// them.
MidiEventEditors::MidiEventEditors(CMidiTrackEvent& event, ValueMode mode, CWnd& owner, int firstControlId)
    : watch(event), mode(mode), givenTexts(ReadEvent())
{
    for (int number = 0; number < std::min(event.GetParamCount(), Count); ++number) {
        params[number] = event.CreateParam(number, mode);
        // A value without a param gets no control, and both entries stay null.
        if (params[number] == nullptr)
            continue;
        // The control id follows from the number: with a first id of 3, value 4 gets id 7.
        controls[number] = params[number]->CreateEditControl({}, owner, firstControlId + number);
        GetWidget(number)->setAccessibleName(event.GetParamText(number).ToQString());
    }
}

// The widgets are only deleted later. They are hidden when no control listens any more to where the focus goes.
MidiEventEditors::~MidiEventEditors()
{
    std::array<QWidget*, Count> widgets = {};
    for (int number = 0; number < Count; ++number) {
        // The pointer is saved before the control is reset, because GetWidget finds it through the
        // control.
        widgets[number] = GetWidget(number);
        controls[number].reset();
    }
    for (QWidget* widget : widgets) {
        if (widget != nullptr)
            widget->hide();
    }
}

QWidget* MidiEventEditors::GetWidget(int number) const
{
    return number >= 0 && controls[number] != nullptr ? controls[number]->GetWidget() : nullptr;
}

int MidiEventEditors::FindFocus() const
{
    for (int number = 0; number < Count; ++number) {
        // Asks the widget's own window which child has its focus, so the answer also holds while
        // that window is not the active one.
        if (const QWidget* widget = GetWidget(number); widget != nullptr && widget->window()->focusWidget() == widget)
            return number;
    }
    return -1;
}

bool MidiEventEditors::Owns(const CMidiParam* value) const
{
    return value != nullptr &&
           std::any_of(params.begin(), params.end(), [=](const auto& own) { return own.get() == value; });
}

std::array<CString, MidiEventEditors::Count> MidiEventEditors::ReadEvent() const
{
    std::array<CString, Count> texts;
    // For an event that is gone all texts stay empty, so AreCurrent then fails if any given text
    // was not empty.
    for (int number = 0; GetEvent() != nullptr && number < std::min(GetEvent()->GetParamCount(), Count); ++number)
        texts[number] = GetEvent()->FormatParamValue(number, mode);
    return texts;
}

bool MidiEventEditors::AreCurrent() const { return ReadEvent() == givenTexts; }

int MidiEventEditors::ReadControls()
{
    int refused = -1;
    // Every control is read, even after a refusal. Going backwards leaves the lowest refused
    // number as the result: if 6 and 2 are refused, it is 2.
    for (int number = Count - 1; number >= 0; --number) {
        if (params[number] != nullptr && !params[number]->ReadFromControl(*controls[number]))
            refused = number;
    }
    return refused;
}

MidiEventEditors::Applied MidiEventEditors::ApplyEventParams()
{
    CMidiTrackEvent* event = GetEvent();
    // Played values, an event that is gone and one outside a document are left unchanged.
    if (event == nullptr || event->GetMidi() == nullptr || mode != ValueMode::Original)
        return {false, event};
    // The result is ignored: a refused text does not keep the other values from being applied.
    ReadControls();
    std::vector<CMidiParam*> modified;
    for (const std::unique_ptr<CMidiParam>& value : params) {
        if (value != nullptr && value->IsModified())
            modified.push_back(value.get());
    }
    if (modified.empty())
        return {false, event};
    // The sort is stable, so values of equal rank stay in the order of their numbers.
    std::stable_sort(modified.begin(), modified.end(), [](const CMidiParam* one, const CMidiParam* other) {
        return PlaceInOrderOfApplying(one) < PlaceInOrderOfApplying(other);
    });

    CMidi& midi = *event->GetMidi();
    CEditTransaction& transaction = midi.GetEditTransaction();
    // Kept as a function, because for a note ChangeNoteWithUndo has to run it within its own work.
    const auto apply = [&] {
        for (CMidiParam* value : modified)
            value->Apply(transaction);
    };
    // The user may be editing the end of a note. The change is then made through the note at its
    // start, and the end is looked up again afterwards.
    const auto* end = dynamic_cast<CMidiDurationEndEvent*>(event);
    CMidiNote* note = AsNote(end != nullptr ? &end->GetStartEvent() : event);
    const bool isEnd = end != nullptr;
    {
        // The step is named after the last value in the order of applying, so a changed time comes
        // before a duration, and either before the rest. The list is not empty here.
        const EditLevel level(transaction, event->DescribeParam(modified.back()->GetKind()).undoText);
        if (note == nullptr) {
            apply();
            // Asked of the watch again, as applying may have removed the event.
            event = GetEvent();
        }
        else {
            // The signs are watched and the voice is noted before the change, since both are
            // compared with the state after it. A voice of -1 means a note without a chunk in the
            // score.
            const std::unique_ptr<LayoutRenewal> signs = WatchSigns(note->GetTrack()->GetPart());
            const int voice = VoiceOf(*note);
            const bool changesVoice = voice >= 0 && modified.front()->GetKind() == param::Channel;
            MakeRoomFor(transaction, *note, modified);
            event = note = ChangeNoteWithUndo(transaction, *note, apply);
            if (signs != nullptr && note != nullptr) { // The notes of a measure whose signs move are new ones.
                // The path must be made while this note still exists. It is followed only after
                // the signs are renewed and the changes flushed, and may then lead to another
                // object.
                const MidiIdPath path = MidiIdPath::To(*note);
                signs->RunNearby(transaction);
                midi.FlushChanges();
                event = note = AsNote(path.FindEvent(midi));
            }
            // The channel was changed but the voice is still the old one, so the user is told why.
            if (changesVoice && note != nullptr && VoiceOf(*note) == voice)
                TellOfFullVoice();
            if (isEnd && note != nullptr)
                event = note->GetChainEndEvent();
        }
    }
    // Runs after the block, when the edit level has been closed.
    midi.UpdateInstrumentAssignment();
    return {true, event};
}

} // namespace vx
