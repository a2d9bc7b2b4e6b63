// What a measure needs whose symbols were read from a page one by one.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

NearestNote FindNearestNote(const CMeasure& measure, const ArcEnd& end)
{
    NearestNote nearest;
    const CMeasure* const searched[] = {measure.GetNextSystemMeasure(), measure.GetPrevSystemMeasure(), &measure};
    for (const CMeasure* each : searched) {
        if (each == nullptr)
            continue;
        for (const CVerticalEventChunk* event : each->CollectVerticalEvents())
            if (const NearestNote found = event->FindNoteNear(end); found.squaredDistance < nearest.squaredDistance)
                nearest = found;
    }
    return nearest;
}

/// Gives two arcs a note of the chord each, and returns that of the first one; null when they find no two.
CNoteChunk* SpreadOverChord(const CStemChunk& chord, const ArcEnd& own, const ArcEnd& other)
{
    NearestNote best;
    for (const auto& ownNote : chord.GetNotes())
        for (const auto& otherNote : chord.GetNotes()) {
            const auto a = ownNote->IsNearRecognisedPoint(own), b = otherNote->IsNearRecognisedPoint(other);
            if (ownNote != otherNote && a && b && *a + *b < best.squaredDistance)
                best = {ownNote.get(), *a + *b};
        }
    return best.note;
}

} // namespace

CNoteChunk* CMeasure::FindNoteForArcEnd(const ArcEnd& end, const std::vector<ArcEnd>& otherArcs) const
{
    CNoteChunk* nearest = FindNearestNote(*this, end).note;
    if (nearest == nullptr)
        return nullptr;
    std::vector<ArcEnd> rivals;
    std::copy_if(otherArcs.begin(), otherArcs.end(), std::back_inserter(rivals),
                 [&](const ArcEnd& other) { return FindNearestNote(*this, other).note == nearest; });
    CNoteChunk* spread = rivals.size() == 1 ? SpreadOverChord(*nearest->GetStem(), end, rivals.front()) : nullptr;
    return spread != nullptr ? spread : nearest;
}

} // namespace vx
