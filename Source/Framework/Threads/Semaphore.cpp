/*
 * Counts the units taken; a lock waits while all are taken, until an unlock lowers the count.
 */
#include "Framework/Threads/Semaphore.h"

#include <algorithm>

namespace vx {

// Initial 2 of maximum 5 starts with 3 taken, so two locks pass without waiting.
CSemaphore::CSemaphore(int32_t initialCount, int32_t maximumCount)
    : maximum(maximumCount), taken(maximumCount - std::max(initialCount, 0))
{}

bool CSemaphore::Lock(uint32_t /*milliseconds*/)
{
    std::unique_lock<std::mutex> lock(mutex);
    released.wait(lock, [this] { return taken < maximum; });
    ++taken;
    return true;
}

bool CSemaphore::Unlock(int32_t count, int32_t* previous)
{
    {
        const std::lock_guard<std::mutex> lock(mutex);
        if (previous != nullptr)
            *previous = taken;
        taken = std::max(taken - count, 0);
    }
    // Wakes all, since one call may free several units; threads that find none wait on.
    released.notify_all();
    return true;
}

} // namespace vx
