// Undoable edits of barlines and of the jumps that belong to them.

#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/EditTransaction.h"

namespace vx {

void CBarlineChunk::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    transaction.Run<COpBarlineParam>(*this, param, value);
}

void CBarlineChunk::SetEndingClosedWithUndo(CEditTransaction& transaction, bool on)
{
    transaction.Run<COpBarlineAltRepeatEnd>(*this, on);
    UpdateKindForEnding(transaction);
}

void CBarlineChunk::SetEndingNumbersWithUndo(CEditTransaction& transaction, uint32_t bits)
{
    transaction.Run<COpBarlineAltRepeatNum>(*this, bits);
    UpdateKindForEnding(transaction);
}

/// Repeat signs stay: it was the user who put them there.
void CBarlineChunk::UpdateKindForEnding(CEditTransaction& transaction)
{
    if (endingCloses && endingNumbers != 0)
        SetParamWithUndo(transaction, KindParam, OpensRepeat() ? EndAndStartRepeat : EndRepeat);
    else if (endingCloses && followingBar == nullptr && (kind == Single || kind == Double))
        SetParamWithUndo(transaction, KindParam, Final);
    else if (!endingCloses && endingNumbers != 0 && kind < StartRepeat)
        SetParamWithUndo(transaction, KindParam, Single);
}

void CBarlineChunk::CopyPropertiesTo(CBarlineChunk& target, CEditTransaction& transaction) const
{
    target.SetEndingClosedWithUndo(transaction, endingCloses);
    target.SetEndingNumbersWithUndo(transaction, endingNumbers);
    target.SetParamWithUndo(transaction, KindParam, static_cast<int32_t>(kind)); // The endings have changed it.
    for (const auto& jump : jumps)
        jump->CopyToBarline(target, transaction);
}

// Jumps

void CJumpChunk::SetHiddenWithUndo(CEditTransaction& transaction, bool on)
{
    const EditLevel level(transaction, undo::ShowOrHideElement);
    transaction.Run<COpHideJumpSymbol>(*this, on);
}

void CJumpChunk::CopyToBarline(CBarlineChunk& target, CEditTransaction& transaction) const
{
    const EditLevel level(transaction, undo::InsertJump);
    const int32_t copyId = transaction.NextObjectId();
    transaction.Run<COpJumpSymbolIns>(JumpPlace{ScoreIdPath::To(target), copyId, kind, 0});
    CJumpChunk& copy = *target.FindJump(copyId);
    copy.SetHiddenWithUndo(transaction, hidden);
    transaction.Run<COpJumpSymbolPos>(copy, std::pair(height, xOffset));
}

bool CJumpChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteJump);
    return transaction.Run<COpJumpSymbolDel>(*this);
}

} // namespace vx
