#pragma once

#include <string>

namespace vx {

/// What the system's name of a port is in our lists, where ports are also found again by it. It leaves out what changes
/// with every start: the address at the end, and the process number that some synthesisers put in; and what is said
/// twice.
std::string ShortenPortName(const std::string& name);

} // namespace vx
