#include "Score/Chunks/Notes/NoteChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"

namespace vx {

CNoteChunk::~CNoteChunk()
{
    for (CTieChunkData* tie : {incomingTie, outgoingTie}) {
        if (tie != nullptr)
            tie->RemoveNote(*this);
    }
    for (CGlissChunkData* glissando : {incomingGlissando, outgoingGlissando}) {
        if (glissando != nullptr)
            glissando->RemoveNote(*this);
    }
}

void CNoteChunk::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    SetLink(OwnerLink, stream.Read<int32_t>());
    position = stream.Read<int32_t>();
    accidental = stream.Read<uint8_t>();
    diatonicStep = stream.Read<int8_t>();
    alteration = stream.Read<int8_t>();
    if (version >= 579)
        storedKey = stream.Read<uint8_t>();
    stream.ReadIntArray(); // its ties and glissandi, which name their notes themselves
    velocity = stream.Read<uint8_t>();
    headKind = stream.Read<uint8_t>();
    recogRect.Read(stream);
}

void CNoteChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    const auto writeId = [&](const CScoreObject* object) {
        stream.Write<int32_t>(object == nullptr ? 0 : object->GetId());
    };
    writeId(GetStem());
    stream.Write<int32_t>(position);
    stream.Write<uint8_t>(accidental);
    stream.Write<int8_t>(diatonicStep);
    stream.Write<int8_t>(alteration);
    stream.Write<uint8_t>(storedKey);
    stream.Write<uint16_t>(4);
    writeId(incomingTie);
    writeId(outgoingTie);
    writeId(incomingGlissando);
    writeId(outgoingGlissando);
    stream.Write<uint8_t>(static_cast<uint8_t>(velocity));
    stream.Write<uint8_t>(headKind);
    recogRect.Write(stream);
}

} // namespace vx
