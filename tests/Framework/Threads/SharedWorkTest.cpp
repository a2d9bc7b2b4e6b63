/*
 * Checks how numbered parts of a job are spread over threads. ShareWork calls the work with 0 up
 * to the count and returns when the parts are done; FindFirst looks for the lowest number in a
 * range that has an answer. An UnsharedWork object keeps both to their order while it lives.
 */
#include "Framework/Threads/SharedWork.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

namespace vx {

namespace {

TEST(SharedWork, DoesEachPartOnceAndReturnsWhenAllIsDone)
{
    // Starts with 0 parts, where the work must not be called at all.
    for (int round = 0; round < 200; ++round) {
        std::vector<int> calls(round); // each is written by one thread only
        ShareWork(round, [&](int number) { ++calls[number]; });
        EXPECT_EQ(calls, std::vector<int>(round, 1));
    }
}

TEST(SharedWork, SharesItsPartsInTurn)
{
    for (int round = 0; round < 200; ++round) {
        std::vector<std::vector<int>> calls(round % 20, std::vector<int>(round)); // each is written by one thread only
        // Work that is shared out may share its own parts again without the threads blocking each
        // other.
        ShareWork(int(calls.size()), [&](int part) { ShareWork(round, [&](int number) { ++calls[part][number]; }); });
        EXPECT_EQ(calls, std::vector(calls.size(), std::vector<int>(round, 1)));
    }
}

TEST(SharedWork, HandsOnWhatIsThrownAndLetsNobodyWorkOn)
{
    for (int round = 0; round < 200; ++round) {
        std::atomic<int> running = 0;
        const auto work = [&](int number) {
            ++running;
            if (number == round % 10) {
                // Counted down before throwing too, so that running is 0 exactly when no call is
                // under way.
                --running;
                throw std::runtime_error("stop");
            }
            --running;
        };
        EXPECT_THROW(ShareWork(10, work), std::runtime_error);
        // The work refers to local variables, so no thread may still be in it once the exception
        // has arrived here.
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

TEST(SharedWork, FindsTheFirstOfMany)
{
    const auto isHundreds = [](int number) { return number % 100 == 0 ? std::optional(number / 100) : std::nullopt; };
    // The end is not part of the range. From 1 the first hit is (1 + 99) / 100 * 100 = 100, from
    // 101 it is 200, and {200, 201} holds just the number 200.
    const std::vector<std::pair<int, int>> ranges{{1, 1000}, {101, 1000}, {200, 201}};
    for (const auto& [from, end] : ranges) {
        const auto found = FindFirst(from, end, isHundreds);
        ASSERT_TRUE(found);
        // Several hits lie in the first two ranges, so a thread that finds a later one sooner must
        // not win.
        EXPECT_EQ(found->first, (from + 99) / 100 * 100);
        EXPECT_EQ(found->second, found->first / 100);
    }
    EXPECT_FALSE(FindFirst(1, 100, isHundreds));
    // An empty range finds nothing, although its start would be a hit.
    EXPECT_FALSE(FindFirst(100, 100, isHundreds));
}

TEST(SharedWork, LooksNoFurtherThanNeededWhereItIsNotToBeShared)
{
    const UnsharedWork inOrder;
    int calls = 0;
    FindFirst(0, 100, [&](int number) { return ++calls, number == 3 ? std::optional(number) : std::nullopt; });
    // The numbers 0, 1, 2 and 3 are tried, and the hit at 3 ends the search.
    EXPECT_EQ(calls, 4);
}

} // namespace

} // namespace vx
