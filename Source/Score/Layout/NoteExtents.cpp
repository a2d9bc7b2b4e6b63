/*
 * Works out how far notes, stems, beams and marks reach up and down, for whatever has to keep
 * clear of them. A height carries flags that tell whether it is counted from the chord's own staff
 * or from a neighbour. ExtentOf measures a chord on its own staff only, and ForEachGuest finds
 * what chords of the neighbouring staves bring into this one, turned into its own heights. Both
 * count a head as reaching one step beyond its position.
 */
#include "Score/Layout/NoteExtents.h"

#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

bool IsOnOwnStaff(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

/// Adds them to the extent of the chord and its stem. A fermata stands beyond other signs, too: see Fermatas.h.
void AddMarks(const CDurationChunk& chunk, Extent chord, Extent& extent)
{
    const auto* marks = chunk.tag == tags::Stem ? &static_cast<const CStemChunk&>(chunk).GetArticulations() : nullptr;
    if (marks == nullptr || !marks->HasMarks())
        return;
    // The marks are stacked in steps, outwards from the chord, so heights are divided by
    // HeightOfStep for it and multiplied again afterwards.
    const MarkEnds start = FindStartOfMarks(chord.bottom, chord.top);
    const int32_t topLine = ExtentOfLines(*chunk.GetMeasure()).top / HeightOfStep;
    const MarkEnds end = FindEndsOfMarks(start, topLine, marks, {});
    extent.Unite({end.above * HeightOfStep, end.below * HeightOfStep});
}

/// The length of a stem hangs on its beam, and is asked for only once.
Extent ExtentWithStem(const CDurationChunk& chunk)
{
    if (chunk.tag != tags::Stem)
        return {chunk.GetTop(), chunk.GetBottom()};
    const int32_t length = static_cast<const CStemChunk&>(chunk).GetStemLength();
    // The sign of the length is the direction of the stem. A length of 12 raises the top by 12 and
    // leaves the bottom alone, and -12 lowers only the bottom.
    return {chunk.GetTopNotePosition() * HeightOfStep + std::max(length, 0),
            chunk.GetBottomNotePosition() * HeightOfStep + std::min(length, 0)};
}

/// The note values of a tablature stand beside its staff.
Extent ExtentOfRhythm(const CDurationChunk& chunk)
{
    Extent extent = ExtentOfLines(*chunk.GetMeasure());
    // Without the setting the lines alone count. With it, the first voice has its note values on
    // one side and the other voices on the other.
    if (ProgramSettings().GetPageBool(app_setting::PrintTablatureNoteValues))
        extent.Unite(RhythmBeside(extent, chunk.GetVoice() == 0));
    return extent;
}

} // namespace

Extent ExtentOfLines(const CMeasure& measure)
{
    const int32_t bottom = (PositionOnOwnStaff + measure.GetBottomLinePosition()) * HeightOfStep;
    // Neighbouring lines are two steps apart: five lines span 8 steps, and with a single one top
    // and bottom are the same.
    return {bottom + Steps(2 * (measure.GetLineCount() - 1)), bottom};
}

Extent ExtentOf(const CDurationChunk& chunk)
{
    if (chunk.GetMeasure()->GetStaff().IsTablature())
        return ExtentOfRhythm(chunk);
    const int32_t highest = chunk.GetTopNotePosition();
    const int32_t lowest = chunk.GetBottomNotePosition();
    const bool isAllOnOwnStaff =
        StaffFlagOf(highest) == PositionOnOwnStaff && StaffFlagOf(lowest) == PositionOnOwnStaff;
    const Extent chord = ExtentWithStem(chunk);
    // An end that lies on another staff is replaced by HeightAt(4), inside this one, so that it
    // claims no room here. ForEachGuest reports it to the staff where it lies.
    const auto own = [](int32_t height) { return IsOnOwnStaff(height) ? height : HeightAt(4); };
    Extent extent = {(highest + 1) * HeightOfStep, (lowest - 1) * HeightOfStep};
    if (!chunk.IsHidden() || chunk.HasBeam()) // The stem of a hidden chord only shows where it holds a beam.
        extent.Unite(chord);
    // This has to come after the stem is added, as a stem may end on another staff although its
    // heads don't.
    extent = {own(extent.top), own(extent.bottom)};
    if (chunk.HasBeam() && !isAllOnOwnStaff) { // Between two staves it may lie inside the chord.
        const int32_t beam = own(chunk.GetBeam()->GetStartPitch());
        extent.Unite({beam, beam});
    }
    // Marks are only added where both outer notes are on this staff, since they are stacked from
    // the ends of the chord, whose heights couldn't be compared otherwise.
    if (isAllOnOwnStaff)
        AddMarks(chunk, chord, extent);
    return extent;
}

void ForEachGuest(const CMeasure& measure, const std::function<void(const CDurationChunk&, Extent)>& function)
{
    const auto look = [&](const CMeasure* neighbour, int32_t flag) {
        if (neighbour == nullptr || !neighbour->HasNotesElsewhere())
            return;
        for (const CVerticalEventChunk* event : neighbour->CollectVerticalEvents()) {
            for (const CDurationChunk* chunk : event->CollectVoices()) {
                if (!chunk->HoldsNotes() || chunk->IsHidden() || chunk->IsAllOnOwnStaff())
                    continue;
                // This is the empty extent: any height that is added replaces both ends. A top
                // that is still 0 below tells that nothing of the chord lies on this staff.
                Extent extent = {0, INT32_MAX};
                for (const int32_t height :
                     {(chunk->GetTopNotePosition() + 1) * HeightOfStep,
                      (chunk->GetBottomNotePosition() - 1) * HeightOfStep, chunk->GetTop(), chunk->GetBottom()}) {
                    // Swapping the flag turns a height that the neighbour counts on this staff
                    // into one of this staff's own. Only heights with that flag are added.
                    const int32_t here = height - flag + HeightFromOwnStaff;
                    if ((height & HeightFlags) == flag)
                        extent.Unite({here, here});
                }
                if (extent.top != 0)
                    function(*chunk, extent);
            }
        }
    };
    // The directions are crossed: for the staff below, this one is the staff above, and the other
    // way round.
    look(FindNeighbourForNotes(measure, &CMeasure::GetNextShownStaffMeasure), HeightFromStaffAbove);
    look(FindNeighbourForNotes(measure, &CMeasure::GetPrevShownStaffMeasure), HeightFromStaffBelow);
}

bool HasGuests(const CMeasure& measure)
{
    bool found = false;
    ForEachGuest(measure, [&](const CDurationChunk&, Extent) { found = true; });
    return found;
}

// Only other voices count that are shown and lie wholly on their own staff, anywhere in the bar
// and not just at the same time as the chord.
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
