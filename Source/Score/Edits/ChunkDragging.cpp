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

    // It belongs to the bar that its middle stands over, or its beginning when it is long. A letter belongs to a
    // barline, and to the bar behind it. At both ends of the line it may stick out.
    constexpr int32_t MostBefore = 2; // staff spaces
    const StaffLine& line = handle.GetStaffLine();
    const HitItem* item = FindHandleItem(&line);
    const int32_t most = MostBefore * line.GetStaffSpace();
    const int32_t toMiddle = item == nullptr ? 0 : (item->left + item->right) / 2 - item->anchor;
    const int32_t before = tag == tags::Rehearsal ? most : std::clamp(toMiddle, 0, most);
    const int32_t startOfBar = -line.XInMeasure(*GetMeasure(), 0).x;
    const auto [target, place] = line.MeasureAt(startOfBar + x + before, true);
    SetPitchWithUndo(transaction, height);
    MoveToMeasure(transaction, *target, target->PositionOfX(place - before));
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
