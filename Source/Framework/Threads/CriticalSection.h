#pragma once

#include "Framework/Threads/SyncObject.h"

#include <mutex>

namespace vx {

/// A lock that one thread holds at a time. That thread may lock it again; each lock needs its unlock.
class CCriticalSection : public CSyncObject
{
    VX_CLASS(CCriticalSection, CSyncObject)

public:
    using CSyncObject::Unlock;

    bool Lock(uint32_t /*milliseconds*/ = Forever) override
    {
        mutex.lock();
        return true;
    }
    bool Unlock() override
    {
        mutex.unlock();
        return true;
    }

private:
    std::recursive_mutex mutex;
};

} // namespace vx
