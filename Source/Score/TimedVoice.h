#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;

/// A chord or a rest, and from when to when it lasts, in duration units from the start of the measure.
struct TimedVoice
{
    CDurationChunk* chunk;
    int32_t start;
    int32_t end;
};

/// Lists all but grace notes, in the order of their events. See MeasureTiming.cpp.
std::vector<TimedVoice> TimeVoices(const CMeasure& measure);

} // namespace vx
