#pragma once

#include <cstdint>
#include <vector>

/// The numbers and small values that the whole MIDI model shares. Times are ticks, of which a quarter note has as many
/// as the model's division says.
namespace vx {

using MidiBytes = std::vector<uint8_t>;

/// The kinds of events: status bytes without their channel.
namespace status {
constexpr int32_t NoteOff = 0x80;
constexpr int32_t NoteOn = 0x90;
constexpr int32_t KeyPressure = 0xA0;
constexpr int32_t ControlChange = 0xB0;
constexpr int32_t ProgramChange = 0xC0;
constexpr int32_t ChannelPressure = 0xD0;
constexpr int32_t PitchBend = 0xE0;
constexpr int32_t SysEx = 0xF0;
constexpr int32_t SysCommon = 0xF7;
constexpr int32_t Meta = 0xFF;
} // namespace status

/// The types of meta events.
namespace meta {
constexpr int32_t SequenceNumber = 0;
constexpr int32_t Text = 1;
constexpr int32_t Copyright = 2;
constexpr int32_t TrackName = 3;
constexpr int32_t InstrumentName = 4;
constexpr int32_t Lyric = 5;
constexpr int32_t Marker = 6;
constexpr int32_t CuePoint = 7;
constexpr int32_t ProgramName = 8;
constexpr int32_t DeviceName = 9;
constexpr int32_t ChannelPrefix = 32;
constexpr int32_t PortPrefix = 33;
constexpr int32_t EndOfTrack = 47;
constexpr int32_t Tempo = 81;
constexpr int32_t SmpteOffset = 84;
constexpr int32_t TimeSignature = 88;
constexpr int32_t KeySignature = 89;
constexpr int32_t SequencerSpecific = 127;
} // namespace meta

namespace controller {
constexpr int32_t Bank = 0;
constexpr int32_t Modulation = 1;
constexpr int32_t DataEntry = 6;
constexpr int32_t Volume = 7;
constexpr int32_t Pan = 10;
constexpr int32_t Expression = 11;
constexpr int32_t FirstLowByte = 32; ///< controller n + 32 carries the low seven bits of controller n
constexpr int32_t Sustain = 64;
constexpr int32_t LeastPressedPedal = 64; ///< of its values
constexpr int32_t DataIncrement = 96;
constexpr int32_t LastParameterNumber = 101;
constexpr int32_t AllSoundOff = 120;
constexpr int32_t ResetAll = 121;
constexpr int32_t AllNotesOff = 123;
} // namespace controller

/// Commands to the sequencer. They travel like messages, with the command where a message has its port.
namespace sequencer {
constexpr uint32_t SetFilter = 0x81;        ///< of a channel
constexpr uint32_t SetTransposition = 0x82; ///< of a channel, or of EveryChannel
constexpr uint32_t SetLeftVolume = 0x83;    ///< this and the next two: of a port
constexpr uint32_t SetRightVolume = 0x84;
constexpr uint32_t SetVelocityScale = 0x85;
constexpr uint32_t Reset = 0x86;
constexpr uint32_t SetRate = 0x87;       ///< ticks in a second
constexpr uint32_t SetResolution = 0x88; ///< ticks in a whole note
constexpr uint32_t SetTempo = 0x89;      ///< below LeastTempo, a factor that slows it down
constexpr uint32_t SetClickPort = 0x8A;
constexpr uint32_t SetClickChannel = 0x8B;
constexpr uint32_t SetPrimaryVelocity = 0x8C;
constexpr uint32_t SetSecondaryVelocity = 0x8D;
constexpr uint32_t SetPrimaryKey = 0x8E;
constexpr uint32_t SetSecondaryKey = 0x8F;
constexpr uint32_t SetCountIn = 0x90;
constexpr uint32_t SetFlagsMask = 0x91;
constexpr uint32_t SetFlags = 0x92;
constexpr uint32_t SetMetre = 0x93;
constexpr uint32_t Locate = 0x96;
constexpr uint32_t RouteEcho = 0x97;
constexpr uint32_t ClearFilters = 0x98; ///< also lets the tempos of the music count again
constexpr uint32_t RenewPorts = 0x99;   ///< this and the next take a mask as their parameter
constexpr uint32_t EnablePorts = 0x9A;
constexpr uint32_t DisablePorts = 0x9B;
constexpr uint32_t Reroute = 0x9C;
constexpr uint32_t SetTempoScale = 0x9D;
constexpr uint32_t InjectInput = 0x9E;

constexpr int32_t MostOperand = 0xFFFFFF;
constexpr uint32_t EveryChannel = 0xFFF000;
constexpr int32_t LeastTempo = 4;

// The parameter of a tempo is the tick at which it begins. One that is the user's overrules those of the music.
constexpr uint32_t ByUser = 0x80000000;
constexpr uint32_t Now = 0xFFFFFFFF; ///< also the user's

/// What the sequencer holds back on a channel, because the user has the last word there.
enum Filter
{
    FilterPrograms = 1,
    FilterVolume = 2,
    FilterPan = 4,
    FilterTransposition = 8, ///< the one of every channel, which would make other drums of the drums
    FilterAll = 0x80
};

constexpr bool IsCommand(uint32_t message) { return (message & 0x80000000) != 0; }

constexpr uint32_t Command(uint32_t command, uint32_t values) { return command << 24 | (values & 0xFFFFFF); }

/// A command for one channel. Its value has eight bits, and may be negative.
constexpr uint32_t ChannelCommand(uint32_t command, int port, int channel, int32_t value)
{
    return Command(command, (port & 0x7F) << 16 | (channel & 0x0F) << 12 | (value & 0xFF));
}

constexpr uint32_t PortCommand(uint32_t command, int port, int32_t value)
{
    return Command(command, (port & 0x7F) << 16 | (value & 0xFFFF));
}

/// Sends what waits in the play buffer for one channel to another.
constexpr uint32_t RerouteCommand(int port, int channel, int newPort, int newChannel)
{
    return ChannelCommand(Reroute, port, channel, 0) | (newPort & 0x7F) << 4 | (newChannel & 0x0F);
}
} // namespace sequencer

constexpr int ChannelCount = 16;
constexpr int DrumChannel = 9; ///< musicians count from 1 and call it channel 10
constexpr int KeyCount = 128;
constexpr int MostMidiData = 127;

constexpr int32_t ClampMidiData(int32_t value) { return value < 0 ? 0 : value > MostMidiData ? MostMidiData : value; }

/// A short message: the status with its channel in the lowest byte, then two data bytes, then the output port.
constexpr uint32_t PackMessage(uint32_t statusAndPort, int32_t first, int32_t second = 0)
{
    return statusAndPort | static_cast<uint32_t>(first & 0x7F) << 8 | static_cast<uint32_t>(second & 0x7F) << 16;
}

constexpr int32_t MessageKind(uint32_t message) { return message & 0xF0; }
constexpr int MessageChannel(uint32_t message) { return message & 0x0F; }
constexpr int32_t FirstData(uint32_t message) { return message >> 8 & 0x7F; }
constexpr int32_t SecondData(uint32_t message) { return message >> 16 & 0x7F; }
constexpr int MessagePort(uint32_t message) { return message >> 24; }

// No time line grows beyond these, whatever a file says or the user types.
constexpr int MostBars = 100000;
constexpr int32_t MostTicks = 0x70000000; ///< leaves room for one more bar in 32 bits

/// Events keep their times, lengths and velocities twice: as they are played, and as they were before articulations
/// and playing styles changed them.
enum class ValueMode
{
    Current,
    Original
};

/// Which bar a time belongs to when it lies exactly on a barline.
enum class AtBarline
{
    Later,
    Earlier ///< for what ends there
};

struct MidiMetre
{
    int32_t numerator = 4;
    int32_t denominator = 4;
    int32_t clocks = 24;       ///< MIDI clocks between two clicks of the metronome; a quarter note has 24
    int32_t thirtySeconds = 8; ///< notated 32nd notes in a quarter note

    /// The length of one bar; at least one tick.
    constexpr int32_t GetBarTicks(int32_t division) const
    {
        const int64_t ticks = denominator <= 0 ? 0 : int64_t{division} * numerator * 4 / denominator;
        return ticks < 1 ? 1 : ticks > MostTicks / 8 ? MostTicks / 8 : static_cast<int32_t>(ticks);
    }

    /// The same metre with a click on each beat, of which a bar of 6/8 has two.
    constexpr MidiMetre WithClicksOnBeats() const
    {
        const bool isCompound = denominator >= 8 && numerator > 3 && numerator % 3 == 0;
        const int32_t ofBeat = 96 / (denominator < 1 ? 1 : denominator) * (isCompound ? 3 : 1);
        return {numerator, denominator, ofBeat < 1 ? 1 : ofBeat, thirtySeconds};
    }

    constexpr bool operator==(const MidiMetre& other) const
    {
        return numerator == other.numerator && denominator == other.denominator && clocks == other.clocks &&
               thirtySeconds == other.thirtySeconds;
    }
    constexpr bool operator!=(const MidiMetre& other) const { return !(*this == other); }
};

/// A time or a length in bars, beats and ticks, all counted from 0.
struct BarBeatTick
{
    int32_t bar = 0;
    int32_t beat = 0;
    int32_t tick = 0;
};

/// Converts beats a minute to microseconds a beat, and back. Gives 0 for 0 or less.
constexpr int32_t BpmToMicroseconds(int32_t value) { return value <= 0 ? 0 : 60000000 / value; }
/// To the nearest beat: files may have rounded the microseconds up.
constexpr int32_t MicrosecondsToBpm(int32_t value) { return value <= 0 ? 0 : (60000000 + value / 2) / value; }

constexpr int64_t TicksToMillisecondsAt(int32_t division, int32_t ticks, int32_t microsecondsPerQuarter)
{
    return int64_t{ticks} * microsecondsPerQuarter / division / 1000;
}

} // namespace vx
