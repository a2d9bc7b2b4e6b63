/*
 * Handles what elements share: letting go of their layout items, finding an item by staff line,
 * and writing records.
 */
#include "Score/Chunks/Chunk.h"

#include "Framework/IO/EnfOutStream.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"

namespace vx {

CChunk::~CChunk()
{
    // The loop ends only because Release takes the item out of this list.
    while (HitItem* item = hitItems.GetFirst())
        item->Release();
    while (PaintItem* item = paintItems.GetFirst())
        item->Release();
}

HitItem* CChunk::GetFirstHandleItem() const { return hitItems.GetFirst(); }

HitItem* CChunk::FindHandleItem(const StaffLine* staffLine) const
{
    for (HitItem* item : hitItems) {
        if (staffLine == nullptr || &item->GetStaffLine() == staffLine)
            return item;
    }
    return nullptr;
}

void CChunk::Write(CEnfOutStream& stream, bool markedOnly) const
{
    stream.BeginRecord(tag, GetId());
    WriteBody(stream, markedOnly);
    stream.EndRecord();
    // Owned records come after EndRecord, so they follow this record instead of nesting in it.
    WriteTrailer(stream, markedOnly);
}

} // namespace vx
