#pragma once

#include "Framework/Threads/SyncObject.h"

#include <condition_variable>
#include <mutex>

namespace vx {

/// A number of units that threads take and give back. Each lock takes one and waits while none is free.
class CSemaphore : public CSyncObject
{
    VX_CLASS(CSemaphore, CSyncObject)

public:
    /// An initial count below 0 starts with every unit taken, as 0 does.
    CSemaphore(int32_t initialCount, int32_t maximumCount);

    bool Lock(uint32_t milliseconds = Forever) override;
    bool Unlock() override { return Unlock(1, nullptr); }

    /// Gives back as many units, at most those taken. The place receives how many were taken before.
    bool Unlock(int32_t count, int32_t* previous) override;

private:
    std::mutex mutex;
    std::condition_variable released;
    const int32_t maximum;
    int32_t taken;
};

} // namespace vx
