/*
 * Searches the elements of a measure, which it owns in one list ordered by position, and keeps
 * count of its clefs and vertical events. Searches by index go to the expected position first and
 * scan the whole list only if that fails, while searches by tag can give up early when the measure
 * holds nothing but vertical events. The counts hold only if CountChunk is called whenever an
 * element enters or leaves the list. Pointers that the searches return stay owned by the list, and
 * are null when nothing fits.
 */
#include "Score/MeasureContents.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"

#include <algorithm>

namespace vx {

namespace {

bool Matches(const CMeasureChunk& chunk, RecordTag wanted) { return wanted == 0 || chunk.tag == wanted; }

/// Returns the index of an element, or the number of all when it is not there. The position that it has, or should
/// have, spares the search in a bar of thousands of notes.
template <class IsWanted>
size_t FindIndex(const std::vector<std::unique_ptr<CMeasureChunk>>& chunks, int32_t position, const IsWanted& isWanted)
{
    // With positions 0, 10, 10 and 20, a search for the second element at 10 starts at index 1 and
    // takes one step.
    auto found = std::lower_bound(chunks.begin(), chunks.end(), position,
                                  [](const auto& chunk, int32_t wanted) { return chunk->GetPosition() < wanted; });
    while (found != chunks.end() && (*found)->GetPosition() == position && !isWanted(**found))
        ++found;
    // The position may be out of date or only a guess, so a miss there proves nothing and the
    // whole list is scanned.
    if (found == chunks.end() || !isWanted(**found))
        found = std::find_if(chunks.begin(), chunks.end(), [&](const auto& chunk) { return isWanted(*chunk); });
    return static_cast<size_t>(found - chunks.begin());
}

} // namespace

// Defined here, where the element type is complete, as the owning pointers need it to delete their
// elements.
MeasureContents::MeasureContents() = default;
MeasureContents::~MeasureContents() = default;

// The change is 1 for an element that comes in and -1 for one that goes.
void MeasureContents::CountChunk(const CMeasureChunk& chunk, int change)
{
    clefCount += chunk.tag == tags::Clef ? change : 0;
    eventCount += chunk.tag == tags::VerticalEvent ? change : 0;
}

size_t MeasureContents::GetIndexOf(const CMeasureChunk& chunk) const
{
    // Compares addresses, not ids, so an equal copy is not found.
    return FindIndex(chunks, chunk.GetPosition(), [&](const CMeasureChunk& own) { return &own == &chunk; });
}

bool MeasureContents::IsEmpty() const
{
    // Also true for a list without elements.
    return std::all_of(chunks.begin(), chunks.end(), [](const auto& chunk) {
        return chunk->tag == tags::Clef || chunk->tag == tags::MetaEvent || chunk->IsLongChunkEnd();
    });
}

bool MeasureContents::MayHold(RecordTag wanted) const
{
    // False is certain, but true is no promise: a search for vertical events goes ahead even if
    // there are none.
    return wanted == 0 || wanted == tags::VerticalEvent || !HoldsOnlyVerticalEvents();
}

CMeasureChunk* MeasureContents::FindNextChunkByTag(const CMeasureChunk* after, RecordTag wanted) const
{
    if (!MayHold(wanted))
        return nullptr;
    auto found = chunks.begin();
    // The search begins behind the given element, or at the start for null. An element that is not
    // in this list gives null, not the first match.
    if (after != nullptr) {
        found = std::find_if(found, chunks.end(), [&](const auto& chunk) { return chunk.get() == after; });
        if (found == chunks.end())
            return nullptr;
        ++found;
    }
    found = std::find_if(found, chunks.end(), [&](const auto& chunk) { return Matches(*chunk, wanted); });
    return found == chunks.end() ? nullptr : found->get();
}

CMeasureChunk* MeasureContents::FindPrevChunkByTag(const CMeasureChunk* before, RecordTag wanted) const
{
    if (!MayHold(wanted))
        return nullptr;
    // Runs backwards, so the result is the nearest match before the given element, or the last of
    // all for null.
    auto found = chunks.rbegin();
    if (before != nullptr) {
        found = std::find_if(found, chunks.rend(), [&](const auto& chunk) { return chunk.get() == before; });
        if (found == chunks.rend())
            return nullptr;
        ++found;
    }
    found = std::find_if(found, chunks.rend(), [&](const auto& chunk) { return Matches(*chunk, wanted); });
    return found == chunks.rend() ? nullptr : found->get();
}

CMeasureChunk* MeasureContents::FindFirstNonClef(RecordTag wanted) const
{
    for (const auto& chunk : chunks) {
        if (chunk->tag != tags::Clef && Matches(*chunk, wanted))
            return chunk.get();
    }
    return nullptr;
}

CMeasureChunk* MeasureContents::FindFirstSelected(RecordTag wanted) const
{
    for (const auto& chunk : chunks) {
        if (chunk->IsSelected() && Matches(*chunk, wanted))
            return chunk.get();
    }
    return nullptr;
}

CMeasureChunk* MeasureContents::FindChunkNear(int32_t position, int32_t chunkId) const
{
    // The id decides and the position only speeds up the search, so an element that has moved is
    // still found.
    const size_t index =
        FindIndex(chunks, position, [&](const CMeasureChunk& chunk) { return chunk.GetId() == chunkId; });
    return index == chunks.size() ? nullptr : chunks[index].get();
}

CLongChunk* MeasureContents::FindPiece(RecordTag spannerTag) const
{
    // The caller names the spanner's tag, but the list holds pieces, which carry a tag of their
    // own. Of several that fit, the first is returned.
    const auto found = std::find_if(pieces.begin(), pieces.end(),
                                    [&](const CLongChunk* piece) { return piece->tag == PieceTag(spannerTag); });
    return found == pieces.end() ? nullptr : *found;
}

} // namespace vx
