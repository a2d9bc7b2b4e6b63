/*
 * Puts one lock around a shared sequencer and the table of custom device procedures, so that calls
 * from several threads reach them one at a time. Calls on an open device go through CallDevice,
 * which picks the system's function or the custom one by the pointer set in the handle. The other
 * calls take the lock and pass on to the sequencer's clock, input or output. Inputs are the
 * exception: CloseInputs has to run before its caller takes the lock.
 */
#include "MIDI/Timer/Timer16.h"

#include "Framework/WinApi/MidiPorts.h"
#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Sequencer.h"

namespace vx {

namespace {

// Guarded by the MIDI lock. Only the pointer is kept, so the table must live as long as it is
// registered.
const CustomMidiOutProcs* customProcs = nullptr;

// The caller must hold the lock, or the table could change between the test and the call. Without
// a table the system's ports begin at device 0.
uint32_t CountCustomDevices() { return customProcs == nullptr ? 0 : customProcs->getNumDevs(); }

/// Calls the one of two functions that is for the handle's kind of device.
template <class PortFunction, class CustomFunction, class... Arguments>
MidiResult CallDevice(MidiOutHandle handle, PortFunction forPort, CustomFunction CustomMidiOutProcs::*forCustom,
                      Arguments&... arguments)
{
    const MidiLock lock;
    if (handle.port != nullptr)
        return forPort(handle.port, arguments...);
    // The table may have been taken away while a handle was open, so it is tested as well as the
    // handle.
    if (handle.custom != nullptr && customProcs != nullptr)
        return (customProcs->*forCustom)(handle.custom, arguments...);
    return MidiBadHandle;
}

void CloseInputs(bool alsoWhileRecording)
{
    std::vector<MidiPort*> inputs;
    {
        // The lock covers only the taking of the list. Closing waits for the input's thread, which
        // could wait for this same lock, so the loop below runs after it is released.
        const MidiLock lock;
        if (alsoWhileRecording || !TheSequencer().input.IsRecording())
            inputs = TheSequencer().input.TakeInputs();
    }
    for (MidiPort* input : inputs) {
        StopMidiInPort(input);
        CloseMidiPort(input);
    }
}

} // namespace

// Output devices

void RegisterCustomMidiOutProcs16(const CustomMidiOutProcs* procs)
{
    const MidiLock lock;
    customProcs = procs;
}

uint32_t MidiOutGetNumDevs16()
{
    const MidiLock lock;
    return CountCustomDevices() + GetMidiOutDeviceCount();
}

MidiResult MidiOutGetDevCapsA16(uint32_t device, tagMIDIOUTCAPSA& caps)
{
    const MidiLock lock;
    // With two custom devices, device 1 is a custom one and device 3 is the system's port 1.
    if (device < CountCustomDevices())
        return customProcs->getDevCaps(device, caps);
    MidiOutCaps port;
    if (GetMidiOutDeviceCaps(static_cast<int32_t>(device - CountCustomDevices()), port) != MidiSuccess)
        return MidiBadDevice;
    caps = {port.name.ToStdString()};
    return MidiSuccess;
}

MidiResult MidiOutOpen16(MidiOutHandle& opened, uint32_t device)
{
    const MidiLock lock;
    // Each branch sets at most one of the pointers, and CallDevice relies on the other being null.
    opened = {};
    // Without this test and with no custom devices, the mapper's number would reach
    // OpenMidiOutPort as -1.
    if (device == MidiMapperDevice)
        return MidiSuccess;
    if (device < CountCustomDevices())
        return customProcs->open(opened.custom, device);
    return OpenMidiOutPort(opened.port, static_cast<int32_t>(device - CountCustomDevices()));
}

MidiResult MidiOutClose16(MidiOutHandle handle)
{
    return CallDevice(handle, CloseMidiPort, &CustomMidiOutProcs::close);
}

MidiResult MidiOutReset16(MidiOutHandle handle)
{
    return CallDevice(handle, ResetMidiPort, &CustomMidiOutProcs::reset);
}

MidiResult MidiOutShortMsg16(MidiOutHandle handle, uint32_t message)
{
    return CallDevice(handle, SendMidiShortMessage, &CustomMidiOutProcs::shortMsg, message);
}

MidiResult MidiOutGetVolume16(MidiOutHandle handle, uint32_t& volume)
{
    return CallDevice(handle, GetMidiOutVolume, &CustomMidiOutProcs::getVolume, volume);
}

MidiResult MidiOutSetVolume16(MidiOutHandle handle, uint32_t volume)
{
    return CallDevice(handle, SetMidiOutVolume, &CustomMidiOutProcs::setVolume, volume);
}

// Ports

void InitializeDll16()
{
    CloseInputs(true);
    const MidiLock lock;
    Sequencer& sequencer = TheSequencer();
    sequencer.clock.Stop();
    sequencer.clock.Configure({});
    sequencer.input.StopEcho();
    sequencer.input.StopRecord();
    sequencer.output.Disable();
    sequencer.Reset();
}

void EnableSound16(uint32_t mask)
{
    const MidiLock lock;
    TheSequencer().output.Enable(mask);
}

void DisableSound16()
{
    const MidiLock lock;
    TheSequencer().output.Disable();
}

uint32_t GetOpenPorts16()
{
    const MidiLock lock;
    return TheSequencer().output.GetOpenPorts();
}

void AllNotesOff16()
{
    const MidiLock lock;
    TheSequencer().output.AllNotesOff();
}

void MidiMessage16(uint32_t message, uint32_t parameter)
{
    const MidiLock lock;
    if (sequencer::IsCommand(message))
        TheSequencer().Execute(message, parameter);
    else
        TheSequencer().output.SendAtOnce(message, parameter);
}

void SetResolution16(int32_t ticksPerWhole)
{
    const MidiLock lock;
    TheSequencer().clock.SetResolution(ticksPerWhole, false);
}

// The clock

bool StartTimer16(const ClockSettings& settings)
{
    const MidiLock lock;
    return TheSequencer().clock.Start(settings);
}

void SetTimerData16(const ClockSettings& settings)
{
    const MidiLock lock;
    TheSequencer().clock.Configure(settings);
}

void StopTimer16()
{
    const MidiLock lock;
    TheSequencer().clock.Stop();
}

void GoToTime16(int32_t tick, ISequencerListener* listener, CircularEventBuffer* buffer, bool reset)
{
    const MidiLock lock;
    SequencerClock& clock = TheSequencer().clock;
    // The listener and the buffer are set before the tick at the end, which has to serve the new
    // ones.
    clock.SetTarget(listener, buffer);
    if (reset)
        clock.ResetBases();
    clock.TickAt(clock.TicksToTime(tick));
}

void SetSequencerTimer16(ISequencerTimer* timer)
{
    const MidiLock lock;
    TheSequencer().clock.SetTimer(timer);
}

void SequencerTick()
{
    // A tick that finds the lock taken is dropped, not delayed, so the timer's thread does not
    // wait here. A return added further down would have to unlock first.
    if (!TryLockMidi())
        return;
    TheSequencer().clock.Tick();
    UnlockMidi();
}

// Input

bool StartEcho16(uint32_t inputMask, uint32_t portMask)
{
    CloseInputs(false);
    const MidiLock lock;
    return TheSequencer().input.StartEcho(inputMask, portMask);
}

void StopEcho16()
{
    CloseInputs(false);
    const MidiLock lock;
    TheSequencer().input.StopEcho();
}

bool StartRecord16(const RecordSettings& settings)
{
    CloseInputs(true);
    const MidiLock lock;
    return TheSequencer().input.StartRecord(settings);
}

void StopRecord16()
{
    // The recording is still on at this point, so false would leave its inputs open.
    CloseInputs(true);
    const MidiLock lock;
    TheSequencer().input.StopRecord();
}

} // namespace vx
