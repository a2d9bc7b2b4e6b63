#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <optional>

namespace vx {

class CLocMgrSet;

struct RestNumber
{
    CRect box;
    int value = 0;
};

/// Reads the lowest number in the box, which stands about its middle. It is printed in the heavy digits of music, and
/// they may touch.
std::optional<RestNumber> ReadRestNumber(const CLocMgrSet& set, const CRect& box, int staffSpace);

} // namespace vx
