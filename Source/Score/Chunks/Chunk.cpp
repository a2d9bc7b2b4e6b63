#include "Score/Chunks/Chunk.h"

#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CChunk::Write(CEnfOutStream& stream, bool markedOnly) const
{
    stream.BeginRecord(tag, GetId());
    WriteBody(stream, markedOnly);
    stream.EndRecord();
    WriteTrailer(stream, markedOnly);
}

} // namespace vx
