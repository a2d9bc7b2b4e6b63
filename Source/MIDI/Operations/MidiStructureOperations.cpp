/*
 * Carries out and reverses the single steps from which edits of bars, tracks, instruments, metres
 * and ticks are built. An operation holds ids, references or values, and looks its target up in
 * the model when it is applied, so it still works after undo has made the objects anew. It reports
 * false when the target is not found. An inverse is the same kind of operation with its old and
 * new values swapped, or with insertion and deletion exchanged.
 */
#include "MIDI/Operations/MidiStructureOperations.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"

namespace vx {

bool MidiSystemPlace::Insert(CMidi& midi) const
{
    CMidiPart* part = path.FindPart(midi);
    // The bar is made under the id kept in the path, so Delete and later operations can find it
    // again after redo.
    if (part != nullptr)
        part->CreateSystem(path.system, path.systemIndex);
    return part != nullptr;
}

bool MidiSystemPlace::Delete(CMidi& midi) const
{
    CMidiSystem* system = path.FindSystem(midi);
    if (system == nullptr)
        return false;
    system->GetPart().RemoveSystem(*system);
    return true;
}

bool MidiTrackPlace::Insert(CMidi& midi) const
{
    CMidiPart* part = path.FindPart(midi);
    // Index and name are stored beside the id, because a deleted track cannot be asked for them on
    // undo.
    if (part != nullptr)
        part->InsertTrack(index, path.track, name);
    return part != nullptr;
}

bool MidiTrackPlace::Delete(CMidi& midi) const
{
    CMidiTrack* track = path.FindTrack(midi);
    if (track == nullptr)
        return false;
    track->GetPart().RemoveTrack(*track);
    return true;
}

bool MidiInstrumentPlace::Insert(CMidi& midi) const
{
    midi.GetInstrumentList().Add(instrument);
    return true;
}

bool MidiInstrumentPlace::Delete(CMidi& midi) const
{
    // The instrument must be in the list of this model; otherwise it would be taken out of another
    // one, or out of none.
    if (instrument->GetList() != &midi.GetInstrumentList())
        return false;
    instrument->LeaveList();
    return true;
}

bool COpMidiInstrumentChg::ApplyTo(CMidi& midi)
{
    CMidiInstrument* found = instrument.Find(midi);
    if (found != nullptr)
        found->SetProgramValue(to);
    return found != nullptr;
}

std::unique_ptr<CAtomOperation> COpMidiInstrumentChg::CreateInverse() const
{
    return std::make_unique<COpMidiInstrumentChg>(instrument, to, from);
}

bool COpMidiInstrumentMove::ApplyTo(CMidi& midi)
{
    CMidiInstrument* found = instrument.Find(midi);
    // The output manager makes the move, and its answer decides whether the operation succeeded.
    return found != nullptr && GetMidiOutputManager().PlaceInstrument(*found, to.first, to.second);
}

std::unique_ptr<CAtomOperation> COpMidiInstrumentMove::CreateInverse() const
{
    return std::make_unique<COpMidiInstrumentMove>(instrument, to, from);
}

COpMidiTimeSignatureChg::COpMidiTimeSignatureChg(const CMidiSystem& firstSystem, const MidiMetre& metre)
    : first(MidiIdPath::To(firstSystem)), to(firstSystem.CountBarsOfMetre(), metre)
{
    // Takes down one old metre for each new one, so the operation must be created before the
    // metres change and after bars have been added. A run of three bars gives three of each.
    for (const CMidiSystem* system = &firstSystem; from.size() < to.size(); system = system->GetNext())
        from.push_back(system->GetMetre());
}

bool COpMidiTimeSignatureChg::ApplyTo(CMidi& midi)
{
    CMidiSystem* system = first.FindSystem(midi);
    if (system == nullptr)
        return false;
    // The metres are stored inside the call, so that MoveBarlines has control before and after the
    // bars change. The walk ends early if the part has fewer bars than metres.
    system->GetPart().MoveBarlines(system->GetIndex(), [&] {
        for (size_t bar = 0; bar < to.size() && system != nullptr; ++bar, system = system->GetNext())
            system->StoreMetre(to[bar]);
    });
    return true;
}

std::unique_ptr<CAtomOperation> COpMidiTimeSignatureChg::CreateInverse() const
{
    return std::make_unique<COpMidiTimeSignatureChg>(first, to, from);
}

static MidiEventPlaces CollectPlaces(const CMidi& midi)
{
    MidiEventPlaces places;
    for (const CMidiTrack* track : midi.CollectTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            const CMidiNote* note = AsNote(event);
            // Notes are kept with the length of their chain, other events with 0. Dependent ones
            // are left out.
            if (!event->IsDependent())
                places[event->GetId()] = {event->GetAbsoluteTime(), note == nullptr ? 0 : note->GetTiedDuration()};
        }
    }
    return places;
}

COpMidiDivisionChg::COpMidiDivisionChg(const CMidi& midi, int32_t to)
    : from(midi.GetDivision()), to(to),
      former(std::make_shared<MidiEventPlaces>(midi.GetScore() == nullptr ? CollectPlaces(midi) : MidiEventPlaces()))
{}

bool COpMidiDivisionChg::ApplyTo(CMidi& midi)
{
    // The first change converts the ticks. Its inverse hands over the kept places, because
    // converting back is not enough: tick 7 at 480 becomes 1 at 96, which would return as 5.
    midi.ApplyDivision(to, restores ? former.get() : nullptr);
    return true;
}

std::unique_ptr<CAtomOperation> COpMidiDivisionChg::CreateInverse() const
{
    // Turning the flag round makes redo convert again. Both directions share one map, which is not
    // collected a second time.
    return std::make_unique<COpMidiDivisionChg>(to, from, former, !restores);
}

} // namespace vx
