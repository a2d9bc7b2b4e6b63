#pragma once

#include <cstdint>

namespace vx {

/// The framework's number for a failure that the system reported as this errno value. Never 0: whoever asks
/// already knows that the call failed, so a value without a number of its own counts as a general failure.
int32_t ErrorCodeOfErrno(int error);

/// The same for the system call of this thread that has just failed.
int32_t GetLastErrorCode();

} // namespace vx
