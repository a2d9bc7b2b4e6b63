#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

/// For the half behind the line's end. It may be level where the line cut it, so the bend at its other end tells.
bool IsSecondHalfBelow(const CLongChunkData& half)
{
    return static_cast<const CSlurChunkData&>(half).GetPoints()[CSlurChunkData::SecondControl].y < 0;
}

/// Two halves of one kind that face each other. Slurs of two voices lie on both sides of their notes.
bool GoesOnIn(const CLongChunkData& first, const CLongChunkData& second)
{
    return first.tag == second.tag && first.GetKind() == second.GetKind() &&
           (first.tag != tags::Slur ||
            static_cast<const CSlurChunkData&>(first).IsBelow() == IsSecondHalfBelow(second)) &&
           first.GetEndMarker()->GetMeasure()->GetNextSystemMeasure() == second.GetStartMarker()->GetMeasure();
}

/// Bends the slur over the outermost of its chords. It rises and falls as steeply as its halves did on the page; the
/// last control point's x comes from the second half.
void ShapeJoinedSlur(CEditTransaction& transaction, CSlurChunkData& slur, int32_t lastControlX)
{
    constexpr int32_t Distance = 2 * HeightOfStep;
    const bool below = slur.IsBelow();
    slur.PlaceSlur(transaction, below);
    const int outwards = below ? -1 : 1;
    const auto bendFrom = [&](bool start) {
        int32_t rise = 0;
        for (const CDurationChunk* stem : slur.GetCovered()) {
            const CVerticalEventChunk& event = *stem->GetVerticalEvent();
            const int32_t reach = CompleteHeight(below ? event.GetBottom() : event.GetTop());
            rise = std::max(rise, outwards * (reach - slur.GetEndHeight(start)));
        }
        return outwards * (rise + Distance) * 4 / 3; // The curve reaches three quarters of it.
    };
    const int32_t firstControlX = slur.GetPoints()[CSlurChunkData::FirstControl].x;
    slur.SetPointWithUndo(transaction, CSlurChunkData::FirstControl, {firstControlX, bendFrom(true)});
    slur.SetPointWithUndo(transaction, CSlurChunkData::SecondControl, {lastControlX, bendFrom(false)});
}

void Join(CEditTransaction& transaction, CLongChunkData& first, CLongChunkData& second)
{
    const CLongChunkEnd& end = *second.GetEndMarker();
    first.GetEndMarker()->MoveToMeasure(transaction, *end.GetMeasure(), end.GetPosition());
    const int32_t lastControlX = second.tag == tags::Slur
                                     ? static_cast<CSlurChunkData&>(second).GetPoints()[CSlurChunkData::SecondControl].x
                                     : 0;
    second.DeleteWithUndo(transaction);
    if (first.tag == tags::Slur)
        ShapeJoinedSlur(transaction, static_cast<CSlurChunkData&>(first), lastControlX);
}

} // namespace

void JoinBrokenSpanners(CEditTransaction& transaction, CStaff& staff)
{
    std::vector<CLongChunkData*> endOpen, startOpen;
    for (const auto& spanner : staff.GetSpanners()) {
        if ((spanner->tag != tags::Slur && spanner->tag != tags::Hairpin) || !spanner->IsComplete())
            continue;
        if (spanner->GetEndMarker()->GetPosition() == broken_spanner::End)
            endOpen.push_back(spanner.get());
        if (spanner->GetStartMarker()->GetPosition() == broken_spanner::Start)
            startOpen.push_back(spanner.get());
    }
    for (CLongChunkData* second : startOpen) {
        const auto first = std::find_if(endOpen.begin(), endOpen.end(),
                                        [&](const CLongChunkData* half) { return GoesOnIn(*half, *second); });
        if (first == endOpen.end())
            continue;
        CLongChunkData* const whole = *first;
        endOpen.erase(first);
        std::replace(endOpen.begin(), endOpen.end(), second, whole); // it may go on in a third line
        Join(transaction, *whole, *second);
    }
}

} // namespace vx
