#include "Score/Chunks/Spanners/SlurChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/ScoreUnits.h"

namespace vx {

CSlurChunkData::CSlurChunkData(int32_t id) : CArcChunkData(tags::Slur, id)
{
    constexpr int32_t AboveTheStaff = HeightAt(10);
    points = {{{0, AboveTheStaff}, {600, 375}, {600, 375}, {0, AboveTheStaff}}};
}

void CSlurChunkData::ReadBody(CEnfInStream& stream)
{
    CArcChunkData::ReadBody(stream);
    for (CPoint* end : {&points.front(), &points.back()})
        end->y = CompleteHeight(end->y);
    voice = ReadVoice(stream);
    extension = stream.Read<uint8_t>();
    flag = stream.Read<bool>();
}

void CSlurChunkData::WriteBody(CEnfOutStream& stream) const
{
    CArcChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<uint8_t>(extension);
    stream.Write<bool>(flag);
}

} // namespace vx
