// The hit item, the handles and the looks of an arpeggio.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

namespace {

// Draws an arpeggio as one line through a chain of linked chunks, and lets it be hit and dragged.
// Each member adds a hit item left of its chord, placed by the widest member of the chain so that
// all stand in one column. Only the outer ends of the chain get handles, and dragging one sets the
// range of its member through the transaction.
enum ArpeggioHandle : int32_t
{
    TopHandle,
    BottomHandle
};

constexpr int32_t GapToChord = 2; // quarters of a head's width

} // namespace

int32_t CArpeggioChunk::GetChainLeftExtent() const
{
    int32_t widest = 0;
    for (const CArpeggioChunk* member : GetChain())
        widest = std::max(widest, member->verticalEvent->GetLeftExtra());
    // Counted in quarters of a head's width, like the gap; AddHandleRects turns the sum into a
    // distance.
    return GapToChord + widest;
}

void CArpeggioChunk::AddHandleRects(HitItemList& items, int32_t eventX, int32_t unit)
{
    const int32_t headWidth = HeadWidth(unit, false);
    const int32_t right = eventX - headWidth * GetChainLeftExtent() / HeadQuarters;
    const Range shown = GetShownRange();
    // The item reaches one step past the range at both ends: a range from 8 down to 0 covers the
    // steps 9 to -1.
    items.Add(*this, right - headWidth, (shown.top + 1) * HeightOfStep, right, (shown.bottom - 1) * HeightOfStep,
              right);
}

void CArpeggioChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    const int32_t x = (item.left + item.right) / 2;
    // A member with a neighbour above has no free top end, as the line runs on there; the same
    // holds below.
    if (upper == nullptr)
        handles.Add(x, GetShownRange().top * HeightOfStep, PaintItem::Vertically, *this, TopHandle);
    if (lower == nullptr)
        handles.Add(x, GetShownRange().bottom * HeightOfStep, PaintItem::Vertically, *this, BottomHandle);
}

void CArpeggioChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    // The division truncates, so a height between two steps goes to the one nearer to zero.
    const int32_t position = height / HeightOfStep;
    // An end dragged past the other takes it along: with a range from 8 to 0, the top dragged to
    // -2 leaves -2 to -2.
    if (handle.kind == TopHandle)
        SetRangeWithUndo(transaction, position, std::min(bottom, position));
    else
        SetRangeWithUndo(transaction, std::max(top, position), position);
}

void CArpeggioChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const
{
    // The chain is one line, between the outer members whose staves are shown.
    std::vector<const HitItem*> shown;
    for (const CArpeggioChunk* member : GetChain()) {
        if (const HitItem* own = member->GetFirstHandleItem())
            shown.push_back(own);
    }
    const bool isRedrawnAlone = withChildren;
    // In a normal pass the last shown member draws for all, so the line appears once; a redraw
    // with children may start from any member.
    if (shown.empty() || (shown.back() != &item && !isRedrawnAlone))
        return;
    const HitItem& highest = *shown.front();
    const HitItem& lowest = *shown.back();
    const ChunkColour colour(context, shown.size() > 1 ? drawFlags | DrawActive : drawFlags);
    DrawArpeggio(context, lowest.anchor, &highest.GetStaffLine(), highest.bottom, &lowest.GetStaffLine(), lowest.top,
                 static_cast<const CArpeggioChunk&>(lowest.GetChunk()).kind == WithArrow);
}

bool CArpeggioChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && (tool.command == 0 || tool.command == GetCommandId()));
}

} // namespace vx
