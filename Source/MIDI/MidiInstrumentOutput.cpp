// What instruments send to the output, and the state that they take up for playing.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Staff.h"

namespace vx {

namespace {

// What ReadStateAt assumes when the instrument has no such controller event up to the time.
constexpr int32_t CentrePan = 64;
constexpr int32_t UsualVolume = 100;

// Searching before time + 1 includes events at the time itself, so time must stay below INT32_MAX.
// The loop then walks back over events that other instruments have on the same track. The cast
// rests on kind and Event naming the same type.
template <class Event>
const Event* FindLastOf(const CMidiInstrument& instrument, const CMidiTrack& track, int32_t time, int32_t kind,
                        int32_t subType)
{
    const CMidiTrackEvent* event = track.FindLastEventBefore(time + 1, kind, subType);
    while (event != nullptr && event->GetInstrument() != &instrument)
        event = track.FindPreviousEvent(event, kind, subType);
    return static_cast<const Event*>(event);
}

} // namespace

void CMidiInstrument::LeaveOutput()
{
    if (IsRegistered())
        GetMidiOutputManager().ForgetInstrument(*this);
}

// What it has anyway is not pinned down, so that it goes on following its staff.
void CMidiInstrument::ReadFromOutput(const ChannelState& state)
{
    currentProgram = state.program == GetProgram() ? StaffProgram : state.program;
    pan = state.pan;
    volume = state.volume;
    // An equal value leaves the member as it is, be it a number or StaffTransposition. Otherwise a
    // match with the staff is stored as StaffTransposition: with -2 in effect, a staff entry of 0
    // and an output of 0, the instrument follows its staff again.
    if (state.transposition == GetTranspose())
        return;
    const bool asStaff = staff != nullptr && staff->GetInstrumentEntry().transposition == state.transposition;
    transposition = asStaff ? StaffTransposition : state.transposition;
}

void CMidiInstrument::ReadStateAt(const CMidiTrack& track, int32_t time)
{
    const auto controllerAt = [&](int32_t number, int32_t withoutEvent) {
        const auto* event = FindLastOf<CMidiControlEvent>(*this, track, time, status::ControlChange, number);
        return event == nullptr ? withoutEvent : event->GetDataByte();
    };
    pan = controllerAt(controller::Pan, CentrePan);
    volume = controllerAt(controller::Volume, UsualVolume);
    panSet = volumeSet = false;
    const auto* change = FindLastOf<CMidiProgramChange>(*this, track, time, status::ProgramChange, 0);
    currentProgram = change == nullptr || change->FollowsInstrument() ? StaffProgram : change->GetProgram();
    // Comes last, so that whoever is told finds the new state complete.
    TellChange();
}

// The port takes the bits from 24 up, and the status byte combines kind and channel. A control
// change, 0xB0, on channel 2 of port 1 gives 0x010000B2 as first argument; a channel above 15
// would spill into the kind.
void CMidiInstrument::SendMessage(int32_t kind, int32_t first, int32_t second) const
{
    GetMidiPlayback().SendToPorts(PackMessage(kind | channel | static_cast<uint32_t>(port) << 24, first, second));
}

void CMidiInstrument::SendCommand(uint32_t command, int32_t value) const
{
    GetMidiPlayback().SendToPorts(sequencer::ChannelCommand(command, port, channel, value));
}

void CMidiInstrument::SendSetup() const
{
    // The reset goes first, since a device may clear controllers on it; pan and volume are then
    // sent anew.
    SendMessage(status::ControlChange, controller::ResetAll);
    SendMessage(status::ProgramChange, GetCurrentProgram());
    SendCommand(sequencer::SetTransposition, GetTranspose());
    SendMessage(status::ControlChange, controller::Pan, pan);
    SendMessage(status::ControlChange, controller::Volume, volume);
    SendMixerState();
}

// The mask is sent whole, even when it is 0, so the command also goes out when no filter applies
// any more.
void CMidiInstrument::SendMixerState() const
{
    SendCommand(sequencer::SetFilter, (panSet ? sequencer::FilterPan : 0) | (volumeSet ? sequencer::FilterVolume : 0) |
                                          (IsDrum() ? sequencer::FilterTransposition : 0) |
                                          (IsSilenced() ? sequencer::FilterAll : 0));
}

void CMidiInstrument::SendAllNotesOff() const { SendMessage(status::ControlChange, controller::AllNotesOff); }

void CMidiInstrument::SendSustainOff() const { SendMessage(status::ControlChange, controller::Sustain); }

// Where several tracks use an instrument, the last of them has its way.
void CMidiInstrumentList::ReadMixerStateAt(int32_t time)
{
    // Needs a model from SetMidi. ReadStateAt writes defaults too: if the first track sets volume
    // 80 and the second has no volume event for the instrument, it ends at 100.
    for (const CMidiTrack* track : midi->CollectTracks()) {
        for (const CMidiTrack::InstrumentUse& use : track->GetInstrumentUses())
            use.instrument->ReadStateAt(*track, time);
    }
}

void CMidiInstrumentList::SendAllSetups() const
{
    // An instrument without events does not block its channel in FindFreeChannel, so its setup
    // could override that of another one there.
    for (const auto& instrument : instruments) {
        if (instrument->GetEventCount() > 0)
            instrument->SendSetup();
    }
}

void CMidiInstrumentList::ReleaseAllSustain() const
{
    for (const auto& instrument : instruments) {
        if (instrument->GetEventCount() > 0)
            instrument->SendSustainOff();
    }
}

} // namespace vx
