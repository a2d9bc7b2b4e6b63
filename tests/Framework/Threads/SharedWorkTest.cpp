#include "Framework/Threads/SharedWork.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

namespace vx {

namespace {

TEST(SharedWork, DoesEachPartOnceAndReturnsWhenAllIsDone)
{
    for (int round = 0; round < 200; ++round) {
        std::vector<int> calls(round); // each is written by one thread only
        ShareWork(round, [&](int number) { ++calls[number]; });
        EXPECT_EQ(calls, std::vector<int>(round, 1));
    }
}

TEST(SharedWork, HandsOnWhatIsThrownAndLetsNobodyWorkOn)
{
    for (int round = 0; round < 200; ++round) {
        std::atomic<int> running = 0;
        const auto work = [&](int number) {
            ++running;
            if (number == round % 10) {
                --running;
                throw std::runtime_error("stop");
            }
            --running;
        };
        EXPECT_THROW(ShareWork(10, work), std::runtime_error);
        EXPECT_EQ(running, 0);
    }
}

TEST(SharedWork, KeepsItsOrderWhereItIsNotToBeShared)
{
    const UnsharedWork inOrder;
    std::vector<int> numbers;
    ShareWork(5, [&](int number) { numbers.push_back(number); });
    EXPECT_EQ(numbers, (std::vector<int>{0, 1, 2, 3, 4}));
}

} // namespace

} // namespace vx
