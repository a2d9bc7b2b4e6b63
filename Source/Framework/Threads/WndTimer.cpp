/*
 * Passes each expiry of a QTimer on as a posted task. The task holds a weak pointer to a token,
 * which expires when the timer is stopped, started again or destroyed.
 */
#include "Framework/Threads/WndTimer.h"

#include "Framework/Threads/GuiTasks.h"
#include "Framework/Windows/Wnd.h"

namespace vx {

CWndTimer::CWndTimer(CWnd& window, uint32_t id) : window(window), id(id)
{
    QObject::connect(&timer, &QTimer::timeout, [this] { Tick(); });
}

bool CWndTimer::Run(int32_t /*initialDelay*/, int32_t period)
{
    running = std::make_shared<bool>(true);
    timer.start(period);
    return true;
}

bool CWndTimer::Stop()
{
    timer.stop();
    running.reset();
    return true;
}

void CWndTimer::Tick()
{
    // Captures no pointer to the timer itself, which may be gone when the task runs.
    PostTask([started = std::weak_ptr<bool>(running), target = &window, timerId = id] {
        if (!started.expired())
            target->OnTimer(timerId);
    });
}

} // namespace vx
