/*
 * Works out how far a hairpin reaches past its end marker, and stores its opening after the base
 * fields. The reach is the usual one unless the hairpin ends at the barline or is too short within
 * one measure.
 */
#include "Score/Chunks/Spanners/HairpinChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

int32_t CHairpinChunkData::GetEndExtension(int32_t glyphUnit) const
{
    const int32_t usual = CRelativeDynamicChunkData::GetEndExtension(glyphUnit);
    const CLongChunkEnd* start = GetStartMarker();
    const CLongChunkEnd* end = GetEndMarker();
    if (end != nullptr && end->GetPosition() >= MeasureWidth - 1) // It ends at the barline, not at a note.
        return -glyphUnit / 2;
    if (start == nullptr || end == nullptr || start->GetMeasure() == nullptr ||
        start->GetMeasure() != end->GetMeasure())
        return usual;
    // What is missing to a length of three units. With glyphUnit 100 and markers 120 apart it is
    // 180.
    const int32_t lacking = 3 * glyphUnit - (end->GetLinearX() - start->GetLinearX());
    if (lacking <= usual)
        return usual;
    int32_t room = lacking;
    for (const auto& chunk : end->GetMeasure()->GetChunks()) {
        const bool isSign = chunk->tag == tags::Dynamic || chunk->tag == StartMarkerTag(tag);
        // Leaves half a unit free before the next sign. If that stands 150 past the end, the 180
        // from above shrink to 150 - 50 = 100.
        if (isSign && chunk->GetPosition() > end->GetPosition())
            room = std::min(room, chunk->GetLinearX() - end->GetLinearX() - glyphUnit / 2);
    }
    // A sign close by can make the room small or negative, but the result never falls below the
    // usual extension.
    return std::max(room, usual);
}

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
