#pragma once

#include <atomic>
#include <future>
#include <vector>

namespace vx::training {

inline int threadCount = 1;

/// Does the jobs from 0 to count - 1 side by side, and returns their results in that order.
template <class Job>
auto InParallel(size_t count, Job job)
{
    std::vector<decltype(job(count))> results(count);
    std::atomic<size_t> next = 0;
    std::vector<std::future<void>> workers;
    for (int i = 0; i < threadCount; ++i)
        workers.push_back(std::async(std::launch::async, [&] {
            for (size_t index; (index = next++) < count;)
                results[index] = job(index);
        }));
    for (std::future<void>& worker : workers)
        worker.get();
    return results;
}

} // namespace vx::training
