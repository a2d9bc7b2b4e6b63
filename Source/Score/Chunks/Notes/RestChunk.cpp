#include "Score/Chunks/Notes/RestChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CRestChunk::ReadBody(CEnfInStream& stream)
{
    CDurationChunk::ReadBody(stream);
    notePosition = stream.Read<int32_t>();
}

void CRestChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(notePosition);
}

} // namespace vx
