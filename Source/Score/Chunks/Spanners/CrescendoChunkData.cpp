/*
 * Adds one string to the stored form of a relative dynamic, written after the base fields and read
 * only from version 577 on.
 */
#include "Score/Chunks/Spanners/CrescendoChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CCrescendoChunkData::ReadBody(CEnfInStream& stream)
{
    CRelativeDynamicChunkData::ReadBody(stream);
    if (stream.GetVersion() >= 577)
        name = stream.ReadString();
}

void CCrescendoChunkData::WriteBody(CEnfOutStream& stream) const
{
    CRelativeDynamicChunkData::WriteBody(stream);
    stream.WriteString(name);
}

} // namespace vx
