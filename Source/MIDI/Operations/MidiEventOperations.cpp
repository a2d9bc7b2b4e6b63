/*
 * Carries out the undoable edits of single events: inserting, deleting, moving, changing the
 * instrument, and freeing a note from the score. The operations hold paths, values and instrument
 * references instead of pointers, so each ApplyTo looks its event or bar up again and returns
 * false when it is not found. CreateInverse works from the stored data alone and never asks the
 * song. A note stands for its whole tie chain: its total length is stored, and handed to
 * SetNoteDuration once the note is in its bar.
 */
#include "MIDI/Operations/MidiEventOperations.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

namespace vx {

namespace {

// Any piece of a tie chain leads to its first note. Null means that the event is no note, and
// callers branch on that.
const CMidiNote* FirstNoteOf(const CMidiTrackEvent& event)
{
    return event.GetKind() == status::NoteOn ? &static_cast<const CMidiNote&>(event).GetFirstTiedNote() : nullptr;
}

} // namespace

MidiEventRecord MidiEventRecord::Of(const CMidiTrackEvent& event)
{
    const CMidiNote* note = FirstNoteOf(event);
    std::unique_ptr<CMidiTrackEvent> values = (note != nullptr ? *note : event).CopyValues();
    // The copy stands for the chain, so it gets the sum: 480 tied to 240 is recorded as 720.
    if (note != nullptr)
        AsNote(values.get())->SetDurations(note->GetTiedDuration(), note->GetTiedDuration());
    // A copy has the program that is sent. What comes back goes to its instrument, and keeps its own for the time when
    // it has none.
    if (event.GetKind() == status::ProgramChange)
        static_cast<CMidiProgramChange&>(*values).SetProgram(
            static_cast<const CMidiProgramChange&>(event).GetOwnProgram());
    return {MidiIdPath::To(event), std::move(values), MidiInstrumentRef(event.GetInstrument())};
}

bool COpMidiEventIns::ApplyTo(CMidi& midi)
{
    CMidiMeasure* measure = record.path.FindMeasure(midi);
    if (measure == nullptr)
        return false;
    // The record stays as it is and gives a new copy each time, so it can be applied again after
    // an undo.
    std::unique_ptr<CMidiTrackEvent> event = record.values->CopyValues();
    event->SetInstrument(record.instrument.Find(midi));
    if (CMidiNote* note = AsNote(&measure->AddEvent(std::move(event))))
        measure->GetTrack().SetNoteDuration(*note, note->GetDuration());
    return true;
}

std::unique_ptr<CAtomOperation> COpMidiEventIns::CreateInverse() const
{
    // Both directions share one record, so repeated undo and redo keep to the values first
    // recorded.
    return std::make_unique<COpMidiEventDel>(record);
}

bool COpMidiEventDel::ApplyTo(CMidi& midi)
{
    CMidiTrackEvent* event = record.path.FindEvent(midi);
    if (event == nullptr)
        return false;
    // What marks have made of the notes of the score beside it has given way to it.
    if (midi.GetScore() != nullptr && !event->IsDerived()) {
        // This must come before TakeEvent, while the event still has its bar and its ties can be
        // followed.
        event->GetMeasure()->RegisterChange();
        for (const CMidiNote* note = FirstNoteOf(*event); note != nullptr; note = note->GetNextTiedNote())
            note->GetMeasure()->RegisterChange();
    }
    return event->GetTrack()->TakeEvent(*event) != nullptr;
}

std::unique_ptr<CAtomOperation> COpMidiEventDel::CreateInverse() const
{
    return std::make_unique<COpMidiEventIns>(record);
}

COpMidiEventTimeChg::COpMidiEventTimeChg(const CMidiTrackEvent& event, const CMidiSystem& system, int32_t time,
                                         int32_t duration)
{
    const CMidiNote* note = FirstNoteOf(event);
    // For other events than notes the length is 0, and ApplyTo does not read it.
    from = {MidiIdPath::To(event), (note != nullptr ? *note : event).GetTimeOffset(),
            note != nullptr ? note->GetTiedDuration() : 0};
    // Offsets count from the start of the system: time 2000 in a system that starts at 1920 gives
    // 80. A note needs its real length here, as ApplyTo passes on even the default 0.
    to = {from.path, time - system.GetStartTime(), duration};
    to.path.system = system.GetId();
    to.path.systemIndex = system.GetIndex();
}

bool COpMidiEventTimeChg::ApplyTo(CMidi& midi)
{
    // Both are looked up before anything changes, so a failure leaves the song as it was.
    CMidiTrackEvent* event = from.path.FindEvent(midi);
    CMidiMeasure* target = to.path.FindMeasure(midi);
    if (event == nullptr || target == nullptr)
        return false;
    CMidiTrack& track = target->GetTrack();
    // Within one bar the event stays where it is. Otherwise "taken" owns it until AddEvent, and
    // the plain pointer remains usable in between.
    std::unique_ptr<CMidiTrackEvent> taken = event->GetMeasure() == target ? nullptr : track.TakeEvent(*event);
    // The new offset is set before AddEvent, so that the event enters the new bar with it.
    event->SetTimeOffsets(to.offset, to.offset);
    if (taken != nullptr)
        target->AddEvent(std::move(taken));
    if (CMidiNote* note = AsNote(event))
        track.SetNoteDuration(*note, to.duration);
    return true;
}

std::unique_ptr<CAtomOperation> COpMidiEventTimeChg::CreateInverse() const
{
    return std::make_unique<COpMidiEventTimeChg>(to, from);
}

bool COpMidiEventInstrChg::ApplyTo(CMidi& midi)
{
    CMidiTrackEvent* event = path.FindEvent(midi);
    if (event != nullptr)
        event->SetInstrument(to.Find(midi));
    return event != nullptr;
}

std::unique_ptr<CAtomOperation> COpMidiEventInstrChg::CreateInverse() const
{
    return std::make_unique<COpMidiEventInstrChg>(path, to, from);
}

COpMidiNoteRelease::COpMidiNoteRelease(const CMidiNote& note) : path(MidiIdPath::To(note))
{
    // Starts at the first note whichever piece was given, and keeps the ids of derived pieces,
    // which the undo needs when the pieces themselves are gone.
    for (const CMidiNote* piece = &note.GetFirstTiedNote(); piece != nullptr; piece = piece->GetNextTiedNote()) {
        if (piece->IsDerived())
            pieces.push_back({MidiIdPath::To(*piece->GetMeasure()), piece->GetId()});
    }
}

bool COpMidiNoteRelease::ApplyTo(CMidi& midi)
{
    CMidiNote* note = AsNote(path.FindEvent(midi));
    if (note == nullptr)
        return false;
    CMidiTrack& track = *note->GetTrack();
    // The way back: the free note goes, its ids are no longer held back, and the bars are
    // registered as changed. A piece whose bar is not found is passed over.
    if (!releases) {
        track.TakeEvent(*note);
        for (const Piece& piece : pieces) {
            track.releasedNotes.erase(piece.noteId);
            if (CMidiMeasure* measure = piece.measure.FindMeasure(midi))
                measure->RegisterChange();
        }
        return true;
    }

    // A free note is tied only at barlines, and plays as it is written.
    const int32_t offset = note->GetTimeOffset(ValueMode::Original);
    // Read while the chain is still whole, because the steps below take the note out of it.
    const int32_t total = note->GetTiedDuration(ValueMode::Original);
    for (const Piece& piece : pieces)
        track.releasedNotes.insert(piece.noteId);
    // Fetched before the note is taken out, since it goes back into the same bar.
    CMidiMeasure& measure = *note->GetMeasure();
    std::unique_ptr<CMidiTrackEvent> taken = track.TakeEvent(*note);
    note->ReleaseFromScore();
    note->SetTimeOffsets(offset, offset);
    measure.AddEvent(std::move(taken));
    track.SetNoteDuration(*note, total);
    return true;
}

std::unique_ptr<CAtomOperation> COpMidiNoteRelease::CreateInverse() const
{
    // The pieces are handed on, as they could not be collected again from a note that is free.
    return std::make_unique<COpMidiNoteRelease>(path, pieces, !releases);
}

} // namespace vx
