#include "Score/Chunks/Spanners/HairpinChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CHairpinChunkData::ReadBody(CEnfInStream& stream)
{
    CRelativeDynamicChunkData::ReadBody(stream);
    opening = ReadDistance(stream);
}

void CHairpinChunkData::WriteBody(CEnfOutStream& stream) const
{
    CRelativeDynamicChunkData::WriteBody(stream);
    stream.Write<int32_t>(opening);
}

} // namespace vx
