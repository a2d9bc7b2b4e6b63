#pragma once

#include <string>

namespace vx {

constexpr char ConverterName[] = "pdf2img64"; ///< Its files name it as the software that has made them.

/// What the converter writes its pages into until all are there. Whoever kills the converter removes this file.
inline std::string PartialFileOf(const std::string& target) { return target + ".part"; }

} // namespace vx
