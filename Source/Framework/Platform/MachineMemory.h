#pragma once

#include <cstddef>

namespace vx {

size_t GetMachineMemory(); ///< in bytes

/// Call it first in a program that works on large scores or pages. The system gives new memory page by page, when it is
/// first written, and that takes longer than much of what is then done with it. So the heap gets large pages where the
/// system has them, and keeps a part of what is given back.
void PrepareHeap();
/// The same for the heap of a new thread.
void PrepareHeapOfThread();

} // namespace vx
