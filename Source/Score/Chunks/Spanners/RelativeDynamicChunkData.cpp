#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"

namespace vx {

CRelativeDynamicChunkData::CRelativeDynamicChunkData(RecordTag tag, int32_t id, int32_t kind, int32_t height)
    : CLongChunkData(tag, id), kind(kind), height(height), beginPermill(kind == Diminuendo ? 1300 : 700),
      endPermill(kind == Diminuendo ? 700 : 1300)
{}

void CRelativeDynamicChunkData::SetPermills(int32_t begin, int32_t end)
{
    beginPermill = begin;
    endPermill = end;
}

void CRelativeDynamicChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    if (stream.GetVersion() >= 524)
        voice = ReadVoice(stream);
    kind = stream.Read<int32_t>();
    height = stream.Read<int32_t>();
    for (int32_t* permill : {&beginPermill, &endPermill}) {
        if (stream.GetVersion() >= 586)
            *permill = stream.Read<uint16_t>();
        else
            *permill = stream.Read<uint8_t>() * 1000 / CNoteBaseChunk::DefaultVelocity;
    }
}

void CRelativeDynamicChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<int32_t>(kind);
    stream.Write<int32_t>(height);
    stream.Write<uint16_t>(static_cast<uint16_t>(beginPermill));
    stream.Write<uint16_t>(static_cast<uint16_t>(endPermill));
}

} // namespace vx
