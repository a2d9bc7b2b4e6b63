#include "Score/Layout/Endings.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace vx {

namespace {

constexpr int32_t RoomUnderNumber = Steps(2); // Notes may reach so far into the bracket.

/// What the hooks have to keep clear of. A slur or an octave line may run on under the bracket, but not through its
/// number.
int32_t FindNeededFoot(const CMeasure& measure, const AtStaff& inside)
{
    constexpr int WidthOfNumber = 3; // staff spaces
    constexpr int32_t GapUnderBracket = Steps(1.5);
    if (inside.tag == tags::VerticalEvent)
        return inside.extent.top - RoomUnderNumber;
    if (inside.tag != tags::Slur && inside.tag != tags::OctaveLine)
        return inside.extent.top + GapUnderHook;
    const bool isAtNumber = measure.GetSystem().GetStartBarline()->GetStartingEndings() != 0 &&
                            measure.XOfPosition(inside.from) <= WidthOfNumber * measure.GetRowLineSpacing();
    if (!isAtNumber)
        return inside.extent.top + GapUnderBracket - HeightOfEnding;
    return inside.extent.top + (inside.tag == tags::Slur ? -Steps(1) : GapUnderHook);
}

/// Over a staff with few lines they reach as high as with five.
int32_t FindTopOfBarlines(const StaffLine& line) { return (PositionOnOwnStaff + line.GetTopPosition()) * HeightOfStep; }

} // namespace

int32_t FindFootOfEndings(const StaffLine& line, RecordTag without)
{
    static const std::vector<RecordTag> inner = KindsInside(tags::Barline);
    const int32_t topLine = FindTopOfBarlines(line);
    int32_t foot = 0;
    for (const CMeasure* measure : line.GetMeasures()) {
        if (!measure->GetSystem().IsUnderEnding())
            continue;
        foot = std::max(foot, topLine + LowestEnding);
        ForEachAtStaff(*measure, inner, [&](const AtStaff& sign) {
            if (sign.extent.top > topLine && sign.tag != without)
                foot = std::max(foot, FindNeededFoot(*measure, sign));
        });
    }
    return foot;
}

int32_t FindFinalFootOfEndings(const StaffLine& line, RecordTag without)
{
    static const std::vector<RecordTag> outer = KindsOutside(tags::Barline);
    const int32_t topLine = FindTopOfBarlines(line);
    std::vector<Extent> signs; // that may have been put under the brackets
    for (const CMeasure* measure : line.GetMeasures()) {
        if (!measure->GetSystem().IsUnderEnding())
            continue;
        ForEachAtStaff(*measure, outer, [&](const AtStaff& sign) {
            if (sign.extent.bottom >= topLine)
                signs.push_back(sign.extent);
        });
    }
    std::sort(signs.begin(), signs.end(), [](Extent a, Extent b) { return a.bottom < b.bottom; });
    int32_t foot = FindFootOfEndings(line, without);
    for (const Extent& sign : signs) {
        if (sign.bottom < foot + HeightOfEnding)
            foot = std::max(foot, sign.top);
    }
    return foot;
}

} // namespace vx
