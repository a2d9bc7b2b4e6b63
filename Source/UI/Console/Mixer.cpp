/*
 * Reads and changes what the consoles show of a model: levels, silence, program, transposition and
 * the master values, and sends the result to the output where that applies. A fader passes through
 * three stages: ReadStartLevels fetches the level at the start of the music, SetLevel changes it
 * without undo, and WriteLevel turns the outcome into one undo step. Levels and transposition are
 * set for all used instruments on the same output together. Silence and the master values go
 * straight into the model, without a transaction.
 */
#include "UI/Console/Mixer.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/MidiAtomOperation.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include <QString>

namespace vx::mixer {

namespace {

std::vector<CMidiInstrument*> ListUsed(const CMidiInstrumentList& list)
{
    std::vector<CMidiInstrument*> used;
    for (const auto& instrument : list.GetInstruments())
        if (instrument->GetEventCount() > 0)
            used.push_back(instrument.get());
    return used;
}

// Built from the used instruments, so one without events is missing even from its own list, and a
// change to it then reaches nothing through this list.
std::vector<CMidiInstrument*> ListOnSameOutput(const CMidiInstrument& instrument)
{
    std::vector<CMidiInstrument*> all = ListUsed(*instrument.GetList());
    all.erase(std::remove_if(all.begin(), all.end(), [&](auto* other) { return !other->SameOutput(instrument); }),
              all.end());
    return all;
}

// False sorts before true, so instruments with a staff come first, by part, staff and voice; the
// others follow by port and channel.
std::tuple<bool, int, int, int> PlaceInOrder(const CMidiInstrument& instrument)
{
    if (const CStaff* staff = instrument.GetStaff())
        return {false, staff->GetPart().GetIndex(), staff->GetIndex(), instrument.GetVoice()};
    return {true, instrument.GetPortIndex(), instrument.GetChannel(), 0};
}

int32_t ControllerOf(Fader fader) { return fader == Fader::Volume ? controller::Volume : controller::Pan; }

using Setter = void (CMidiInstrument::*)(int32_t);

Setter SetterOf(Fader fader) { return fader == Fader::Volume ? &CMidiInstrument::SetVolume : &CMidiInstrument::SetPan; }

/// What the instrument itself keeps. Of its levels that counts again when undo has taken the controller event out of
/// the music.
class COpMidiInstrumentValueChg : public CMidiAtomOperation
{
public:
    COpMidiInstrumentValueChg(MidiInstrumentRef instrument, Setter set, int from, int to)
        : instrument(instrument), set(set), from(from), to(to)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<COpMidiInstrumentValueChg>(instrument, set, to, from);
    }

private:
    // The instrument is looked up anew each time, since undo may run long after the operation was
    // made. False tells that the model no longer has it.
    bool ApplyTo(CMidi& midi) override
    {
        CMidiInstrument* found = instrument.Find(midi);
        if (found != nullptr)
            (found->*set)(to);
        return found != nullptr;
    }

    const MidiInstrumentRef instrument;
    const Setter set;
    const int from;
    const int to;
};

// The search starts before tick 1, so it finds what is set at the very beginning. Instruments can
// share a track, hence the walk back past events that belong to others. Without an event of its
// own the instrument gets the given value.
int FindStartLevel(const Channel& channel, Fader fader, int withoutEvent)
{
    const CMidiTrackEvent* event = channel.track->FindLastEventBefore(1, status::ControlChange, ControllerOf(fader));
    while (event != nullptr && event->GetInstrument() != channel.instrument)
        event = channel.track->FindPreviousEvent(event, status::ControlChange, ControllerOf(fader));
    return event != nullptr ? static_cast<const CMidiControlEvent*>(event)->GetDataByte() : withoutEvent;
}

int FindStartLevel(const Channel& channel, Fader fader)
{
    return FindStartLevel(
        channel, fader, fader == Fader::Volume ? channel.instrument->GetOwnVolume() : channel.instrument->GetOwnPan());
}

// A program change that follows the instrument counts for nothing of its own here: the
// instrument's program is the answer, as it is without any event.
int FindStartProgram(const Channel& channel)
{
    const CMidiTrackEvent* event = channel.track->FindLastEventBefore(1, status::ProgramChange, 0);
    while (event != nullptr && event->GetInstrument() != channel.instrument)
        event = channel.track->FindPreviousEvent(event, status::ProgramChange, 0);
    const auto* change = static_cast<const CMidiProgramChange*>(event);
    return change == nullptr || change->FollowsInstrument() ? channel.instrument->GetProgram() : change->GetProgram();
}

// Takes only times above 0, so that the events that FindStartLevel reads are not moved along with
// the later ones.
std::vector<CMidiControlEvent*> CollectLaterLevels(const Channel& channel, Fader fader)
{
    std::vector<CMidiControlEvent*> later;
    CMidiTrackEvent* event = nullptr;
    while ((event = channel.track->FindNextEvent(event, status::ControlChange, ControllerOf(fader))) != nullptr)
        if (event->GetInstrument() == channel.instrument && event->GetAbsoluteTime() > 0)
            later.push_back(static_cast<CMidiControlEvent*>(event));
    return later;
}

/// What the music sets later keeps its distance from the start, so that a softer track stays softer and still fades
/// out. Nothing is in proportion to silence: what follows it stays, unless the whole track was silent.
void MoveLaterLevels(const Channel& channel, Fader fader, int from, int to)
{
    const std::vector<CMidiControlEvent*> later = CollectLaterLevels(channel, fader);
    const bool isSilent =
        std::all_of(later.begin(), later.end(), [](auto* event) { return event->GetDataByte() == 0; });
    // Volume keeps its ratio and balance its difference: volume going from 100 to 50 takes a later
    // 80 to 40, while balance going from 64 to 74 takes a later 30 to 40. A volume that starts at
    // 0 has no ratio, and dividing by it must be avoided.
    const auto follow = [&](int level) {
        if (fader == Fader::Balance)
            return level + to - from;
        if (from == 0)
            return isSilent ? to : level;
        return int(std::lround(double(level) * to / from));
    };
    // Results can leave the data range: raising 80 to 127 would take a later 120 to 191, hence the
    // clamp. The shift puts the 7-bit level into the upper half of a 14-bit controller value.
    for (CMidiControlEvent* event : later)
        event->SetControlWithUndo(channel.instrument->GetMidi()->GetEditTransaction(), ControllerOf(fader),
                                  ClampMidiData(follow(event->GetDataByte())) << 7);
}

void WriteOwnLevel(CMidiInstrument& instrument, Fader fader, int before)
{
    const CMidi& midi = *instrument.GetMidi();
    const int level = GetLevel(instrument, fader);
    // An instrument can be used in several tracks, and each may start at a level of its own. The
    // later levels must move before the controller at time 0 is written; after that FindStartLevel
    // could return the new level, and nothing would be left to move by.
    for (const Channel& channel : ListChannels(midi))
        if (channel.instrument == &instrument)
            MoveLaterLevels(channel, fader, FindStartLevel(channel, fader, before), level);
    instrument.SetControllerWithUndo(midi.GetEditTransaction(), 0, ControllerOf(fader), ClampMidiData(level) << 7);
}

/// Makes the change, and lets the output follow for each instrument that it silences or brings back. Files of scores
/// keep who is silent.
template <class Change>
void ChangeSilence(CMidi& midi, Change change)
{
    std::vector<std::pair<CMidiInstrument*, bool>> before;
    // Every used instrument is noted, not just the one that was touched, because a solo also
    // decides whether the others are heard.
    for (CMidiInstrument* instrument : ListUsed(midi.GetInstrumentList()))
        before.emplace_back(instrument, instrument->IsSilenced());
    change();
    if (midi.GetScore() != nullptr && std::any_of(before.begin(), before.end(), [](const auto& entry) {
            return entry.first->IsSilenced() != entry.second;
        }))
        midi.GetDocument().SetModified(true);
    if (!midi.IsPlaying())
        return;
    for (const auto& [instrument, wasSilenced] : before)
        if (instrument->IsSilenced() && !wasSilenced) {
            instrument->SendSustainOff(); // the pedal's own release will not get through
            instrument->SendAllNotesOff();
            instrument->SendMixerState();
        }
        else if (!instrument->IsSilenced() && wasSilenced) {
            instrument->SendMixerState(); // the channel lets nothing through before this
            instrument->SendSetup();
        }
}

// Ends the sounding notes before the new setup goes out. When nothing plays, nothing is sent.
void SendAnew(const CMidiInstrument& instrument)
{
    if (!instrument.GetMidi()->IsPlaying())
        return;
    instrument.SendAllNotesOff();
    instrument.SendSetup();
}

bool IsSameName(const CString& a, const CString& b)
{
    return a.ToQString().compare(b.ToQString(), Qt::CaseInsensitive) == 0;
}

void TakeSoundsOfEntry(CEditTransaction& transaction, CStaff& staff, int index)
{
    // The template comes first because the loop reads the program from the staff's current entry.
    staff.SetTemplateWithUndo(transaction, index);
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        staff.SetVoiceInstrumentWithUndo(transaction, voice, uint8_t(staff.GetInstrumentEntry().program));
        // This value stands for having no transposition of its own, as in SetTransposition.
        staff.GetVoiceInstrument(voice).SetTranspose(CMidiInstrument::StaffTransposition);
    }
}

// Copies voice by voice, so a lender whose voices differ passes that on. Unlike TakeSoundsOfEntry,
// it leaves the staff's template alone.
void TakeSoundsOfStaff(CEditTransaction& transaction, CStaff& staff, CStaff& lender)
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        const CMidiInstrument& model = lender.GetVoiceInstrument(voice);
        staff.SetVoiceInstrumentWithUndo(transaction, voice, uint8_t(model.GetProgram()));
        staff.GetVoiceInstrument(voice).SetTranspose(model.GetTranspose());
    }
}

} // namespace

std::vector<Channel> ListChannels(const CMidi& midi)
{
    std::vector<Channel> channels;
    for (CMidiTrack* track : midi.CollectTracks()) {
        // A position and not an iterator, since adding to the vector may move its elements.
        // Sorting from here on keeps the tracks in their own order and arranges just the
        // instruments within this one.
        const auto first = std::ptrdiff_t(channels.size());
        for (const CMidiTrack::InstrumentUse& use : track->GetInstrumentUses())
            channels.push_back({track, use.instrument});
        std::stable_sort(channels.begin() + first, channels.end(), [](const Channel& a, const Channel& b) {
            return PlaceInOrder(*a.instrument) < PlaceInOrder(*b.instrument);
        });
    }
    return channels;
}

// One instrument

int GetLevel(const CMidiInstrument& instrument, Fader fader)
{
    return fader == Fader::Volume ? instrument.GetVolume() : instrument.GetPan();
}

// Leaves no undo step and does not touch the events in the music; WriteLevel does both afterwards.
void SetLevel(CMidiInstrument& instrument, Fader fader, int level)
{
    for (CMidiInstrument* each : ListOnSameOutput(instrument))
        (each->*SetterOf(fader))(level);
    if (instrument.GetMidi()->HasTheOutput())
        instrument.SendSetup();
}

// Expects that SetLevel has already put the new level into the instruments, and that before is the
// level they had until then. The operation therefore sets what is already there, but gives undo
// its way back. The edit level gathers everything for all the instruments into one step.
void WriteLevel(CMidiInstrument& instrument, Fader fader, int before)
{
    CEditTransaction& transaction = instrument.GetMidi()->GetEditTransaction();
    const EditLevel step(transaction, undo::ChangeControllerValue);
    for (CMidiInstrument* each : ListOnSameOutput(instrument)) {
        transaction.Run<COpMidiInstrumentValueChg>(MidiInstrumentRef(each), SetterOf(fader), before,
                                                   GetLevel(*each, fader));
        WriteOwnLevel(*each, fader, before);
    }
}

void ReadStartLevels(const CMidi& midi)
{
    for (const Channel& channel : ListChannels(midi)) {
        // Program and levels come from the start of the music, while the transposition is handed
        // back unchanged.
        channel.instrument->ReadFromOutput({uint8_t(FindStartProgram(channel)), FindStartLevel(channel, Fader::Balance),
                                            FindStartLevel(channel, Fader::Volume),
                                            channel.instrument->GetTranspose()});
        if (midi.GetScore() == nullptr) // the staves of a score keep what has been set
            channel.instrument->ReleaseLevels();
    }
}

void SetMute(CMidiInstrument& instrument, bool on)
{
    CMidiInstrumentList& list = *instrument.GetList();
    ChangeSilence(*instrument.GetMidi(), [&] {
        // A solo is first rewritten as mutes. With A solo among A, B and C, B and C become muted;
        // taking the mute off B then adds B to A and leaves C silent. IsSolo has to be read before
        // the solo is cleared.
        if (list.GetSolo() != nullptr)
            for (CMidiInstrument* each : ListUsed(list))
                each->SetMute(!each->IsSolo());
        list.SetSolo(nullptr);
        instrument.SetMute(on);
    });
}

void SetSolo(CMidiInstrument& instrument, bool on)
{
    ChangeSilence(*instrument.GetMidi(), [&] { instrument.SetSolo(on); });
}

// Changes this instrument alone, not the others on its output. During playback the current program
// is set too, before the setup is sent.
void SetProgram(CMidiInstrument& instrument, int program)
{
    CMidi& midi = *instrument.GetMidi();
    instrument.SetProgramWithUndo(midi.GetEditTransaction(), program);
    if (midi.IsPlaying())
        instrument.SetCurrentProgram(uint8_t(program));
    SendAnew(instrument);
}

void SetTransposition(CMidiInstrument& instrument, int semitones)
{
    CEditTransaction& transaction = instrument.GetMidi()->GetEditTransaction();
    const EditLevel step(transaction, undo::Transpose);
    for (CMidiInstrument* each : ListOnSameOutput(instrument)) {
        // An instrument without a transposition of its own is recorded as such, so that undo gives
        // it back to the staff and does not fix it at the number it happened to have.
        const int before = each->HasTranspose() ? each->GetTranspose() : CMidiInstrument::StaffTransposition;
        transaction.Run<COpMidiInstrumentValueChg>(MidiInstrumentRef(each), &CMidiInstrument::SetTranspose, before,
                                                   semitones);
    }
    SendAnew(instrument);
}

void SetLocked(CMidiInstrument& instrument, bool on)
{
    // Unlocking one instrument also clears a flag of the whole model; locking does not set it
    // again.
    if (!on)
        instrument.GetMidi()->SetNativeDeviceFlag(false);
    instrument.SetStateFlag(on);
}

// On a staff the name can bring sounds with it. An entry of the instrument table is tried first,
// regardless of case, and its spelling wins: typing "violin" for an entry "Violin" stores
// "Violin". Failing that, the first staff with this name lends its sounds and the name stays as
// typed. A track without a staff is just renamed.
void Rename(CMidiTrack& track, const CString& name)
{
    const CMidi& midi = track.GetPart().GetMidi();
    CEditTransaction& transaction = midi.GetEditTransaction();
    const EditLevel step(transaction, undo::ChangeStaffName);
    if (CStaff* staff = track.GetStaff()) {
        const InstrumentTable& table = staff->GetInstrumentTable();
        for (int index = 0; index < table.GetCount(); ++index)
            if (const CString& entryName = table.GetEntry(index).name; IsSameName(entryName, name)) {
                TakeSoundsOfEntry(transaction, *staff, index);
                return track.SetNameWithUndo(transaction, entryName);
            }
        for (const CMidiTrack* other : midi.CollectTracks())
            if (CStaff* lender = other->GetStaff(); lender && IsSameName(lender->GetOwnName(), name)) {
                TakeSoundsOfStaff(transaction, *staff, *lender);
                break;
            }
    }
    track.SetNameWithUndo(transaction, name);
}

// All of them

int GetMasterVolume(const CMidi& midi)
{
    // The loudest value among the enabled ports stands for all of them. With no port enabled the
    // result is 0.
    uint32_t most = 0;
    for (const CMidiOutPort& port : GetMidiOutputManager().GetPorts())
        if (port.IsEnabled(GetMidiOutputManager().GetPortMask()))
            most = std::max({most, midi.GetPortVolumeA(port.Index()), midi.GetPortVolumeB(port.Index())});
    return int(std::lround(most * 100.0 / CMidi::FullPortVolume));
}

// Gives every enabled port the same level on both sides, so differences between those ports are
// lost. Disabled ports keep theirs.
void SetMasterVolume(CMidi& midi, int percent)
{
    // Rounded up, since the port rounds down on its way back to percent.
    const uint32_t level = (uint32_t(percent) * CMidi::FullPortVolume + 99) / 100;
    const CMidiOutputManager& output = GetMidiOutputManager();
    for (const CMidiOutPort& port : output.GetPorts())
        if (port.IsEnabled(output.GetPortMask())) {
            midi.SetPortVolumeA(level, port.Index());
            midi.SetPortVolumeB(level, port.Index());
        }
    if (midi.HasTheOutput())
        GetMidiOutputManager().SendPortVolumes(midi);
}

void SetMasterTransposition(CMidi& midi, int semitones)
{
    midi.SetMasterTranspose(semitones);
    // Sends what the model has kept, not the argument. The cast limits a negative number to its
    // low byte, -2 to 254, since its sign bits would otherwise overwrite the channel part.
    if (midi.HasTheOutput())
        GetMidiPlayback().SendToPorts(sequencer::Command(sequencer::SetTransposition,
                                                         sequencer::EveryChannel | uint8_t(midi.GetMasterTranspose())));
}

void RestoreDefaults(CMidi& midi)
{
    // Asked before the stop, after which it would no longer tell whether to start again. The
    // instruments are assigned while nothing plays, and the setup is sent before the music
    // resumes.
    const bool wasPlaying = midi.IsPlaying();
    midi.StopPlayback();
    GetMidiOutputManager().AssignInstruments(midi);
    midi.GetPlaybackSession().ResendSetup();
    if (wasPlaying)
        midi.Play();
}

// Where playback begins

void ForgetCursor(CMidi& midi)
{
    // A negative time means that there is no cursor, so the views are not told about a change that
    // did not happen.
    if (midi.GetCursorTime() < 0)
        return;
    midi.SetCursorTime(-1);
    midi.GetDocument().UpdateMidiViews({MidiHint::CursorMoved});
}

void Seek(CMidi& midi, int32_t time)
{
    ForgetCursor(midi);
    midi.GetPlaybackSession().Seek(time);
}

} // namespace vx::mixer
