/*
 * Calls a function periodically from a thread of its own. Start stores what the thread needs and
 * launches it; the loop in Run then waits and ticks in turn. Stop sets a flag that ends the loop
 * and is not cleared again.
 */
#include "Framework/Threads/MultimediaTimer.h"

#include "Framework/Threads/MacThread.h"

#include <chrono>

namespace vx {

class CMultimediaTimerThread : public CMacThread
{
public:
    explicit CMultimediaTimerThread(CMultimediaTimer& timer) : timer(timer) {}
    ~CMultimediaTimerThread() override { Join(); }

protected:
    void Run() override { timer.Run(timer.period, timer.period); }

private:
    CMultimediaTimer& timer;
};

CMultimediaTimer::CMultimediaTimer() = default;

CMultimediaTimer::~CMultimediaTimer()
{
    // Must come before the reset, which joins the thread: a loop not told to end would keep it
    // waiting.
    Stop();
    thread.reset();
}

bool CMultimediaTimer::Start(int32_t periodMilliseconds, MultimediaTimerCallback function, uintptr_t value,
                             uint32_t kind)
{
    if (kind != Periodic || thread != nullptr)
        return false;
    // Stored before the thread starts, because the thread reads them without the lock.
    callback = function;
    userValue = value;
    period = periodMilliseconds;
    thread = std::make_unique<CMultimediaTimerThread>(*this);
    return thread->Start();
}

bool CMultimediaTimer::Stop()
{
    {
        const std::lock_guard<std::mutex> lock(mutex);
        stopped = true;
    }
    stopSignal.notify_all();
    return true;
}

bool CMultimediaTimer::Run(int32_t initialDelay, int32_t period)
{
    int32_t wait = initialDelay;
    while (WaitUnlessStopped(wait)) {
        Tick();
        // The wait begins after the tick: with a period of 10 and a tick that takes 3, ticks start
        // about 13 milliseconds apart.
        wait = period;
    }
    return true;
}

bool CMultimediaTimer::WaitUnlessStopped(int32_t milliseconds)
{
    std::unique_lock<std::mutex> lock(mutex);
    // The wait yields true when stopped, even if that happened before it began, and false when the
    // time ran out.
    return !stopSignal.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return stopped; });
}

void CMultimediaTimer::Tick()
{
    if (callback != nullptr)
        callback(this, 0, userValue, 0, 0);
}

} // namespace vx
