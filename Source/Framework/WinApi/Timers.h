#pragma once

#include "Framework/Threads/MultimediaTimer.h"

namespace vx {

/// The periods that multimedia timers can have, in milliseconds.
struct TimerCaps
{
    uint32_t minimumPeriod;
    uint32_t maximumPeriod;
};

/// Always answers 0 (success).
int32_t GetTimerCaps(TimerCaps* caps);

/// A new running timer, or null when the kind is not periodic. The caller ends it with KillMultimediaTimer.
/// The resolution is as fine as the system allows, whatever is asked for.
CMultimediaTimer* SetMultimediaTimer(uint32_t period, uint32_t resolution, MultimediaTimerCallback callback,
                                     uintptr_t userValue, uint32_t kind);

/// Stops and deletes the timer; 0, or 11 for null.
int32_t KillMultimediaTimer(CMultimediaTimer* timer);

} // namespace vx
