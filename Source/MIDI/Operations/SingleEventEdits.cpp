/*
 * Puts new events into a track and changes existing notes, while the notation of a score is kept
 * in step. An insertion first finds the measure for the wanted time, then branches by kind into
 * channel events, meta events and the rest. A note on a staff does not stay as it was inserted:
 * its measures are converted to notation, and a note derived from them takes its place. So callers
 * must go on with the returned pointer, not with the one they passed in.
 */
#include "MIDI/Operations/SingleEventEdits.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/BarSettings.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <cstdlib>

namespace vx {

namespace {

constexpr int32_t NewNoteKey = 60;
constexpr int32_t NewNoteVelocity = 85;

CMidiInstrument& InsertInstrumentLike(CEditTransaction& transaction, const CMidiInstrument* model)
{
    MidiInstrumentSettings settings;
    settings.port = model != nullptr ? model->GetPortIndex() : GetMidiOutputManager().GetFirstPortIndex();
    settings.channel = model != nullptr ? model->GetChannel() : 0;
    settings.program = model != nullptr ? model->GetProgram() : 0;
    settings.drum = model != nullptr && model->IsDrum();
    return InsertMidiInstrumentOp(transaction, settings);
}

CMidiInstrument* ProvideInstrument(CEditTransaction& transaction, CMidiTrack& track, const NewEvent& wanted)
{
    CMidiInstrument* instrument = wanted.instrument != nullptr ? wanted.instrument : track.GetInstrumentAt(wanted.time);
    // A track with a staff gets no new instrument here, not even for a program change; voice 0
    // supplies one when nothing else is found.
    if (CStaff* staff = track.GetStaff())
        return instrument != nullptr ? instrument : &staff->GetVoiceInstrument(0);
    if (instrument == nullptr)
        instrument = track.GetInstrument();
    if (instrument == nullptr)
        instrument = &track.GetMidi().GetInstrumentList().GetInstrumentForNewTrack(transaction, track);
    // On a free track each program is an instrument.
    const bool needsOwn = instrument == nullptr || wanted.kind == status::ProgramChange;
    return needsOwn ? &InsertInstrumentLike(transaction, instrument) : instrument;
}

CMidiTrackEvent* InsertChannelEvent(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                    const NewEvent& wanted)
{
    CMidiTrack& track = measure.GetTrack();
    CMidiInstrument* instrument = ProvideInstrument(transaction, track, wanted);
    switch (wanted.kind) {
    case status::KeyPressure:
        return InsertMidiKeyPressureWithUndo(transaction, measure, instrument, offset, 0, NewNoteKey);
    case status::ControlChange:
        return InsertMidiControlEventWithUndo(transaction, measure, instrument, offset, wanted.subType, 0);
    case status::ChannelPressure:
        return InsertMidiChannelPressureWithUndo(transaction, measure, instrument, offset, 0);
    case status::PitchBend:
        return InsertMidiPitchBendWithUndo(transaction, measure, instrument, offset, 0);
    case status::ProgramChange: {
        const bool isFree = track.GetStaff() == nullptr;
        // The limit is one tick past the wanted time, so a program change at that very time counts
        // as well.
        const auto* before =
            static_cast<CMidiProgramChange*>(track.FindLastEventBefore(wanted.time + 1, status::ProgramChange));
        // On a staff the new event repeats the program in force, so nothing is heard to change
        // until the user edits it.
        const int32_t program = before != nullptr && !isFree ? before->GetProgram() : instrument->GetProgram();
        auto* change = InsertMidiProgramChangeWithUndo(transaction, measure, instrument, offset, isFree, program);
        if (isFree)
            track.ReassignInstruments(transaction);
        return change;
    }
    default: {
        CMidiNote* note = InsertMidiNoteWithUndo(transaction, measure, instrument, offset,
                                                 measure.GetSystem().GetBeatTicks(), NewNoteKey, NewNoteVelocity);
        // On a staff this gives a different note, or null when the notation has no match. The
        // whole operation is then cancelled, so that the inserted note does not remain.
        note = note != nullptr ? WriteNoteBack(transaction, *note) : nullptr;
        if (note == nullptr)
            transaction.CancelOperation();
        return note;
    }
    }
}

CMidiTrackEvent* InsertMetaEvent(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset, int32_t type)
{
    const CMidiSystem& system = measure.GetSystem();
    switch (type) {
    case meta::EndOfTrack:
        return nullptr;
    case meta::Lyric:
        return CMidiLyricText::InsertLyricWithUndo(transaction, measure, offset, {});
    case meta::TimeSignature:
        // Takes no offset, because a time signature applies to the whole measure. It starts with
        // the metre in force.
        return CMidiTimeSignature::InsertWithUndo(transaction, measure, system.GetMetre());
    case meta::KeySignature: {
        const BarSettings inForce = BarSettings::Of(system, &measure.GetTrack());
        return CMidiMetaKeySignature::InsertWithUndo(transaction, measure, offset, inForce.key, inForce.mode);
    }
    case meta::Tempo: {
        // One tick is added so that a tempo at the insertion time itself counts: with a bar at
        // 1920 and an offset of 480 the search is at 2401.
        const CMidiTempo* inForce = measure.GetMidi().FindTempoAt(system.GetStartTime() + offset + 1);
        return CMidiTempo::InsertWithUndo(transaction, measure, offset,
                                          inForce != nullptr ? inForce->GetMicroseconds()
                                                             : CMidiTempo::DefaultMicroseconds);
    }
    default:
        return CreateMidiTrackEvent(CMidiObject::NoId, status::Meta, type)->CopyToMeasure(transaction, measure, offset);
    }
}

} // namespace

CMidiNote* WriteNoteBack(CEditTransaction& transaction, CMidiNote& note, std::vector<CMidiMeasure*> measures)
{
    // On a free track, or for a note that already comes from the score, there is nothing to write,
    // and the given measures are not converted either.
    if (note.GetTrack()->GetStaff() == nullptr || note.IsDerived())
        return &note;
    const CMidiMeasure& measure = *note.GetMeasure();
    // Time and key are read now because the conversion may remove the note; after it, these values
    // are what its successor is found by.
    const int32_t time = note.GetOriginalAbsoluteTime();
    const int32_t key = note.GetPitch();
    CollectTieChainMeasures(note, measures);
    ConvertMidiMeasuresToScore(measures, transaction);
    // The search below needs the notes derived from the new notation, so pending changes are
    // worked off first.
    measure.GetMidi().FlushChanges();

    const auto distance = [&](const CMidiNote* other) { return std::abs(other->GetOriginalAbsoluteTime() - time); };
    CMidiNote* nearest = nullptr;
    // Looks for the same key in the note's measure. For a time of 490, a note at 480 (10 away)
    // beats one at 600 (110 away); at equal distance the first one found stays.
    for (CMidiNote* other : measure.CollectNotes()) {
        if (other->GetPitch() == key && !other->IsDependent() && other->CanEdit(ValueMode::Original) &&
            (nearest == nullptr || distance(other) < distance(nearest)))
            nearest = other;
    }
    return nearest;
}

CMidiTrackEvent* InsertNewEventWithUndo(CEditTransaction& transaction, CMidiTrack& track, const NewEvent& wanted)
{
    const EditLevel level(transaction, undo::InsertMidiEvent);
    const CMidiSystem* system = track.GetPart().SplitRepeatedSystems(transaction, wanted.time, 1);
    if (system == nullptr)
        return nullptr;
    CMidiMeasure& measure = *system->GetTrackMeasure(track);
    const int32_t offset = wanted.time - system->GetStartTime();
    if (wanted.kind < status::SysEx)
        return InsertChannelEvent(transaction, measure, offset, wanted);
    if (wanted.kind == status::Meta)
        return InsertMetaEvent(transaction, measure, offset, wanted.subType);
    return CreateMidiTrackEvent(CMidiObject::NoId, wanted.kind, wanted.kind)
        ->CopyToMeasure(transaction, measure, offset);
}

CMidiNote* ChangeNoteWithUndo(CEditTransaction& transaction, CMidiNote& note, const std::function<void()>& change)
{
    const EditLevel level(transaction, undo::MoveNote);
    const MidiEventWatch first(note.GetFirstTiedNote());
    // The measures are noted before the change, as the note may leave them. If it moves from bar 3
    // to bar 4, bar 3 comes from here and WriteNoteBack adds bar 4, so both are rewritten.
    std::vector<CMidiMeasure*> left;
    CollectTieChainMeasures(note, left);
    change();
    return first.GetEvent() != nullptr ? WriteNoteBack(transaction, *AsNote(first.GetEvent()), left) : nullptr;
}

} // namespace vx
