/*
 * Reads and writes the bodies of MIDI elements. Each class first calls its base and then handles
 * its own fields, so a record grows from the general to the particular. Nothing in the record
 * labels the fields: each pair of methods must keep the same order and the same widths, or all
 * later values are read from the wrong place.
 */
#include "Score/Chunks/Midi/MidiChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

void CMidiChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    data.value1 = stream.Read<int32_t>();
    data.time = stream.Read<int32_t>();
    // The signed byte lets -1, no voice, survive storage. Values outside the range are pulled to
    // its nearest end: 7 becomes 3, and -5 becomes -1.
    data.voice = std::clamp<int>(stream.Read<int8_t>(), -1, 3);
}

void CMidiChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(data.value1);
    stream.Write<int32_t>(data.time);
    stream.Write<int8_t>(static_cast<int8_t>(data.voice));
}

void CMidiBytesChunk::ReadBody(CEnfInStream& stream)
{
    CMidiChunk::ReadBody(stream);
    data.bytes = stream.ReadByteVector();
}

void CMidiBytesChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMidiChunk::WriteBody(stream, markedOnly);
    stream.WriteData(data.bytes.data(), data.bytes.size());
}

void CPitchBendChunk::ReadBody(CEnfInStream& stream)
{
    CMidiChunk::ReadBody(stream);
    data.value2 = stream.Read<int32_t>();
}

void CPitchBendChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMidiChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(data.value2);
}

void CProgramChangeChunk::ReadBody(CEnfInStream& stream)
{
    CMidiChunk::ReadBody(stream);
    data.value2 = stream.Read<uint8_t>();
}

void CProgramChangeChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMidiChunk::WriteBody(stream, markedOnly);
    // Only the low eight bits are stored, so 300 would come back as 44.
    stream.Write<uint8_t>(static_cast<uint8_t>(data.value2));
}

void CChanPressureChunk::ReadBody(CEnfInStream& stream)
{
    CMidiChunk::ReadBody(stream);
    data.value3 = stream.Read<int32_t>();
}

void CChanPressureChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMidiChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(data.value3);
}

void CKeyPressureChunk::ReadBody(CEnfInStream& stream)
{
    CChanPressureChunk::ReadBody(stream);
    // Since the base has already read value3, value2 comes last here, whereas controller events
    // store value2 before value3.
    data.value2 = stream.Read<int32_t>();
}

void CKeyPressureChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CChanPressureChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(data.value2);
}

void CControlEvChunk::ReadBody(CEnfInStream& stream)
{
    CMidiChunk::ReadBody(stream);
    data.value2 = stream.Read<int32_t>();
    data.value3 = stream.Read<int32_t>();
}

void CControlEvChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMidiChunk::WriteBody(stream, markedOnly);
    // This order is the reverse of key pressure's, so the two classes cannot share a body.
    stream.Write<int32_t>(data.value2);
    stream.Write<int32_t>(data.value3);
}

} // namespace vx
