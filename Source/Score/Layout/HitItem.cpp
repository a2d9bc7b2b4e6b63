/*
 * Keeps the rectangles by which elements on the page are found, and passes actions on them to
 * their elements. Item and element know each other: Set enters the item in the element's list, and
 * Unlink takes it out and clears the pointer. The methods that pass on to the element need that
 * pointer, so they must not be called after Unlink.
 */
#include "Score/Layout/HitItem.h"

#include "Score/Chunks/Chunk.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

void HitItem::Set(CChunk& element, int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t anchorX)
{
    left = std::min(x1, x2);
    top = std::min(y1, y2);
    right = std::max(x1, x2);
    bottom = std::max(y1, y2);
    anchor = anchorX;
    chunk = &element;
    chunk->hitItems.Add(*this);
}

void HitItem::Include(const HitItem& other)
{
    left = std::min(left, other.left);
    top = std::min(top, other.top);
    right = std::max(right, other.right);
    bottom = std::max(bottom, other.bottom);
}

void HitItem::Release() { list->Remove(*this); }

void HitItem::Unlink()
{
    if (chunk != nullptr)
        chunk->hitItems.Remove(*this);
    chunk = nullptr;
}

int32_t HitItem::GetStaffSpace() const { return GetStaffLine().GetStaffSpace(); }

int64_t HitItem::GetArea() const
{
    // Each side is cut to 65535, so 100000 by 10 counts as 655350. The product can exceed 32 bits,
    // hence int64_t.
    constexpr int64_t LongestSide = 0xFFFF;
    return std::min(int64_t{right} - left, LongestSide) * std::min(int64_t{bottom} - top, LongestSide);
}

bool HitItem::Contains(int32_t x, const HeightOnPage& height) const { return Intersects(x, x, height, height); }

bool HitItem::Intersects(int32_t fromX, int32_t toX, const HeightOnPage& lowest, const HeightOnPage& highest) const
{
    // Each edge may be counted from another staff, so the heights are converted to its own
    // reference before comparing. Edges that just touch count as well.
    return left <= toX && fromX <= right && top <= highest.LikeThat(top) && lowest.LikeThat(bottom) <= bottom;
}

void HitItem::AddChunkHandles(PaintItemList& handles) const
{
    // Barlines of an ossia get no handles.
    if (chunk->tag != tags::Barline || !GetStaffLine().IsOssia())
        chunk->AddDisplayItems(handles, *this);
}

void HitItem::HighlightChunk() const { chunk->Highlight(); }

void HitItem::UnhighlightChunk() const { chunk->Unhighlight(); }

bool HitItem::IsCommandEnabled(const ToolQuery& tool) const { return chunk->IsCommandEnabled(*this, tool); }

HitItem& HitItemList::Add(CChunk& chunk, int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t anchor, uint32_t flags)
{
    HitItem& item = Allocate();
    item.Set(chunk, x1, y1, x2, y2, anchor);
    item.flags = flags;
    return item;
}

bool HitItemList::Shows(const CChunk& chunk) const
{
    return !chunk.IsHidden() || GetStaffLine().GetSystemLine().GetPart().GetScore()->ShowsHiddenElements();
}

} // namespace vx
