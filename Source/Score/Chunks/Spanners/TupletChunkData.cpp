#include "Score/Chunks/Spanners/TupletChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void CTupletChunkData::SetRatio(int actual, int normal, const CString& newText)
{
    const bool isRatio = actual > 0 && normal > 0; // anything else makes a triplet
    actualCount = isRatio ? actual : 3;
    normalCount = isRatio ? normal : 2;
    text = newText;
}

void CTupletChunkData::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    CLongChunkData::ReadBody(stream);
    if (version >= 524)
        voice = ReadVoice(stream);
    const int normal = stream.Read<uint16_t>();
    const int actual = stream.Read<uint16_t>();
    SetRatio(actual, normal, stream.ReadString());
    if (version >= 514) {
        startHeight = stream.Read<int32_t>();
        endHeight = stream.Read<int32_t>();
    }
}

void CTupletChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<uint16_t>(static_cast<uint16_t>(normalCount));
    stream.Write<uint16_t>(static_cast<uint16_t>(actualCount));
    stream.WriteString(text);
    stream.Write<int32_t>(startHeight);
    stream.Write<int32_t>(endHeight);
}

} // namespace vx
