// How elements come into a measure and leave it, and what follows from that.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// Only the position counts. Elements at one position are equal to this test, so searches with it
// can land behind all of them, and a stable sort keeps their order.
bool StandsBefore(const std::unique_ptr<CMeasureChunk>& a, const std::unique_ptr<CMeasureChunk>& b)
{
    return a->GetPosition() < b->GetPosition();
}

} // namespace

// In and out

CMeasureChunk& CMeasure::AddChunk(std::unique_ptr<CMeasureChunk> chunk)
{
    // With positions 0, 10, 10 and 20, a new element at 10 gets index 3, behind both others.
    const auto behind = std::upper_bound(chunks.begin(), chunks.end(), chunk, StandsBefore);
    return InsertChunk(std::move(chunk), behind - chunks.begin());
}

CMeasureChunk& CMeasure::InsertChunk(std::unique_ptr<CMeasureChunk> chunk, size_t index)
{
    // An index beyond the end appends. BehindOthers has no special meaning here as it has in
    // MoveChunk, so the caller must give an index that keeps the positions ascending.
    CMeasureChunk& added = **chunks.insert(chunks.begin() + std::min(index, chunks.size()), std::move(chunk));
    CountChunk(added, 1);
    added.SetMeasure(this);
    if (added.tag == tags::Dynamic)
        PassOnDynamic();
    ContentsChanged();
    IScoreMidiLink::Tell(&IScoreMidiLink::ChunkAdded, added);
    return added;
}

std::unique_ptr<CMeasureChunk> CMeasure::RemoveChunk(CMeasureChunk& chunk)
{
    const auto found = chunks.begin() + static_cast<std::ptrdiff_t>(GetIndexOf(chunk));
    if (found == chunks.end())
        return nullptr;
    // Told while the element is still in the list and still knows its measure.
    IScoreMidiLink::Tell(&IScoreMidiLink::ChunkRemoving, chunk);
    std::unique_ptr<CMeasureChunk> removed = std::move(*found);
    chunks.erase(found);
    CountChunk(*removed, -1);
    removed->SetMeasure(nullptr);
    if (removed->tag == tags::Clef && staff != nullptr)
        staff->ChainClefs();
    // The removed mark is still alive here, so the measures that follow can let go of it before
    // the caller deletes it.
    if (removed->tag == tags::Dynamic)
        PassOnDynamic();
    ContentsChanged();
    return removed;
}

void CMeasure::MoveChunk(CMeasureChunk& chunk, int32_t position, size_t index)
{
    // The element must be in this measure. It is looked up before its position changes, because
    // the search starts from the position.
    const auto from = chunks.begin() + static_cast<std::ptrdiff_t>(GetIndexOf(chunk));
    const auto next = std::next(from);
    chunk.SetPosition(position);
    auto to = chunks.begin() + static_cast<std::ptrdiff_t>(std::min(index, chunks.size() - 1));
    // From here on only the moved element may be out of order, so each search leaves it out and
    // covers one side. With 0, 10, 20, 30, moving 10 to 20 goes right: the search ends at 30, and
    // one step back gives index 2. Moving 30 to 10 goes left and also gives index 2.
    if (index == BehindOthers) {
        const bool goesRight = next != chunks.end() && !StandsBefore(*from, *next);
        to = goesRight ? std::prev(std::upper_bound(next, chunks.end(), *from, StandsBefore))
                       : std::upper_bound(chunks.begin(), from, *from, StandsBefore);
    }
    const bool keepsItsIndex = to == from;
    // Both rotations leave the element at index "to" and shift those between by one place. When
    // "to" equals "from", the second one changes nothing.
    if (to < from)
        std::rotate(to, from, next);
    else
        std::rotate(from, next, std::next(to));
    chunk.SetMeasure(this); // A pedal line tells other staves.
    if (chunk.tag == tags::Dynamic)
        PassOnDynamic();
    if (!keepsItsIndex || DependsOnPlaces())
        ContentsChanged();
    else if (bar != nullptr)
        bar->SpannersAreOutdated(); // Those of another staff may end here.
    IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *this);
}

void CMeasure::DeleteAllChunks()
{
    const ScoreUpdates::Pause pause(FindScore());
    while (!chunks.empty())
        RemoveChunk(*chunks.back());
}

void CMeasure::MoveAllChunksTo(CMeasure& other)
{
    // Taken from the front, since AddChunk puts each one behind its equals: elements at one
    // position keep their order. The other measure must not be this one, or the loop would never
    // end.
    const ScoreUpdates::Pause pause(FindScore());
    while (!chunks.empty())
        other.AddChunk(RemoveChunk(*chunks.front()));
}

void CMeasure::SortChunks() { std::stable_sort(chunks.begin(), chunks.end(), StandsBefore); }

bool CMeasure::DependsOnPlaces() const
{
    // Signs count from the event at whose head they stand, and grace notes without a chord from their place.
    return !HoldsOnlyVerticalEvents() || !pieces.empty() || contentLength == 0;
}

void CMeasure::ContentsChanged()
{
    // What was derived is dropped on every call, also when the measure already waits for its
    // update or has no score. Only the entry into the list of waiting measures is made once.
    ForgetContents();
    CScore* score = waitsIn == nullptr ? FindScore() : nullptr;
    if (score == nullptr)
        return;
    // This pause ends after both members below are set, so an update that follows from its end
    // finds them complete.
    const ScoreUpdates::Pause pause(score);
    waitsIn = &score->GetUpdates();
    placeInWaiting = waitsIn->Add(*this);
}

// Finding them

bool CMeasure::HasSelection(RecordTag wanted) const
{
    // The signature is shared by the measures that use it, so it counts only where it is written,
    // whatever tag is wanted.
    return (BeginsKeySignature() && keySignature->IsSelected()) ||
           std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) { return chunk->HasSelection(wanted); });
}

CChunk* CMeasure::FindChunkById(int32_t chunkId) const
{
    if (keySignature != nullptr && keySignature->GetId() == chunkId)
        return keySignature.get();
    for (const auto& chunk : chunks) {
        if (chunk->GetId() == chunkId)
            return chunk.get();
    }
    return nullptr;
}

CClefChunk* CMeasure::GetClefAt(int32_t position) const
{
    CClefChunk* clef = startClef;
    // Each note asks, also in a long bar. Nearly all clefs stand at the start.
    auto chunk = chunks.begin();
    // The count ends the loop at the last clef, and a measure without clefs is not searched at
    // all. With clefs at 0 and 50, position 30 gets the first and position 50 the second.
    for (int left = clefCount; left > 0 && chunk != chunks.end(); ++chunk) {
        if ((*chunk)->tag != tags::Clef)
            continue;
        --left;
        if ((*chunk)->GetPosition() <= position)
            clef = static_cast<CClefChunk*>(chunk->get());
    }
    return clef;
}

CClefChunk* CMeasure::FindClefAtStart() const
{
    auto* clef = static_cast<CClefChunk*>(FindChunkByTag(tags::Clef));
    return clef != nullptr && clef->GetPosition() == 0 ? clef : nullptr;
}

// Dynamic marks in force

CDynaSymbolChunk* CMeasure::GetEndDynamic() const
{
    CMeasureChunk* mark = FindLastChunkByTag(tags::Dynamic);
    return mark != nullptr ? static_cast<CDynaSymbolChunk*>(mark) : startDynamic;
}

CDynaSymbolChunk* CMeasure::GetDynamicAt(const CVerticalEventChunk& event) const
{
    CDynaSymbolChunk* mark = startDynamic;
    bool isBehind = false;
    for (const auto& chunk : chunks) {
        // Tested before isBehind is set, so the event itself does not end the loop, but the next
        // event does. Marks ahead of the event count without condition; one between the two counts
        // only if it stands at this event's head, not if it belongs to the next.
        if (isBehind && chunk->tag == tags::VerticalEvent)
            break;
        isBehind |= chunk.get() == &event;
        if (chunk->tag == tags::Dynamic && (!isBehind || FindEventOfSign(*chunk) == &event))
            mark = static_cast<CDynaSymbolChunk*>(chunk.get());
    }
    return mark;
}

void CMeasure::SetStartDynamic(CDynaSymbolChunk* mark)
{
    if (mark == startDynamic)
        return;
    startDynamic = mark;
    IScoreMidiLink::Tell(&IScoreMidiLink::MeasureChanged, *this);
}

// Carries the mark in force at the end of this measure along the staff, taking up each measure's
// own last mark on the way.
void CMeasure::PassOnDynamic()
{
    if (bar == nullptr || staff == nullptr)
        return;
    CDynaSymbolChunk* mark = GetEndDynamic();
    for (size_t index = GetIndex() + 1; index < staff->GetMeasures().size(); ++index) {
        CMeasure* next = staff->GetMeasures()[index];
        if (next == nullptr)
            continue;
        // A measure that already starts with this mark has passed it on before, so the rest is
        // right. If bar 3 gets a new mark and bar 5 has its own, bars 4 and 5 change their start,
        // and bar 6 ends the loop.
        if (next->startDynamic == mark)
            break;
        next->SetStartDynamic(mark);
        mark = next->GetEndDynamic();
    }
}

} // namespace vx
