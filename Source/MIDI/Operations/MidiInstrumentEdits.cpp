// Undoable edits of instruments, and of the choice of instruments for events.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiIterators.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiStructureOperations.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

/// The instruments of the program changes that a walk through the events has passed.
class ProgramsInForce
{
public:
    // A later program change on the same port and channel replaces the earlier one, so the walk
    // must go forward in time.
    void Enter(CMidiInstrument& instrument) { instruments[KeyOf(instrument)] = &instrument; }

    /// Returns the one on the same channel and port, or null.
    CMidiInstrument* FindFor(const CMidiInstrument& instrument) const
    {
        const auto found = instruments.find(KeyOf(instrument));
        return found == instruments.end() ? nullptr : found->second;
    }

private:
    static std::pair<int, int> KeyOf(const CMidiInstrument& instrument)
    {
        // Instruments count as the same here when their output is the same: two on port 0 and
        // channel 3 share one entry.
        return {instrument.GetPortIndex(), instrument.GetChannel()};
    }

    std::map<std::pair<int, int>, CMidiInstrument*> instruments;
};

// Program changes pass this test too, and callers sort them out afterwards. It also assures
// callers of an instrument that is not null.
bool FollowsPrograms(const CMidiTrackEvent& event)
{
    return event.IsChannelEvent() && event.GetInstrument() != nullptr && !event.IsDependent();
}

/// Many files set a controller twice at the same time, first to a usual value and then to their own.
std::vector<CMidiControlEvent*> CollectControllersAt(const CMidiTrack& track, int32_t time, int32_t number,
                                                     const CMidiInstrument& instrument)
{
    std::vector<CMidiControlEvent*> found;
    CMidiTrackEvent* event = track.FindEventAt(time, status::ControlChange, number);
    // If one instrument has a controller at 100 and then at 64 at the same time, both are
    // returned. Events of other instruments at that time are skipped without ending the walk,
    // which stops at a later time or when the bar has no more.
    while (event != nullptr && event->GetAbsoluteTime() == time) {
        if (event->GetInstrument() == &instrument)
            found.push_back(static_cast<CMidiControlEvent*>(event));
        event = event->GetMeasure()->FindNextEventOfKind(event, status::ControlChange, number);
    }
    return found;
}

} // namespace

// Instruments

CMidiInstrument& InsertMidiInstrumentOp(CEditTransaction& transaction, const MidiInstrumentSettings& settings)
{
    const EditLevel level(transaction, undo::InsertInstrument);
    const auto instrument = std::make_shared<CMidiInstrument>(transaction.NextObjectId(), nullptr);
    // Program and channel are cut to eight bits, so the settings must be in range. The setters
    // need no undo, because the instrument is not inserted yet; undoing the insertion takes back
    // everything.
    instrument->SetProgramValue(static_cast<uint8_t>(settings.program));
    instrument->SetPortIndex(settings.port);
    instrument->SetChannel(static_cast<uint8_t>(settings.channel));
    instrument->SetDrum(settings.drum);
    instrument->SetStateFlag(settings.fixedAssignment);
    instrument->SetTranspose(0);
    transaction.Run<COpMidiInstrumentIns>(MidiInstrumentPlace{instrument});
    return *instrument;
}

void CMidiInstrument::SetProgramWithUndo(CEditTransaction& transaction, int newProgram)
{
    // The same program again leaves no undo step.
    if (newProgram == GetProgram())
        return;
    const EditLevel level(transaction, undo::ChangeInstrument);
    // The instrument of a staff is changed through its voice there, not by an operation of its
    // own.
    if (staff != nullptr)
        staff->SetVoiceInstrumentWithUndo(transaction, voice, static_cast<uint8_t>(newProgram));
    else
        transaction.Run<COpMidiInstrumentChg>(MidiInstrumentRef(this), program, static_cast<uint8_t>(newProgram));
    // Comes after the change, because it writes the program that the instrument has by then.
    StateProgramWithUndo(transaction);
}

// Makes sure that the events of an instrument without a staff include a program change, and
// inserts one if there is none. With no events there is no place to derive for it.
void CMidiInstrument::StateProgramWithUndo(CEditTransaction& transaction)
{
    if (staff != nullptr || eventCount == 0)
        return;
    CMidiTrackEvent* first = nullptr; // of those that it plays
    bool sharesChannel = false;
    for (const CMidiTrack* track : GetMidi()->CollectTracks()) {
        // Looks at every track, also those that this instrument does not use, so it has to stand
        // before the skip below.
        for (const CMidiTrack::InstrumentUse& use : track->GetInstrumentUses())
            sharesChannel |= use.instrument != this && SameOutput(*use.instrument);
        if (track->GetInstrumentUseCount(*this) == 0)
            continue;
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            if (!event->IsChannelEvent() || event->GetInstrument() != this)
                continue;
            // One program change of its own is enough, wherever it is, and nothing is inserted.
            if (event->GetKind() == status::ProgramChange)
                return;
            // Of events at the same time the one found first stays, so the earlier track gets the
            // program change.
            if (first == nullptr || event->GetAbsoluteTime() < first->GetAbsoluteTime())
                first = event;
        }
    }
    // Alone on its output, the instrument can have its program from the start. On a shared one it
    // waits for its first event: if another plays from 0 and this one from 3840, a change at 0
    // would alter the sound of the other.
    const int32_t time = sharesChannel ? first->GetAbsoluteTime() : 0;
    CMidiMeasure& measure = *first->GetTrack()->GetMeasureInSystem(time);
    InsertMidiProgramChangeWithUndo(transaction, measure, this, time - measure.GetSystem().GetStartTime(), true,
                                    GetProgram());
}

void CMidiInstrument::MoveWithUndo(CEditTransaction& transaction, int newPort, int newChannel)
{
    const EditLevel level(transaction, undo::ChangeMidiChannel);
    // Events refer to the instrument and not to its channel, so none of them has to be changed
    // here.
    transaction.Run<COpMidiInstrumentMove>(MidiInstrumentRef(this), PortAndChannel(port, channel),
                                           PortAndChannel(newPort, static_cast<uint8_t>(newChannel)));
}

void CMidiInstrument::SetControllerWithUndo(CEditTransaction& transaction, int32_t time, int32_t number, int32_t value)
{
    const EditLevel level(transaction, undo::ChangeControllerValue);
    for (CMidiTrack* track : GetMidi()->CollectTracks()) {
        if (track->GetInstrumentUseCount(*this) == 0)
            continue;
        // Collected in full before the first change, so that the edits cannot disturb the search.
        const std::vector<CMidiControlEvent*> present = CollectControllersAt(*track, time, number, *this);
        // All of them get the value, since a later one left at its old value would undo the change
        // at once.
        for (CMidiControlEvent* event : present)
            event->SetControlWithUndo(transaction, number, value);
        if (!present.empty())
            continue;
        // Only a track that uses the instrument and has no such event at this time gets a new one.
        // Without a bar there, it gets none.
        if (CMidiMeasure* measure = track->FindMeasureAt(transaction, time))
            InsertMidiControlEventWithUndo(transaction, *measure, this, time - measure->GetSystem().GetStartTime(),
                                           number, value);
    }
}

// That of a staff goes with its staff.
void CMidiInstrument::DeleteWithUndo(CEditTransaction& transaction)
{
    if (list == nullptr || staff != nullptr)
        return;
    const EditLevel level(transaction, undo::DeleteInstrument);
    // The events let go of the instrument before it leaves the list, so none refers to one that is
    // gone. Both counts matter, because an event may use it without playing on it.
    if (eventCount + nameCount > 0) {
        for (const CMidiTrack* track : GetMidi()->CollectTracks()) {
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                if (event->GetInstrument() == this)
                    event->SetInstrumentWithUndo(transaction, nullptr);
            }
        }
    }
    // The operation needs the shared owner, which is found by address. This relies on an
    // instrument with a list being in that list.
    const auto& all = list->GetInstruments();
    const auto own = std::find_if(all.begin(), all.end(), [&](const auto& other) { return other.get() == this; });
    transaction.Run<COpMidiInstrumentDel>(MidiInstrumentPlace{*own});
}

void CMidiInstrumentList::DeleteUnusedWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteInstrument);
    // Walks through a copy, because each deletion changes the list itself.
    for (const auto& instrument : std::vector(instruments)) {
        // The drum instrument stays even when unused, and DeleteWithUndo turns down those of
        // staves. One that is merely named by events counts as unused.
        if (instrument->GetEventCount() == 0 && instrument != drumInstrument)
            instrument->DeleteWithUndo(transaction);
    }
}

CMidiInstrument& CMidiInstrumentList::GetTrackInstrument(CEditTransaction& transaction, CMidiTrack& track, int number,
                                                         int program, bool drum)
{
    // With a staff, the number is a voice and the program is ignored; otherwise it is a channel.
    // Both are clamped, so -1 becomes 0.
    if (CStaff* staff = track.GetStaff())
        return staff->GetVoiceInstrument(std::clamp(number, 0, CStaff::VoiceCount - 1));
    const int channel = std::clamp(number, 0, ChannelCount - 1);
    if (CMidiInstrument* found = FindByChannel(channel, program))
        return *found;
    return InsertMidiInstrumentOp(transaction, {program, GetMidiOutputManager().GetFirstPortIndex(), channel, drum});
}

CMidiInstrument& CMidiInstrumentList::GetInstrumentForNewTrack(CEditTransaction& transaction, CMidiTrack& track)
{
    // Negative when no channel is free. The clamp in GetTrackInstrument then leads to channel 0,
    // for a track without a staff.
    const int channel = FindFreeChannel();
    CMidiInstrument& found = GetTrackInstrument(transaction, track, channel, 0, false);
    // What the last user of the channel has left behind may have another sound.
    const MidiInstrumentSettings settings = {0, found.GetPortIndex(), found.GetChannel()};
    // With no free channel, what was found is shared as it is. If channel 4 is free but its old
    // instrument has program 40, a new one with program 0 is inserted on the same port and
    // channel.
    return channel < 0 || found.GetProgram() == 0 ? found : InsertMidiInstrumentOp(transaction, settings);
}

// The instruments of events

void CMidiPart::ReassignInstruments(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::ChangeMidiChannel);
    // Program changes are remembered twice, for the whole part and for each track, so that those
    // of an event's own track can go first.
    ProgramsInForce ofPart;
    std::vector<ProgramsInForce> ofTracks(tracks.size());
    CMidiFlatIterator iterator(true, *this, nullptr);
    while (iterator.Next()) {
        CMidiTrackEvent& event = *iterator.GetReference().event;
        if (!FollowsPrograms(event))
            continue;
        CMidiInstrument& own = *event.GetInstrument();
        ProgramsInForce& ofTrack = ofTracks[event.GetTrack()->GetIndex()];
        // A program change keeps its instrument and decides for the events that follow it.
        if (event.GetKind() == status::ProgramChange) {
            ofTrack.Enter(own);
            ofPart.Enter(own);
        }
        else if (CMidiInstrument* inForce =
                     ofTrack.FindFor(own) != nullptr ? ofTrack.FindFor(own) : ofPart.FindFor(own)) {
            // Notes on channel 0 in a track without program changes thus follow one that another
            // track of the part has sent there. If neither has any, the event keeps its
            // instrument.
            event.SetInstrumentWithUndo(transaction, inForce);
        }
    }
}

void CMidiTrack::ReassignInstruments(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::ChangeMidiChannel);
    ProgramsInForce programs;
    // Only this track is walked through, so program changes in other tracks are not entered and
    // have to be asked for below.
    for (CMidiTrackEvent* event : CollectEvents()) {
        if (!FollowsPrograms(*event))
            continue;
        CMidiInstrument& own = *event->GetInstrument();
        if (event->GetKind() == status::ProgramChange) {
            programs.Enter(own);
            continue;
        }
        // The nearest source goes first: what this track has passed, then the part's program
        // changes for the same channel and port, then the track's instrument at that time. If all
        // give null, the event keeps its own.
        CMidiInstrument* inForce = programs.FindFor(own);
        if (inForce == nullptr)
            inForce = part.FindProgramChangeInstrument(*event, own.GetChannel(), own.GetPortIndex());
        if (inForce == nullptr)
            inForce = GetInstrumentAt(event->GetAbsoluteTime());
        if (inForce != nullptr)
            event->SetInstrumentWithUndo(transaction, inForce);
    }
}

} // namespace vx
