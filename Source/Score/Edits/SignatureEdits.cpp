// Undoable edits of clefs, key signatures and time signatures.

#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/RepeatedSignatures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/BarOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/SignatureOperations.h"
#include "Score/PlayOrder.h"

namespace vx {

// Clefs

CClefChunk* CClefChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position, Kind kind)
{
    // The id is drawn before the operation runs, because it is the means of finding the new clef
    // in the bar afterwards.
    const int32_t id = transaction.NextObjectId();
    transaction.Run<COpMeasureChunkIns>(ChunkPlace{ScoreIdPath::To(measure), tags::Clef, id, position, 0});
    auto* clef = dynamic_cast<CClefChunk*>(measure.FindChunkById(id));
    // The place says nothing of the kind wanted, so a second operation sets it. The caller gets
    // the clef with its kind in force.
    clef->ChangeKindWithUndo(transaction, kind);
    return clef;
}

void CClefChunk::ChangeKindWithUndo(CEditTransaction& transaction, Kind newKind)
{
    transaction.Run<COpClefChg>(*this, newKind);
}

// A scratch clef takes over the present pitches and changes one of them. The operation then
// receives the whole set, and this clef stays as it is until the operation runs.
void CClefChunk::SetStringPitchWithUndo(CEditTransaction& transaction, int string, uint8_t pitch)
{
    CClefChunk changed(0);
    changed.stringPitches = stringPitches;
    changed.SetStringPitch(string, pitch);
    transaction.Run<COpClefTabStringPitch>(*this, changed.stringPitches);
}

bool CClefChunk::SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition)
{
    // A change within the bar never becomes the clef of the bar.
    const bool wouldLeadTheBar = newPosition <= 0 && GetPosition() != 0;
    // A clef at 40 that is moved to -5 lands at 1. One already at 0 is the clef of the bar, and
    // its new position is passed on unaltered.
    return CMeasureChunk::SetPositionWithUndo(transaction, wouldLeadTheBar ? 1 : newPosition);
}

bool CClefChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteClef);
    return CMeasureChunk::DeleteWithUndo(transaction);
}

// Key signatures

CKeySignatureChunk* CKeySignatureChunk::Insert(CEditTransaction& transaction, CMeasure& measure)
{
    // The operation leaves the new signature in the measure, from where it is fetched for the
    // caller. Its key is set separately with ChangeWithUndo.
    transaction.Run<COpKeySignatureIns>(KeySignaturePlace{ScoreIdPath::To(measure), transaction.NextObjectId()});
    return measure.GetKeySignature().get();
}

// The count is narrowed to eight bits, so only 0 to 255 come through unchanged.
void CKeySignatureChunk::ChangeWithUndo(CEditTransaction& transaction, int newCount, Kind newKind, bool showAtLineEnd)
{
    transaction.Run<COpKeySignatureChg>(*this, WrittenKey{static_cast<uint8_t>(newCount), newKind, showAtLineEnd});
}

CKeySignatureChunk& CKeySignatureChunk::CopyToMeasure(CEditTransaction& transaction, CMeasure& target) const
{
    // A signature that begins in the target is rewritten in place. Only where none begins there is
    // one inserted, so the bar does not get a second.
    CKeySignatureChunk& copy = target.BeginsKeySignature() ? *target.GetKeySignature() : *Insert(transaction, target);
    copy.ChangeWithUndo(transaction, count, kind, showChangeAtLineEnd);
    // SetHiddenWithUndo opens a level and runs an operation, which is spared where both agree
    // already.
    if (copy.hidden != hidden)
        copy.SetHiddenWithUndo(transaction, hidden);
    return copy;
}

void CKeySignatureChunk::SetHiddenWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideKeySignature>(*this, on);
}

bool CKeySignatureChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::ChangeKeySignature);
    return transaction.Run<COpKeySignatureDel>(*this);
}

// Removes clefs and a key signature that say nothing new after the bar before. The first bar has
// none before it and keeps its key signature.
void DropRepeatedSignatures(CEditTransaction& transaction, CMeasure& measure)
{
    measure.RemoveRedundantClefs(transaction);
    const CMeasure* previous = measure.GetPrevSystemMeasure();
    const CKeySignatureChunk* before = previous == nullptr ? nullptr : previous->GetKeySignature().get();
    // A bar before without a key signature counts as key value 0, so a signature of value 0 after
    // it is dropped as well. Only the key values are compared, not whether the signatures are
    // hidden.
    if (previous != nullptr && measure.BeginsKeySignature() &&
        measure.GetKeySignature()->GetKeyValue() == (before == nullptr ? 0 : before->GetKeyValue()))
        measure.GetKeySignature()->DeleteWithUndo(transaction);
}

// Time signatures

CTimeSignatureChunk* CTimeSignatureChunk::Insert(CEditTransaction& transaction, CSystem& bar)
{
    // As with key signatures, the operation only places it, and ChangeWithUndo gives it the metre.
    transaction.Run<COpTimeSignatureIns>(TimeSignaturePlace{ScoreIdPath::To(bar), transaction.NextObjectId()});
    return bar.GetTimeSignature().get();
}

void CTimeSignatureChunk::ChangeWithUndo(CEditTransaction& transaction, int32_t newNumerator, int32_t newDenominator,
                                         bool showAtEnd)
{
    transaction.Run<COpTimeSignatureChg>(*this, WrittenMetre{newNumerator, newDenominator, showAtEnd});
}

void CTimeSignatureChunk::SetHiddenWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideTimeSignature>(*this, on);
}

bool CTimeSignatureChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::ChangeTimeSignature);
    return transaction.Run<COpTimeSignatureDel>(*this);
}

// Compares the metres as written, not their lengths: 6/8 after 3/4 is a change, though both bars
// last equally long. Where either bar has no time signature, nothing is repeated.
static bool RepeatsMetre(const CSystem& bar)
{
    const CSystem* previous = bar.GetPrevSystem();
    const CTimeSignatureChunk* before = previous == nullptr ? nullptr : previous->GetTimeSignature().get();
    const CTimeSignatureChunk* own = bar.GetTimeSignature().get();
    return before != nullptr && own != nullptr && before->GetWrittenNumerator() == own->GetWrittenNumerator() &&
           before->GetWrittenDenominator() == own->GetWrittenDenominator();
}

// Taken before an edit, this notes the bars whose metre really changes there. A signature that
// repeats the metre already at this time is left out, so DropRepeated will not touch it. The bars
// are held by pointer and must still exist then.
MetreChanges::MetreChanges(const std::vector<CSystem*>& bars)
{
    std::copy_if(bars.begin(), bars.end(), std::back_inserter(changing),
                 [](const CSystem* bar) { return bar->BeginsTimeSignature() && !RepeatsMetre(*bar); });
}

void MetreChanges::DropRepeated(CEditTransaction& transaction) const
{
    for (const CSystem* bar : changing) {
        // With 4/4, 3/4, 4/4, the last signature becomes a repetition once the 3/4 bars are gone,
        // and is deleted. The edit may have removed a signature too, hence the new check that one
        // begins here. After a barline that divides pieces, the repetition stays.
        if (bar->BeginsTimeSignature() && RepeatsMetre(*bar) && !DividesPieces(*bar->GetStartBarline()))
            bar->GetTimeSignature()->DeleteWithUndo(transaction);
    }
}

} // namespace vx
