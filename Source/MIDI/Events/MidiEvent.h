#pragma once

#include "MIDI/Events/MidiTrackEvent.h"

namespace vx {

/// An event that is sent on a channel. Its instrument says on which, and on which port.
class CMidiEvent : public CMidiTrackEvent
{
public:
    ~CMidiEvent() override;

    CMidiInstrument* GetInstrument() const override { return instrument; }
    void SetInstrument(CMidiInstrument* newInstrument) override { BindInstrument(newInstrument); }
    /// The voice on a track of a score, else the channel; -1 without an instrument.
    virtual int GetChannel() const;

    /// Takes the data bytes of its message.
    virtual void ReadData(int32_t first, int32_t second) = 0;
    int GetDataByteCount() const;
    /// Files have no transposition of their own: they get the key as it sounds.
    int32_t GetSoundingKey(int32_t key) const;

    int GetMessageCount() const override { return 1; }
    uint32_t GetStatus(int message = 1) const override;
    void WriteEvent(CMidiFileBuffer& file, ValueMode mode) const override;

    MidiParamInfo DescribeParam(int number) const override;
    int32_t GetParamValue(int number, ValueMode mode) const override;
    void SetParamWithUndo(CEditTransaction& transaction, int number, int32_t value, ValueMode mode) override;

    // Edits (Operations/MidiEventEdits.cpp)
    virtual void SetVoice(CEditTransaction& transaction, int voice); ///< of an event that is derived from the score
    void SetChannelWithUndo(CEditTransaction& transaction, int channel);
    void RefreshInstrument(CEditTransaction& transaction) override;

protected:
    using CMidiTrackEvent::CMidiTrackEvent;
    CMidiEvent(const CMidiEvent& other) : CMidiTrackEvent(other) {}

    void BindInstrument(CMidiInstrument* newInstrument);
    void OnAttached() override;
    void OnDetached(CMidiMeasure& former) override;

    virtual uint32_t GetFileMessage(int message, ValueMode) const { return GetMessage(message); }
    static void WriteMessage(CMidiFileBuffer& file, uint32_t message, int dataBytes);

private:
    void CountUse(CMidiTrack* track, int change);

    CMidiInstrument* instrument = nullptr;
};

} // namespace vx
