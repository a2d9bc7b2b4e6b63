#pragma once

#include <cstdint>

namespace vx {

/// Gets the sequencer's notifications, on the GUI thread. Those of a clock that has been stopped since do not arrive.
class ISequencerListener
{
public:
    virtual ~ISequencerListener() = default;

    virtual void OnPeriod(int32_t tick) = 0; ///< the clock has moved on
    virtual void OnTakenEvent(int32_t tick, uint64_t cookie) = 0;
    virtual void OnBufferEmpty() = 0; ///< the play buffer runs low, or is empty
    virtual void OnInputEvent() {}    ///< something has been put into the record buffer
};

} // namespace vx
