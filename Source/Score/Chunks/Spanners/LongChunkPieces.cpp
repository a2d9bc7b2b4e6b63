// What follows from a spanner's anchors: its pieces and the chunks that it covers.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr int32_t LongestLength = 1 << 29; // in 1/360 mm; keeps the bars of a damaged file from overflowing a sum

/// Returns the anchor itself when it is a stem, the stem of a note, and null for a marker.
const CDurationChunk* StemOf(const CScoreObject& anchor)
{
    switch (anchor.tag) {
    case tags::Stem:
    case tags::TabulatureStem:
        return static_cast<const CDurationChunk*>(&anchor);
    case tags::Note:
    case tags::TabulatureNote:
        return static_cast<const CNoteBaseChunk&>(anchor).GetStem();
    default:
        return nullptr;
    }
}

// A note is placed by its stem, so all notes on one stem give the same x. Only a marker is asked
// for its own.
int32_t XOf(const CScoreObject& anchor)
{
    const CDurationChunk* stem = StemOf(anchor);
    return stem != nullptr ? stem->GetX() : static_cast<const CMeasureChunk&>(anchor).GetLinearX();
}

} // namespace

CMeasure* CLongChunkData::MeasureOfAnchor(const CScoreObject* anchor)
{
    if (anchor == nullptr)
        return nullptr;
    if (const CDurationChunk* stem = StemOf(*anchor))
        return stem->GetMeasure();
    return static_cast<const CMeasureChunk*>(anchor)->GetMeasure();
}

// The order of the anchors survives, so the front and back of the result are the outermost ones
// that stand in a measure.
ScoreObjectList CLongChunkData::GetPlacedAnchors() const
{
    ScoreObjectList anchors = GetAnchors();
    const auto isLoose = [](const CScoreObject* anchor) { return MeasureOfAnchor(anchor) == nullptr; };
    anchors.erase(std::remove_if(anchors.begin(), anchors.end(), isLoose), anchors.end());
    return anchors;
}

bool CLongChunkData::IsComplete() const { return GetPlacedAnchors().size() >= 2; }

void CLongChunkData::SetStaff(CStaff* newStaff)
{
    // When the spanner is taken off its staff, newStaff is null and the manager comes from the
    // staff that it leaves. One of the two must exist.
    const CSystemManager::UpdatePause pause((newStaff != nullptr ? newStaff : staff)->GetManager());
    staff = newStaff;
    // Refresh finds the old measures through the pieces, so it has to run before these are
    // cleared.
    Refresh();
    if (staff == nullptr) {
        pieces.clear();
        SetCovered({});
    }
}

// Gathers the measures of the present pieces and those of the anchors, because after a move they
// differ. With pieces in bars 3 to 5 and the end now in bar 7, bars 3, 4, 5 and 7 are told; bar 6
// gets its piece in the rebuild. A measure may be told twice.
void CLongChunkData::Refresh()
{
    std::vector<CMeasure*> measures;
    for (const auto& piece : pieces)
        measures.push_back(piece->GetMeasure());
    for (const CScoreObject* anchor : GetPlacedAnchors())
        measures.push_back(MeasureOfAnchor(anchor));
    if (measures.empty())
        return;
    const ScoreUpdates::Pause pause(measures.front()->FindScore());
    for (CMeasure* measure : measures)
        measure->ContentsChanged();
}

// Pieces

CLongChunk* CLongChunkData::GetFirstPiece() const { return pieces.empty() ? nullptr : pieces.front().get(); }

CLongChunk* CLongChunkData::GetLastPiece() const { return pieces.empty() ? nullptr : pieces.back().get(); }

std::unique_ptr<CLongChunk> CLongChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CLongChunk>(*this, measure);
}

// The piece must be one of this spanner's, as erasing the end iterator is undefined. The reference
// dangles afterwards.
void CLongChunkData::RemovePiece(const CLongChunk& piece)
{
    pieces.erase(std::find_if(pieces.begin(), pieces.end(), [&](const auto& own) { return own.get() == &piece; }));
}

std::vector<CMeasure*> CLongChunkData::FindCrossedMeasures() const
{
    const ScoreObjectList anchors = GetPlacedAnchors();
    if (staff == nullptr || anchors.size() < 2)
        return {};
    CMeasure* first = MeasureOfAnchor(anchors.front());
    const int lastIndex = MeasureOfAnchor(anchors.back())->GetIndex();
    std::vector<CMeasure*> crossed = {first};
    // Anchors in bars 3 and 6 give 3, 4, 5 and 6. If the last anchor lies in an earlier bar than
    // the first, the loop does not run and only the first bar is returned.
    for (int index = first->GetIndex() + 1; index <= lastIndex; ++index) {
        if (CMeasure* measure = first->GetStaff().GetMeasure(index))
            crossed.push_back(measure);
    }
    return crossed;
}

void CLongChunkData::RebuildPieces()
{
    const std::vector<CMeasure*> crossed = FindCrossedMeasures();
    // The null test matters while pieces are being moved out of the old list: each one taken
    // leaves a null there, which later searches must pass over.
    const auto standsIn = [](const auto& piece, const CMeasure* measure) {
        return piece != nullptr && piece->GetMeasure() == measure;
    };
    // Pieces are touched only when the bars differ. Going from bars 2, 3, 4 to 3, 4, 5 keeps two
    // pieces, makes one for bar 5, and deletes that of bar 2 together with the old list.
    if (!std::equal(pieces.begin(), pieces.end(), crossed.begin(), crossed.end(), standsIn)) {
        std::vector<std::unique_ptr<CLongChunk>> old = std::move(pieces);
        pieces.clear();
        for (CMeasure* measure : crossed) {
            const auto kept =
                std::find_if(old.begin(), old.end(), [&](const auto& piece) { return standsIn(piece, measure); });
            pieces.push_back(kept != old.end() ? std::move(*kept) : CreatePiece(*measure));
        }
    }
    // The covered chunks are found by walking the pieces, so these must be up to date first.
    AssociateNotes();
    if (JoinsNeighbours())
        NoticeStretching();
}

int CLongChunkData::CountBetweenEnds() const
{
    const ScoreObjectList anchors = GetPlacedAnchors();
    const CDurationChunk* first = anchors.size() < 2 ? nullptr : StemOf(*anchors.front());
    const CDurationChunk* last = anchors.size() < 2 ? nullptr : StemOf(*anchors.back());
    if (first == nullptr || last == nullptr)
        return 0;
    // Counts the whole bars between: ends in bars 2 and 5 give 2. Ends in the same bar would give
    // -1, hence the lower bound of 0.
    int count = std::max(0, last->GetMeasure()->GetIndex() - first->GetMeasure()->GetIndex() - 1);
    if (first->GetVoice() != last->GetVoice()) // It leaves its voice, whatever that goes on with.
        return count;
    const int64_t end = last->GetVerticalEvent()->GetBarPositionKey();
    const CDurationChunk* chunk = first;
    for (const CMeasure* measure : FindCrossedMeasures()) {
        // The search starts after the first chunk. When a bar runs out, chunk is null, and it goes
        // into the first call for the next bar that way.
        while ((chunk = measure->GetNextVoiceChunk(chunk, first->GetVoice())) != nullptr) {
            // Reaching the second chunk, or anything at its position or later, ends the count, so
            // neither end is counted.
            if (chunk->GetVerticalEvent()->GetBarPositionKey() >= end)
                return count;
            const bool isFilling = chunk->IsHidden() && !chunk->HoldsNotes(); // for a voice that waits for others
            count += chunk->GetGraceKind() == 0 && !isFilling ? 1 : 0;        // Grace notes lead to its second note.
        }
    }
    return count;
}

void CLongChunkData::NoticeStretching()
{
    const ScoreObjectList anchors = GetPlacedAnchors();
    if (anchors.size() < 2)
        return;
    // The new count is stored while the old one is kept for the comparison. The first count is
    // only remembered, since Unknown came before it. If a rest is then put between two
    // neighbouring chords, the count goes from 0 to 1 and the score is told with 0 as the earlier
    // value.
    const int before = std::exchange(countBetweenEnds, CountBetweenEnds());
    CScore* score = MeasureOfAnchor(anchors.front())->FindScore();
    if (before != Unknown && countBetweenEnds != before && score != nullptr)
        score->GetUpdates().NoteStretched(*this, before);
}

int32_t CLongChunkData::FindStartX(const CScoreObject& firstAnchor) const { return XOf(firstAnchor); }

int32_t CLongChunkData::FindEndX(const CScoreObject& lastAnchor) const { return XOf(lastAnchor); }

void CLongChunkData::LayoutPieces()
{
    const ScoreObjectList anchors = GetAnchors();
    // MeasureOfAnchor serves as the test, a null measure counting as false. This finds the
    // outermost placed anchors from both sides; if there is a first, there is also a last.
    const auto first = std::find_if(anchors.begin(), anchors.end(), &MeasureOfAnchor);
    const auto last = std::find_if(anchors.rbegin(), anchors.rend(), &MeasureOfAnchor);
    if (pieces.empty() || first == anchors.end())
        return;
    int32_t sum = 0;
    // The first piece starts at its anchor and the last ends at its own; between them pieces fill
    // their bars. With a start at 300 in a bar 1000 wide, a bar of 800 and an end at 200, the
    // lengths are 700, 800 and 200, lengthBefore is 0, 700 and 1500, and the sum is 1700.
    for (const auto& piece : pieces) {
        const int32_t startX = piece == pieces.front() ? FindStartX(**first) : 0;
        const int32_t endX = piece == pieces.back() ? FindEndX(**last) : piece->GetMeasure()->GetSystemWidth();
        piece->SetExtent({startX, endX, sum, 0});
        piece->GetMeasure()->GetSystem().OneSpannerIsLaidOut();
        // Added in 64 bits and then clamped, so that the sum fits 32 bits again before the next
        // bar.
        sum = static_cast<int32_t>(std::clamp<int64_t>(int64_t{sum} + endX - startX, -LongestLength, LongestLength));
    }
    // A second pass, because lengthAfter needs the final sum. In the example above it becomes
    // 1000, 200 and 0.
    for (const auto& piece : pieces) {
        CLongChunk::Extent extent = piece->GetExtent();
        extent.lengthAfter = sum - extent.lengthBefore - (extent.endX - extent.startX);
        piece->SetExtent(extent);
    }
    totalLength = std::max(sum, 1);
}

// Covered chunks

bool CLongChunkData::IsStem(const CDurationChunk& chunk) { return chunk.tag == tags::Stem; }

std::vector<CDurationChunk*> CLongChunkData::FindCovered() const
{
    std::vector<CDurationChunk*> found;
    if (pieces.empty() || startMarker == nullptr || endMarker == nullptr)
        return found;
    const int voice = GetVoice();
    // For a spanner with a height of its own, the range opens at the marker or at the event found
    // for it, whichever comes first in the bar.
    const CVerticalEventChunk* first =
        IsMeasureAnchored() ? startMarker->GetMeasure()->FindEventOfSign(*startMarker) : nullptr;
    bool inside = false;
    for (const auto& piece : pieces) {
        for (const auto& element : piece->GetMeasure()->GetChunks()) {
            if (element.get() == endMarker)
                return found;
            // Once set, this stays set across bars, so later pieces are covered from their first
            // chunk.
            inside |= element.get() == startMarker || element.get() == first;
            if (!inside || element->tag != tags::VerticalEvent)
                continue;
            for (int slot = 0; slot < CVerticalEventChunk::VoiceCount; ++slot) {
                CDurationChunk* chunk = static_cast<const CVerticalEventChunk&>(*element).GetVoiceChunk(slot);
                if (chunk != nullptr && (voice == AllVoices || voice == slot) && Covers(*chunk))
                    found.push_back(chunk);
            }
        }
    }
    return {}; // The end lies before the start, or on another staff.
}

// Keeps both directions of the link equal: each covered chunk lists this spanner, and counts it if
// it is a tuplet. The old links go before the new ones are made, so a chunk in both lists still
// has one entry, and its tuplet count goes from 1 to 0 and back to 1.
void CLongChunkData::SetCovered(std::vector<CDurationChunk*> chunks)
{
    const size_t tupletCount = tag == tags::Tuplet ? 1 : 0;
    for (CDurationChunk* chunk : covered) {
        chunk->spanners.erase(std::find(chunk->spanners.begin(), chunk->spanners.end(), this));
        chunk->tupletCount -= tupletCount;
    }
    covered = std::move(chunks);
    // Ids give an order that an undo brings back. The lengths in nested tuplets are rounded in it.
    const auto isOlder = [](const CLongChunkData* a, const CLongChunkData* b) { return a->GetId() < b->GetId(); };
    for (CDurationChunk* chunk : covered) {
        // The list must already be sorted by id for this search. A spanner with id 7 goes between
        // 4 and 9.
        chunk->spanners.insert(std::upper_bound(chunk->spanners.begin(), chunk->spanners.end(), this, isOlder), this);
        chunk->tupletCount += tupletCount;
    }
}

void CLongChunkData::AssociateNotes()
{
    std::vector<CDurationChunk*> found = FindCovered();
    // An unchanged result stops here. Otherwise the measures told below, whose changes lead back
    // to this method, would keep calling for another round.
    if (found == covered)
        return;
    // A copy is needed because SetCovered replaces the list. Chunks that were let go need their
    // measures updated as much as those newly covered.
    const std::vector<CDurationChunk*> before = covered;
    SetCovered(std::move(found));

    const CSystemManager::UpdatePause pause(staff->GetManager());
    for (const auto* chunks : {&before, &std::as_const(covered)}) {
        for (const CDurationChunk* chunk : *chunks) {
            if (CMeasure* measure = chunk->GetMeasure())
                measure->ContentsChanged();
        }
    }
}

void CLongChunkData::HighlightCovered(bool on)
{
    for (CDurationChunk* chunk : covered) {
        if (on)
            chunk->Highlight();
        else
            chunk->Unhighlight();
    }
}

} // namespace vx
