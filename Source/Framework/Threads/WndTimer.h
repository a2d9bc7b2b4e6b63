#pragma once

#include "Framework/Threads/MacTimer.h"

#include <QTimer>

#include <memory>

namespace vx {

class CWnd;

/// One timer of a window, on the GUI thread. Each expiry calls the window's OnTimer a little later, from the event
/// loop: the handler may stop the timer or delete the window, and a timer that is gone by then calls nothing.
class CWndTimer : public CMacTimer
{
public:
    CWndTimer(CWnd& window, uint32_t id);

    bool Start(int32_t milliseconds) { return Run(milliseconds, milliseconds); }
    bool Run(int32_t initialDelay, int32_t period) override; ///< the first expiry comes after one period, too
    bool Stop() override;

protected:
    void Tick() override;

private:
    CWnd& window;
    const uint32_t id;
    QTimer timer;
    std::shared_ptr<bool> running; ///< replaced at each start: expiries on their way belong to the start before
};

} // namespace vx
