/*
 * Loading ignores the given count and answers the one read; storing writes it and returns it
 * unchanged.
 */
#include "Framework/Core/Array.h"

#include "Framework/IO/Archive.h"

namespace vx {

int ExchangeCount(CArchive& archive, int count)
{
    if (archive.IsLoading())
        return static_cast<int>(archive.ReadCountToAllocate());
    archive.WriteCount(static_cast<uint32_t>(count));
    return count;
}

} // namespace vx
