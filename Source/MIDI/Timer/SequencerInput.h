#pragma once

#include "MIDI/Timer/Timer16.h"

#include <optional>
#include <vector>

namespace vx {

class SequencerClock;
class SequencerOutput;

/// What comes in from the system's MIDI ports: it is echoed, recorded, or drives the clock.
class SequencerInput
{
public:
    SequencerInput(SequencerOutput& output, SequencerClock& clock) : output(output), clock(clock) {}

    bool StartEcho(uint32_t inputMask, uint32_t portMask);
    void StopEcho();
    bool StartRecord(const RecordSettings& newSettings);
    void StopRecord();
    void ForgetBuffer(const CircularEventBuffer* buffer);
    bool IsRecording() const { return recording; }

    /// Hands over the inputs that are open, for the caller to close when it no longer holds the MIDI lock.
    std::vector<MidiPort*> TakeInputs();
    void Receive(int input, uint32_t message);

private:
    void OpenInputs(uint32_t inputMask);
    bool FollowSystemMessage(uint32_t status);
    void StartClock();
    void Record(int input, uint32_t message);

    SequencerOutput& output;
    SequencerClock& clock;
    std::vector<MidiPort*> inputs;
    uint32_t echoInputs = 0; ///< kept while a recording has the inputs
    uint32_t echoPorts = 0;

    bool recording = false;
    bool waiting = false; ///< for the first message, to start the clock
    bool externalClockRuns = false;
    RecordSettings settings;
};

} // namespace vx
