/*
 * Scales a number by a fraction, multiplying in 64 bits so that the product cannot overflow.
 */
#include "Framework/WinApi/Numbers.h"

#include <cmath>

namespace vx {

int32_t ScaleRounded(int32_t a, int32_t b, int32_t c)
{
    if (c == 0)
        return -1;
    const double quotient = static_cast<double>(static_cast<int64_t>(a) * b) / c;
    const double whole = std::trunc(quotient);
    // 7 / 4 is 1.75 and gives 2, 5 / 2 gives 2, and -7 / 4 gives -1.
    return static_cast<int32_t>(quotient - whole > 0.5 ? whole + 1 : whole);
}

} // namespace vx
