#pragma once

#include "Framework/Threads/MacTimer.h"

#include <condition_variable>
#include <memory>
#include <mutex>

namespace vx {

class CMultimediaTimer;
class CMultimediaTimerThread;

/// Called on the timer's own thread with (timer, 0, the user value, 0, 0).
using MultimediaTimerCallback = void (*)(CMultimediaTimer* timer, uint32_t message, uintptr_t userValue,
                                         uintptr_t parameter1, uintptr_t parameter2);

/// A precise periodic timer with a thread of its own. The first tick comes one period after the start, each further
/// one a period after the end of the tick before. Stopping cuts a wait short; destroying the timer also waits for a
/// tick that is under way, so a callback must not destroy its own timer.
class CMultimediaTimer : public CMacTimer
{
public:
    enum Kind : uint32_t
    {
        OneShot = 0,
        Periodic = 1
    };

    CMultimediaTimer();
    ~CMultimediaTimer() override;

    /// Starts the timer's thread. Only periodic timers exist: false for any other kind, and for a second start.
    bool Start(int32_t periodMilliseconds, MultimediaTimerCallback function, uintptr_t value, uint32_t kind);

    bool Stop() override;

private:
    friend class CMultimediaTimerThread;

    bool Run(int32_t initialDelay, int32_t period) override;
    void Tick() override;
    /// False as soon as the timer is stopped.
    bool WaitUnlessStopped(int32_t milliseconds);

    std::unique_ptr<CMultimediaTimerThread> thread;
    MultimediaTimerCallback callback = nullptr;
    uintptr_t userValue = 0;
    int32_t period = 0;

    std::mutex mutex;
    std::condition_variable stopSignal;
    bool stopped = false;
};

} // namespace vx
