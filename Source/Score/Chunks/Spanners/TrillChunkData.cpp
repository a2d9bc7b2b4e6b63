/*
 * Keeps a trill's speed, upper accidental, voice and height, and moves them to and from the score
 * file. The two setters here refresh the trill after storing, so a change shows. Reading follows
 * the order of writing field by field, and a field that an older file lacks keeps its initial
 * value.
 */
#include "Score/Chunks/Spanners/TrillChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"

namespace vx {

// Only the speed comes from the program's settings; the other fields start from the initial values
// in the header.
CTrillChunkData::CTrillChunkData(int32_t id)
    : CLongChunkData(tags::Trill, id), speed(static_cast<uint16_t>(ProgramSettings().GetInt(app_setting::TrillRate)))
{}

void CTrillChunkData::SetSpeed(uint16_t value)
{
    speed = value;
    Refresh();
}

void CTrillChunkData::SetAccidental(uint8_t value)
{
    accidental = value;
    Refresh();
}

// Both markers must be there and stand in measures, since they are dereferenced unchecked. An end
// in another measure always gives a line; within one measure it takes more than two nominal
// clearances.
bool CTrillChunkData::HasLine() const
{
    const CLongChunkEnd &start = *GetStartMarker(), &end = *GetEndMarker();
    const CMeasure& measure = *start.GetMeasure();
    return end.GetMeasure() != &measure || end.GetPosition() - start.GetPosition() > 2 * measure.GetNominalClearance();
}

void CTrillChunkData::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    CLongChunkData::ReadBody(stream);
    // Each field is read only from the version that brought it in, because reading one that is
    // absent would shift all that follows.
    if (version >= 529)
        voice = ReadVoice(stream);
    speed = stream.Read<uint16_t>();
    if (version >= 520)
        accidental = stream.Read<uint8_t>();
    if (version >= 529)
        height = LimitHeight(stream.Read<int32_t>());
}

void CTrillChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    // Writes all 16 bits, though GetSpeed returns just the low six, so the upper bits survive a
    // save.
    stream.Write<uint16_t>(speed);
    stream.Write<uint8_t>(accidental);
    stream.Write<int32_t>(height);
}

} // namespace vx
