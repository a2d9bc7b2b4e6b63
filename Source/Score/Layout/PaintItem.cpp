#include "Score/Layout/PaintItem.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Layout/StaffLine.h"

namespace vx {

void PaintItem::Set(int32_t newX, int32_t newY, int32_t moves, CChunk& element, int32_t handleKind)
{
    x = newX;
    y = newY;
    value = moves;
    kind = handleKind;
    chunk = &element;
    chunk->paintItems.Add(*this);
}

void PaintItem::Release() { list->Remove(*this); }

void PaintItem::Unlink()
{
    LeavePartner();
    if (chunk != nullptr)
        chunk->paintItems.Remove(*this);
    chunk = nullptr;
}

HandleKey PaintItem::GetKey() const { return {chunk->GetId(), value, kind}; }

void PaintItem::LinkPartner(PaintItem& other)
{
    LeavePartner();
    other.LeavePartner();
    partner = &other;
    other.partner = this;
}

void PaintItem::LeavePartner()
{
    if (partner != nullptr)
        partner->partner = nullptr;
    partner = nullptr;
}

PaintItem& PaintItemList::Add(int32_t x, int32_t y, int32_t moves, CChunk& chunk, int32_t kind)
{
    PaintItem& handle = Allocate();
    handle.Set(x, y, moves, chunk, kind);
    return handle;
}

} // namespace vx
