#pragma once

#include "Framework/Core/Object.h"

#include <cstdint>

namespace vx {

/// Something that a thread waits for and releases. Locking waits as long as it takes: a time-out is ignored.
class CSyncObject : public CObject
{
    VX_CLASS(CSyncObject, CObject)

public:
    static constexpr uint32_t Forever = 0xFFFFFFFF;

    virtual bool Lock(uint32_t /*milliseconds*/ = Forever) { return false; }
    virtual bool Unlock() = 0;

    /// Releases several units of an object that counts; any other releases nothing. The place, where there is one,
    /// receives the count before.
    virtual bool Unlock(int32_t /*count*/, int32_t* /*previous*/) { return true; }
};

} // namespace vx
