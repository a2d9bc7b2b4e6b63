#pragma once

#include <string>

namespace vx {

/// What the converter writes its pages into until all are there. Whoever kills the converter removes this file.
inline std::string PartialFileOf(const std::string& target) { return target + ".part"; }

} // namespace vx
