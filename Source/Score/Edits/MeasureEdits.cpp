// Undoable edits of measures.

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MeasureOperations.h"
#include "Score/Staff.h"

namespace vx {

void CMeasure::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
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
    if (withoutLines)
        return;
    target.SetParamWithUndo(transaction, LineCount, params[LineCount]);
    target.SetParamWithUndo(transaction, TopLinePosition, params[TopLinePosition]);
    if (!withVisibility)
        return;
    target.SetVisibleWithUndo(transaction, visible);
    if (repeatLast)
        target.SetRepeatLastWithUndo(transaction, true);
}

void CMeasure::ClearWithUndo(CEditTransaction& transaction, bool hide)
{
    while (!chunks.empty())
        chunks.front()->DeleteWithUndo(transaction);
    if (repeatLast)
        SetRepeatLastWithUndo(transaction, false);
    if (hide)
        SetVisibleWithUndo(transaction, false);
}

} // namespace vx
