#pragma once

#include "MIDI/Events/MidiDataEvent.h"

#include <array>

/// The meta events other than texts. In each InsertWithUndo the result is null when the event is refused.
namespace vx {

class ITempoChange;

CString GetMetaTypeName(int32_t type);

class CMidiMetaEvent : public CMidiDataEvent
{
public:
    int32_t GetSubType() const override { return type; }
    CString GetKindName() const override { return GetMetaTypeName(type); }
    RecordTag GetChunkTag() const override { return tags::MetaEvent; }

protected:
    CMidiMetaEvent(int32_t id, int32_t type) : CMidiDataEvent(id, status::Meta), type(type) {}

    /// What is played for a message with a negative number: the last event of this type before this one, or this one.
    const CMidiMetaEvent& GetPlayedEvent(int message) const;

private:
    int32_t type;
};

/// A meta event of a type that means nothing to the program.
class CMidiMetaData : public CMidiMetaEvent
{
public:
    CMidiMetaData(int32_t id, int32_t metaType) : CMidiMetaEvent(id, metaType) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    static CMidiMetaData* InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                         int32_t offset, const MidiBytes& body);

    MidiBytes GetData() const override { return data; }
    bool SetData(MidiBytes body) override;
    MidiParamInfo DescribeParam(int number) const override;

private:
    MidiBytes data;
};

/// The end of a track. The track keeps it behind its last event.
class CMidiMetaEOT : public CMidiMetaEvent
{
public:
    explicit CMidiMetaEOT(int32_t id) : CMidiMetaEvent(id, meta::EndOfTrack) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    MidiBytes GetData() const override { return {}; }
    bool SetData(MidiBytes) override { return true; }
    MidiParamInfo DescribeParam(int number) const override;
    bool IsPinned() const override;
    RecordTag GetChunkTag() const override { return 0; }

    CMidiTrackEvent* CopyToMeasure(CEditTransaction&, CMidiMeasure&, int32_t) const override { return nullptr; }

private:
    void OnAttached() override;
    void OnDetached(CMidiMeasure& former) override;
};

class CMidiMetaKeySignature : public CMidiMetaEvent
{
public:
    static constexpr int MostSharps = 7;
    enum Mode
    {
        Major,
        Minor
    };

    explicit CMidiMetaKeySignature(int32_t id, int sharps = 0, int newMode = Major);
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    static CMidiMetaKeySignature* InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                                 int sharps, int newMode);

    int GetKey() const { return key; } ///< sharps above 0, flats below
    void SetKey(int sharps);
    int GetMode() const { return mode; }
    void SetMode(int newMode);
    /// A score has no mode, so only the event keeps it.
    void SetKeyWithUndo(CEditTransaction& transaction, int sharps, int newMode);
    void SetModeWithUndo(CEditTransaction& transaction, int newMode);

    MidiBytes GetData() const override { return {static_cast<uint8_t>(key), static_cast<uint8_t>(mode)}; }
    bool SetData(MidiBytes body) override;
    RecordTag GetChunkTag() const override { return 0; }

    int GetParamCount() const override { return param::Data2 + 1; }
    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode valueMode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode valueMode) override;
    bool IsPinned() const override { return IsDerived(); }

    void DeleteWithUndo(CEditTransaction& transaction) override;
    CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const override;

private:
    int key = 0;
    int mode = Major;
};

/// A sequence number, a channel prefix or a port.
class CMidiMetaNumber : public CMidiMetaEvent
{
public:
    CMidiMetaNumber(int32_t id, int32_t metaType, int32_t number = 0) : CMidiMetaEvent(id, metaType), number(number) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    static CMidiMetaNumber* InsertWithUndo(CEditTransaction& transaction, int32_t metaType, CMidiMeasure& measure,
                                           int32_t offset, int32_t value);

    int32_t GetValue() const { return number; }
    void SetValueWithUndo(CEditTransaction& transaction, int32_t value);

    MidiBytes GetData() const override;
    bool SetData(MidiBytes body) override;

    MidiParamInfo DescribeParam(int paramNumber) const override;
    int32_t GetParamValue(int paramNumber, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int paramNumber, int32_t value, ValueMode mode) override;

private:
    int GetByteCount() const;

    int32_t number;
};

/// The time of day, or of a film, at which the track begins.
class CMidiMetaSMPTE : public CMidiMetaEvent
{
public:
    using Offset = std::array<uint8_t, 5>; ///< hours, minutes, seconds, frames, hundredths of a frame

    explicit CMidiMetaSMPTE(int32_t id, const Offset& start = {}) : CMidiMetaEvent(id, meta::SmpteOffset), start(start)
    {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    static CMidiMetaSMPTE* InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                          const Offset& value);

    const Offset& GetOffset() const { return start; }
    void SetOffsetWithUndo(CEditTransaction& transaction, const Offset& value);

    MidiBytes GetData() const override { return {start.begin(), start.end()}; }
    bool SetData(MidiBytes body) override;

    int GetParamCount() const override { return param::Data5 + 1; }
    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

private:
    Offset start;
};

class CMidiTempo : public CMidiMetaEvent
{
public:
    static constexpr int32_t DefaultMicroseconds = 500000;
    static constexpr int32_t MostMicroseconds = 0xFFFFFF; ///< files and the sequencer have three bytes for it

    explicit CMidiTempo(int32_t id, int32_t value = DefaultMicroseconds);
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    /// A score gets a hidden metronome mark.
    static CMidiTempo* InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure, int32_t offset,
                                      int32_t value);

    int32_t GetMicroseconds() const { return microseconds; } ///< of a quarter note
    void SetMicroseconds(int32_t value);
    int32_t GetBpm() const { return MicrosecondsToBpm(microseconds); }
    void SetBpm(int32_t quarters) { SetMicroseconds(BpmToMicroseconds(quarters)); }
    void SetTempoWithUndo(CEditTransaction& transaction, int32_t value); ///< in microseconds
    ITempoChange* GetTempoChange() const; ///< the mark of the score that it follows; null for none

    bool IsConductorEvent() const override { return true; }
    int GetMessageCount() const override { return 1; }
    uint32_t GetMessage(int message) const override;
    MidiBytes GetData() const override;
    bool SetData(MidiBytes body) override;
    RecordTag GetChunkTag() const override { return 0; }

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;
    bool IsPinned() const override; ///< the score's default tempo

    CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const override;

private:
    void OnDetached(CMidiMeasure& former) override;

    int32_t microseconds = DefaultMicroseconds;
};

/// States the metre of its bar, and always stands at the start of it. The values belong to the bar. When the event is
/// moved or deleted, its bars go back to the metre before them, as they would in the saved file.
class CMidiTimeSignature : public CMidiMetaEvent
{
public:
    explicit CMidiTimeSignature(int32_t id) : CMidiMetaEvent(id, meta::TimeSignature) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;
    static CMidiTimeSignature* InsertWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                              const MidiMetre& metre);

    /// The metre of a body of four bytes. It fails for a numerator of 0 and for a denominator beyond 128.
    static bool DecodeMetre(const MidiBytes& body, MidiMetre& metre);
    static constexpr size_t BodySize = 4;

    MidiMetre GetSignature() const; ///< A copy keeps the metre of its original until it is put into a bar.
    void SetSignatureWithUndo(CEditTransaction& transaction, const MidiMetre& metre);

    bool IsConductorEvent() const override { return true; }
    void SetTimeOffsets(int32_t, int32_t) override {}
    int GetMessageCount() const override { return 1; }
    uint32_t GetMessage(int message) const override;
    MidiBytes GetData() const override;
    bool SetData(MidiBytes body) override;
    RecordTag GetChunkTag() const override { return 0; }

    int GetParamCount() const override { return param::Data4 + 1; }
    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;
    bool IsPinned() const override { return IsDerived(); }
    bool CanEditParam(int number) const override;

    /// Goes to the bar that holds this time now, and takes the place of a time signature that stands there.
    void SetAbsoluteTime(CEditTransaction& transaction, int32_t time) override;
    void DeleteWithUndo(CEditTransaction& transaction) override;
    CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const override;

private:
    MidiMetre metreOutsideBar;
};

} // namespace vx
