/*
 * Checks that a window timer's expiries reach OnTimer through the event loop, and that stopping
 * the timer also drops an expiry that is still waiting there.
 */
#include "Framework/Threads/WndTimer.h"

#include "Framework/GuiTest.h"
#include "Framework/Windows/Wnd.h"

#include <QTest>

namespace vx {

namespace {

class TimedWindow : public CWnd
{
public:
    void OnTimer(uint32_t id) override { ids.push_back(id); }
    std::vector<uint32_t> ids;
};

// Makes Tick public, so that a test can cause an expiry at a chosen moment.
class ReadyTimer : public CWndTimer
{
public:
    using CWndTimer::CWndTimer;
    using CWndTimer::Tick;
};

} // namespace

using WndTimer = GuiTest;

TEST_F(WndTimer, ExpiriesReachTheWindowUntilTheTimerStops)
{
    TimedWindow window;
    ReadyTimer timer(window, 7);
    timer.Start(1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.ids.size() >= 3; }));
    EXPECT_EQ(window.ids.front(), 7u);

    // With a period of a minute, the expiries that follow come from the calls of Tick alone.
    timer.Start(60'000);
    window.ids.clear();
    timer.Tick();
    EXPECT_TRUE(window.ids.empty()) << "the window hears of it from the event loop";
    QCoreApplication::processEvents();
    EXPECT_EQ(window.ids.size(), 1u);

    timer.Tick();
    timer.Stop();
    QCoreApplication::processEvents();
    EXPECT_EQ(window.ids.size(), 1u) << "an expiry on its way is dropped";
}

} // namespace vx
