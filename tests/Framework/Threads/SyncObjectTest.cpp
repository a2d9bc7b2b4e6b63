/*
 * Checks the semaphore's limit and its count of taken units, and that a critical section can be
 * locked repeatedly by its owner. Threads report through atomics, so the checks need no lock
 * besides the one under test.
 */
#include "Framework/Threads/CriticalSection.h"
#include "Framework/Threads/Semaphore.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace vx {

TEST(Semaphore, LetsThroughAsManyThreadsAsThereAreFreeUnits)
{
    constexpr int Units = 3;
    CSemaphore semaphore(Units, Units);
    std::atomic<int> inside{0};
    std::atomic<int> most{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 200; ++round) {
                semaphore.Lock();
                const int now = ++inside;
                int seen = most;
                // Raises most to now unless it is already as high. A failed exchange loads the
                // current value into seen, so the loop ends as soon as another thread has stored a
                // greater one.
                while (now > seen && !most.compare_exchange_weak(seen, now)) {
                }
                std::this_thread::yield();
                --inside;
                semaphore.Unlock();
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_LE(most, Units);
    // How many threads really meet depends on the scheduler, so no more than one can be demanded.
    EXPECT_GE(most, 1);
}

TEST(Semaphore, StartsWithTheUnitsThatAreNotInitiallyFreeTaken)
{
    const struct
    {
        // Taken is the maximum less the initial units, with a negative initial value counting as
        // 0: {2, 3} has 1 taken, {-2, 3} has 3.
        int32_t initial, maximum, taken;
    } cases[] = {{0, 3, 3}, {3, 3, 0}, {2, 3, 1}, {-2, 3, 3}};
    for (const auto& test : cases) {
        CSemaphore semaphore(test.initial, test.maximum);
        int32_t previous = -1;
        // Giving back 100 units succeeds but frees no more than were taken; previous receives the
        // number taken before the call.
        EXPECT_TRUE(semaphore.Unlock(100, &previous));
        EXPECT_EQ(previous, test.taken);
        EXPECT_TRUE(semaphore.Unlock(1, &previous));
        EXPECT_EQ(previous, 0) << "more was given back than taken";
    }
}

TEST(CriticalSection, OneThreadLocksTwiceAndUnlocksTwice)
{
    CCriticalSection section;
    section.Lock();
    section.Lock();
    std::atomic<bool> entered{false};
    std::thread other([&] {
        section.Lock();
        entered = true;
        section.Unlock();
    });
    // Leaves one of the two locks in place, so the other thread must go on waiting.
    section.Unlock();
    section.Unlock(5, nullptr); // releases nothing
    // Gives the other thread time to get in wrongly. If it is slow the test may miss a mistake,
    // but it cannot fail without one.
    for (int i = 0; i < 100; ++i)
        std::this_thread::yield();
    EXPECT_FALSE(entered);
    section.Unlock();
    other.join();
    EXPECT_TRUE(entered);
}

} // namespace vx
