// What the pieces of all spanners have in common on the page: hit items, handles and dragging.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

// The extent is relative to x, and the extensions widen it for signs that reach past their
// markers. The left edge doubles as the anchor.
HitItem& CLongChunk::AddBand(HitItemList& items, int32_t x, int32_t unit, uint32_t flags, int32_t lower, int32_t upper)
{
    const int32_t left = x + extent.startX + GetStartExtension(unit);
    return items.Add(*this, left, lower, x + extent.endX + GetEndExtension(unit), upper, left, flags);
}

void CLongChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    if (!data.IsMeasureAnchored())
        return;
    // The extent comes as top and bottom, but AddBand takes the lower height first.
    const auto [top, bottom] = ExtentOfSign(data.tag, GetBasePitch());
    AddBand(items, x, unit, flags, bottom, top);
}

SpannerStretch CLongChunk::GetStretch(const HitItem& item) const
{
    const int32_t unit = item.GetStaffSpace();
    // What comes from the line before shows only behind the clef and the signatures.
    const bool opensLine = !IsFirstPiece() && GetMeasure() == &item.GetStaffLine().FirstMeasure();
    // An eighth of a staff space of the line shows before the content. The result is not allowed
    // below zero, which would uncover the piece before.
    const int32_t hidden = opensLine ? std::max(GetMeasure()->GetContentLeft() - unit / 8, 0) : 0;
    // What goes on in the next line ends at the barline, before the signatures that are announced behind it.
    const StaffLine& line = item.GetStaffLine();
    const bool leavesLine = !IsLastPiece() && GetMeasure() == &line.LastMeasure();
    const int32_t announced = leavesLine ? line.GetSystemLine().GetColumns().back().courtesyEnd : 0;
    // Start and end belong to the whole spanner and may lie far outside the item; the two clip
    // edges stay within it. An item from 1000 to 3000 with 2000 before it and 400 hidden starts at
    // -1000 and shows from 1400.
    return {item.left - GetLengthBefore(unit), std::min(item.left + hidden, item.right),
            std::max(item.right - announced, item.left), item.right + GetLengthAfter(unit)};
}

const HitItem& CLongChunk::GetOutermostInLine(const HitItem& item, bool first) const
{
    const auto& pieces = data.GetPieces();
    for (size_t i = 0; i < pieces.size(); ++i) {
        // Pieces in other lines have no item here and are passed over, so the first hit from the
        // chosen side is the outermost. With none found, the given item stands in.
        if (const HitItem* found = pieces[first ? i : pieces.size() - 1 - i]->FindHandleItem(&item.GetStaffLine()))
            return *found;
    }
    return item;
}

SpannerWord CLongChunk::GetWord(const HitItem& item, uint32_t drawFlags) const
{
    const bool showsItsReach = (drawFlags & (DrawWithHandles | DrawWithVoiceLines)) != 0;
    return {item.left, GetBasePitch(), static_cast<int>(drawFlags), showsItsReach, GetStretch(item)};
}

PaintItem& CLongChunk::AddHandle(PaintItemList& handles, int32_t x, int32_t height, int32_t kind)
{
    PaintItem& handle = handles.Add(x, height, PaintItem::Freely, *this, kind);
    handle.dragsAlongLine = true;
    return handle;
}

void CLongChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    // A spanner of one piece gets both handles, and a middle piece gets none. Either handle also
    // changes the height.
    if (IsFirstPiece())
        AddHandle(handles, item.left, GetBasePitch(), MovesStart | MovesHeight);
    if (IsLastPiece())
        AddHandle(handles, item.right, GetBasePitch(), MovesEnd | MovesHeight);
}

void CLongChunk::DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction)
{
    // This piece and its handle end when the marker leaves their bar.
    CLongChunkData& spanner = data;
    // Kind, line and unit are read before anything changes. Once a marker has moved, neither the
    // handle nor a member of this piece may be touched, which is why the data is reached through a
    // local reference.
    const int32_t kind = handle.kind;
    const StaffLine& line = handle.GetStaffLine();
    const int32_t unit = line.GetStaffSpace();

    if ((kind & MovesHeight) != 0)
        spanner.ChangeBasePitch(transaction, height);
    // AddBand added the extension to the edge that carries the handle, so it is taken off again to
    // find the marker's own place.
    if ((kind & MovesEnd) != 0 && spanner.GetEndMarker() != nullptr)
        spanner.GetEndMarker()->MoveToX(transaction, line, x - spanner.GetEndExtension(unit));
    else if ((kind & MovesStart) != 0 && spanner.GetStartMarker() != nullptr)
        spanner.GetStartMarker()->MoveToX(transaction, line, x - spanner.GetStartExtension(unit));
}

bool CLongChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // Insert is missing here, so a tool that only inserts is not taken by an existing spanner.
    return tool.picks || tool.TogglesHidden() ||
           tool.HasAny(editmode::Select | editmode::ChangeVoice | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && (tool.command == 0 || IsOwnCommand(tool.command)));
}

} // namespace vx
