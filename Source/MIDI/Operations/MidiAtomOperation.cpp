/*
 * Names objects of a MIDI model by ids instead of pointers, so that an operation can find them
 * again after they have been made anew. The To() functions write the path from the part down to
 * the event, and the Find functions walk it back, giving null as soon as one step fails. An
 * operation must be bound to a document before it is executed, because Execute() works on the
 * model that Bind() stored.
 */
#include "MIDI/Operations/MidiAtomOperation.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

namespace vx {

MidiIdPath MidiIdPath::To(const CMidiPart& part) { return {part.GetId()}; }

MidiIdPath MidiIdPath::To(const CMidiSystem& system)
{
    return {system.GetPart().GetId(), system.GetId(), SpecialTrack, 0, system.GetIndex()};
}

MidiIdPath MidiIdPath::To(const CMidiTrack& track)
{
    return {track.GetPart().GetId(), 0, track.IsSpecial() ? SpecialTrack : track.GetId()};
}

MidiIdPath MidiIdPath::To(const CMidiMeasure& measure)
{
    MidiIdPath path = To(measure.GetSystem());
    path.track = To(measure.GetTrack()).track;
    return path;
}

MidiIdPath MidiIdPath::To(const CMidiTrackEvent& event)
{
    const CMidiTrackEvent& named =
        event.GetKind() == status::NoteOn ? static_cast<const CMidiNote&>(event).GetFirstTiedNote() : event;
    MidiIdPath path = To(*named.GetMeasure());
    path.event = named.GetId();
    return path;
}

CMidiPart* MidiIdPath::FindPart(const CMidi& midi) const { return midi.FindPartById(part); }

CMidiSystem* MidiIdPath::FindSystem(const CMidi& midi) const
{
    const CMidiPart* owner = FindPart(midi);
    if (owner == nullptr)
        return nullptr;
    // The index is a mere hint. Once a bar has been inserted before this one, another bar stands
    // there, its id differs, and the search by id decides.
    CMidiSystem* likely = owner->GetSystem(systemIndex);
    return likely != nullptr && likely->GetId() == system ? likely : owner->FindSystemById(system);
}

CMidiTrack* MidiIdPath::FindTrack(const CMidi& midi) const
{
    const CMidiPart* owner = FindPart(midi);
    if (owner == nullptr)
        return nullptr;
    return track == SpecialTrack ? &owner->GetFirstTrack() : owner->FindTrackById(track);
}

CMidiMeasure* MidiIdPath::FindMeasure(const CMidi& midi) const
{
    const CMidiSystem* bar = FindSystem(midi);
    const CMidiTrack* owner = FindTrack(midi);
    return bar == nullptr || owner == nullptr ? nullptr : bar->GetTrackMeasure(*owner);
}

CMidiTrackEvent* MidiIdPath::FindEvent(const CMidi& midi) const
{
    const CMidiMeasure* measure = FindMeasure(midi);
    return measure == nullptr ? nullptr : measure->FindEventById(event);
}

MidiInstrumentRef::MidiInstrumentRef(const CMidiInstrument* instrument)
{
    if (instrument == nullptr)
        return;
    // The id of a staff's instrument is noted as well, but Find() leaves it aside whenever the
    // staff is not 0.
    id = instrument->GetId();
    staff = instrument->GetStaff() == nullptr ? 0 : instrument->GetStaff()->GetId();
    voice = instrument->GetVoice();
}

CMidiInstrument* MidiInstrumentRef::Find(const CMidi& midi) const
{
    if (staff == 0)
        return id == 0 ? nullptr : midi.GetInstrumentList().FindById(id);
    // The reference does not hold the part, so the parts are searched in turn for the staff. When
    // it is gone, the result is null.
    for (const auto& part : midi.GetDocument().GetScore().GetParts()) {
        if (CStaff* found = part->FindStaffById(staff))
            return &found->GetVoiceInstrument(voice);
    }
    return nullptr;
}

void CMidiAtomOperation::Bind(CScoreDocument& document) { midi = &document.GetMidi(); }

bool CMidiAtomOperation::Execute()
{
    // Earlier atoms of the step may have changed the score, and with it what this one is about.
    if (midi->GetScore() != nullptr)
        midi->FlushChanges();
    return ApplyTo(*midi);
}

} // namespace vx
