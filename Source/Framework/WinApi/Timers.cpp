/*
 * Starts and ends CMultimediaTimer objects for callers that hold them as plain pointers.
 */
#include "Framework/WinApi/Timers.h"

#include "Framework/WinApi/NotImplemented.h"

namespace vx {

int32_t GetTimerCaps(TimerCaps* caps)
{
    WarnNotImplemented("GetTimerCaps", __FILE__, __LINE__);
    *caps = {10, 0xFFFFFFFF};
    return 0;
}

CMultimediaTimer* SetMultimediaTimer(uint32_t period, uint32_t /*resolution*/, MultimediaTimerCallback callback,
                                     uintptr_t userValue, uint32_t kind)
{
    auto timer = std::make_unique<CMultimediaTimer>();
    // Only a timer that has started passes to the caller, who ends it with KillMultimediaTimer;
    // one that fails to start is deleted here.
    return timer->Start(static_cast<int32_t>(period), callback, userValue, kind) ? timer.release() : nullptr;
}

int32_t KillMultimediaTimer(CMultimediaTimer* timer)
{
    if (timer == nullptr)
        return 11;
    delete timer;
    return 0;
}

} // namespace vx
