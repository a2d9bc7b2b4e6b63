#pragma once

#include "Framework/Core/String.h"

#include <algorithm>

namespace vx {

constexpr int DotsInterval = 500; ///< Milliseconds from one step of the dots to the next.

/// The next look of a status that tells of work in progress: a text that ends in dots gets one more, and begins again
/// with one when they would be `cycle`. Any other text stays as it is.
inline CString AnimateTrailingDots(CString text, int cycle = 6)
{
    const int length = text.GetLength();
    text.TrimEndChar('.');
    const int dots = length - text.GetLength();
    return dots == 0 ? text : text + CString('.', std::max(1, (dots + 1) % cycle));
}

} // namespace vx
