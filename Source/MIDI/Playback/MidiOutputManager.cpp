/*
 * Keeps three things in step: the instruments' registration counts, the map from places to the
 * instruments that hold them, and the state of each port's channels. The first registration
 * attaches an instrument to a channel and the last release takes it off again, while a move in
 * between keeps the count. A change to a channel is written to its state first and then spread to
 * the instruments that share it. Previews borrow the same registration, together with the rest of
 * their model.
 */
#include "MIDI/Playback/MidiOutputManager.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/Playback/ChannelAssigner.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Timer/Timer16.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <mutex>

namespace vx {

namespace {

constexpr int32_t PreviewVelocity = 85;

// Guards the pointer alone, not the members of the manager behind it.
std::mutex instanceMutex;
CMidiOutputManager* instance = nullptr;

void Tell(const CMidiInstrument& instrument, MidiHint::Code what)
{
    if (const CMidi* midi = instrument.GetMidi())
        midi->GetDocument().UpdateMidiViews({what});
}

} // namespace

CMidiOutputManager& GetMidiOutputManager()
{
    // The lock is held while the manager is made, so two threads cannot each make one. It is not
    // recursive: the constructor must not ask for the manager.
    const std::lock_guard<std::mutex> lock(instanceMutex);
    if (instance == nullptr)
        instance = new CMidiOutputManager;
    return *instance;
}

CMidiOutputManager* FindMidiOutputManager()
{
    const std::lock_guard<std::mutex> lock(instanceMutex);
    return instance;
}

void DeleteMidiOutputManager()
{
    const std::lock_guard<std::mutex> lock(instanceMutex);
    // The pointer is cleared before the destructor runs, but the lock is still held then, so the
    // destructor must not look for the manager either.
    delete std::exchange(instance, nullptr);
}

// Ports

CMidiOutputManager::CMidiOutputManager() : ports(EnumerateMidiOutPorts()), portMask(LoadOutputDeviceMask(ports)) {}

CMidiOutputManager::~CMidiOutputManager()
{
    // The instruments may outlive the manager. With their counts back at 0 they hold nothing here,
    // and a later manager can register them afresh. This touches each instrument in the map, so
    // one that is deleted has to leave the map first.
    for (const auto& [place, instrument] : occupancy)
        instrument->registrations = 0;
}

CMidiOutPort* CMidiOutputManager::GetPort(int index)
{
    return index >= 0 && index < static_cast<int>(ports.size()) ? &ports[index] : nullptr;
}

int CMidiOutputManager::GetFirstPortIndex() const
{
    // The result of the search is used without a test, which rests on the rule that the mask has
    // at least one port of the list. Both loading and ApplyPortSelection keep to it.
    return std::find_if(ports.begin(), ports.end(), [&](const auto& port) { return port.IsEnabled(portMask); })
        ->Index();
}

bool CMidiOutputManager::IsDrumChannel(int port, int channel) const
{
    // For a port outside the list only the usual percussion channel counts as one.
    return port >= 0 && port < static_cast<int>(ports.size()) ? ports[port].IsDrumChannel(channel)
                                                              : channel == DrumChannel;
}

bool CMidiOutputManager::ApplyPortSelection(std::vector<CMidiOutPort> newPorts, uint32_t mask)
{
    CMidiPlayback& playback = GetMidiPlayback();
    // All sound ends while the old ports are still in place, because releasing the preview
    // instrument writes to their channels.
    playback.Stop();
    playback.StopPreviewEvent();
    playback.StopEcho();

    ports = std::move(newPorts);
    portMask = 0;
    // Bits without a port are dropped: with three ports, a mask of binary 1010 becomes 0010. If
    // nothing is left, the first port is taken, so the new list must have at least one.
    for (const CMidiOutPort& port : ports)
        portMask |= mask & port.MaskBit();
    if (portMask == 0)
        portMask = ports.front().MaskBit();
    EnableSound16(portMask);
    // A device that did not open is missing from the open ports, as when binary 0110 is wanted and
    // only 0010 is open. The echo is not started then.
    return GetOpenPorts16() == portMask && playback.StartEcho();
}

void CMidiOutputManager::SendPortVolumes(const CMidi& midi)
{
    // Ports that are not enabled take over the volumes too, but are sent nothing.
    for (CMidiOutPort& port : ports) {
        port.leftVolume = static_cast<int32_t>(midi.GetPortVolumeA(port.Index()));
        port.rightVolume = static_cast<int32_t>(midi.GetPortVolumeB(port.Index()));
        if (port.IsEnabled(portMask))
            port.SendVolume();
    }
}

// Channels

bool CMidiOutputManager::AssignInstruments(CMidi& midi) const
{
    return AssignChannels(midi.GetInstrumentList(), ports, portMask);
}

bool CMidiOutputManager::MoveInstrument(CMidiInstrument& instrument, int port, int channel)
{
    if (GetPort(port) == nullptr || channel < 0 || channel >= ChannelCount)
        return false;
    // The instrument must belong to a model here, since the step goes into that model's
    // transaction.
    instrument.MoveWithUndo(instrument.GetMidi()->GetEditTransaction(), port, channel);
    return true;
}

bool CMidiOutputManager::PlaceInstrument(CMidiInstrument& instrument, int port, int channel)
{
    // The place decides the kind: on a percussion channel the instrument becomes a drum, elsewhere
    // a melodic one. This holds whether it is registered or not.
    instrument.SetDrum(IsDrumChannel(port, channel));
    if (!IsRegistered(instrument)) {
        instrument.SetPortIndex(port);
        instrument.SetChannel(static_cast<uint8_t>(channel));
        return true;
    }
    // The command needs the old place as well as the new one, so it goes out before
    // AttachToChannel overwrites the port and channel. Staying in the same place needs no
    // rerouting.
    if (Place(port, channel) != Place(instrument.GetPortIndex(), instrument.GetChannel()))
        MidiMessage16(sequencer::RerouteCommand(instrument.GetPortIndex(), instrument.GetChannel(), port, channel), 0);
    instrument.SendAllNotesOff();
    // Leaving does not touch the registration count, and attaching only raises it to 1 at least.
    // An instrument that was registered three times is so after the move as well.
    LeaveChannel(instrument);
    AttachToChannel({port, channel}, instrument);
    return true;
}

CMidiOutChannel* CMidiOutputManager::FindChannel(const CMidiInstrument& instrument)
{
    CMidiOutPort* port = GetPort(instrument.GetPortIndex());
    // Null for an instrument that holds no channel, which makes the volume, pan and transposition
    // setters do nothing. The remainder keeps the index within the array.
    return port == nullptr || !IsRegistered(instrument) ? nullptr
                                                        : &port->channels[instrument.GetChannel() % ChannelCount];
}

void CMidiOutputManager::AttachToChannel(Place place, CMidiInstrument& instrument)
{
    instrument.SetPortIndex(place.first);
    instrument.SetChannel(static_cast<uint8_t>(place.second));
    // The count and the place are set before FindChannel is called, as it reads both. A newcomer
    // goes from 0 to 1; one that is being moved with a count of 2 keeps it.
    instrument.registrations = std::max(instrument.registrations, 1);
    occupancy.emplace(place, &instrument);
    // A fixed instrument may name a port that is not in the list. It is entered in the map all the
    // same, so that LeaveChannel finds it. On a shared channel, the last one to be attached sets
    // the state.
    if (CMidiOutChannel* channel = FindChannel(instrument)) {
        channel->program = static_cast<uint8_t>(instrument.GetProgram());
        channel->transposition = static_cast<int8_t>(instrument.GetTranspose());
        channel->pan = instrument.GetPan();
        channel->volume = instrument.GetVolume();
    }
    instrument.SendSetup();
}

// Its port and channel may have been changed behind our back, so it is looked for everywhere.
void CMidiOutputManager::LeaveChannel(CMidiInstrument& instrument)
{
    // The instrument must be in the map, since the entry is used without a test.
    const auto entry =
        std::find_if(occupancy.begin(), occupancy.end(), [&](const auto& own) { return own.second == &instrument; });
    // Copied, because erasing the entry would leave a reference to its key dangling.
    const Place place = entry->first;
    occupancy.erase(entry);
    // The channel becomes free only when the last instrument that shared it has gone.
    if (CMidiOutPort* port = GetPort(place.first); port != nullptr && occupancy.count(place) == 0)
        port->channels[place.second % ChannelCount].program = CMidiOutChannel::Unused;
}

// Registration

bool CMidiOutputManager::IsRegistered(const CMidiInstrument& instrument) const { return instrument.IsRegistered(); }

void CMidiOutputManager::RegisterInstrument(CMidiInstrument& instrument)
{
    if (IsRegistered(instrument)) {
        ++instrument.registrations;
        return;
    }
    if (instrument.HasFixedAssignment())
        return AttachToChannel({instrument.GetPortIndex(), instrument.GetChannel()}, instrument);
    // Takes the first free channel of the right kind, going through the enabled ports from the
    // lowest up.
    for (const CMidiOutPort& port : ports) {
        for (int channel = 0; channel < ChannelCount && port.IsEnabled(portMask); ++channel) {
            if (port.channels[channel].program == CMidiOutChannel::Unused &&
                port.IsDrumChannel(channel) == instrument.IsDrum())
                return AttachToChannel({port.Index(), channel}, instrument);
        }
    }
    // With no free channel left it shares the first channel of the first port, which is the silent
    // mapper in an enumerated list. It is still registered, so its release works as usual.
    AttachToChannel({0, 0}, instrument);
}

void CMidiOutputManager::UnregisterInstrument(CMidiInstrument& instrument)
{
    // After two registrations the first release goes from 2 to 1 and stops here; the second
    // reaches 0 and gives up the channel. One that is not registered is left alone, so the count
    // cannot fall below 0.
    if (!IsRegistered(instrument) || --instrument.registrations > 0)
        return;
    LeaveChannel(instrument);
    if (previewInstrument == &instrument)
        previewInstrument = nullptr;
}

bool CMidiOutputManager::RegisterModelInstruments(CMidi& midi)
{
    for (const auto& instrument : midi.GetInstrumentList().GetInstruments()) {
        const CMidiOutPort* port = GetPort(instrument->GetPortIndex());
        if (instrument->GetEventCount() > 0 && (port == nullptr || !port->IsEnabled(portMask)))
            midi.GetInstrumentList().MarkAllChanged(); // the user has chosen other ports since
    }
    const bool fit = midi.UpdateInstrumentAssignment();
    for (const auto& instrument : midi.GetInstrumentList().GetInstruments()) {
        // Adds no count to an instrument that is registered already, so calling this twice does
        // not call for two releases. Instruments without events get no channel.
        if (instrument->GetEventCount() > 0 && !IsRegistered(*instrument))
            AttachToChannel({instrument->GetPortIndex(), instrument->GetChannel()}, *instrument);
    }
    return fit;
}

void CMidiOutputManager::UnregisterModelInstruments(CMidi& midi)
{
    for (const auto& instrument : midi.GetInstrumentList().GetInstruments())
        UnregisterInstrument(*instrument);
}

void CMidiOutputManager::ForgetInstrument(CMidiInstrument& instrument)
{
    // Ends the note while the instrument still has its channel. The loop then drops whatever
    // counts remain, so that no pointer to it stays in the map.
    if (previewInstrument == &instrument)
        StopPreviewNote();
    while (IsRegistered(instrument))
        UnregisterInstrument(instrument);
}

// What is in effect on a channel

void CMidiOutputManager::SetChannelProgram(int program, CMidiInstrument& instrument)
{
    if (CMidiOutChannel* channel = FindChannel(instrument)) {
        channel->program = static_cast<uint8_t>(program);
        RefreshChannel(instrument, MidiHint::ProgramChanged);
        return;
    }
    // Without a channel there is no state to change. A model at rest has its instruments assigned
    // anew instead, as the choice of who shares a channel may depend on the program.
    if (CMidi* midi = instrument.GetMidi(); midi != nullptr && !midi->IsPlaying())
        AssignInstruments(*midi);
    Tell(instrument, MidiHint::ProgramChanged);
}

void CMidiOutputManager::SetChannelVolume(int32_t volume, CMidiInstrument& instrument)
{
    if (CMidiOutChannel* channel = FindChannel(instrument)) {
        channel->volume = volume;
        RefreshChannel(instrument, MidiHint::VolumeChanged);
    }
}

void CMidiOutputManager::SetChannelPan(int32_t pan, CMidiInstrument& instrument)
{
    if (CMidiOutChannel* channel = FindChannel(instrument)) {
        channel->pan = pan;
        RefreshChannel(instrument, MidiHint::PanChanged);
    }
}

void CMidiOutputManager::SetChannelTranspose(int32_t semitones, CMidiInstrument& instrument)
{
    if (CMidiOutChannel* channel = FindChannel(instrument)) {
        channel->transposition = static_cast<int8_t>(semitones);
        RefreshChannel(instrument, MidiHint::TranspositionChanged);
    }
}

// Only what has changed is taken over. The rest is saved with the score, and must not change by being played.
void CMidiOutputManager::RefreshChannel(CMidiInstrument& changed, MidiHint::Code what)
{
    // Callers have made sure that the channel exists.
    const CMidiOutChannel& channel = *FindChannel(changed);
    const auto [first, end] = occupancy.equal_range({changed.GetPortIndex(), changed.GetChannel()});
    for (auto entry = first; entry != end; ++entry) {
        CMidiInstrument& own = *entry->second;
        // If two instruments with volumes of 90 and 110 share a channel and its pan becomes 20,
        // both take the pan of 20 and keep their own volumes.
        own.ReadFromOutput({what == MidiHint::ProgramChanged ? channel.program : uint8_t(own.GetCurrentProgram()),
                            what == MidiHint::PanChanged ? channel.pan : own.GetPan(),
                            what == MidiHint::VolumeChanged ? channel.volume : own.GetVolume(),
                            what == MidiHint::TranspositionChanged ? channel.transposition : own.GetTranspose()});
    }
    Tell(changed, what);
}

// Previews

// A model that plays has registered its instruments itself, and keeps them.
void CMidiOutputManager::HoldPreviewInstrument(CMidiInstrument& instrument)
{
    // The model goes first, so that an instrument with events gets the place assigned to it and
    // not just any free one. Its count is then 1, and 2 after the call below; releasing takes off
    // both. One without events is only counted below.
    if (CMidi* midi = instrument.GetMidi(); midi != nullptr && !midi->IsPlaying()) {
        RegisterModelInstruments(*midi);
        SendPortVolumes(*midi);
    }
    RegisterInstrument(instrument);
    previewInstrument = &instrument;
}

void CMidiOutputManager::ReleasePreviewInstrument()
{
    // Cleared at the start, so that a second release finds nothing to do.
    CMidiInstrument* instrument = std::exchange(previewInstrument, nullptr);
    if (instrument == nullptr)
        return;
    UnregisterInstrument(*instrument);
    if (CMidi* midi = instrument->GetMidi(); midi != nullptr && !midi->IsPlaying())
        UnregisterModelInstruments(*midi);
}

// What is sent at once passes by the sequencer's transpositions, so the note is transposed here.
void PlayPreviewNote(int key, int32_t duration, CMidiInstrument* instrument, bool hold)
{
    // The former note ends even when no new one follows, as with a duration of 0 and no hold.
    StopPreviewNote();
    const CMidi* midi = instrument == nullptr ? nullptr : instrument->GetMidi();
    if ((duration < 1 && !hold) || (midi != nullptr && !midi->HasTheOutput()))
        return;
    // Comes before the note is sent, because this is what gives the instrument its channel and
    // sends the set-up.
    if (instrument != nullptr)
        GetMidiOutputManager().HoldPreviewInstrument(*instrument);
    // Key 60 with a transposition of -12 sounds as 48.
    const int sounding = key + (instrument == nullptr ? 0 : instrument->GetTranspose());
    CMidiNote note(CMidiObject::NoId, sounding, PreviewVelocity, 0, duration);
    note.SetInstrument(instrument);
    GetMidiPlayback().PlayPreviewEvent(note, hold);
}

void StopPreviewNote()
{
    // Looks for the playback without making one, since without it there is nothing to stop.
    if (CMidiPlayback* playback = FindMidiPlayback())
        playback->StopPreviewEvent();
}

} // namespace vx
