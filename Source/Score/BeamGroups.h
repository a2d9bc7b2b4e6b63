#pragma once

#include "Score/ScoreUnits.h"

#include <cstdint>
#include <limits>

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

/// The groups in which the notes of a measure are beamed, by their times.
struct BeamGrid
{
    int32_t groupLength;
    int32_t otherFrom = std::numeric_limits<int32_t>::max(); ///< From here on they have another length.
    int32_t otherLength = 1;

    constexpr int32_t GroupAt(int32_t time) const
    {
        return time < otherFrom ? time / groupLength : otherFrom / groupLength + (time - otherFrom) / otherLength;
    }
    /// When the group begins that has this time.
    constexpr int32_t StartAt(int32_t time) const
    {
        return time - (time < otherFrom ? time % groupLength : (time - otherFrom) % otherLength);
    }
};

/// No single note is left at the end: seven eighths are grouped as 3 + 2 + 2, and seven sixteenths as 2 + 2 + 3.
constexpr BeamGrid GetBeamGrid(int32_t numerator, int32_t denominator)
{
    const int32_t beat = WholeNote / denominator;
    const int32_t beats = GetBeatsPerGroup(numerator, denominator);
    const bool leavesOne = denominator >= 8 && beats > 1 && numerator > beats && numerator % beats == 1;
    return leavesOne ? BeamGrid{beats * beat, (numerator - beats - 1) * beat, (beats == 2 ? 3 : 2) * beat}
                     : BeamGrid{beats * beat};
}

} // namespace vx
