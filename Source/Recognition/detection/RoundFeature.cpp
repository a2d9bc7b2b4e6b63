#include "Recognition/detection/RoundFeature.h"

#include <cmath>

namespace vx {

int RoundFeature(double value)
{
    value *= 100;
    for (int digit = 0; digit < 2; ++digit) {
        if (std::fmod(std::trunc(value), 10) > 5)
            value += 10;
        value /= 10;
    }
    return int(value);
}

} // namespace vx
