/*
 * Sends MIDI messages to a fixed table of output ports, and drops what is meant for a closed one.
 * Enable brings the open ports into line with a mask. Played events pass their channel's filter,
 * transposition and the port's velocity scale, and the keys they start are noted as the device
 * hears them, so that Silence can end them; thru and direct messages skip all this. Closing a port
 * ends its click and its notes and restores its volume while the handle still exists.
 */
#include "MIDI/Timer/SequencerOutput.h"

#include <algorithm>

namespace vx {

namespace {

bool HasPort(uint32_t mask, int port) { return (mask >> port & 1) != 0; }

bool IsFiltered(uint8_t filter, uint32_t message)
{
    const bool isController = MessageKind(message) == status::ControlChange;
    return (filter & sequencer::FilterAll) != 0 ||
           ((filter & sequencer::FilterPrograms) != 0 && MessageKind(message) == status::ProgramChange) ||
           ((filter & sequencer::FilterVolume) != 0 && isController && FirstData(message) == controller::Volume) ||
           ((filter & sequencer::FilterPan) != 0 && isController && FirstData(message) == controller::Pan);
}

} // namespace

// Opening and closing

void SequencerOutput::Enable(uint32_t newMask)
{
    mask = newMask;
    std::optional<int> first;
    for (int index = 0; index < SequencerPortCount; ++index) {
        if (!HasPort(mask, index))
            Close(index);
        else if (Open(index) && !first)
            first = index;
    }
    // The metronome's port starts outside the table, so the first port that opens becomes its
    // port. This comes after the loop because Close must still find the old port to end a click
    // there.
    if (first && !IsOpen(metronome.port))
        metronome.port = *first;
    if (first && echoPort != AllPorts && !IsOpen(echoPort))
        echoPort = *first;
    enabled = true;
}

void SequencerOutput::Disable()
{
    CloseAll();
    enabled = false;
    mask = 0;
}

bool SequencerOutput::Open(int index)
{
    Port& port = ports[index];
    if (port.handle)
        return true;
    MidiOutHandle handle;
    // Index 1 is device 0, and index 0 wraps to 0xFFFFFFFF, which Windows takes as the MIDI
    // mapper.
    if (MidiOutOpen16(handle, static_cast<uint32_t>(index - 1)) != MidiSuccess)
        return false;
    port.handle = handle;
    if (uint32_t volume; MidiOutGetVolume16(handle, volume) == MidiSuccess)
        port.savedVolume = volume;
    // A velocity scale that is already set is kept, as ApplyVolume would overwrite it.
    if (port.velocityScale == NoScale)
        ApplyVolume(port);
    return true;
}

// The device is not reset first. A synthesiser would load its sounds again, only to drop them.
void SequencerOutput::Close(int index)
{
    Port& port = ports[index];
    if (!port.handle)
        return;
    if (index == metronome.port)
        EndClick();
    Silence(port);
    if (port.savedVolume)
        MidiOutSetVolume16(*port.handle, *port.savedVolume);
    MidiOutClose16(*port.handle);
    port.handle.reset();
    port.savedVolume.reset();
}

void SequencerOutput::CloseAll()
{
    for (int index = 0; index < SequencerPortCount; ++index)
        Close(index);
}

uint32_t SequencerOutput::GetOpenPorts() const
{
    uint32_t open = 0;
    for (int index = 0; index < SequencerPortCount; ++index)
        open |= ports[index].handle ? 1u << index : 0;
    return open;
}

// Sending

void SequencerOutput::Send(const Port& port, uint32_t message)
{
    if (port.handle)
        MidiOutShortMsg16(*port.handle, message & 0xFFFFFF);
}

void SequencerOutput::SendToPorts(uint32_t portMask, uint32_t message)
{
    for (int index = 0; index < SequencerPortCount; ++index) {
        if (HasPort(portMask, index))
            Send(ports[index], message);
    }
}

void SequencerOutput::SendAtOnce(uint32_t message, uint32_t alsoWanted)
{
    const bool toAll = MessagePort(message) >= SequencerPortCount;
    const uint32_t own = toAll ? 0 : 1u << MessagePort(message);
    // The mask only grows here: with a mask of 1, a message for port 2 gives 1 | 4 = 5, and port 0
    // stays open. A message to all ports adds none of its own.
    const uint32_t wanted = mask | alsoWanted | own;
    if (!enabled || wanted != mask)
        Enable(wanted);
    SendToPorts(toAll ? ~0u : own, message);
}

void SequencerOutput::SendThru(uint32_t message)
{
    // System messages have no channel in their low four bits, so they must stay as they are. With
    // echo channel 9, status 0x93 becomes 0x99.
    if (echoChannel != OwnChannel && MessageKind(message) < status::SysEx)
        message = (message & ~0x0Fu) | echoChannel;
    if (enabled)
        SendToPorts(echoPort < SequencerPortCount ? 1u << echoPort : ~0u, message);
}

void SequencerOutput::Play(uint32_t message)
{
    Port* port = Find(MessagePort(message));
    if (!enabled || port == nullptr)
        return;
    Channel& channel = port->channels[MessageChannel(message)];
    if (MessageKind(message) == status::NoteOn || MessageKind(message) == status::NoteOff)
        PlayNote(*port, channel, message);
    else if (!IsFiltered(channel.filter, message))
        Send(*port, message);
}

// A note that began before its channel was muted still gets its end.
void SequencerOutput::PlayNote(Port& port, Channel& channel, uint32_t message)
{
    const bool staysInPlace = (channel.filter & sequencer::FilterTransposition) != 0;
    // The filter bit exempts a channel from the global transposition only. Key 60 with 2 for the
    // channel and -12 globally gives 50, or 62 with the bit set.
    const int key = FirstData(message) + channel.transposition + (staysInPlace ? 0 : globalTransposition);
    // The range has to be checked before the key is used as an index into the sounding keys.
    if (FirstData(message) == 0 || key < 0 || key >= KeyCount)
        return;
    const bool begins = MessageKind(message) == status::NoteOn;
    if (IsFiltered(channel.filter, message) && (begins || !channel.sounding[key]))
        return;
    int32_t velocity = SecondData(message);
    if (port.velocityScale != NoScale)
        velocity = ClampMidiData(velocity * port.velocityScale / 100);
    channel.sounding[key] = begins;
    Send(port, PackMessage(message & 0xFF, key, velocity));
}

void SequencerOutput::Silence(Port& port)
{
    for (int number = 0; number < ChannelCount; ++number) {
        Channel& channel = port.channels[number];
        // The pedal goes first, since a synthesiser holds ended notes while it is down.
        Send(port, PackMessage(status::ControlChange | number, controller::Sustain));
        // Stops as soon as no key is left: if only key 60 sounds, the loop ends after it.
        for (int key = 0; key < KeyCount && channel.sounding.any(); ++key) {
            if (channel.sounding[key])
                Send(port, PackMessage(status::NoteOff | number, key));
            channel.sounding[key] = false;
        }
        // These also reach notes that are not in the table of keys, such as those sent by
        // SendThru.
        Send(port, PackMessage(status::ControlChange | number, controller::AllSoundOff));
        Send(port, PackMessage(status::ControlChange | number, controller::AllNotesOff));
    }
}

void SequencerOutput::AllNotesOff()
{
    for (Port& port : ports) {
        if (enabled && port.handle)
            Silence(port);
    }
}

// Settings

void SequencerOutput::Reset()
{
    AllNotesOff();
    // The handle and the saved volume survive, as Close needs both. The sounding keys are
    // forgotten, so the notes must have been ended before.
    for (Port& port : ports)
        port = {port.handle, port.savedVolume, FullVolume, FullVolume, NoScale, {}};
    globalTransposition = 0;
}

void SequencerOutput::SetFilter(int port, int channel, uint8_t filter)
{
    if (Find(port) != nullptr)
        ports[port].channels[channel].filter = filter;
}

void SequencerOutput::ClearFilters()
{
    for (Port& port : ports) {
        for (Channel& channel : port.channels)
            channel.filter = 0;
    }
}

void SequencerOutput::SetTransposition(int port, int channel, int8_t semitones)
{
    if (Find(port) != nullptr)
        ports[port].channels[channel].transposition = semitones;
}

void SequencerOutput::SetGlobalTransposition(int8_t semitones)
{
    // The end of a note is transposed when it arrives. After a change from 0 to 5, the end of key
    // 60 would go to 65 and leave 60 sounding.
    AllNotesOff();
    globalTransposition = semitones;
}

void SequencerOutput::ApplyVolume(Port& port)
{
    const int32_t loudest = std::max(port.left, port.right);
    // The port must be open. The right side goes into the high word: left 0x8000 and right 0xFFFF
    // give 0xFFFF8000.
    const bool applied = MidiOutSetVolume16(*port.handle, uint32_t{port.right} << 16 | port.left) == MidiSuccess;
    // If the device refuses, the velocities stand in for its volume. They know no sides, so the
    // louder one counts: 32768 and 16384 give 32768 * 100 / 65535 = 50 percent.
    port.velocityScale = applied || loudest == FullVolume ? NoScale : loudest * 100 / FullVolume;
}

void SequencerOutput::SetVolume(int index, bool left, uint16_t volume)
{
    Port* port = Find(index);
    if (port == nullptr)
        return;
    (left ? port->left : port->right) = volume;
    // For a closed port this makes the next Open apply the new volume.
    port->velocityScale = NoScale;
    if (port->handle)
        ApplyVolume(*port);
}

void SequencerOutput::SetVelocityScale(int port, int32_t percent)
{
    if (Find(port) != nullptr)
        ports[port].velocityScale = percent;
}

// The metronome

SequencerOutput::Metronome& SequencerOutput::ChangeMetronome()
{
    // The note-off goes to the metronome's current port, so it must be sent before the caller
    // changes that port.
    EndClick();
    return metronome;
}

void SequencerOutput::EndClick()
{
    // A pending note-off implies that the port was open when the click began, so its index lies
    // within the table.
    if (clickEnd)
        Send(ports[metronome.port], *clickEnd);
    clickEnd.reset();
}

void SequencerOutput::Click(bool primary)
{
    if (!enabled || !IsOpen(metronome.port))
        return;
    EndClick();
    const Metronome::Sound& sound = primary ? metronome.primary : metronome.secondary;
    const int channel = metronome.channel % ChannelCount;
    Send(ports[metronome.port], PackMessage(status::NoteOn | channel, sound.key, sound.velocity));
    // Packed now, with the key and channel of this click, so that a change of sound cannot leave
    // it hanging.
    clickEnd = PackMessage(status::NoteOff | channel, sound.key);
}

} // namespace vx
