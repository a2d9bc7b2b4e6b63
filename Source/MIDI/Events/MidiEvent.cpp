/*
 * Binds channel events to their instrument and builds the messages they send. Instrument and track
 * both count the events that use them, so binding, attaching and detaching must each take off and
 * add on exactly once. The instrument also supplies the channel, port and transposition, and
 * WriteEvent puts the finished messages into a file.
 */
#include "MIDI/Events/MidiEvent.h"

#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Chunk.h"

namespace vx {

CMidiEvent::~CMidiEvent() { BindInstrument(nullptr); }

void CMidiEvent::BindInstrument(CMidiInstrument* newInstrument)
{
    if (newInstrument == instrument)
        return;
    const bool isNote = GetKind() == status::NoteOn;
    // CountUse reads the instrument member, so the old use must come off before the assignment and
    // the new one go on after it.
    CountUse(GetTrack(), -1);
    if (instrument != nullptr)
        instrument->CountEvent(isNote, -1);
    instrument = newInstrument;
    if (instrument != nullptr)
        instrument->CountEvent(isNote, +1);
    CountUse(GetTrack(), +1);
}

void CMidiEvent::CountUse(CMidiTrack* track, int change)
{
    if (track != nullptr && instrument != nullptr)
        track->CountInstrumentUse(*instrument, GetKind() == status::NoteOn, change);
}

void CMidiEvent::OnAttached() { CountUse(GetTrack(), +1); }

void CMidiEvent::OnDetached(CMidiMeasure& former) { CountUse(&former.GetTrack(), -1); }

int CMidiEvent::GetChannel() const
{
    const auto* chunk = dynamic_cast<const CChunk*>(GetPartner());
    // A voice of 0 or more from the score wins over the instrument's channel.
    if (chunk != nullptr && chunk->GetVoice() >= 0)
        return chunk->GetVoice();
    return instrument == nullptr ? -1 : instrument->GetVoiceOrChannel();
}

// Messages

int CMidiEvent::GetDataByteCount() const
{
    return GetKind() == status::ProgramChange || GetKind() == status::ChannelPressure ? 1 : 2;
}

uint32_t CMidiEvent::GetStatus(int) const
{
    if (instrument == nullptr)
        return GetKind();
    // Kind 0x90 on channel 3 and port 2 gives 0x02000093; the data bytes fit in between.
    return GetKind() | instrument->GetChannel() % ChannelCount |
           static_cast<uint32_t>(instrument->GetPortIndex() & 0x7F) << 24;
}

int32_t CMidiEvent::GetSoundingKey(int32_t key) const
{
    return ClampMidiData(key + (instrument == nullptr ? 0 : instrument->GetTranspose()));
}

void CMidiEvent::WriteMessage(CMidiFileBuffer& file, uint32_t message, int dataBytes)
{
    // The lowest byte goes first: 0x403C90 with two data bytes is written as 90 3C 40. The port in
    // the top byte stays out of the file.
    for (int byte = 0; byte <= dataBytes; ++byte)
        file.WriteByte(message >> 8 * byte);
}

void CMidiEvent::WriteEvent(CMidiFileBuffer& file, ValueMode mode) const
{
    for (int message = 1; message <= GetMessageCount(); ++message) {
        // Each further message needs its own delta time; zero keeps it at the same moment.
        if (message > 1)
            file.WriteVarLen(0);
        WriteMessage(file, GetFileMessage(message, mode), GetDataByteCount());
    }
}

} // namespace vx
