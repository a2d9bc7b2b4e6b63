/*
 * Checks the periodic timer: the spacing of its ticks, its quick end and the arguments it refuses.
 * CountTick gets its Ticks through the timer's user value, collects the times and wakes the test
 * through a promise when enough have come.
 */
#include "Framework/WinApi/Timers.h"

#include <gtest/gtest.h>

#include <chrono>
#include <future>

namespace vx {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

namespace {

struct Ticks
{
    int wanted;
    std::vector<Clock::time_point> times;
    std::promise<void> done;
};

void CountTick(CMultimediaTimer*, uint32_t, uintptr_t userValue, uintptr_t, uintptr_t)
{
    auto& ticks = *reinterpret_cast<Ticks*>(userValue);
    ticks.times.push_back(Clock::now());
    // Compared for equality because the timer may tick again before it is killed, and setting a
    // promise twice throws.
    if (static_cast<int>(ticks.times.size()) == ticks.wanted)
        ticks.done.set_value();
}

} // namespace

TEST(MultimediaTimer, TicksOncePerPeriodFromTheFirstPeriodOn)
{
    Ticks ticks{5, {}, {}};
    const Clock::time_point start = Clock::now();
    CMultimediaTimer* timer =
        SetMultimediaTimer(20, 0, &CountTick, reinterpret_cast<uintptr_t>(&ticks), CMultimediaTimer::Periodic);
    ASSERT_NE(timer, nullptr);
    ASSERT_EQ(ticks.done.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
    // From here on the times are read without a lock, which relies on no callback running after
    // the kill.
    EXPECT_EQ(KillMultimediaTimer(timer), 0);

    Clock::time_point before = start;
    for (const Clock::time_point& time : ticks.times) {
        // Only the lower bound is checked, as a busy computer may deliver a tick late.
        EXPECT_GE(time - before, milliseconds(20));
        before = time;
    }
}

TEST(MultimediaTimer, DestroyingDoesNotWaitOutALongPeriodWhetherOrNotTheThreadHasBegun)
{
    const Clock::time_point start = Clock::now();
    for (int round = 0; round < 200; ++round) {
        // A single period waited out would take 60 seconds and so break the limit of 30 for the
        // 200 rounds together.
        CMultimediaTimer* timer = SetMultimediaTimer(60'000, 0, nullptr, 0, CMultimediaTimer::Periodic);
        // In every second round the new thread gets a chance to begin before the timer is
        // destroyed.
        if (round % 2 == 0)
            std::this_thread::yield();
        KillMultimediaTimer(timer);
    }
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(30));
}

TEST(MultimediaTimer, OnlyPeriodicTimersExist)
{
    // The user value 0 would be no valid Ticks, but no timer comes into being that could use it.
    EXPECT_EQ(SetMultimediaTimer(10, 0, &CountTick, 0, CMultimediaTimer::OneShot), nullptr);
    EXPECT_EQ(KillMultimediaTimer(nullptr), 11);
}

} // namespace vx
