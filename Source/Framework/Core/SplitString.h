#pragma once

#include <string>
#include <vector>

namespace vx {

/// The pieces of the text that end with the delimiter, and what follows the last one, unless that is nothing.
std::vector<std::string> SplitString(const std::string& text, char delimiter);

} // namespace vx
