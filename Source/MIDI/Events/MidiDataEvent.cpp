/*
 * Stores system messages and meta events as one body of bytes, both in files and in chunks, and
 * gives system messages their names. Reading and writing go through the virtual GetData and
 * SetData, so a class must keep these two exact opposites. CMidiSysCommon relies on this: its type
 * is put in front of its data on the way out and split off again on the way in.
 */
#include "MIDI/Events/MidiDataEvent.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Files/MidiFileBuffer.h"
#include "Score/Chunks/Midi/MidiChunk.h"

namespace vx {

namespace {

struct SystemMessageName
{
    int32_t status;
    TextId text;
};

constexpr SystemMessageName SystemMessageNames[] = {
    {0xF0, 20491}, {0xF1, 20493}, {0xF2, 20494}, {0xF3, 20495}, {0xF6, 20481}, {0xF7, 20482},
    {0xF8, 20498}, {0xFA, 20500}, {0xFB, 20501}, {0xFC, 20502}, {0xFE, 20504}, {0xFF, 20505},
};
constexpr TextId OtherSystemMessageName = 20496;

} // namespace

void CMidiDataEvent::WriteEvent(CMidiFileBuffer& file, ValueMode) const
{
    const MidiBytes body = GetData();
    file.WriteByte(GetKind());
    // The length counts the body alone, so a meta sub-type goes before it and is not included.
    if (GetKind() == status::Meta)
        file.WriteByte(GetSubType());
    file.WriteVarLen(static_cast<uint32_t>(body.size()));
    file.WriteBytes(body);
}

void CMidiDataEvent::WriteChunkData(MidiChunkData& data) const
{
    data.value1 = GetSubType();
    data.bytes = GetData();
}

// For CMidiSysCommon the bytes are enough, as its type leads them.
void CMidiDataEvent::ReadChunkData(const MidiChunkData& data) { SetData(data.bytes); }

// System messages

std::unique_ptr<CMidiTrackEvent> CMidiSysExEvent::CopyValues() const
{
    return std::make_unique<CMidiSysExEvent>(*this);
}

bool CMidiSysExEvent::SetData(MidiBytes body)
{
    data = std::move(body);
    return true;
}

CString CMidiSysExEvent::GetKindName() const
{
    for (const SystemMessageName& name : SystemMessageNames) {
        if (name.status == type)
            return StringTableText(name.text);
    }
    // A status that is not in the table, such as 0xF4, gets the shared name.
    return StringTableText(OtherSystemMessageName);
}

std::unique_ptr<CMidiTrackEvent> CMidiSysCommon::CopyValues() const { return std::make_unique<CMidiSysCommon>(*this); }

bool CMidiSysCommon::SetData(MidiBytes body)
{
    // A body of F2 10 20 gives type F2 and data 10 20. An empty body keeps the type and clears the
    // data.
    if (!body.empty()) {
        type = body.front();
        body.erase(body.begin());
    }
    return CMidiSysExEvent::SetData(std::move(body));
}

MidiBytes CMidiSysCommon::WithType(MidiBytes bytes) const
{
    bytes.insert(bytes.begin(), static_cast<uint8_t>(type));
    return bytes;
}

} // namespace vx
