// Undoable edits of barlines and of the jumps that belong to them.

#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Movements.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"

#include <vector>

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

/// Four verses with the endings "1." and "2." have "1. 2. 3." and "4." instead, which players understand. Behind a
/// single ending the last verse goes on without one. Endings that say more than that stay as they are.
void CBarlineChunk::RepeatSectionWithUndo(CEditTransaction& transaction, int32_t count)
{
    const bool isChanged = count != repeatCount;
    SetParamWithUndo(transaction, RepeatCountParam, count);
    const std::vector<CBarlineChunk*> endings = FindEndingsOfSection();
    if (!isChanged || endings.empty() || endings.size() > 2 || (endings.front()->GetStartingEndings() & 1) == 0)
        return;
    const uint32_t lastPass = 1U << (count - 1), passesBefore = lastPass - 1;
    const uint32_t last = endings.back()->GetStartingEndings();
    const bool endsInOnePass = (last & (last - 1)) == 0;
    if (endings.size() == 2 && (!endsInOnePass || last < endings.front()->GetStartingEndings()))
        return;
    transaction.Run<COpBarlineAltRepeatNum>(*endings.front(), passesBefore);
    if (endings.size() == 2)
        transaction.Run<COpBarlineAltRepeatNum>(*endings.back(), lastPass);
}

/// Repeat signs stay: it was the user who put them there. So does the end of a piece before the title of the next one.
void CBarlineChunk::UpdateKindForEnding(CEditTransaction& transaction)
{
    if (endingCloses && endingNumbers != 0)
        SetParamWithUndo(transaction, KindParam, OpensRepeat() ? EndAndStartRepeat : EndRepeat);
    else if (endingCloses && followingBar == nullptr && (kind == Single || kind == Double))
        SetParamWithUndo(transaction, KindParam, Final);
    else if (!endingCloses && endingNumbers != 0 && kind < StartRepeat &&
             (followingBar == nullptr || !BeginsTitledPiece(*followingBar)))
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
