#pragma once

#include <cstdint>

namespace vx {

/// What all timers have in common. Times are in milliseconds.
class CMacTimer
{
public:
    virtual ~CMacTimer() = default;

    virtual bool Run(int32_t initialDelay, int32_t period) = 0;
    virtual bool Stop() = 0;

protected:
    /// One expiry.
    virtual void Tick() = 0;
};

} // namespace vx
