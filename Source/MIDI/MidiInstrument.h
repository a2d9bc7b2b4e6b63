#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiObject.h"

#include <cstdint>
#include <optional>
#include <utility>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiInstrumentList;
class CMidiTrack;
class CStaff;

/// One sound source of a document: a port, a channel and what is set on them. It plays one voice of a staff, and then
/// takes what it does not have itself from the staff's entry in the instrument table; or it stands alone.
///
/// The document's list and the staff hold it together. What is heard at once (transposition, pan, volume) is also told
/// through IScoreMidiLink, once the instrument is in a list.
class CMidiInstrument : public CMidiObject
{
public:
    static constexpr uint8_t StaffProgram = 255;
    static constexpr int32_t StaffTransposition = 100;
    static constexpr int32_t NoVoice = -1;

    CMidiInstrument() = default; ///< in no list
    CMidiInstrument(int32_t id, CMidiInstrumentList* list) : CMidiObject(id), list(list) {}
    ~CMidiInstrument() override { LeaveOutput(); }

    void LeaveList(); ///< the document plays it no more
    CMidiInstrumentList* GetList() const { return list; }
    CMidi* GetMidi() const; ///< null in no list

    // Who uses it. Only events count themselves.
    int GetEventCount() const { return eventCount; } ///< channel events, notes included
    int GetNoteCount() const { return noteCount; }
    void CountEvent(bool isNote, int change);
    void CountName(int change) { nameCount += change; } ///< an event that shows its name

    // The staff's voice that it plays; null and NoVoice for none
    CStaff* GetStaff() const { return staff; }
    int32_t GetVoice() const { return voice; }
    void SetStaffVoice(CStaff* newStaff, int32_t newVoice); ///< only stored: see CStaff::SetVoiceInstrument

    int GetVoiceOrChannel() const { return staff != nullptr ? voice : channel; }
    uint32_t GetColour() const; ///< in MIDI views

    // Where it is heard
    int32_t GetPortIndex() const { return port; }
    void SetPortIndex(int32_t value) { port = value; }
    uint8_t GetChannel() const { return channel; }
    void SetChannel(uint8_t value) { channel = value; }
    using PortAndChannel = std::pair<int32_t, uint8_t>;
    void LendChannel(PortAndChannel place); ///< for as long as events use it
    /// What a file keeps: a lent channel only while it is in use, so that an edit that is undone leaves no trace.
    PortAndChannel GetStoredChannel() const;
    bool HasFixedAssignment() const { return fixedAssignment; } ///< port and channel stay as they are
    void SetStateFlag(bool on) { fixedAssignment = on; }

    // How it sounds
    bool HasProgram() const { return program != StaffProgram; }
    int GetProgram() const; ///< its own, the staff's, or 0
    uint8_t GetProgramValue() const { return program; }
    void SetProgramValue(uint8_t value) { program = value; }
    int GetCurrentProgram() const; ///< where the music is playing: that of the last program change, or GetProgram
    void SetCurrentProgram(uint8_t value);
    bool HasTranspose() const { return transposition != StaffTransposition; }
    int GetTranspose() const;             ///< its own, the staff's, or 0
    void SetTranspose(int32_t semitones); ///< the staff's own value means: as the staff
    void
    SetOwnTranspose(int32_t value); ///< Also keeps the staff's value, as an undo needs that changes the staff next.
    bool IsDrum() const;
    void SetDrum(bool on) { drum = on; }
    CString GetName() const;              ///< the staff's, when there is one
    void SetName(const CString& newName); ///< also renames the staff

    // The mixer
    int32_t GetPan() const { return pan; }
    bool IsPanSet() const { return panSet; }
    void SetPan(int32_t value);
    int32_t GetVolume() const { return volume; }
    bool IsVolumeSet() const { return volumeSet; }
    void SetVolume(int32_t value);
    void ReleaseLevels() { panSet = volumeSet = false; } ///< what the music sets while it plays is heard again
    int32_t GetOwnPan() const { return ownPan; }         ///< whatever the music has set while it played
    int32_t GetOwnVolume() const { return ownVolume; }
    bool GetMute() const { return muted; }   ///< its own switch, whoever plays solo
    void SetMute(bool on);                   ///< of all instruments on its port and channel
    void SetOwnMute(bool on) { muted = on; } ///< while a new score has no channels yet
    bool IsSolo() const;
    void SetSolo(bool on);
    bool IsSilenced() const; ///< muted, or somebody else plays solo

    bool SameOutput(const CMidiInstrument& other) const { return channel == other.channel && port == other.port; }
    void CopySettings(const CMidiInstrument& other); ///< program, output, transposition, fixed, drum, mute

    // The output (MidiInstrumentOutput.cpp)
    bool IsRegistered() const { return registrations > 0; } ///< it holds its channel; see CMidiOutputManager
    void LeaveOutput();                                     ///< gives its channel up, and ends its preview
    struct ChannelState
    {
        uint8_t program;
        int32_t pan;
        int32_t volume;
        int32_t transposition;
    };
    void ReadFromOutput(const ChannelState& state); ///< takes over what is set on its channel
    /// Takes the pan, volume and program that its events on the track have set by that time, for playing from there.
    void ReadStateAt(const CMidiTrack& track, int32_t time);
    void SendSetup() const; ///< all that its channel needs before the first note
    void SendMixerState() const;
    void SendAllNotesOff() const;
    void SendSustainOff() const;

    // Edits (Operations/MidiInstrumentEdits.cpp)
    void SetProgramWithUndo(CEditTransaction& transaction, int newProgram);
    /// A MIDI file keeps programs only as events. That of a free instrument gets one when it has none.
    void StateProgramWithUndo(CEditTransaction& transaction);
    void MoveWithUndo(CEditTransaction& transaction, int newPort, int newChannel); ///< with all that it plays
    /// Sets a controller at a time on every track that uses the instrument.
    void SetControllerWithUndo(CEditTransaction& transaction, int32_t time, int32_t number, int32_t value);
    void DeleteWithUndo(CEditTransaction& transaction); ///< Events that use it stay, without an instrument.

private:
    friend class CMidiInstrumentList;
    friend class CMidiOutputManager; // keeps `registrations`

    void SendMessage(int32_t kind, int32_t first, int32_t second = 0) const;
    void SendCommand(uint32_t command, int32_t value) const;
    void TellChange();

    CMidiInstrumentList* list = nullptr;
    CStaff* staff = nullptr;
    int32_t voice = NoVoice;
    uint8_t program = StaffProgram;
    uint8_t currentProgram = StaffProgram;
    uint8_t channel = 0;
    int32_t port = 0;
    std::optional<PortAndChannel> beforeLending;
    bool fixedAssignment = false;
    bool drum = false;
    int32_t transposition = StaffTransposition;
    int32_t pan = 64;
    int32_t volume = 100;
    int32_t ownPan = 64;
    int32_t ownVolume = 100;
    bool muted = false;
    bool panSet = false;
    bool volumeSet = false;
    CString name;

    int eventCount = 0;
    int noteCount = 0;
    int nameCount = 0;
    int registrations = 0;
    bool changed = false; ///< it has come into use or gone out of use since the channels were last assigned
};

} // namespace vx
