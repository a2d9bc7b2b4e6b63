/*
 * Converts between how far right a sign stands in a measure and a time in it, for measures where
 * no note gives that time. Both scales are linear: FirstNote stands for time 0 and MeasureWidth
 * for the whole played length. TimeOverRest and PositionOverRest go the two ways, and the other
 * functions round, limit or align a position by means of them. Nothing is stored here, so each
 * result follows from the measure as it is at the call.
 */
#include "Score/SignsOverRests.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/System.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr int32_t FirstNote = MeasureWidth / 16; // where other staves usually begin
constexpr int32_t Room = MeasureWidth - FirstNote;

// Without a time signature a beat is a quarter note. With a denominator of 8 it is WholeNote / 8.
int32_t LengthOfBeat(const CMeasure& measure)
{
    const CTimeSignatureChunk* metre = measure.GetSystem().GetTimeSignature().get();
    return WholeNote / (metre == nullptr ? 4 : metre->GetSignature().denominator);
}

} // namespace

int32_t GetPlayedLength(const CMeasure& measure)
{
    // The lower bound of 1 matters because PositionOverRest divides by this length, and a bar that
    // doesn't follow the metre may have no content.
    const CSystem& bar = measure.GetSystem();
    return std::max(bar.FollowsMetre() ? measure.GetMeasureLength() : bar.GetContentLength(), 1);
}

bool StandsOverRest(const CMeasure& measure, int32_t position)
{
    // A measure without any event has nothing to stand beside, so each position counts. Otherwise
    // the first event of a measure with a whole-measure rest gives the place to compare with, and
    // a difference of 1 still means right beside it.
    const CVerticalEventChunk* event = measure.GetNextVerticalEvent(nullptr);
    return event == nullptr ||
           (measure.GetWholeMeasureRest() != nullptr && std::abs(position - event->GetPosition()) > 1);
}

double TimeOverRest(const CMeasure& measure, int32_t position)
{
    return std::clamp(double(position - FirstNote) / Room, 0.0, 1.0) * GetPlayedLength(measure);
}

int32_t NearestBeatOverRest(const CMeasure& measure, int32_t position)
{
    const int32_t beat = LengthOfBeat(measure);
    // Rounding can go past the end: with a length of 3.5 beats, a sign at the right edge rounds to
    // 4 beats, and the minimum brings it back to 3.5.
    return std::min(static_cast<int32_t>(std::lround(TimeOverRest(measure, position) / beat)) * beat,
                    GetPlayedLength(measure));
}

int32_t PositionOverRest(const CMeasure& measure, double time)
{
    return FirstNote + static_cast<int32_t>(time / GetPlayedLength(measure) * Room);
}

int32_t KeepOnBeatOverRest(const CMeasure& measure, int32_t position, int32_t time)
{
    // Less than half a beat, so that NearestBeatOverRest still rounds to the same beat after
    // PositionOverRest has cut off the fraction.
    constexpr double Reach = 0.45; // of a beat, to both sides
    const double way = Reach * LengthOfBeat(measure);
    // At time 0 and at the end, the outer side stays open, since TimeOverRest clamps whatever lies
    // beyond to these same times.
    const int32_t first = time <= 0 ? INT32_MIN : PositionOverRest(measure, time - way);
    const int32_t last = time >= GetPlayedLength(measure) ? INT32_MAX : PositionOverRest(measure, time + way);
    return std::clamp(position, first, last);
}

int32_t AlignWithOtherPlayers(const CMeasure& measure, int32_t position)
{
    if (!StandsOverRest(measure, position))
        return position;
    const CVerticalEventChunk* nearest = nullptr;
    int32_t distance = 3 * measure.GetNominalClearance() / 2; // up to the right edge of a head
    for (const auto& other : measure.GetSystem().GetMeasures()) {
        if (!other->IsVisible() || other->GetWholeMeasureRest() != nullptr)
            continue;
        for (const CVerticalEventChunk* event : other->CollectVerticalEvents()) {
            // The distance shrinks with each hit, so the nearest event wins, and of two equally
            // near the one found first.
            if (event->GetTime() >= 0 && std::abs(event->GetPosition() - position) < distance) {
                distance = std::abs(event->GetPosition() - position);
                nearest = event;
            }
        }
    }
    return nearest == nullptr ? position : PositionOverRest(measure, nearest->GetTime());
}

} // namespace vx
