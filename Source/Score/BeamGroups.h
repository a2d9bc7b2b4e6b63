#pragma once

#include <cstdint>

namespace vx {

/// Returns over how many notes of the denominator's value one automatic beam may reach in this metre.
constexpr int32_t GetBeatsPerGroup(int32_t numerator, int32_t denominator)
{
    constexpr int32_t Any = 0;
    constexpr struct
    {
        int32_t numerator;
        int32_t denominator;
        int32_t beats;
    } Groups[] = {
        {Any, 2, 1}, //
        {2, 4, 1},   //
        {3, 4, 1},   //
        {4, 4, 1},   //
        {6, 4, 3},   //
        {4, 8, 2},   //
        {8, 8, 2},   //
        {Any, 8, 3},
    };
    for (const auto& group : Groups) {
        if (group.denominator == denominator && (group.numerator == numerator || group.numerator == Any))
            return group.beats;
    }
    return 2;
}

} // namespace vx
