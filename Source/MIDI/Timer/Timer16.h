#pragma once

#include "Framework/Platform/MidiPortManager.h"
#include "MIDI/Timer/MidiOutCaps.h"

#include <cstdint>

/// The sequencer: it sends messages to up to 32 devices, at once or from a buffer when their time has come. It knows
/// nothing of the MIDI model. Any thread may call these functions; each holds the MIDI lock.
///
/// *Output devices* are numbered from 0, the custom ones before the system's MIDI ports. Messages and masks name
/// *ports*: port 0 is the mapper, which is silent, and port n is output device n - 1.
namespace vx {

class CNativeSoundsDevice;
class ISequencerListener;
struct CircularEventBuffer;

constexpr int SequencerPortCount = 32;

// Output devices

/// How the sequencer reaches the devices inside the program.
struct CustomMidiOutProcs
{
    uint32_t (*getNumDevs)();
    MidiResult (*getDevCaps)(uint32_t device, tagMIDIOUTCAPSA& caps);
    MidiResult (*open)(CNativeSoundsDevice*& opened, uint32_t device);
    MidiResult (*close)(CNativeSoundsDevice* device);
    MidiResult (*reset)(CNativeSoundsDevice* device);
    MidiResult (*shortMsg)(CNativeSoundsDevice* device, uint32_t message);
    MidiResult (*getVolume)(CNativeSoundsDevice* device, uint32_t& volume);
    MidiResult (*setVolume)(CNativeSoundsDevice* device, uint32_t volume);
};
void RegisterCustomMidiOutProcs16(const CustomMidiOutProcs* procs); ///< keeps the pointer; null for none

/// An open device. The mapper has neither of the two.
struct MidiOutHandle
{
    MidiPort* port = nullptr;
    CNativeSoundsDevice* custom = nullptr;
};
constexpr uint32_t MidiMapperDevice = 0xFFFFFFFF;

uint32_t MidiOutGetNumDevs16();
MidiResult MidiOutGetDevCapsA16(uint32_t device, tagMIDIOUTCAPSA& caps);
MidiResult MidiOutOpen16(MidiOutHandle& opened, uint32_t device);
MidiResult MidiOutClose16(MidiOutHandle handle);
MidiResult MidiOutReset16(MidiOutHandle handle);
MidiResult MidiOutShortMsg16(MidiOutHandle handle, uint32_t message);
// A volume has the left side in its low half and the right one in its high half.
MidiResult MidiOutGetVolume16(MidiOutHandle handle, uint32_t& volume);
MidiResult MidiOutSetVolume16(MidiOutHandle handle, uint32_t volume);

// Ports

void InitializeDll16();            ///< stops the clock, closes all ports and forgets all settings
void EnableSound16(uint32_t mask); ///< opens these ports, as far as they open, and closes the others
void DisableSound16();
uint32_t GetOpenPorts16(); ///< as a mask
void AllNotesOff16();

/// Sends a short message at once, or carries out a command (namespace sequencer in MidiTypes.h). With a message the
/// parameter is a mask of ports to open besides its own. It passes no filter and is not transposed.
void MidiMessage16(uint32_t message, uint32_t parameter);
void SetResolution16(int32_t ticksPerWhole); ///< for more ticks than the command has room for

// The clock

namespace clock_flag {
constexpr uint16_t ExternalSync = 0x01; ///< the MIDI clock of an input drives it, not a timer
constexpr uint16_t PrimaryClick = 0x02;
constexpr uint16_t SecondaryClick = 0x04;
constexpr uint16_t Thru = 0x40; ///< what is recorded is also sent to the echo port
} // namespace clock_flag

struct ClockSettings
{
    uint32_t period = 1;           ///< in milliseconds, like the next three; it is raised to what the timer can do
    int64_t primaryInterval = 0;   ///< of the metronome: a bar
    int64_t secondaryInterval = 0; ///< a beat
    int64_t externalPulse = 0;
    int32_t startTick = 0;
    ISequencerListener* listener = nullptr;
    CircularEventBuffer* buffer = nullptr;
    uint16_t flags = 0;
    uint32_t portMask = 0;
};

bool StartTimer16(const ClockSettings& settings);   ///< it starts at the time of the buffer's first event
void SetTimerData16(const ClockSettings& settings); ///< neither starts nor stops it
void StopTimer16();
/// Sets the clock to a tick and plays all that the buffer holds, due or not. With reset, tick 0 is time 0 again.
void GoToTime16(int32_t tick, ISequencerListener* listener, CircularEventBuffer* buffer, bool reset = false);

/// What tells the clock the time and makes it tick.
class ISequencerTimer
{
public:
    virtual ~ISequencerTimer() = default;
    virtual int64_t GetMicroseconds() = 0;
    virtual bool Start(uint32_t periodMilliseconds) = 0; ///< from now on it calls SequencerTick
    virtual void Stop() = 0;
};
/// While the clock is stopped: puts another timer in the place of the system's, or with null takes it away again.
void SetSequencerTimer16(ISequencerTimer* timer);
void SequencerTick(); ///< does nothing while another thread holds the MIDI lock

// Input. Bit n + 1 of an input mask stands for input n. Do not call these while holding the MIDI lock: closing an input
// waits for its thread.

bool StartEcho16(uint32_t inputMask, uint32_t portMask); ///< returns false when a port does not open
void StopEcho16(); ///< unless the clock runs it also closes the ports, which then open with new settings

struct RecordSettings
{
    static constexpr int32_t NoEnd = -1;

    uint32_t period = 1; ///< 0 records without starting the clock
    ISequencerListener* listener = nullptr;
    CircularEventBuffer* playBuffer = nullptr;
    CircularEventBuffer* recordBuffer = nullptr;
    int32_t startTick = 0;
    int32_t endTick = NoEnd;
    bool waitForInput = false; ///< the first message that comes in starts the clock
    uint32_t inputMask = 0;
};
bool StartRecord16(const RecordSettings& settings);
void StopRecord16();

} // namespace vx
