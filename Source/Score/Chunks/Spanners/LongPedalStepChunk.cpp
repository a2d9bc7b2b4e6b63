/*
 * Derives what a pedal step does from its place in its line, and tells the other staves of a grand
 * staff when that may have changed. Nothing about the action is stored, so it follows the order of
 * the steps.
 */
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"

#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Measure.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"

namespace vx {

CLongPedalChunkData* CLongPedalStepChunk::GetLine() const { return static_cast<CLongPedalChunkData*>(GetData()); }

CLongPedalStepChunk::Action CLongPedalStepChunk::GetAction() const
{
    if (GetLine() == nullptr)
        return Nothing;
    const std::vector<CLongChunkEnd*>& steps = GetLine()->GetSteps();
    // The front is tested first, so a line's only step is a Press, although it is also the last.
    return this == steps.front() ? Press : this == steps.back() ? Release : Change;
}

std::vector<uint8_t> CLongPedalStepChunk::GetDamperValues() const
{
    constexpr uint8_t Up = 0;
    constexpr uint8_t Down = 127;
    switch (GetAction()) {
    case Press:
        return {Up, Down};
    case Change:
        return {Up, Up, Down};
    case Release:
        return {Up};
    default:
        return {};
    }
}

void CLongPedalStepChunk::TellOtherStaves() const
{
    if (GetMeasure() == nullptr || GetMeasure()->FindScore() == nullptr)
        return;
    for (const auto& member : GetMeasure()->GetSystem().GetMeasures()) {
        // Places in the system may be empty, and the step's own measure is left out.
        if (member != nullptr && member.get() != GetMeasure() && member->GetStaff().IsInGrandStaffWith(*GetStaff()))
            IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *member);
    }
}

void CLongPedalStepChunk::SetMeasure(CMeasure* newMeasure)
{
    // Has to run before the base call, while GetMeasure still returns the measure being left.
    TellOtherStaves(); // Those of the new measure hear of it when the line is rebuilt.
    CLongChunkEnd::SetMeasure(newMeasure);
}

} // namespace vx
