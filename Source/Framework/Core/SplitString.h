#pragma once

#include <string>
#include <vector>

namespace vx {

/// The pieces of the text that end with the delimiter, and what follows the last one, unless that is nothing.
std::vector<std::string> SplitString(const std::string& text, char delimiter);

/// The other way round: the separator stands between the pieces.
std::string JoinWithSeparator(const std::vector<std::string>& pieces, char separator);

} // namespace vx
