/*
 * Ties one piece of a spanner to its measure. Selection, visibility, voice and deletion are passed
 * on to the spanner, so they act on the whole of it and not on one piece. The extent is the
 * piece's own, while the extensions come from the spanner and count on its outer pieces.
 */
#include "Score/Chunks/Spanners/LongChunk.h"

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"

namespace vx {

CLongChunk::CLongChunk(CLongChunkData& data, CMeasure& measure)
    : CMeasureChunk(data.GetId(), PieceTag(data.tag)), data(data)
{
    CMeasureChunk::SetMeasure(&measure);
    SetPosition(MeasureWidth - 1);
    measure.AddPiece(*this);
}

// Uses the measure that the constructor set, so the measure has to outlive its pieces.
CLongChunk::~CLongChunk() { GetMeasure()->RemovePiece(*this); }

bool CLongChunk::IsFirstPiece() const { return data.GetFirstPiece() == this; }

bool CLongChunk::IsLastPiece() const { return data.GetLastPiece() == this; }

int32_t CLongChunk::GetBasePitch() const { return data.GetBasePitch(); }

int32_t CLongChunk::GetStartExtension(int32_t glyphUnit) const
{
    return IsFirstPiece() ? data.GetStartExtension(glyphUnit) : 0;
}

int32_t CLongChunk::GetEndExtension(int32_t glyphUnit) const
{
    return IsLastPiece() ? data.GetEndExtension(glyphUnit) : 0;
}

int32_t CLongChunk::GetLengthBefore(int32_t glyphUnit) const
{
    // The start extension is an offset in x, so a negative one makes the spanner longer. With 500
    // before this piece and an extension of -20, the drawn length before it is 520. The first
    // piece draws the extension itself and must not count it again.
    return extent.lengthBefore - (IsFirstPiece() ? 0 : data.GetStartExtension(glyphUnit));
}

int32_t CLongChunk::GetLengthAfter(int32_t glyphUnit) const
{
    // Here a positive extension adds length: 300 after this piece and an extension of 30 make 330.
    return extent.lengthAfter + (IsLastPiece() ? 0 : data.GetEndExtension(glyphUnit));
}

bool CLongChunk::IsSelected() const { return data.IsSelected(); }

void CLongChunk::Select() { data.Select(); }

void CLongChunk::Deselect() { data.Deselect(); }

bool CLongChunk::IsHidden() const { return data.IsHidden(); }

void CLongChunk::SetHidden(bool on) { data.SetHidden(on); }

int CLongChunk::GetVoice() const { return data.GetVoice(); }

void CLongChunk::ChangeVoice(CEditTransaction& transaction, int voice) { data.ChangeVoice(transaction, voice); }

bool CLongChunk::DeleteWithUndo(CEditTransaction& transaction) { return data.DeleteWithUndo(transaction); }

} // namespace vx
