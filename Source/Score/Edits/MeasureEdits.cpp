// Undoable edits of measures.

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MeasureOperations.h"
#include "Score/Staff.h"
#include "Score/TimedVoice.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include <algorithm>
#include <cstdlib>

namespace vx {

// Runs a measure's undoable edits through a CEditTransaction: its spacing and line settings,
// visibility, doubt mark, repeat sign, rests, key and clefs. Settings meet in SetParamWithUndo,
// which records nothing when the value is already there, so callers may pass on unchanged values
// freely. The key and clef edits also reach into the next measure of the staff: they read what
// holds there first, then change this measure, then put the old state back behind it. That order
// matters, because the next measure may take its key or clef from this one.
void CMeasure::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    if (value != GetParam(param))
        transaction.Run<COpMeasureParam>(*this, param, value);
}

void CMeasure::SetSpacingWithUndo(CEditTransaction& transaction, int32_t above, int32_t below, int32_t lineSpacing)
{
    SetParamWithUndo(transaction, SpaceAbove, above);
    SetParamWithUndo(transaction, SpaceBelow, below);
    SetParamWithUndo(transaction, LineSpacing, lineSpacing);
}

void CMeasure::SetVisibleWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideMeasure);
    transaction.Run<COpHideMeasure>(*this, on);
}

// The mark is kept as a digest of the music, with 0 for no doubt. Marking the same music twice
// records nothing, while marking it again with another digest stores the new one.
void CMeasure::SetDoubtfulWithUndo(CEditTransaction& transaction, bool on)
{
    const uint32_t digest = on ? DigestOfMusic() : 0;
    if (digest != doubt)
        transaction.Run<COpMeasureDoubt>(*this, digest);
}

void CMeasure::SetRepeatLastWithUndo(CEditTransaction& transaction, bool on)
{
    transaction.Run<COpMeasureMakeRepeatLast>(*this, on);
}

void CMeasure::CopySettingsTo(CEditTransaction& transaction, CMeasure& target, bool withVisibility, bool withoutLines)
{
    int32_t above = params[SpaceAbove];
    int32_t below = params[SpaceBelow];
    int32_t spacing = params[LineSpacing];
    // An ossia is printed at three quarters of the size, close to its staff.
    if (target.GetStaff().IsOssia() && !staff->IsOssia()) {
        // Integer division drops the remainder, so the way back is exact only for suitable values:
        // a space of 10 becomes 2 and returns as 8, a spacing of 100 becomes 75 and returns as
        // 100.
        above /= 4;
        below /= 4;
        spacing = spacing * 3 / 4;
    }
    else if (staff->IsOssia() && !target.GetStaff().IsOssia()) {
        above *= 4;
        below *= 4;
        spacing = spacing * 4 / 3;
    }
    target.SetSpacingWithUndo(transaction, above, below, spacing);
    target.SetParamWithUndo(transaction, BasePosition, params[BasePosition]);
    // Returns before the visibility is reached, so withVisibility has no effect together with
    // withoutLines.
    if (withoutLines)
        return;
    target.SetParamWithUndo(transaction, LineCount, params[LineCount]);
    target.SetParamWithUndo(transaction, BottomLinePosition, params[BottomLinePosition]);
    target.SetParamWithUndo(transaction, HiddenLines, params[HiddenLines]);
    if (!withVisibility)
        return;
    target.SetVisibleWithUndo(transaction, visible);
    // The sign is only handed on, never taken away: a target that repeats its last measure goes on
    // doing so when this one does not.
    if (repeatLast)
        target.SetRepeatLastWithUndo(transaction, true);
}

void CMeasure::ClearWithUndo(CEditTransaction& transaction, bool hide)
{
    // Has to come while the chunks are still there, because after the loop this measure has no
    // music left to write out.
    WriteOutRepeatBehind(transaction, *this);
    // Takes the front anew each time, so no iterator is held while a deletion changes the list.
    while (!chunks.empty())
        chunks.front()->DeleteWithUndo(transaction);
    if (repeatLast)
        SetRepeatLastWithUndo(transaction, false);
    if (hide)
        SetVisibleWithUndo(transaction, false);
}

void CMeasure::ScaleWithUndo(CEditTransaction& transaction, int percent)
{
    // The product is formed in 64 bits before the division, so large spacings do not overflow. The
    // result is cut off: 75 percent of 10 gives 7.
    for (const Param param : {SpaceAbove, SpaceBelow, LineSpacing})
        SetParamWithUndo(transaction, param, static_cast<int32_t>(int64_t{params[param]} * percent / 100));
}

void CMeasure::InsertWholeRest(CEditTransaction& transaction)
{
    InsertRest(transaction, InsertVerticalEvent(transaction, *this, MeasureWidth / 2), 0, duration::Whole);
}

void CMeasure::WriteOutWholeRest(CEditTransaction& transaction, int32_t length)
{
    // A whole rest already fits a length of WholeNote, so that case leaves the measure alone, as
    // does a length that gives no rests.
    const std::vector<RestValue> values = SplitIntoRests(0, length);
    const CRestChunk* rest = GetWholeMeasureRest();
    if (length == WholeNote || values.empty() || rest == nullptr)
        return;
    rest->GetVerticalEvent()->DeleteWithUndo(transaction);
    for (const RestValue& value : values) {
        // Each in the middle of its time, so that the first one keeps off the metre until the bar is spaced.
        const int64_t middle = value.start + DurationLength(value.durationCode, 0) / 2;
        // In a bar of three quarters split into a half and a quarter, the middles lie at 1/3 and
        // 5/6 of MeasureWidth.
        const auto position = static_cast<int32_t>(middle * MeasureWidth / length);
        InsertRest(transaction, InsertVerticalEvent(transaction, *this, position), 0, value.durationCode);
    }
}

// Keys and clefs

CKeySignatureChunk& CMeasure::SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, bool thisBarOnly)
{
    if (keySignature != nullptr && keySignature->GetKeyValue() == sharps)
        return *keySignature;
    CMeasure* next = thisBarOnly ? GetNextSystemMeasure() : nullptr;
    // Read before the change, since the next measure may share this measure's key and would then
    // report the new one. No key there counts as 0.
    const int nextKey = next != nullptr && next->keySignature != nullptr ? next->keySignature->GetKeyValue() : 0;

    // Without a key of its own the measure may point to that of an earlier one, and changing that
    // would change the earlier measures too.
    if (!BeginsKeySignature())
        CKeySignatureChunk::Insert(transaction, *this);
    keySignature->ChangeWithUndo(transaction, std::abs(sharps),
                                 sharps > 0 ? CKeySignatureChunk::Sharps : CKeySignatureChunk::Flats, true);
    // The call passes false for thisBarOnly, so it ends after this one measure.
    if (next != nullptr)
        next->SetKeySignatureWithUndo(transaction, nextKey, false);
    return *keySignature;
}

CClefChunk& CMeasure::SetStartClefWithUndo(CEditTransaction& transaction, int32_t kind)
{
    if (startClef != nullptr && startClef->GetKind() == kind)
        return *startClef;
    // A clef that comes from an earlier measure must stay what it is for that one.
    CClefChunk* own = FindClefAtStart();
    if (own == nullptr)
        return *CClefChunk::Insert(transaction, *this, 0, static_cast<CClefChunk::Kind>(kind));
    own->ChangeKindWithUndo(transaction, static_cast<CClefChunk::Kind>(kind));
    return *own;
}

// Returns null when the wanted clef was already in force at the start of the range. A negative end
// stands for the end of the measure.
CClefChunk* CMeasure::SetClefInRange(CEditTransaction& transaction, int32_t kind, int32_t from, int32_t to)
{
    from = std::max(from, 0);
    to = to < 0 ? MeasureWidth : std::min(to, MeasureWidth);
    const auto kindAt = [](const CMeasure& measure, int32_t position) {
        const CClefChunk* clef = measure.GetClefAt(position);
        return clef == nullptr ? CClefChunk::Treble : clef->GetKind();
    };
    // A range that reaches the barline is followed by position 0 of the next measure. In the last
    // measure there is nothing to restore.
    CMeasure* resuming = to == MeasureWidth ? GetNextSystemMeasure() : this;
    const int32_t resumeAt = to == MeasureWidth ? 0 : to;
    const CClefChunk::Kind kindAfter = resuming == nullptr ? CClefChunk::Treble : kindAt(*resuming, resumeAt);

    // Ends at to - 1, so a clef that stands exactly where the range ends keeps its place.
    DeleteChunksInRange(transaction, tags::Clef, from, to - 1, false);
    CClefChunk* inserted = nullptr;
    // kindAt reports treble where there is no clef, so the null test is needed to insert a treble
    // clef there.
    if (GetClefAt(from) == nullptr || kindAt(*this, from) != kind)
        inserted = CClefChunk::Insert(transaction, *this, from, static_cast<CClefChunk::Kind>(kind));
    if (resuming != nullptr && kindAt(*resuming, resumeAt) != kindAfter)
        CClefChunk::Insert(transaction, *resuming, resumeAt, kindAfter);
    return inserted;
}

void CMeasure::RemoveRedundantClefs(CEditTransaction& transaction)
{
    const CMeasure* previous = GetPrevSystemMeasure();
    const CClefChunk* before = previous == nullptr ? nullptr : previous->endClef;
    // Collected first, as a deletion would change the list that the loop walks through.
    std::vector<CClefChunk*> redundant;
    for (const auto& chunk : chunks) {
        if (chunk->tag != tags::Clef || chunk->GetPosition() != 0)
            continue;
        auto* clef = static_cast<CClefChunk*>(chunk.get());
        // Compares with the last clef that is kept. After a bass clef, the clefs treble, treble,
        // bass at position 0 lose only the second treble. String pitches count too, so a change of
        // tuning stays.
        if (before != nullptr && before->GetKind() == clef->GetKind() &&
            before->GetStringPitches() == clef->GetStringPitches())
            redundant.push_back(clef);
        else
            before = clef;
    }
    for (CClefChunk* clef : redundant)
        clef->DeleteWithUndo(transaction);
}

} // namespace vx
