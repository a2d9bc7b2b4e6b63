#include "Score/Chunks/SimpleMeasureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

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
