#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

/// Two halves of one kind that face each other.
bool GoesOnIn(const CLongChunkData& first, const CLongChunkData& second)
{
    return first.tag == second.tag && first.GetKind() == second.GetKind() &&
           first.GetEndMarker()->GetMeasure()->GetNextSystemMeasure() == second.GetStartMarker()->GetMeasure();
}

void Join(CEditTransaction& transaction, CLongChunkData& first, CLongChunkData& second)
{
    const CLongChunkEnd& end = *second.GetEndMarker();
    first.GetEndMarker()->MoveToMeasure(transaction, *end.GetMeasure(), end.GetPosition());
    second.DeleteWithUndo(transaction);
    if (first.tag == tags::Slur) {
        auto& slur = static_cast<CSlurChunkData&>(first);
        slur.PlaceSlur(transaction, slur.IsBelow());
    }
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
