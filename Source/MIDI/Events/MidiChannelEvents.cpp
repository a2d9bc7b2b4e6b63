/*
 * Holds the values of pressures, controllers, pitch bends and program changes, and converts them
 * to and from MIDI messages and the records of a score file. ReadData and ReadChunkData go through
 * the setters, which bring each value into its range, so the message functions can rely on it.
 * What is sent may also depend on the surroundings: a program may come from the instrument, and a
 * silenced instrument changes the volume in an exported score.
 */
#include "MIDI/Events/MidiChannelEvents.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

// The names lie one after the other, so that of controller 7 has the id 20587.
constexpr TextId FirstControllerName = 20580;
constexpr int32_t LowBits = 0x7F;
constexpr int32_t FourteenBits = 0x3FFF;

// Pressure

std::unique_ptr<CMidiTrackEvent> CMidiChannelPressure::CopyValues() const
{
    return std::make_unique<CMidiChannelPressure>(*this);
}

void CMidiChannelPressure::WriteChunkData(MidiChunkData& data) const { data.value3 = pressure; }

void CMidiChannelPressure::ReadChunkData(const MidiChunkData& data) { SetPressure(data.value3); }

std::unique_ptr<CMidiTrackEvent> CMidiKeyPressure::CopyValues() const
{
    return std::make_unique<CMidiKeyPressure>(*this);
}

void CMidiKeyPressure::ReadData(int32_t first, int32_t second)
{
    SetKey(first);
    SetPressure(second);
}

// Differs from GetMessage in the key, which goes through GetSoundingKey here.
uint32_t CMidiKeyPressure::GetFileMessage(int message, ValueMode) const
{
    return PackMessage(GetStatus(message), GetSoundingKey(key), GetPressure());
}

void CMidiKeyPressure::WriteChunkData(MidiChunkData& data) const
{
    data.value2 = key;
    data.value3 = GetPressure();
}

void CMidiKeyPressure::ReadChunkData(const MidiChunkData& data) { ReadData(data.value2, data.value3); }

// Controllers

CString GetControllerName(int32_t number) { return StringTableText(FirstControllerName + ClampMidiData(number)); }

std::unique_ptr<CMidiTrackEvent> CMidiControlEvent::CopyValues() const
{
    return std::make_unique<CMidiControlEvent>(*this);
}

// The new controller is in place before IsFourteenBit is asked, so the value is cut by the new
// width. Excess bits are masked off, not clamped: 130 for a seven-bit controller becomes 2. Low
// bits other than 0 turn on the second message, so 12805 for controller 7 needs two.
void CMidiControlEvent::SetControl(ControllerValue newControl)
{
    const ControllerValue old = std::exchange(control, newControl);
    control.value &= IsFourteenBit() ? FourteenBits : LowBits;
    control.hasLowByte = IsFourteenBit() && (control.hasLowByte || (control.value & LowBits) != 0);
    if (!(control == old))
        Resort();
}

// Sends the low byte even when it is 0. For a seven-bit controller the bits replace the whole
// value, and SetControl clears the flag again.
void CMidiControlEvent::SetLowBits(int32_t bits)
{
    SetControl({control.controller, (control.value & ~LowBits) | (bits & LowBits), true});
}

CMeasureChunk* CMidiControlEvent::GetLinkedChunk() const
{
    const CSystem* bar = GetMeasure() == nullptr ? nullptr : GetMeasure()->GetSystem().GetScoreSystem();
    if (bar == nullptr || link.chunkId == 0)
        return nullptr;
    // Searches all staves of the bar, since the sign may stand on another one than this event's.
    for (const auto& scoreMeasure : bar->GetMeasures()) {
        if (auto* chunk = dynamic_cast<CMeasureChunk*>(scoreMeasure->FindChunkById(link.chunkId)))
            return chunk;
    }
    return nullptr;
}

void CMidiControlEvent::ReadData(int32_t first, int32_t second)
{
    const int32_t number = ClampMidiData(first);
    // The one data byte gives the high bits of controllers 0 to 31: 100 for controller 7 is stored
    // as 12800. An earlier low byte is forgotten.
    SetControl({number, ClampMidiData(second) << (number < controller::FirstLowByte ? 7 : 0)});
}

uint32_t CMidiControlEvent::GetMessage(int message) const
{
    if (message < 0)
        return 0;
    // Numbers 0 and 1 give the main message. From 2 on it is the low byte, sent under a controller
    // 32 higher, as 39 for volume 7.
    if (message >= 2 && IsFourteenBit())
        return PackMessage(GetStatus(message), control.controller + controller::FirstLowByte, control.value);
    return PackMessage(GetStatus(message), control.controller, GetDataByte());
}

// A score is exported as it is heard. A MIDI document keeps its own volumes, whatever the mixer says.
uint32_t CMidiControlEvent::GetFileMessage(int message, ValueMode) const
{
    const bool isSilenced = control.controller == controller::Volume && GetInstrument() != nullptr &&
                            GetInstrument()->IsSilenced() && GetMidi() != nullptr && GetMidi()->GetScore() != nullptr;
    // The mask keeps the status and the controller number and sets the volume byte to 0.
    return isSilenced ? GetMessage(message) & 0xFFFF : GetMessage(message);
}

void CMidiControlEvent::WriteChunkData(MidiChunkData& data) const
{
    data.value2 = control.controller;
    // The value goes in with all its bits, but without hasLowByte; SetControl finds that again
    // from low bits that are not 0.
    data.value3 = control.value;
}

void CMidiControlEvent::ReadChunkData(const MidiChunkData& data)
{
    SetControl({ClampMidiData(data.value2), data.value3});
}

// Pitch bends

std::unique_ptr<CMidiTrackEvent> CMidiPitchBend::CopyValues() const { return std::make_unique<CMidiPitchBend>(*this); }

// Clamped to -8192 to 8191, so that adding Centre always gives a number of fourteen bits.
void CMidiPitchBend::SetValue(int32_t value) { bend = std::clamp(value, -Centre, Centre - 1); }

uint32_t CMidiPitchBend::GetMessage(int message) const
{
    // The low seven bits go first. No bend is 8192, which is sent as 0 and 64.
    return PackMessage(GetStatus(message), bend + Centre, (bend + Centre) >> 7);
}

void CMidiPitchBend::WriteChunkData(MidiChunkData& data) const { data.value2 = bend; }

void CMidiPitchBend::ReadChunkData(const MidiChunkData& data) { SetValue(data.value2); }

// Program changes

std::unique_ptr<CMidiTrackEvent> CMidiProgramChange::CopyValues() const
{
    auto copy = std::make_unique<CMidiProgramChange>(*this);
    // The copy's own program becomes the one sent now, so it still sends that one if it has no
    // instrument.
    copy->program = GetProgram();
    return copy;
}

int32_t CMidiProgramChange::GetProgram() const
{
    // Without an instrument even a following event falls back on its own program.
    return followsInstrument && GetInstrument() != nullptr ? ClampMidiData(GetInstrument()->GetProgram()) : program;
}

CString CMidiProgramChange::GetText() const
{
    const CMidiInstrument* played = GetInstrument();
    if (played == nullptr || played->IsDrum() || played->GetList() == nullptr)
        return {};
    return GetInstrumentName(GetProgram(), played->GetList()->GetNameTable());
}

bool CMidiProgramChange::IsPinned() const { return followsInstrument && IsDerived(); }

void CMidiProgramChange::OnDetached(CMidiMeasure& former)
{
    CMidiEvent::OnDetached(former);
    // The track is reached through the former measure, as the event is already taken out of it.
    former.GetTrack().ForgetAutomaticProgram(*this);
}

// Stores the program that is sent, not the event's own, and not whether it follows.
void CMidiProgramChange::WriteChunkData(MidiChunkData& data) const { data.value2 = GetProgram(); }

void CMidiProgramChange::ReadChunkData(const MidiChunkData& data) { SetProgram(data.value2); }

} // namespace vx
