#pragma once

#include "Score/Chunks/MeasureChunk.h"

#include <vector>

namespace vx {

/// What a MIDI event in the score holds. Which values mean something depends on its kind.
struct MidiChunkData
{
    int32_t time = 0; ///< In duration units from the start of the measure.
    int voice = -1;   ///< A voice of the staff, 0 to 3, or -1 for none.
    int32_t value1 = 0;
    int32_t value2 = 0;
    int32_t value3 = 0;
    std::vector<uint8_t> bytes;
};

/// A MIDI event that has no notation of its own, so that it is saved and moves with the music.
class CMidiChunk : public CMeasureChunk
{
public:
    using CMeasureChunk::CMeasureChunk;

    const MidiChunkData& GetEventData() const { return data; }
    void SetEventData(const MidiChunkData& newData) { data = newData; }

    // Edits: Edits/MidiChunkEdits.cpp
    static constexpr size_t MostBytes = 65000; ///< A record of a score file cannot hold much more.
    /// Returns null for a tag that is no MIDI event's, and for too many bytes.
    static CMidiChunk* Insert(CEditTransaction& transaction, CMeasure& measure, RecordTag kind,
                              const MidiChunkData& values);
    /// Returns false, and changes nothing, for too many bytes.
    bool SetEventDataWithUndo(CEditTransaction& transaction, const MidiChunkData& newData);
    void MoveToTime(CEditTransaction& transaction, CMeasure& target, int32_t time) override;
    void ChangeVoice(CEditTransaction& transaction, int voice) override;

    int32_t GetTime() const override { return data.time; }
    bool CountsWithNotes() const override { return false; }
    int GetVoice() const override { return data.voice; }
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

    MidiChunkData data;
};

/// An event that is a block of bytes; value 1 says what kind of event it is.
class CMidiBytesChunk : public CMidiChunk
{
public:
    CMidiBytesChunk(int32_t id, RecordTag tag, int32_t subkind) : CMidiChunk(id, tag) { data.value1 = subkind; }

    int32_t GetSubkind() const override { return data.value1; }
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

/// A meta event: the name of a track, a marker and other texts. Value 1 is its type.
class CMetaEvChunk : public CMidiBytesChunk
{
public:
    static constexpr int32_t TrackName = 3;

    explicit CMetaEvChunk(int32_t id, int32_t type = 0) : CMidiBytesChunk(id, tags::MetaEvent, type) {}
};

/// A message for one make of device, or a system-common one. Value 1 is its status byte.
class CSysExEvChunk : public CMidiBytesChunk
{
public:
    explicit CSysExEvChunk(int32_t id, int32_t status = 0) : CMidiBytesChunk(id, tags::SysExEvent, status) {}
};

/// Value 2 is the bend.
class CPitchBendChunk : public CMidiChunk
{
public:
    explicit CPitchBendChunk(int32_t id) : CMidiChunk(id, tags::PitchBend) {}

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

/// Value 2 is the program.
class CProgramChangeChunk : public CMidiChunk
{
public:
    explicit CProgramChangeChunk(int32_t id) : CMidiChunk(id, tags::ProgramChange) {}

    // On the page, for the screen only: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

/// Value 3 is the pressure.
class CChanPressureChunk : public CMidiChunk
{
public:
    explicit CChanPressureChunk(int32_t id, RecordTag tag = tags::ChannelPressure) : CMidiChunk(id, tag) {}

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

/// Value 2 is the key, value 3 the pressure.
class CKeyPressureChunk : public CChanPressureChunk
{
public:
    explicit CKeyPressureChunk(int32_t id) : CChanPressureChunk(id, tags::KeyPressure) {}

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

/// Value 2 is the controller, value 3 its value.
class CControlEvChunk : public CMidiChunk
{
public:
    explicit CControlEvChunk(int32_t id) : CMidiChunk(id, tags::ControlEvent) {}

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

} // namespace vx
