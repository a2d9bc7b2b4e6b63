// What the mouse does to the elements of a measure, as far as they all share it.

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

void CMeasureChunk::DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction)
{
    if (handle.kind == PaintItem::PositionHandle)
        SetPositionWithUndo(transaction, CheckPosition(std::clamp(measure->PositionOfX(x), 0, MeasureWidth)));
    else if (handle.kind == PaintItem::LyricsHandle)
        handle.GetStaffLine().FirstMeasure().SetParamWithUndo(transaction, CMeasure::BasePosition, height);
}

void CMeasureSimplePosChunk::DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction)
{
    if (handle.kind != PaintItem::SymbolHandle)
        return;

    // It goes on by one bar at a time, and may stick out at both ends of the line.
    const StaffLine& line = handle.GetStaffLine();
    CMeasure* target = GetMeasure();
    int32_t newPosition = target->PositionOfX(x);
    if (newPosition < 0 && target != &line.FirstMeasure() && target->GetPrevSystemMeasure() != nullptr) {
        target = target->GetPrevSystemMeasure();
        newPosition = (newPosition % MeasureWidth + MeasureWidth) % MeasureWidth;
    }
    else if (newPosition > MeasureWidth && target != &line.LastMeasure() && target->GetNextSystemMeasure() != nullptr) {
        target = target->GetNextSystemMeasure();
        newPosition = (newPosition - 1) % MeasureWidth + 1;
    }
    SetPitchWithUndo(transaction, height);
    MoveToMeasure(transaction, *target, newPosition);
}

bool CMeasureChunk::AlignWith(CEditTransaction& transaction, CMeasureChunk& other)
{
    const int32_t mine = CheckPosition(other.position);
    if (mine == other.position) {
        SetPositionWithUndo(transaction, mine);
        return true;
    }
    const int32_t theirs = other.CheckPosition(mine);
    if (theirs != mine && CheckPosition(theirs) != theirs)
        return false;
    other.SetPositionWithUndo(transaction, theirs);
    SetPositionWithUndo(transaction, theirs);
    return true;
}

} // namespace vx
