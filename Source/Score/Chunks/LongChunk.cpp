#include "Score/Chunks/LongChunk.h"

#include "Score/Chunks/LongChunkData.h"

namespace vx {

CLongChunk::CLongChunk(CLongChunkData& data, RecordTag tag) : CMeasureChunk(data.GetId(), tag), data(data)
{
    SetPosition(0x7FFF); // behind everything but what stands at the very end of the measure
}

bool CLongChunk::IsHidden() const { return data.IsHidden(); }

void CLongChunk::SetHidden(bool on) { data.SetHidden(on); }

} // namespace vx
