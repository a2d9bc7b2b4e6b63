// Undoable edits that stems and rests share.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>
#include <unordered_set>

namespace vx {

// Values

void CDurationChunk::SetParamWithUndo(CEditTransaction& transaction, int param, int32_t value)
{
    // The setters below for layout order, duration code and fermata differ only in the parameter
    // they name, and all end in this one operation.
    transaction.Run<COpStemParamChg>(*this, param, value);
}

// If relative, count is a step to add to the present dots, otherwise it is the new number itself.
void CDurationChunk::ChangeDots(CEditTransaction& transaction, int32_t count, bool relative)
{
    const EditLevel level(transaction, undo::ChangeNumberOfDots);
    // The sum is clamped, not refused: one dot and a relative count of -3 give -2, which becomes
    // 0.
    SetParamWithUndo(transaction, Dots, std::clamp(relative ? dots + count : count, 0, MostDots));
}

void CDurationChunk::SetLayoutParamWithUndo(CEditTransaction& transaction, int32_t order)
{
    SetParamWithUndo(transaction, LayoutOrder, order);
}

void CDurationChunk::SetDurationCodeWithUndo(CEditTransaction& transaction, int32_t code)
{
    SetParamWithUndo(transaction, DurationCode, code);
}

void CDurationChunk::SetFermataWithUndo(CEditTransaction& transaction, int32_t side)
{
    SetParamWithUndo(transaction, Fermata, side);
}

void CDurationChunk::HideWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideDurationChunk>(*this, on);
}

// The chunk takes the first free voice of the target, whatever voice it had before. Returns the
// result of the operation.
bool CDurationChunk::MoveToVerticalEventWithUndo(CEditTransaction& transaction, CVerticalEventChunk& target)
{
    return transaction.Run<COpDurationChunkChangeVe>(*this, target, target.FirstFreeVoice());
}

// Voices

/// Only this chunk, and the tuplets that it begins.
static void MoveIntoVoice(CEditTransaction& transaction, CDurationChunk& chunk, int voice)
{
    // A tuplet of the old voice no longer covers the chunk once that has moved.
    std::vector<CLongChunkData*> begun = chunk.GetSpanners(tags::Tuplet);
    // A tuplet that begins at another chunk is dropped from the list and keeps its voice here. It
    // may change when the loop in ChangeVoice reaches its own first chunk.
    const auto beginsEarlier = [&](const CLongChunkData* tuplet) { return tuplet->GetCovered().front() != &chunk; };
    begun.erase(std::remove_if(begun.begin(), begun.end(), beginsEarlier), begun.end());

    // The voice may be right already when only the permanent one differs, but the vertical event
    // and the tuplets are still brought into line.
    if (chunk.GetVoice() != voice)
        transaction.Run<COpDurationChunkVoice>(chunk, voice);
    chunk.GetVerticalEvent()->FollowVoiceChange(transaction, voice);
    for (CLongChunkData* tuplet : begun) {
        if (tuplet->GetVoice() != voice)
            tuplet->ChangeVoice(transaction, voice);
    }
}

// Takes along whatever beams and ties join to this chunk, directly or through others. If A shares
// a beam with B, and B is tied to C, the list grows from A to A, B, C.
void CDurationChunk::ChangeVoice(CEditTransaction& transaction, int newVoice)
{
    if (newVoice < 0 || newVoice >= CVerticalEventChunk::VoiceCount)
        return;
    std::vector<CDurationChunk*> joined = {this};
    // Null counts as seen, so that add ignores a missing tied stem.
    std::unordered_set<const CDurationChunk*> seen = {nullptr, this};
    const auto add = [&](CDurationChunk* chunk) {
        if (seen.insert(chunk).second)
            joined.push_back(chunk);
    };
    // The list grows during the loop, which would invalidate iterators, hence the index.
    for (size_t i = 0; i < joined.size(); ++i) {
        CDurationChunk& chunk = *joined[i];
        // The search doesn't go on from a chunk that has both voices already, so what is joined
        // only through it stays as it is.
        if (chunk.voice == newVoice && chunk.permanentVoice == newVoice)
            continue;
        MoveIntoVoice(transaction, chunk, newVoice);
        if (chunk.beam != nullptr)
            std::for_each(chunk.beam->GetStems().begin(), chunk.beam->GetStems().end(), add);
        add(chunk.GetTiedStem(false));
        add(chunk.GetTiedStem(true));
    }
}

void CDurationChunk::ChangePermanentVoice(CEditTransaction& transaction, int newVoice)
{
    if (permanentVoice == newVoice)
        return;
    // Stems under one beam change together, so the beam passes the voice on to them.
    if (beam != nullptr)
        beam->ChangeFixedVoiceOfStems(transaction, newVoice);
    else
        transaction.Run<COpDurationChunkPermanentVoice>(*this, newVoice);
}

// Unlike ChangePermanentVoice, this touches only this chunk, even under a beam.
void CDurationChunk::ClearPermanentVoice(CEditTransaction& transaction)
{
    if (permanentVoice != NoVoice)
        transaction.Run<COpDurationChunkPermanentVoice>(*this, NoVoice);
}

// The markers of spanners

void CDurationChunk::MoveSpannerStarts(CEditTransaction& transaction, int32_t position, bool anyMeasure,
                                       bool keepEarlier)
{
    for (const CLongChunkData* spanner : SpannerList(spanners)) {
        const std::vector<CDurationChunk*>& covered = spanner->GetCovered();
        CLongChunkEnd* marker = spanner->GetStartMarker();
        // It is enough that the first covered chunk shares the vertical event of this one. The
        // test for empty must precede front().
        if (marker == nullptr || covered.empty() || covered.front()->verticalEvent != verticalEvent)
            continue;
        // Over a single chunk the markers alone say how long the spanner is drawn.
        const bool isHere = marker->GetMeasure() == GetMeasure();
        // With position 480, a marker at 600 in this measure is moved to 480. One at 240 stays if
        // keepEarlier is set or the spanner covers a single chunk. A marker in another measure is
        // fetched only with anyMeasure.
        const bool stays =
            isHere ? marker->GetPosition() <= position && (keepEarlier || covered.size() < 2) : !anyMeasure;
        if (!stays)
            marker->MoveToMeasure(transaction, *GetMeasure(), position);
    }
}

void CDurationChunk::MoveSpannerEnds(CEditTransaction& transaction, int32_t position, bool anyMeasure, bool keepLater)
{
    for (const CLongChunkData* spanner : SpannerList(spanners)) {
        const std::vector<CDurationChunk*>& covered = spanner->GetCovered();
        CLongChunkEnd* marker = spanner->GetEndMarker();
        if (marker == nullptr || covered.empty() || covered.back()->verticalEvent != verticalEvent)
            continue;
        const bool isHere = marker->GetMeasure() == GetMeasure();
        // A tuplet over a single chunk gets no such exception, so its end marker doesn't stay
        // behind the position unless keepLater is set.
        const bool keepsLength = covered.size() < 2 && spanner->tag != tags::Tuplet;
        // With position 960 and keepLater off, a marker at 1200 stays for a spanner over one
        // chunk, but is moved to 960 for a tuplet or for two chunks. One at 720 is moved to 960 in
        // either case.
        const bool stays = isHere ? marker->GetPosition() >= position && (keepLater || keepsLength) : !anyMeasure;
        if (!stays)
            marker->MoveToMeasure(transaction, *GetMeasure(), position);
    }
}

} // namespace vx
