#pragma once

#include "Framework/Platform/MachineMemory.h"

#include <algorithm>
#include <functional>
#include <future>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

namespace vx {

/// Calls the work once with each number from 0 to count - 1 and returns when all is done. Other threads help while the
/// machine has processors that nobody uses, so the calls come in any order and side by side. When one throws, no new
/// ones begin, and the exception goes on from here.
void ShareWork(int count, const std::function<void(int)>& work);

/// The results of shared work, in the order of the numbers.
template <class Work>
auto ShareResults(int count, const Work& work)
{
    using Result = std::invoke_result_t<Work, int>;
    static_assert(!std::is_same_v<Result, bool>, "a vector of bits cannot be written side by side");
    std::vector<Result> results(count);
    ShareWork(count, [&](int number) { results[number] = work(number); });
    return results;
}

bool IsWorkShared(); ///< whether the work of this thread may be shared

/// The first number from one on, before an end, for which find returns something, with what that is; null if there is
/// none. Later ones are looked at side by side with it, so find must change nothing.
template <class Find>
auto FindFirst(int from, int end, const Find& find)
{
    using Result = std::invoke_result_t<Find, int>;
    constexpr int MostTogether = 128;
    std::optional<std::pair<int, typename Result::value_type>> found;
    for (int together = IsWorkShared() ? 16 : 1; from < end && !found; from += together) {
        together = IsWorkShared() ? std::min({2 * together, MostTogether, end - from}) : 1;
        std::vector<Result> results = ShareResults(together, [&](int number) { return find(from + number); });
        for (int i = 0; i < together && !found; ++i)
            if (results[i])
                found.emplace(from + i, std::move(*results[i]));
    }
    return found;
}

/// Lets another thread begin with what is needed only later. The future waits for it when it goes. Where work isn't
/// shared it is done when the future is asked.
template <class Work>
auto WorkAhead(Work work)
{
    const bool isShared = IsWorkShared();
    return std::async(isShared ? std::launch::async : std::launch::deferred, [isShared, work = std::move(work)] {
        if (isShared)
            PrepareHeapOfThread();
        return work();
    });
}

/// For as long as it lives, its thread needs one of the processors that ShareWork looks for.
class ProcessorInUse
{
public:
    ProcessorInUse();
    ~ProcessorInUse();
    ProcessorInUse(const ProcessorInUse&) = delete;
    ProcessorInUse& operator=(const ProcessorInUse&) = delete;
};

/// For as long as it lives, its thread does all shared work alone and in order.
class UnsharedWork
{
public:
    UnsharedWork();
    ~UnsharedWork();
    UnsharedWork(const UnsharedWork&) = delete;
    UnsharedWork& operator=(const UnsharedWork&) = delete;
};

} // namespace vx
