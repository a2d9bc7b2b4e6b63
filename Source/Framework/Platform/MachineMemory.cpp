#include "Framework/Platform/MachineMemory.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

namespace vx {

namespace {

constexpr int MegaByte = 1 << 20;
constexpr int LargestFirstHeap = 512 * MegaByte;
constexpr int PartOfMachine = 16;
constexpr int LargestInHeap = 32 * MegaByte;    // more is not allowed; a larger block gets pages of its own each time
constexpr uintptr_t ThreadHeap = 64 * MegaByte; // the size of the C library's heaps for threads, and their alignment

/// It does nothing where the system has no large pages.
void UseLargePages(uintptr_t from, uintptr_t to) { madvise(reinterpret_cast<void*>(from), to - from, MADV_HUGEPAGE); }

} // namespace

size_t GetMachineMemory() { return size_t(sysconf(_SC_PHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE)); }

void PrepareHeap()
{
    // Only what is used of it takes memory. So much may also be free at its end before any is given back.
    const auto firstHeap = static_cast<int>(std::min<size_t>(GetMachineMemory() / PartOfMachine, LargestFirstHeap));
    mallopt(M_MMAP_THRESHOLD, LargestInHeap);
    mallopt(M_TRIM_THRESHOLD, firstHeap + 2 * LargestInHeap);
    mallopt(M_TOP_PAD, firstHeap);
    const auto start = reinterpret_cast<uintptr_t>(sbrk(0));
    void* volatile block = std::malloc(MegaByte); // more than there is, so that the heap grows
    std::free(block);
    mallopt(M_TOP_PAD, MegaByte);
    const auto pageSize = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
    UseLargePages((start + pageSize - 1) / pageSize * pageSize, reinterpret_cast<uintptr_t>(sbrk(0)));
}

void PrepareHeapOfThread()
{
    // A large page needs all of its room to be there when it is first written, so the heap grows to its size at once.
    void* volatile blocks[] = {std::malloc(LargestInHeap - MegaByte), std::malloc(LargestInHeap - MegaByte)};
    const uintptr_t heap = reinterpret_cast<uintptr_t>(blocks[0]) / ThreadHeap * ThreadHeap;
    UseLargePages(heap, heap + ThreadHeap);
    for (void* const block : blocks)
        std::free(block);
}

} // namespace vx
