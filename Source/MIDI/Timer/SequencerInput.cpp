/*
 * Takes messages from the system's MIDI inputs and passes them to the echo ports, to the thru
 * port, and into the record buffer, stamped with the clock's time in ticks. The callback takes the
 * MIDI lock and calls Receive, which decides by the state that the start and stop methods leave.
 * Echo and recording share one list of open inputs. Opening only adds to it, so it has to be
 * emptied with TakeInputs before another set is opened. With external sync, clock messages from an
 * input also drive the clock.
 */
#include "MIDI/Timer/SequencerInput.h"

#include "Framework/WinApi/MidiPorts.h"
#include "MIDI/Timer/CircularEventBuffer.h"
#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Sequencer.h"
#include "MIDI/Timer/SequencerListener.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr uint32_t ClockPulse = 0xF8;
constexpr uint32_t ClockStart = 0xFA;
constexpr uint32_t ClockContinue = 0xFB;
constexpr uint32_t ClockStop = 0xFC;

void MidiInputCallback(MidiPort*, uint32_t event, uintptr_t input, uint32_t word, uint32_t)
{
    if (event != MidiInMessage)
        return;
    const MidiLock lock;
    TheSequencer().input.Receive(static_cast<int>(input), word);
}

} // namespace

void SequencerInput::OpenInputs(uint32_t inputMask)
{
    // Device n is asked for by bit n + 1, so a mask of 6 opens devices 0 and 1. Bit 0 selects no
    // device, which is why the limit is one less than the number of ports.
    const int count = inputMask == 0 ? 0 : std::min(GetMidiInDeviceCount(), SequencerPortCount - 1);
    for (int input = 0; input < count; ++input) {
        MidiPort* port = nullptr;
        if ((inputMask >> (input + 1) & 1) != 0 &&
            OpenMidiInPort(port, input, MidiInputCallback, input) == MidiSuccess) {
            inputs.push_back(port);
            StartMidiInPort(port);
        }
    }
}

std::vector<MidiPort*> SequencerInput::TakeInputs() { return std::exchange(inputs, {}); }

bool SequencerInput::StartEcho(uint32_t inputMask, uint32_t portMask)
{
    if (!recording)
        OpenInputs(inputMask);
    echoInputs = inputMask;
    echoPorts = portMask;
    bool allOpen = true;
    for (int port = 0; port < SequencerPortCount; ++port) {
        if ((portMask >> port & 1) != 0 && !output.Open(port))
            allOpen = false;
    }
    return allOpen;
}

void SequencerInput::StopEcho()
{
    echoInputs = echoPorts = 0;
    if (!recording && !clock.IsRunning())
        output.CloseAll();
}

bool SequencerInput::StartRecord(const RecordSettings& newSettings)
{
    settings = newSettings;
    settings.startTick = std::max(settings.startTick, 0);
    clock.SetTarget(settings.listener, settings.playBuffer);
    clock.ResetBases();
    clock.SetTime(clock.TicksToTime(settings.startTick));
    OpenInputs(settings.inputMask);
    // A mask of 0 may record without an input. Otherwise one of the wanted inputs must have
    // opened, even if others failed.
    recording = waiting = settings.recordBuffer != nullptr && (settings.inputMask == 0 || !inputs.empty());
    // A flag left over from earlier would keep Record from notifying the listener.
    if (recording)
        ClearAllPending16(settings.recordBuffer);
    if (recording && !settings.waitForInput && !clock.HasFlag(clock_flag::ExternalSync))
        StartClock();
    return recording;
}

void SequencerInput::StopRecord()
{
    recording = waiting = externalClockRuns = false;
    OpenInputs(echoInputs);
}

void SequencerInput::ForgetBuffer(const CircularEventBuffer* buffer)
{
    // Once the record buffer is null, Receive goes on echoing but records nothing.
    for (CircularEventBuffer** own : {&settings.playBuffer, &settings.recordBuffer}) {
        if (*own == buffer)
            *own = nullptr;
    }
}

void SequencerInput::StartClock()
{
    waiting = false;
    ClockSettings wanted = clock.GetSettings();
    wanted.period = settings.period;
    wanted.startTick = settings.startTick;
    wanted.portMask = output.GetMask();
    output.Enable(wanted.portMask);
    clock.Start(wanted);
    // Time may have passed since StartRecord while waiting for input. Setting it again puts the
    // first message at startTick.
    clock.SetTime(clock.TicksToTime(settings.startTick));
}

void SequencerInput::Receive(int input, uint32_t message)
{
    output.SendToPorts(echoPorts, message);
    // Of the system messages only a stop goes further, so clock pulses neither end the waiting nor
    // reach the buffer.
    if (MessageKind(message) == status::SysEx && !FollowSystemMessage(message & 0xFF))
        return;
    if (waiting)
        StartClock();
    if (clock.HasFlag(clock_flag::Thru))
        output.SendThru(message);
    if (recording && settings.recordBuffer != nullptr)
        Record(input, message);
}

/// Returns whether the message is also one to record.
bool SequencerInput::FollowSystemMessage(uint32_t status)
{
    if (clock.HasFlag(clock_flag::ExternalSync)) {
        if (status == ClockPulse && externalClockRuns)
            clock.Pulse();
        if (status == ClockStart)
            clock.RewindExternal();
        if (status == ClockStart || status == ClockContinue || status == ClockStop)
            externalClockRuns = status != ClockStop;
    }
    return status == ClockStop;
}

void SequencerInput::Record(int input, uint32_t message)
{
    SequencerEvent event;
    event.time = clock.TimeToTicks(clock.GetTime());
    event.forwardMessage = static_cast<uint32_t>(input) << 24 | message;
    // Past the end, the message is replaced by a stop at the end itself: with endTick 960, a note
    // at 1000 is stored as 0xFC at 960.
    if (settings.endTick != RecordSettings::NoEnd && event.time > settings.endTick) {
        event.time = settings.endTick;
        event.forwardMessage = ClockStop;
    }
    event.backwardMessage = event.forwardMessage;
    PutEvent16(settings.recordBuffer, event);
    // One notification covers all events until the flag is cleared, so a burst of messages does
    // not flood the GUI thread.
    if (IsPending_WM_INPUTEVENT16(settings.recordBuffer))
        return;
    SetPending_WM_INPUTEVENT16(settings.recordBuffer, true);
    clock.Notify([](ISequencerListener& listener) { listener.OnInputEvent(); });
}

} // namespace vx
