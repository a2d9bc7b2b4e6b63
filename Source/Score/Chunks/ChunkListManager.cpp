/*
 * Filters, orders and measures a list of chunk pointers that it borrows from a selection and never
 * deletes. The EventOf overloads lead from a note, a stem or another duration chunk to its
 * vertical event, so that one template body can serve four chunk classes. Collecting comes first,
 * since the filters, the sort and the height queries work only on what is already in the list.
 * Sorting must come before the first and last chunk are taken as the ends in score order.
 */
#include "Score/Chunks/ChunkListManager.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace vx {

namespace {

constexpr int32_t LargestNumber = std::numeric_limits<int32_t>::max();

const CVerticalEventChunk* EventOf(const CVerticalEventChunk& event) { return &event; }

const CVerticalEventChunk* EventOf(const CDurationChunk& chunk) { return chunk.GetVerticalEvent(); }

// A note reaches its event through its stem, so a note without a stem counts as having no event.
const CVerticalEventChunk* EventOf(const CNoteChunk& note)
{
    return note.GetStem() == nullptr ? nullptr : EventOf(*note.GetStem());
}

int32_t OrderInEvent(const CNoteChunk& note) { return note.GetPosition(); }

int32_t OrderInEvent(const CChunk&) { return 0; }

// The tuple compares bar first, then position in the bar, then order within the event: {2, 100, 5}
// comes before {2, 100, 7} and {3, 0, 1}. Chunks without an event or measure get -1 twice and so
// sort to the front.
template <class Chunk>
std::tuple<int, int32_t, int32_t> OrderInScore(const Chunk& chunk)
{
    const CVerticalEventChunk* event = EventOf(chunk);
    if (event == nullptr || event->GetMeasure() == nullptr)
        return {-1, -1, OrderInEvent(chunk)};
    return {event->GetMeasure()->GetIndex(), event->GetPosition(), OrderInEvent(chunk)};
}

template <class Chunk, class Test>
size_t KeepWhereEvent(std::vector<Chunk*>& chunks, Test passes)
{
    // A chunk without an event fails before the test is called, so the test can take a reference.
    const auto fails = [&](const Chunk* chunk) { return EventOf(*chunk) == nullptr || !passes(*EventOf(*chunk)); };
    chunks.erase(std::remove_if(chunks.begin(), chunks.end(), fails), chunks.end());
    return chunks.size();
}

} // namespace

template <class Chunk>
size_t CChunkListManager<Chunk>::CollectChunks(const ScoreObjectList& objects)
{
    const size_t before = chunks.size();
    for (CScoreObject* object : objects) {
        // The cast also accepts classes derived from Chunk and skips everything else. A second
        // call appends, and duplicates are not filtered out.
        if (auto* chunk = dynamic_cast<Chunk*>(object))
            chunks.push_back(chunk);
    }
    return chunks.size() - before;
}

template <class Chunk>
size_t CChunkListManager<Chunk>::KeepStaff(const CStaff& staff)
{
    return KeepWhereEvent(chunks, [&](const CVerticalEventChunk& event) { return event.GetStaff() == &staff; });
}

template <class Chunk>
size_t CChunkListManager<Chunk>::KeepVerticalEvent(const CVerticalEventChunk& event)
{
    return KeepWhereEvent(chunks, [&](const CVerticalEventChunk& own) { return &own == &event; });
}

template <class Chunk>
void CChunkListManager<Chunk>::Sort()
{
    // Stable, so chunks with equal keys stay in the order in which they were collected.
    std::stable_sort(chunks.begin(), chunks.end(),
                     [](const Chunk* a, const Chunk* b) { return OrderInScore(*a) < OrderInScore(*b); });
}

template <class Chunk>
int32_t CChunkListManager<Chunk>::GetLowestBottom() const
{
    // This start value is also the result when no chunk in the list has an event.
    int32_t lowest = LargestNumber;
    for (const Chunk* chunk : chunks) {
        if (const CVerticalEventChunk* event = EventOf(*chunk))
            lowest = std::min(lowest, event->GetBottom());
    }
    return lowest;
}

template <class Chunk>
int32_t CChunkListManager<Chunk>::GetHighestTop() const
{
    int32_t highest = 0;
    for (const Chunk* chunk : chunks) {
        if (const CVerticalEventChunk* event = EventOf(*chunk))
            highest = std::max(highest, event->GetTop());
    }
    return highest;
}

std::pair<int32_t, int32_t> CNoteChunkListManager::GetPositionRange() const
{
    std::pair<int32_t, int32_t> range = {LargestNumber, 0};
    for (const CNoteChunk* note : GetChunks())
        range = {std::min(range.first, note->GetPosition()), std::max(range.second, note->GetPosition())};
    return range;
}

// The member templates are defined in this source file, so each class used elsewhere must be
// instantiated here, or linking fails.
template class CChunkListManager<CDurationChunk>;
template class CChunkListManager<CStemChunk>;
template class CChunkListManager<CNoteChunk>;
template class CChunkListManager<CVerticalEventChunk>;

} // namespace vx
