/*
 * Declares the channel events that carry plain values: pressure for a channel or a key,
 * controllers, pitch bends and program changes. Each can be filled from the two data bytes of a
 * message by ReadData, or from a score file's record by ReadChunkData, and gives its message back
 * through GetMessage. The plain setters change only the event; their partners that take a
 * transaction are for edits that can be undone. Values are kept in the form that suits editing,
 * such as a bend around 0, and are turned into data bytes only when a message is asked for.
 */
#pragma once

#include "MIDI/Events/MidiEvent.h"

/// The channel events other than notes. In each class's Insert function the time is an offset in the measure, and the
/// result is null when the event is refused.
namespace vx {

class CMeasureChunk;

// Also the base of CMidiKeyPressure, which shares the pressure but has other data bytes. A class
// derived from it must override whatever depends on their order, as well as CopyValues, or its
// copies would be plain channel pressures.
class CMidiChannelPressure : public CMidiEvent
{
public:
    explicit CMidiChannelPressure(int32_t id) : CMidiEvent(id, status::ChannelPressure) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetPressure() const { return pressure; }
    // Values from files and devices come through here too, so pressure stays within a data byte.
    void SetPressure(int32_t value) { pressure = ClampMidiData(value); }
    void SetPressureWithUndo(CEditTransaction& transaction, int32_t value);

    // This message has a single data byte, so the second is ignored.
    void ReadData(int32_t first, int32_t) override { SetPressure(first); }
    uint32_t GetMessage(int message) const override { return PackMessage(GetStatus(message), pressure); }

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    RecordTag GetChunkTag() const override { return tags::ChannelPressure; }
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

protected:
    // Lets a derived class pass its own status; the public constructor always sets that of channel
    // pressure.
    CMidiChannelPressure(int32_t id, int32_t statusKind) : CMidiEvent(id, statusKind) {}

private:
    int32_t pressure = 0;
};

// Adds a key to the inherited pressure. The key is the first data byte and the pressure the
// second, whereas in the base class the pressure comes first.
class CMidiKeyPressure : public CMidiChannelPressure
{
public:
    explicit CMidiKeyPressure(int32_t id) : CMidiChannelPressure(id, status::KeyPressure) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetKey() const { return key; }
    void SetKey(int32_t value) { key = ClampMidiData(value); }
    void SetKeyWithUndo(CEditTransaction& transaction, int32_t value);

    void ReadData(int32_t first, int32_t second) override;
    // Sends the key as it is stored; GetFileMessage below replaces it by the sounding key.
    uint32_t GetMessage(int message) const override { return PackMessage(GetStatus(message), key, GetPressure()); }

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    RecordTag GetChunkTag() const override { return tags::KeyPressure; }
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

private:
    uint32_t GetFileMessage(int message, ValueMode mode) const override;

    int32_t key = 0;
};

struct ControllerValue
{
    // While it is -1 no controller is chosen, and the value counts as one of seven bits.
    int32_t controller = -1;
    int32_t value = 0;       ///< fourteen bits for controllers 0 to 31, seven for the others
    bool hasLowByte = false; ///< the low seven of the fourteen were read or set, and are sent in a second message

    bool operator==(const ControllerValue& other) const
    {
        // The flag counts as well: a low byte of 0 that is now sent leaves the value as it was,
        // but adds a message.
        return controller == other.controller && value == other.value && hasLowByte == other.hasLowByte;
    }
};

// A controller from 0 to 31 has a value of fourteen bits and may need two messages, one for each
// half; the others have seven bits and one message. SetValue, SetLowBits and the reading functions
// all go through SetControl, which keeps the value and the flag in line with the controller.
class CMidiControlEvent : public CMidiEvent
{
public:
    explicit CMidiControlEvent(int32_t id) : CMidiEvent(id, status::ControlChange) {}
    // Leaves out the link, so a copy does not belong to the pedal sign of its original. A new
    // member has to be added here by hand, or copies will lack it.
    CMidiControlEvent(const CMidiControlEvent& other) : CMidiEvent(other), control(other.control) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetController() const { return control.controller; }
    // The lower bound matters, since a new event still has controller -1.
    bool IsFourteenBit() const { return control.controller >= 0 && control.controller < controller::FirstLowByte; }
    int32_t GetValue() const { return control.value; }
    // For controller 7 with the value 12805 this is 100; the remaining 5 goes into the second
    // message.
    int32_t GetDataByte() const { return IsFourteenBit() ? control.value >> 7 : control.value; } ///< the high bits
    ControllerValue GetControl() const { return control; }
    void SetControl(ControllerValue newControl); ///< cuts the value to the controller's bits
    // Passes the flag on, so an event that once had a low byte keeps its second message, even if
    // the new value is 12800 with low bits of 0.
    void SetValue(int32_t value) { SetControl({control.controller, value, control.hasLowByte}); }
    void SetLowBits(int32_t bits);
    void SetControlWithUndo(CEditTransaction& transaction, int32_t number, int32_t value);

    /// A pedal sign of a score sends several controllers, even on other staves of its bar. So they are not its
    /// partners, but know it by its id and by their number among those of their track.
    struct Link
    {
        // 0 means no link; GetLinkedChunk then returns null without searching.
        int32_t chunkId = 0;
        int index = -1;
    };
    Link link;
    CMeasureChunk* GetLinkedChunk() const; ///< null when it has no link, or the sign is gone

    int32_t GetSubType() const override { return control.controller; }
    void ReadData(int32_t first, int32_t second) override;
    // Can change with each SetControl, so a count should not be kept across a change of the value
    // or the controller.
    int GetMessageCount() const override { return control.hasLowByte ? 2 : 1; }
    uint32_t GetMessage(int message) const override;

    // Parameters are numbered from 0, so the count is the highest number plus one. It depends on
    // the controller: changing from 7 to 64 takes the last parameter away.
    int GetParamCount() const override { return (IsFourteenBit() ? param::Data2 : param::Data1) + 1; }
    CString GetKindName() const override;
    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    bool IsPinned() const override;
    bool CanEditParam(int number) const override;

    void SetAbsoluteTime(CEditTransaction& transaction, int32_t time) override;
    void DeleteWithUndo(CEditTransaction& transaction) override;

    RecordTag GetChunkTag() const override { return tags::ControlEvent; }
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

private:
    uint32_t GetFileMessage(int message, ValueMode mode) const override;
    void ChangeWithUndo(CEditTransaction& transaction, const ControllerValue& newControl);

    ControllerValue control;
};

// The bend counts from 0, which is no bend, down to -8192 and up to 8191. Only ReadData and
// GetMessage deal with the sent form, which is higher by Centre.
class CMidiPitchBend : public CMidiEvent
{
public:
    static constexpr int32_t Centre = 8192; ///< as it is sent; the value counts from there

    explicit CMidiPitchBend(int32_t id) : CMidiEvent(id, status::PitchBend) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetValue() const { return bend; }
    void SetValue(int32_t value);
    void SetValueWithUndo(CEditTransaction& transaction, int32_t value);

    // The second byte has the high bits: 0 and 64 give 64 * 128 - 8192 = 0, and 127 twice gives
    // 8191.
    void ReadData(int32_t first, int32_t second) override { SetValue(second * 128 + first - Centre); }
    uint32_t GetMessage(int message) const override;

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    RecordTag GetChunkTag() const override { return tags::PitchBend; }
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

private:
    int32_t bend = 0;
};

/// It has a program of its own, or follows its instrument: then it sends whatever program that has.
class CMidiProgramChange : public CMidiEvent
{
public:
    explicit CMidiProgramChange(int32_t id) : CMidiEvent(id, status::ProgramChange) {}
    std::unique_ptr<CMidiTrackEvent> CopyValues() const override;

    int32_t GetProgram() const;                                            ///< what it sends
    int32_t GetOwnProgram() const { return program; }                      ///< even while it follows its instrument
    // While the event follows an instrument, this has no effect on what is sent; the value waits
    // until it no longer does.
    void SetProgram(int32_t value) { program = ClampMidiData(value); }     ///< its own
    void SetProgramWithUndo(CEditTransaction& transaction, int32_t value); ///< its own, or that of its instrument
    bool FollowsInstrument() const { return followsInstrument; }
    // Leaves the own program alone, so turning this off brings back the one that was set before.
    void SetFollowsInstrument(bool on) { followsInstrument = on; }

    CString GetText() const override;
    void ReadData(int32_t first, int32_t) override { SetProgram(first); }
    // Asks for the program each time, so a change at the instrument is heard without touching the
    // event.
    uint32_t GetMessage(int message) const override { return PackMessage(GetStatus(message), GetProgram()); }

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;
    bool IsPinned() const override; ///< one of those that a track of a score begins with

    void RefreshInstrument(CEditTransaction& transaction) override;
    CMidiTrackEvent* CopyToMeasure(CEditTransaction& transaction, CMidiMeasure& target, int32_t offset) const override;

    RecordTag GetChunkTag() const override { return tags::ProgramChange; }
    void WriteChunkData(MidiChunkData& data) const override;
    void ReadChunkData(const MidiChunkData& data) override;

private:
    void OnDetached(CMidiMeasure& former) override;

    // Also what a following event sends as long as it has no instrument.
    int32_t program = 0;
    bool followsInstrument = false;
};

CString GetControllerName(int32_t number);

CMidiChannelPressure* InsertMidiChannelPressureWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                        CMidiInstrument* instrument, int32_t time, int32_t pressure);
// The pressure comes before the key here, but after it in ReadData and in the message. Both are
// plain integers, so the compiler does not notice when they are exchanged.
CMidiKeyPressure* InsertMidiKeyPressureWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                CMidiInstrument* instrument, int32_t time, int32_t pressure,
                                                int32_t key);
CMidiControlEvent* InsertMidiControlEventWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                  CMidiInstrument* instrument, int32_t time, int32_t number,
                                                  int32_t value);
CMidiPitchBend* InsertMidiPitchBendWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                            CMidiInstrument* instrument, int32_t time, int32_t value);
CMidiProgramChange* InsertMidiProgramChangeWithUndo(CEditTransaction& transaction, CMidiMeasure& measure,
                                                    CMidiInstrument* instrument, int32_t time, bool follows,
                                                    int32_t program);

} // namespace vx
