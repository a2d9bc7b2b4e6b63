/*
 * Stores an octave line as the common spanner record, then kind, voice and height. Both methods
 * must keep this order and these sizes, and the voice has one signed byte.
 */
#include "Score/Chunks/Spanners/All8ChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CAll8ChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    kind = stream.Read<uint16_t>();
    voice = ReadVoice(stream);
    height = stream.Read<int32_t>();
}

void CAll8ChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<int32_t>(height);
}

} // namespace vx
