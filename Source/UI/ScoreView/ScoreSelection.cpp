/*
 * Builds the lists of elements and measures that a command works on, either from the flags kept in
 * the score objects or from the items of a rubber band. With a band, items yield chunks and chunks
 * yield measures, so CollectChunksFromItems has to run before CollectMeasuresFromChunks, and
 * FillBlock needs the measures. The lists hold plain pointers into the score and own nothing.
 * MarkObjects writes the result back as flags.
 */
#include "UI/ScoreView/ScoreSelection.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Layout/HitItem.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace vx {

namespace {

/// A vertical event stands for its stems, rests and notes.
template <class Visitor>
void ForEachChunk(CMeasure& measure, Visitor visit)
{
    ScoreObjectList objects;
    measure.CollectInto(objects);
    objects.insert(objects.end(), measure.GetPieces().begin(), measure.GetPieces().end());
    // The cast is unchecked, so both sources may deliver nothing but chunks.
    for (CScoreObject* object : objects)
        if (object->tag != tags::VerticalEvent)
            visit(static_cast<CChunk&>(*object));
}

CMeasure* MeasureOf(const CChunk& chunk)
{
    if (chunk.IsMeasureChunk())
        return static_cast<const CMeasureChunk&>(chunk).GetMeasure();
    // Null for a chunk that belongs to neither family; callers have to test for it.
    const auto* voice = dynamic_cast<const CDurationChunk*>(&chunk);
    return voice != nullptr ? voice->GetMeasure() : nullptr;
}

/// A slur of selected notes may end in a bar that is not meant.
bool IsOfSpanner(const CChunk& chunk)
{
    return chunk.IsLongChunkEnd() || (chunk.IsMeasureChunk() && static_cast<const CMeasureChunk&>(chunk).IsLongChunk());
}

} // namespace

ScoreSelection ScoreSelection::OfPart(CPart& part)
{
    ScoreSelection selection;
    const auto addIfSelected = [&](CChunk& chunk) {
        if (chunk.IsSelected())
            selection.chunks.push_back(&chunk);
    };
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        // The time signature hangs on the bar and not on a measure, so it is taken once, not once
        // for each staff.
        if (bar->BeginsTimeSignature())
            addIfSelected(*bar->GetTimeSignature());
        for (const auto& measure : bar->GetMeasures()) {
            ForEachChunk(*measure, addIfSelected);
            if (measure->IsMeasureSelected())
                selection.measures.push_back(measure.get());
        }
    }
    return selection;
}

int ScoreSelection::CommonVoice() const
{
    if (chunks.empty())
        return NoChunks;
    // Voices 0, 0 give 0, and voices 0, 1 give MixedVoices. The empty list had to leave earlier,
    // as front() needs an element.
    const int voice = chunks.front()->GetVoice();
    const auto shares = [=](const CChunk* chunk) { return chunk->GetVoice() == voice; };
    return std::all_of(chunks.begin(), chunks.end(), shares) ? voice : MixedVoices;
}

int ScoreSelection::FirstBarIndex() const
{
    int first = std::numeric_limits<int>::max();
    for (const CMeasure* measure : measures)
        first = std::min(first, measure->GetIndex());
    return first;
}

int ScoreSelection::LastBarIndex() const
{
    int last = -1;
    for (const CMeasure* measure : measures)
        last = std::max(last, measure->GetIndex());
    return last;
}

CMeasure* ScoreSelection::FirstMeasure(int staffIndex) const
{
    const auto placeOf = [](const CMeasure* measure) {
        // Staff before bar: (0, 7) comes before (1, 2), so a search over all staves ends on the
        // highest one.
        return std::pair(measure->GetStaffIndex(), measure->GetIndex());
    };
    CMeasure* first = nullptr;
    for (CMeasure* measure : measures)
        if ((staffIndex < 0 || measure->GetStaffIndex() == staffIndex) && (!first || placeOf(measure) < placeOf(first)))
            first = measure;
    return first;
}

void ScoreSelection::AddMeasureWithContents(CMeasure& measure)
{
    ForEachChunk(measure, [this](CChunk& chunk) { chunks.push_back(&chunk); });
    measures.push_back(&measure);
}

void ScoreSelection::CollectChunksFromItems()
{
    chunks.clear();
    // Several items may show one chunk. The set filters the repeats while the vector keeps the
    // order of the items.
    std::unordered_set<const CChunk*> seen;
    for (const HitItem* item : items)
        if (seen.insert(&item->GetChunk()).second)
            chunks.push_back(&item->GetChunk());
}

void ScoreSelection::CollectMeasuresFromChunks()
{
    const auto collect = [this](bool alsoOfSpanners) {
        std::vector<CMeasure*> found;
        std::unordered_set<const CMeasure*> seen;
        for (const CChunk* chunk : chunks) {
            CMeasure* measure = alsoOfSpanners || !IsOfSpanner(*chunk) ? MeasureOf(*chunk) : nullptr;
            if (measure != nullptr && seen.insert(measure).second)
                found.push_back(measure);
        }
        return found;
    };
    // Spanners count only when nothing else stands in a measure. Notes in bar 3 with a slur end in
    // bar 4 give bar 3 alone, while a slur selected by itself still gives its own measures.
    std::vector<CMeasure*> found = collect(false);
    if (found.empty())
        found = collect(true);
    if (!found.empty())
        measures = std::move(found);
}

void ScoreSelection::FillBlock(const CSystemManager& manager)
{
    if (measures.empty())
        return;
    // All limits are read before the list is cleared. Measures at staff 0, bar 2 and at staff 2,
    // bar 4 become nine: bars 2 to 4 of staff 0, then of staves 1 and 2.
    const int firstBar = FirstBarIndex(), lastBar = LastBarIndex();
    const int firstStaff = FirstMeasure()->GetStaffIndex();
    int lastStaff = firstStaff;
    for (const CMeasure* measure : measures)
        lastStaff = std::max(lastStaff, measure->GetStaffIndex());

    measures.clear();
    for (int staff = firstStaff; staff <= lastStaff; ++staff)
        for (int bar = firstBar; bar <= lastBar; ++bar)
            measures.push_back(manager.GetSystem(bar)->GetMeasure(staff));
}

void ScoreSelection::MarkObjects() const
{
    // Marks are only added; objects outside the lists are not touched here.
    for (CChunk* chunk : chunks)
        chunk->Select();
    for (CMeasure* measure : measures)
        measure->SelectMeasure();
}

} // namespace vx
