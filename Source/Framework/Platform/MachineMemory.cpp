#include "Framework/Platform/MachineMemory.h"

#include <unistd.h>

namespace vx {

size_t GetMachineMemory() { return size_t(sysconf(_SC_PHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE)); }

} // namespace vx
