#pragma once

#include "MIDI/MidiTypes.h"
#include "MIDI/Timer/Timer16.h"

#include <array>
#include <bitset>
#include <optional>

namespace vx {

/// The sequencer's ports: which are open, what is set on their channels, and which keys sound there. Ports outside the
/// table are ignored.
class SequencerOutput
{
public:
    /// The metronome. A click is a note that lasts until the next one.
    struct Metronome
    {
        struct Sound
        {
            int32_t key;
            int32_t velocity;
        };

        int port = SequencerPortCount;
        int channel = DrumChannel;
        Sound primary = {42, 120};
        Sound secondary = {42, 90};
    };

    static constexpr int AllPorts = 0xFF;
    static constexpr int OwnChannel = 0xFF;

    void Enable(uint32_t newMask);
    void Disable();
    bool Open(int port); ///< without changing the mask
    void CloseAll();     ///< likewise
    bool IsEnabled() const { return enabled; }
    uint32_t GetMask() const { return mask; }
    uint32_t GetOpenPorts() const;

    void SendAtOnce(uint32_t message, uint32_t alsoWanted); ///< opens its port
    void Play(uint32_t message);                            ///< filtered, transposed and scaled
    void SendToPorts(uint32_t portMask, uint32_t message);
    void SendThru(uint32_t message);
    void AllNotesOff();
    void Reset();

    void SetFilter(int port, int channel, uint8_t filter);
    void ClearFilters();
    void SetTransposition(int port, int channel, int8_t semitones);
    void SetGlobalTransposition(int8_t semitones);
    void SetVolume(int port, bool left, uint16_t volume);
    void SetVelocityScale(int port, int32_t percent);

    Metronome& ChangeMetronome(); ///< ends the click that sounds
    void Click(bool primary);

    int echoPort = AllPorts;
    int echoChannel = OwnChannel;

private:
    static constexpr int32_t NoScale = -1;
    static constexpr uint16_t FullVolume = 0xFFFF;

    struct Channel
    {
        std::bitset<KeyCount> sounding;
        uint8_t filter = 0;
        int8_t transposition = 0;
    };

    struct Port
    {
        std::optional<MidiOutHandle> handle;
        std::optional<uint32_t> savedVolume; ///< what the device had before it was opened
        uint16_t left = FullVolume;
        uint16_t right = FullVolume;
        int32_t velocityScale = NoScale; ///< in percent, for a device without a volume of its own
        std::array<Channel, ChannelCount> channels;
    };

    Port* Find(int port) { return port >= 0 && port < SequencerPortCount ? &ports[port] : nullptr; }
    bool IsOpen(int port) { return Find(port) != nullptr && ports[port].handle; }
    static void Send(const Port& port, uint32_t message);
    static void ApplyVolume(Port& port);
    static void Silence(Port& port);
    void Close(int port);
    void PlayNote(Port& port, Channel& channel, uint32_t message);
    void EndClick();

    std::array<Port, SequencerPortCount> ports;
    bool enabled = false;
    uint32_t mask = 1;
    int8_t globalTransposition = 0;
    Metronome metronome;
    std::optional<uint32_t> clickEnd; ///< the note-off of the click that sounds
};

} // namespace vx
