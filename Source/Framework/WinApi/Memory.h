#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace vx {

/// Bytes with their size, for outside code: the program itself takes a std::vector. Made by AllocMemoryBlock; who holds
/// it last gives it to FreeMemoryBlock.
struct MemoryBlock
{
    std::unique_ptr<uint8_t[]> data;
    size_t size;
};

constexpr uint32_t ZeroFilled = 0x40;

/// Null when there is no memory. The bytes hold anything unless the flags ask for ZeroFilled; no other flag counts.
MemoryBlock* AllocMemoryBlock(uint32_t flags, size_t size);

/// Gives the block another size and keeps the bytes that fit. The same block, or null, with the block unchanged,
/// when there is no memory.
MemoryBlock* ReallocMemoryBlock(MemoryBlock* block, size_t size, uint32_t flags);

/// The block's bytes; they stay where they are until the block is resized or freed, so nothing needs unlocking.
uint8_t* LockMemoryBlock(MemoryBlock* block);

/// Always answers null, for `block = FreeMemoryBlock(block)`.
MemoryBlock* FreeMemoryBlock(MemoryBlock* block);

} // namespace vx
