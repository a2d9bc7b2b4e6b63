#pragma once

#include "MIDI/Events/MidiTrackEvent.h"

namespace vx {

/// An event that is a block of bytes in a file and goes to no channel: a system message or a meta event.
class CMidiDataEvent : public CMidiTrackEvent
{
public:
    /// Its body: what follows the length in a file.
    virtual MidiBytes GetData() const = 0;
    /// Returns false, and nothing changes, when the bytes are too few.
    virtual bool SetData(MidiBytes body) = 0;

    // The bytes as the user sees and edits them, for classes whose value has the form MidiParamInfo::Bytes or Text
    virtual MidiBytes GetEditedBytes() const { return GetData(); }
    virtual void SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes);

    void SetDataWithUndo(CEditTransaction& transaction, const MidiBytes& body);

    void WriteEvent(CMidiFileBuffer& file, ValueMode mode) const override;
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

protected:
    using CMidiTrackEvent::CMidiTrackEvent;
};

/// A message for one make of device. It is kept and written to files, but not played.
class CMidiSysExEvent : public CMidiDataEvent
{
public:
    explicit CMidiSysExEvent(int32_t id) : CMidiSysExEvent(id, status::SysEx, status::SysEx) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetSubType() const override { return type; }
    uint32_t GetStatus(int /*message*/ = 1) const override { return type; }
    MidiBytes GetData() const override { return data; }
    bool SetData(MidiBytes body) override;
    MidiBytes GetEditedBytes() const override { return data; }

    CString GetKindName() const override;
    MidiParamInfo DescribeParam(int number) const override;
    RecordTag GetChunkTag() const override { return tags::SysExEvent; }

protected:
    CMidiSysExEvent(int32_t id, int32_t statusKind, int32_t type) : CMidiDataEvent(id, statusKind), type(type) {}

    int32_t type;
    MidiBytes data;
};

/// Any other system message. Its body begins with its real status, which is its sub-type.
class CMidiSysCommon : public CMidiSysExEvent
{
public:
    CMidiSysCommon(int32_t id, int32_t realStatus) : CMidiSysExEvent(id, status::SysCommon, realStatus) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    MidiBytes GetData() const override { return WithType(data); }
    bool SetData(MidiBytes body) override;
    void SetEditedBytesWithUndo(CEditTransaction& transaction, const MidiBytes& bytes) override;

private:
    MidiBytes WithType(MidiBytes bytes) const;
};

} // namespace vx
