#pragma once

#include <cstddef>

namespace vx {

size_t GetMachineMemory(); ///< in bytes

} // namespace vx
