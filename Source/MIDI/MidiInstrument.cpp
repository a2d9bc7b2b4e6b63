/*
 * Resolves what an instrument sounds like from its own values and, where these hold a marker for
 * "as the staff", from the staff's entry in the instrument table. Setters store a value first,
 * then announce it through the list's link, and most pass it to the output only while the
 * instrument is registered. Mute and solo work across the list, by port and channel.
 */
#include "MIDI/MidiInstrument.h"

#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiSettings.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"

#include <tuple>

namespace vx {

void CMidiInstrument::LeaveList()
{
    if (list != nullptr)
        list->Delete(*this);
}

CMidi* CMidiInstrument::GetMidi() const { return list == nullptr ? nullptr : list->GetMidi(); }

void CMidiInstrument::CountEvent(bool isNote, int change)
{
    // Must run before the counts change. It catches a step away from zero or back to it: 0 to 1
    // and 1 to 0 set the flag, 2 to 1 does not. Once set, it stays set here.
    changed = changed || eventCount == 0 || eventCount + change == 0;
    eventCount += change;
    noteCount += isNote ? change : 0;
}

uint32_t CMidiInstrument::GetColour() const
{
    enum Colouring
    {
        ByVoice = 1,
        ByInstrument = 2,
        ColouringMask = 3
    };
    if (staff == nullptr)
        return GetChannelColour(channel);
    switch (ProgramSettings().GetDword(app_setting::VoiceColourMode) & ColouringMask) {
    case ByVoice:
        return GetVoiceColour(voice);
    case ByInstrument:
        return staff->GetInstrumentEntry().colour;
    default:
        return 0;
    }
}

void CMidiInstrument::SetStaffVoice(CStaff* newStaff, int32_t newVoice)
{
    staff = newStaff;
    voice = newVoice;
}

int CMidiInstrument::GetProgram() const
{
    if (HasProgram())
        return program;
    return staff == nullptr ? 0 : staff->GetInstrumentEntry().program;
}

int CMidiInstrument::GetCurrentProgram() const
{
    return currentProgram != StaffProgram ? currentProgram : GetProgram();
}

void CMidiInstrument::SetCurrentProgram(uint8_t value)
{
    currentProgram = value;
    TellChange();
    // Sends the resolved program, since the stored value may be StaffProgram, which stands for the
    // instrument's own or the staff's.
    GetMidiOutputManager().SetChannelProgram(GetCurrentProgram(), *this);
}

int CMidiInstrument::GetTranspose() const
{
    if (HasTranspose())
        return transposition;
    return staff == nullptr ? 0 : staff->GetInstrumentEntry().transposition;
}

void CMidiInstrument::SetTranspose(int32_t semitones)
{
    // A value equal to the staff's is stored as the marker, so it follows later changes of the
    // staff's entry. With a staff at -2, setting -2 stores 100, and GetTranspose still returns -2.
    const bool asStaff = staff != nullptr && staff->GetInstrumentEntry().transposition == semitones;
    SetOwnTranspose(asStaff ? StaffTransposition : semitones);
}

void CMidiInstrument::SetOwnTranspose(int32_t value)
{
    transposition = value;
    TellChange();
    if (IsRegistered())
        GetMidiOutputManager().SetChannelTranspose(GetTranspose(), *this);
}

bool CMidiInstrument::IsDrum() const { return staff == nullptr ? drum : staff->GetInstrumentEntry().percussion; }

CString CMidiInstrument::GetName() const { return staff == nullptr ? name : GetNameForLists(*staff); }

void CMidiInstrument::SetName(const CString& newName)
{
    // Kept even with a staff, though GetName uses it only when there is none.
    name = newName;
    if (staff != nullptr && staff->GetName() != newName)
        staff->SetName(newName);
}

// The mixer

void CMidiInstrument::SetPan(int32_t value)
{
    pan = ownPan = value;
    panSet = true;
    TellChange();
    if (IsRegistered())
        GetMidiOutputManager().SetChannelPan(value, *this);
}

void CMidiInstrument::SetVolume(int32_t value)
{
    volume = ownVolume = value;
    volumeSet = true;
    TellChange();
    if (IsRegistered())
        GetMidiOutputManager().SetChannelVolume(value, *this);
}

void CMidiInstrument::SetMute(bool on)
{
    muted = on;
    if (list == nullptr)
        return;
    // Instruments that share an output share the switch; without a list only this one changes.
    for (const auto& other : list->GetInstruments()) {
        if (SameOutput(*other))
            other->muted = on;
    }
}

bool CMidiInstrument::IsSolo() const
{
    // The list holds one solo instrument, but all others on its port and channel count as solo
    // too.
    return list != nullptr && list->GetSolo() != nullptr && SameOutput(*list->GetSolo());
}

void CMidiInstrument::SetSolo(bool on)
{
    // Switching off works only for an instrument that is solo, or it would end the solo of
    // another.
    if (list != nullptr && (on || IsSolo()))
        list->SetSolo(on ? this : nullptr);
}

// A solo overrules the mute switches: a muted instrument is heard while it is solo itself.
bool CMidiInstrument::IsSilenced() const { return list != nullptr && list->GetSolo() != nullptr ? !IsSolo() : muted; }

void CMidiInstrument::LendChannel(PortAndChannel place)
{
    // Only the first loan records the old place. Lent from channel 3 to 5 and then to 7, it still
    // remembers 3. This must precede the assignment below, which overwrites port and channel.
    beforeLending = beforeLending.value_or(PortAndChannel(port, channel));
    std::tie(port, channel) = place;
}

CMidiInstrument::PortAndChannel CMidiInstrument::GetStoredChannel() const
{
    return beforeLending && eventCount == 0 && !fixedAssignment ? *beforeLending : PortAndChannel(port, channel);
}

// Writes the fields directly, so neither the link nor the output hears of it. Name, levels, staff
// and the place before a loan stay as they were.
void CMidiInstrument::CopySettings(const CMidiInstrument& other)
{
    program = other.program;
    channel = other.channel;
    port = other.port;
    transposition = other.transposition;
    fixedAssignment = other.fixedAssignment;
    drum = other.drum;
    muted = other.muted;
}

void CMidiInstrument::TellChange()
{
    if (list != nullptr)
        IScoreMidiLink::Tell(&IScoreMidiLink::InstrumentChanged, *this);
}

} // namespace vx
