// Undoable edits that all elements of measures share.

#include "Score/Chunks/PasteAssociations.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/SystemManager.h"

namespace vx {

// Returns what running the move returns, so callers can tell how it went.
bool CMeasureChunk::SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition)
{
    return transaction.Run<COpMeasureChunkMove>(*this, newPosition);
}

// Keeps the position within the bar. For the measure that it is already in, no operation is run.
void CMeasureChunk::ChangeMeasure(CEditTransaction& transaction, CMeasure& target)
{
    if (&target != measure)
        transaction.Run<COpMeasureChunkMove>(*this, target, position);
}

void CMeasureChunk::MoveToMeasure(CEditTransaction& transaction, CMeasure& target, int32_t newPosition)
{
    transaction.Run<COpMeasureChunkMove>(*this, target, newPosition);
}

void CMeasureChunk::SetHiddenWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideChunk>(*this, on);
}

bool CMeasureChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    // A vertical event holds further elements. Their links are cut while CollectInto can still
    // reach them, that is, before the event itself goes.
    if (tag == tags::VerticalEvent) {
        ScoreObjectList contents;
        CollectInto(contents);
        CutLinksWithUndo(transaction, contents);
    }
    return transaction.Run<COpMeasureChunkDel>(*this);
}

void CMeasureSimplePosChunk::SetPitchWithUndo(CEditTransaction& transaction, int32_t newHeight)
{
    transaction.Run<COpMeasureChunkSimplePosPitch>(*this, newHeight);
}

// Returns nullptr for a tag outside the five below. InsertChunk takes position before kind, the
// reverse of the order here, and as both are int32_t the compiler would not notice a swap.
CSimpleMeasureChunk* CSimpleMeasureChunk::InsertWithUndo(CEditTransaction& transaction, CMeasure& measure,
                                                         RecordTag tag, int32_t kind, int32_t position)
{
    // The cast below is unchecked, so a tag may stand in this list only if InsertChunk creates a
    // CSimpleMeasureChunk for it.
    const bool isSimple = tag == tags::Breath || tag == tags::Dynamic || tag == tags::Expression ||
                          tag == tags::Pedal || tag == tags::TempoSymbol;
    return isSimple ? static_cast<CSimpleMeasureChunk*>(InsertChunk(transaction, measure, tag, position, kind))
                    : nullptr;
}

void CSimpleMeasureChunk::SetNameWithUndo(CEditTransaction& transaction, const CString& text)
{
    transaction.Run<COpMeasureChunkSetUncommonName>(*this, text);
}

bool CSimpleMeasureChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteSymbol);
    return CMeasureSimplePosChunk::DeleteWithUndo(transaction);
}

// The copy is made from tag, kind and position alone; height, name and hidden state follow as
// operations of their own in the same transaction.
CMeasureChunk* CSimpleMeasureChunk::PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                                              CPasteAssociationsMap& pasted) const
{
    CSimpleMeasureChunk* copy = InsertWithUndo(transaction, target, tag, kind, newPosition);
    // Happens for a tag that InsertWithUndo does not take. Nothing has been added to the
    // associations by then.
    if (copy == nullptr)
        return nullptr;
    // The key is the id of the original, so that whatever refers to it can be led to the copy.
    pasted.AddAssociation(GetId(), *copy);
    copy->SetPitchWithUndo(transaction, GetPitch());
    if (copy->GetName() != GetName())
        copy->SetNameWithUndo(transaction, GetName());
    // Only the hidden state needs a step; a visible original leaves the copy as it was inserted.
    if (IsHidden())
        copy->SetHiddenWithUndo(transaction, true);
    return copy;
}

} // namespace vx
