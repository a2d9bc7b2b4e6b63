/*
 * Stores an element's own height and hidden flag behind the fields of the base class, and offers
 * one freely movable handle at that height.
 */
#include "Score/Chunks/MeasureSimplePosChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/ScoreUnits.h"

namespace vx {

void CMeasureSimplePosChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    handles.Add(item.anchor, height, PaintItem::Freely, *this, PaintItem::SymbolHandle);
}

void CMeasureSimplePosChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    height = CompleteHeight(stream.Read<int32_t>());
    // Older streams hold no flag here; reading one would take bytes that belong to what follows,
    // so the default stays.
    if (stream.GetVersion() >= 582)
        hidden = stream.Read<bool>();
}

void CMeasureSimplePosChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(height);
    stream.Write<bool>(hidden);
}

} // namespace vx
