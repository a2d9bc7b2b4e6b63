/*
 * Scales by 100 and carries digit by digit: 2.56 goes through 256, 26.6 and 3.66, then is cut to
 * 3.
 */
#include "Recognition/detection/RoundFeature.h"

#include <cstdint>

namespace vx {

int RoundFeature(double value)
{
    value *= 100;
    for (int digit = 0; digit < 2; ++digit) {
        if (static_cast<std::int64_t>(value) % 10 > 5)
            value += 10;
        value /= 10;
    }
    return int(value);
}

} // namespace vx
