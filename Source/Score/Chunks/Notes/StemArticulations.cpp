#include "Score/Chunks/Notes/StemArticulations.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

bool StemArticulations::HasMarkAbove() const
{
    return std::min({staccato, accent, softAccent, turn, tenuto, mordent, invertedMordent, bowing}) < 0 ||
           sforzato != 0;
}

bool StemArticulations::HasMarkBelow() const
{
    return std::max({staccato, accent, softAccent, turn, tenuto, mordent, invertedMordent}) > 0;
}

void StemArticulations::Read(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    for (int8_t* side : {&staccato, &accent, &softAccent, &turn, &tenuto, &mordent, &invertedMordent})
        *side = stream.Read<int8_t>();
    tremoloStrokes = stream.Read<uint8_t>();
    bowing = stream.Read<int8_t>();
    if (version >= 513)
        sforzato = stream.Read<uint8_t>();
    accentPercent = stream.Read<uint8_t>();
    staccatoPercent = stream.Read<uint8_t>();
    tenutoPercent = stream.Read<uint8_t>();
    if (version >= 517) {
        upperAccidental = stream.Read<uint8_t>();
        lowerAccidental = stream.Read<uint8_t>();
    }
}

void StemArticulations::Write(CEnfOutStream& stream) const
{
    for (const int8_t side : {staccato, accent, softAccent, turn, tenuto, mordent, invertedMordent})
        stream.Write<int8_t>(side);
    stream.Write<uint8_t>(tremoloStrokes);
    stream.Write<int8_t>(bowing);
    stream.Write<uint8_t>(sforzato);
    stream.Write<uint8_t>(accentPercent);
    stream.Write<uint8_t>(staccatoPercent);
    stream.Write<uint8_t>(tenutoPercent);
    stream.Write<uint8_t>(upperAccidental);
    stream.Write<uint8_t>(lowerAccidental);
}

} // namespace vx
