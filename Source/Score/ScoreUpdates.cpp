/*
 * Brings changed measures up to date when the last pause on their score ends. They wait in a list;
 * Run rebuilds the spanners of the waiting ones, times their bars and those that the spanners
 * cross, lays out the spanners and then tells the MIDI link. It returns the first bar to renumber
 * for each system manager: Finish renumbers from there, while CatchUp only notes that numbers are
 * old and leaves them to Finish.
 */
#include "Score/ScoreUpdates.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/GuestPlacement.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreMidiLink.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

namespace vx {

namespace {

/// Sorting by ids makes the work independent of where objects lie in memory.
template <class Object>
void KeepEachOnce(std::vector<Object*>& objects)
{
    // The address decides between equal ids, so that equal pointers end up side by side, where
    // std::unique can drop them.
    std::sort(objects.begin(), objects.end(), [](const Object* a, const Object* b) {
        return a->GetId() != b->GetId() ? a->GetId() < b->GetId() : std::less<>()(a, b);
    });
    objects.erase(std::unique(objects.begin(), objects.end()), objects.end());
}

/// Barlines that came during the pause have no number yet.
bool HasNewBarline(const CSystem& bar)
{
    const auto isNew = [](const CBarlineChunk* barline) { return barline != nullptr && barline->GetBarNumber() == 0; };
    return isNew(bar.GetStartBarline().get()) || isNew(bar.GetEndBarline().get());
}

} // namespace

ScoreUpdates::Pause::Pause(CScore* score) : score(score)
{
    if (score != nullptr)
        ++score->GetUpdates().pauses;
}

ScoreUpdates::Pause::~Pause()
{
    if (score == nullptr)
        return;
    ScoreUpdates& updates = score->GetUpdates();
    // The count is still 1 while Finish works, so measures that change meanwhile are noted too and
    // get another round there.
    if (updates.pauses == 1)
        updates.Finish(*score);
    --updates.pauses;
}

void ScoreUpdates::Finish(const CScore& score)
{
    while (!waiting.empty()) {
        for (const auto& [manager, first] : Run())
            manager->RenumberBars(first);
    }
    // CatchUp did not keep where numbering must begin, so each part is renumbered as a whole.
    if (!std::exchange(numbersAreOld, false))
        return;
    for (const auto& part : score.GetParts())
        part->GetSystemManager().RenumberBars();
}

void ScoreUpdates::CatchUp()
{
    constexpr size_t ManyMeasures = 256;
    if (waiting.size() >= ManyMeasures)
        numbersAreOld |= !Run().empty();
}

void ScoreUpdates::NoteStretched(const CLongChunkData& spanner, int countBefore)
{
    // An entry that exists is kept: counts of 3 and then 5 leave 3, until TakeStretched empties
    // the map.
    stretched.emplace(spanner.GetId(), Stretched{ScoreIdPath::To(spanner), countBefore});
}

size_t ScoreUpdates::Add(CMeasure& measure)
{
    waiting.push_back(&measure);
    return waiting.size() - 1;
}

ScoreUpdates::FirstToNumber ScoreUpdates::Run()
{
    waiting.erase(std::remove(waiting.begin(), waiting.end(), nullptr), waiting.end());
    std::vector<CLongChunkData*> spanners;
    FirstToNumber firstToNumber;
    const auto time = [&](CSystem& bar) {
        const bool lengthsChanged = bar.TimeChangedMeasures();
        PlaceGuests(bar);
        if (!lengthsChanged && !HasNewBarline(bar))
            return;
        // Bars 7 and then 4 of one manager leave 4, and renumbering starts there.
        int& first = firstToNumber.emplace(&bar.GetManager(), bar.GetIndex()).first->second;
        first = std::min(first, bar.GetIndex());
    };

    // A spanner that covers other chunks now adds their measures, which may have further spanners.
    for (size_t done = 0; done < waiting.size();) {
        // The list is walked by index because it may grow during the work below; the next round
        // takes what was added.
        std::vector<CSystem*> bars;
        for (; done < waiting.size(); ++done)
            bars.push_back(&waiting[done]->GetSystem());
        KeepEachOnce(bars);
        // All steps for one bar, then for the next: a large score is far larger than the processor's cache.
        std::unordered_set<const CLongChunkData*> rebuilt;
        std::vector<CSystem*> crossed; // by what was found in other bars: they may have got their times before
        const auto noteCrossed = [&](const CMeasure* measure, const CSystem* from) {
            if (measure != nullptr && &measure->GetSystem() != from)
                crossed.push_back(&measure->GetSystem());
        };
        std::vector<CLongChunkData*> found;
        for (CSystem* bar : bars) {
            found.clear();
            for (const auto& measure : bar->GetMeasures()) {
                if (measure != nullptr && measure->waitsIn != nullptr)
                    measure->CollectSpanners(found);
            }
            KeepEachOnce(found);
            for (CLongChunkData* spanner : found) {
                if (!rebuilt.insert(spanner).second)
                    continue;
                // Comes before RebuildPieces, while the spanner still lists what it covered until
                // now.
                for (const CDurationChunk* chunk : spanner->GetCovered()) // A note may have left its triplet.
                    noteCrossed(chunk->GetMeasure(), bar);
                spanner->RebuildPieces();
                spanners.push_back(spanner);
                for (const auto& piece : spanner->GetPieces())
                    noteCrossed(piece->GetMeasure(), bar);
            }
            time(*bar);
        }
        // A spanner found in bar 5 may reach into bar 3, whose turn is over, so bar 3 is timed
        // again.
        KeepEachOnce(crossed);
        for (CSystem* bar : crossed)
            time(*bar);
    }
    // Several rounds may have rebuilt the same spanner; it is laid out once, after the bars have
    // their times.
    KeepEachOnce(spanners);
    for (CLongChunkData* spanner : spanners)
        spanner->LayoutPieces();

    // The list and the marks are cleared before the link hears anything, so that a measure that
    // changes in response can wait anew.
    const std::vector<CMeasure*> changed = std::exchange(waiting, {});
    for (CMeasure* measure : changed)
        measure->waitsIn = nullptr;
    for (CMeasure* measure : changed)
        IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *measure);
    return firstToNumber;
}

} // namespace vx
