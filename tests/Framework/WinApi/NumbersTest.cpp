/*
 * Checks a * b / c against a table of rounded results.
 */
#include "Framework/WinApi/Numbers.h"

#include <gtest/gtest.h>

namespace vx {

TEST(Numbers, ScalingRoundsAHalfDown)
{
    // 30 / 4 = 7.5 gives 7 and 39 / 4 = 9.75 gives 10, but -9.75 gives -9; a divisor of 0 gives
    // -1. The last product, 6'000'000'000, exceeds 32 bits.
    const struct
    {
        int32_t a, b, c, result;
    } cases[] = {{10, 72, 72, 10},
                 {13, 3, 4, 10},
                 {11, 3, 4, 8},
                 {10, 3, 4, 7},
                 {-13, 3, 4, -9},
                 {1, 1, 0, -1},
                 {2'000'000'000, 3, 4, 1'500'000'000}};
    for (const auto& test : cases)
        EXPECT_EQ(ScaleRounded(test.a, test.b, test.c), test.result) << test.a;
}

} // namespace vx
