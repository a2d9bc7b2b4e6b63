#include "Score/Layout/NoteExtents.h"

#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

bool IsOnOwnStaff(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

/// A stack of marks ends a step before the place of the next one.
void AddMarks(const CDurationChunk& chunk, Extent& extent)
{
    const auto* stem = dynamic_cast<const CStemChunk*>(&chunk);
    const MarkEnds start = FindStartOfMarks(chunk.GetBottom(), chunk.GetTop());
    const int32_t topLine = ExtentOfLines(*chunk.GetMeasure()).top / HeightOfStep;
    const MarkEnds end =
        FindEndsOfMarks(start, topLine, stem == nullptr ? nullptr : &stem->GetArticulations(), chunk.GetFermata());
    if (end.above != start.above)
        extent.top = std::max(extent.top, (end.above - 1) * HeightOfStep);
    if (end.below != start.below)
        extent.bottom = std::min(extent.bottom, (end.below + 1) * HeightOfStep);
}

/// The note values of a tablature stand beside its staff: over it for the first voice, under it for the others.
Extent ExtentOfRhythm(const CDurationChunk& chunk)
{
    constexpr int32_t HeightOfRhythm = Steps(5.5);
    Extent extent = ExtentOfLines(*chunk.GetMeasure());
    if (ProgramSettings().GetPageBool(app_setting::PrintTablatureNoteValues))
        (chunk.GetVoice() == 0 ? extent.top : extent.bottom) +=
            chunk.GetVoice() == 0 ? HeightOfRhythm : -HeightOfRhythm;
    return extent;
}

} // namespace

Extent ExtentOfLines(const CMeasure& measure)
{
    const int32_t bottom = (PositionOnOwnStaff + measure.GetTopLinePosition()) * HeightOfStep;
    return {bottom + Steps(2 * (measure.GetLineCount() - 1)), bottom};
}

Extent ExtentOf(const CDurationChunk& chunk)
{
    if (chunk.GetMeasure()->GetStaff().IsTablature())
        return ExtentOfRhythm(chunk);
    const auto own = [](int32_t height) { return IsOnOwnStaff(height) ? height : HeightAt(4); };
    Extent extent = {own(std::max(chunk.GetTop(), (chunk.GetTopNotePosition() + 1) * HeightOfStep)),
                     own(std::min(chunk.GetBottom(), (chunk.GetBottomNotePosition() - 1) * HeightOfStep))};
    if (chunk.IsAllOnOwnStaff())
        AddMarks(chunk, extent);
    return extent;
}

bool SharesMeasure(const CDurationChunk& chunk)
{
    for (const CVerticalEventChunk* event : chunk.GetMeasure()->CollectVerticalEvents()) {
        for (const CDurationChunk* other : event->CollectVoices()) {
            if (other->GetVoice() != chunk.GetVoice() && !other->IsHidden() && other->IsAllOnOwnStaff())
                return true;
        }
    }
    return false;
}

} // namespace vx
