#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiObject.h"

#include <cstdint>

namespace vx {

class CMidiInstrumentList;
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

    void LeaveList(); ///< the document plays it no more

    // The staff's voice that it plays; null and NoVoice for none
    CStaff* GetStaff() const { return staff; }
    int32_t GetVoice() const { return voice; }
    void SetStaffVoice(CStaff* newStaff, int32_t newVoice); ///< only stored: see CStaff::SetVoiceInstrument

    // Where it is heard
    int32_t GetPortIndex() const { return port; }
    void SetPortIndex(int32_t value) { port = value; }
    uint8_t GetChannel() const { return channel; }
    void SetChannel(uint8_t value) { channel = value; }
    bool HasFixedAssignment() const { return fixedAssignment; } ///< port and channel stay as they are
    void SetStateFlag(bool on) { fixedAssignment = on; }

    // How it sounds
    bool HasProgram() const { return program != StaffProgram; }
    int GetProgram() const; ///< its own, the staff's, or 0
    uint8_t GetProgramValue() const { return program; }
    void SetProgramValue(uint8_t value) { program = value; }
    bool HasTranspose() const { return transposition != StaffTransposition; }
    int GetTranspose() const;             ///< its own, the staff's, or 0
    void SetTranspose(int32_t semitones); ///< the staff's own value means: as the staff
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
    bool GetMute() const { return muted; } ///< its own switch, whoever plays solo
    void SetMute(bool on);                 ///< of all instruments on its port and channel
    bool IsSolo() const;
    void SetSolo(bool on);
    bool IsSilenced() const; ///< muted, or somebody else plays solo

    bool SameOutput(const CMidiInstrument& other) const { return channel == other.channel && port == other.port; }
    void CopySettings(const CMidiInstrument& other); ///< program, channel, port, transposition, fixed, drum

private:
    friend class CMidiInstrumentList;

    void TellChange();

    CMidiInstrumentList* list = nullptr;
    CStaff* staff = nullptr;
    int32_t voice = NoVoice;
    uint8_t program = StaffProgram;
    uint8_t channel = 0;
    int32_t port = 0;
    bool fixedAssignment = false;
    bool drum = false;
    int32_t transposition = StaffTransposition;
    int32_t pan = 64;
    int32_t volume = 100;
    bool muted = false;
    bool panSet = false;
    bool volumeSet = false;
    CString name;
};

} // namespace vx
