#include "Score/Chunks/Spanners/AccelerandoChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

CAccelerandoChunkData::CAccelerandoChunkData(int32_t id, Kind kind)
    : CLongChunkData(tags::Accelerando, id), kind(kind), endValue(kind == Decelerando ? 35
                                                                  : kind == Ritenuto  ? 50
                                                                                      : 150)
{}

void CAccelerandoChunkData::SetValues(int32_t begin, int32_t end)
{
    beginValue = begin;
    endValue = end;
}

void CAccelerandoChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    height = stream.Read<int32_t>();
    kind = stream.Read<uint16_t>();
    beginValue = stream.Read<uint16_t>();
    endValue = stream.Read<uint16_t>();
    if (stream.GetVersion() >= 577)
        name = stream.ReadString();
}

void CAccelerandoChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int32_t>(height);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
    stream.Write<uint16_t>(static_cast<uint16_t>(beginValue));
    stream.Write<uint16_t>(static_cast<uint16_t>(endValue));
    stream.WriteString(name);
}

} // namespace vx
