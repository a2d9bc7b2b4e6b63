#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;

/// A chord or a rest, and from when to when it lasts, in duration units from the start of the measure.
struct TimedVoice
{
    static constexpr int32_t Tolerance = 4; ///< The lengths in tuplets are rounded down.

    CDurationChunk* chunk;
    int32_t start;
    int32_t end;

    bool Overlaps(int32_t otherStart, int32_t otherEnd) const
    {
        return start < otherEnd - Tolerance && otherStart < end - Tolerance;
    }
};

/// Lists all but grace notes, in the order of their events. See MeasureTiming.cpp.
std::vector<TimedVoice> TimeVoices(const CMeasure& measure);

struct RestValue
{
    int32_t start;
    int32_t durationCode;
};
/// The rests that fill a gap. Each begins where a value of its kind would in an empty measure.
std::vector<RestValue> SplitIntoRests(int32_t start, int32_t end);

} // namespace vx
