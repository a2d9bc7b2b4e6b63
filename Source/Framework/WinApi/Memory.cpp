/*
 * Hands out byte blocks that know their size, as raw pointers which the caller has to free. A
 * resize replaces the bytes inside the same MemoryBlock, so the block's pointer stays good while
 * one from LockMemoryBlock does not.
 */
#include "Framework/WinApi/Memory.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace vx {

static std::unique_ptr<uint8_t[]> AllocateBytes(size_t size)
{
    return std::unique_ptr<uint8_t[]>(new (std::nothrow) uint8_t[size]);
}

MemoryBlock* AllocMemoryBlock(uint32_t flags, size_t size)
{
    std::unique_ptr<uint8_t[]> data = AllocateBytes(size);
    if (data == nullptr)
        return nullptr;
    if ((flags & ZeroFilled) != 0)
        std::memset(data.get(), 0, size);
    return new MemoryBlock{std::move(data), size};
}

MemoryBlock* ReallocMemoryBlock(MemoryBlock* block, size_t size, uint32_t flags)
{
    if (block == nullptr || size == block->size)
        return block;
    // The new bytes are obtained before the old ones are given up, so a failure leaves the block
    // whole.
    std::unique_ptr<uint8_t[]> data = AllocateBytes(size);
    if (data == nullptr)
        return nullptr;
    const size_t kept = std::min(size, block->size);
    std::memcpy(data.get(), block->data.get(), kept);
    // Growing from 4 to 10 bytes clears bytes 4 to 9; shrinking clears none.
    if ((flags & ZeroFilled) != 0)
        std::memset(data.get() + kept, 0, size - kept);
    block->data = std::move(data);
    block->size = size;
    return block;
}

uint8_t* LockMemoryBlock(MemoryBlock* block) { return block == nullptr ? nullptr : block->data.get(); }

MemoryBlock* FreeMemoryBlock(MemoryBlock* block)
{
    delete block;
    return nullptr;
}

} // namespace vx
