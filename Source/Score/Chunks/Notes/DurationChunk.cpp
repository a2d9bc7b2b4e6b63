#include "Score/Chunks/Notes/DurationChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"

#include <algorithm>

namespace vx {

CDurationChunk::~CDurationChunk()
{
    if (beam != nullptr)
        beam->RemoveStem(*this);
}

CMeasure* CDurationChunk::GetMeasure() const
{
    return verticalEvent == nullptr ? nullptr : verticalEvent->GetMeasure();
}

void CDurationChunk::SetVoiceSlot(CVerticalEventChunk* event, int newVoice)
{
    verticalEvent = event;
    voice = newVoice;
}

void CDurationChunk::SetDuration(int32_t code, int32_t dotCount)
{
    durationCode = code;
    dots = std::clamp(dotCount, 0, MostDots);
}

void CDurationChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    stream.Read<int8_t>(); // its voice: the event has it at that place
    permanentVoice = std::clamp<int>(stream.Read<int8_t>(), -1, CVerticalEventChunk::VoiceCount - 1);
    const int32_t code = stream.Read<uint16_t>();
    SetDuration(code, stream.Read<uint8_t>());
    layoutOrder = stream.Read<uint8_t>();
    fermata = stream.Read<int8_t>();
    playback = stream.Read<uint8_t>();
    hidden = stream.Read<bool>();
    recogRect.Read(stream);
}

void CDurationChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<int32_t>(verticalEvent->GetId());
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<int8_t>(static_cast<int8_t>(permanentVoice));
    stream.Write<uint16_t>(static_cast<uint16_t>(durationCode));
    stream.Write<uint8_t>(static_cast<uint8_t>(dots));
    stream.Write<uint8_t>(layoutOrder);
    stream.Write<int8_t>(fermata);
    stream.Write<uint8_t>(playback);
    stream.Write<bool>(hidden);
    recogRect.Write(stream);
}

} // namespace vx
