#pragma once

#include "MIDI/Timer/SequencerClock.h"
#include "MIDI/Timer/SequencerInput.h"
#include "MIDI/Timer/SequencerOutput.h"

namespace vx {

/// What stands behind the functions of Timer16.h. Only the files of this folder use it, and only under the MIDI lock.
struct Sequencer
{
    void Execute(uint32_t command, uint32_t parameter);
    void Reset();
    void ForgetBuffer(const CircularEventBuffer* buffer);

    SequencerOutput output;
    SequencerClock clock{output};
    SequencerInput input{output, clock};
};

Sequencer& TheSequencer();

} // namespace vx
