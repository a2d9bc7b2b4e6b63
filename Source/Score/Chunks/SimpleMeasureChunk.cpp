/*
 * Gives single signs their clickable area and stores their kind after the position. The width
 * comes from the derived class through UpdateWidth and is not part of the record written here.
 */
#include "Score/Chunks/SimpleMeasureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/SignTable.h"

namespace vx {

void CSimpleMeasureChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    const int32_t anchor = x + GetLinearX();
    const auto [top, bottom] = ExtentOfSign(tag, GetPitch());
    // With the anchor at 100, a unit of 8 and a width of 5, it reaches from 96 to 140.
    items.Add(*this, anchor - unit / 2, bottom, anchor + unit * width, top, anchor);
}

void CSimpleMeasureChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    kind = stream.Read<uint16_t>();
}

void CSimpleMeasureChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
}

} // namespace vx
