/*
 * Keeps what a channel has been told as a map from setting to value, in which a missing entry
 * means that nobody has set it. The Follow methods feed events into it, and they must come in
 * order of time, because banks and parameter numbers only take effect through later events.
 * GetChannelStatesAt does this for a whole part, after sorting the events of all its tracks.
 * FindChangesTo then compares two states and finds what leads from one to the other.
 */
#include "MIDI/ChannelState.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Midi/MidiChunk.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

// Controllers that only this file speaks of
constexpr int32_t Balance = 8;
constexpr int32_t FirstOfSound = 70; // Each of these ten changes the sound from its centre.
constexpr int32_t LastOfSound = 79;
constexpr int32_t LastPedal = 69;
constexpr int32_t FirstEffect = 91;
constexpr int32_t LastEffect = 95;
constexpr int32_t FirstParameterNumber =
    98; // The low bits of one of a maker, its high bits, and the same of a common one

constexpr int32_t LowBits = 0x7F;

} // namespace

// The state

int32_t ChannelState::GetUnsetValue(int32_t setting)
{
    // Controllers with a high and a low byte have their values shifted by 7, so a volume of 100 is
    // 12800. Those from 70 to 79 have a single byte, and their centre is plain 64.
    constexpr int32_t Centre = 64;
    constexpr int32_t UsualVolume = 100;
    constexpr int32_t UsualBendRange = 2; // semitones
    if (setting == controller::Volume)
        return UsualVolume << 7;
    if (setting == controller::Expression)
        return MostMidiData << 7;
    if (setting == Balance || setting == controller::Pan)
        return Centre << 7;
    if (setting == FirstCommonParameter)
        return UsualBendRange << 7;
    const bool isTuning = setting == FirstCommonParameter + 1 || setting == FirstCommonParameter + 2;
    if (isTuning)
        return Centre << 7;
    return setting >= FirstOfSound && setting <= LastOfSound ? Centre : 0;
}

// Decides what ResetAll leaves alone. The rest, such as expression, pedals and the bend, is erased
// and so counts as unset again.
bool ChannelState::SurvivesReset(int32_t setting)
{
    return setting == controller::Volume || setting == Balance || setting == controller::Pan ||
           setting == controller::Bank || setting == Program || (setting >= FirstOfSound && setting <= LastOfSound) ||
           (setting >= FirstEffect && setting <= LastEffect) || setting >= FirstParameter;
}

void ChannelState::Follow(const CMidiTrackEvent& event)
{
    if (event.GetKind() == status::ControlChange) {
        const auto& control = static_cast<const CMidiControlEvent&>(event);
        FollowController(control.GetController(), control.GetValue());
    }
    else if (event.GetKind() == status::ProgramChange) {
        SetProgram(static_cast<const CMidiProgramChange&>(event).GetProgram());
    }
    else if (event.GetKind() == status::PitchBend) {
        settings[Bend] = static_cast<const CMidiPitchBend&>(event).GetValue();
    }
    else if (event.GetKind() == status::ChannelPressure) {
        settings[Pressure] = static_cast<const CMidiChannelPressure&>(event).GetPressure();
    }
}

void ChannelState::Follow(const CMidiChunk& event)
{
    // The fields depend on the tag: a controller has its number in value2 and its value in value3,
    // while pressure is in value3 alone.
    const MidiChunkData& data = event.GetEventData();
    if (event.tag == tags::ControlEvent)
        FollowController(data.value2, data.value3);
    else if (event.tag == tags::ProgramChange)
        SetProgram(data.value2);
    else if (event.tag == tags::PitchBend)
        settings[Bend] = data.value2;
    else if (event.tag == tags::ChannelPressure)
        settings[Pressure] = data.value3;
}

void ChannelState::FollowController(int32_t number, int32_t value)
{
    if (number == controller::Bank) {
        // Only remembered here; SetProgram makes it a setting. The high byte replaces the whole
        // number, so the low one has to follow it: 128 and then 3 give 131.
        bank = value;
    }
    else if (number == controller::Bank + controller::FirstLowByte) {
        bank = (bank & ~LowBits) | value;
    }
    else if (number >= FirstParameterNumber && number <= controller::LastParameterNumber) {
        const int32_t first = number < FirstParameterNumber + 2 ? FirstParameter : FirstCommonParameter;
        // A half that was chosen for the other kind of parameter doesn't count; the missing half
        // is then all ones. From the start, controller 101 with 0 gives 0xC07F, and 100 with 0
        // then gives 0xC000, the range of the bend.
        const int32_t former = parameter < first || parameter > first + NoParameter ? NoParameter : parameter - first;
        const bool isHigh = number % 2 == 1;
        parameter = first + (isHigh ? (former & LowBits) | value << 7 : (former & ~LowBits) | value);
    }
    else if (number == controller::DataEntry) {
        // Without a chosen parameter the value goes nowhere. Both ranges begin at multiples of
        // 0x4000, so the mask leaves the number within the range; 127 in both halves is
        // NoParameter.
        if (parameter >= 0 && (parameter & NoParameter) != NoParameter)
            settings[parameter] = value;
    }
    else if (number == controller::ResetAll) {
        // Erasing gives the next position, so the loop doesn't step on by itself then. The
        // remembered bank and the chosen parameter stay.
        for (auto setting = settings.begin(); setting != settings.end();)
            setting = SurvivesReset(setting->first) ? std::next(setting) : settings.erase(setting);
    }
    else if (number < controller::AllSoundOff && number != controller::DataEntry + controller::FirstLowByte &&
             number != controller::DataIncrement && number != controller::DataIncrement + 1) {
        // Not reached by the low byte of a data entry or by the steps up and down, which belong to
        // a parameter, nor by anything from AllSoundOff on.
        settings[number] = value;
    }
}

int ChannelState::GetProgram() const
{
    const auto program = settings.find(Program);
    return program == settings.end() ? GetUnsetValue(Program) : program->second;
}

void ChannelState::SetProgram(int program)
{
    settings[Program] = program;
    // A channel that never had a bank gets no entry for it. One that did must also record the way
    // back to 0, or it would seem to stay on the old bank.
    if (bank != 0 || settings.count(controller::Bank) != 0)
        settings[controller::Bank] = bank;
}

ChannelState::Settings ChannelState::FindChangesTo(const ChannelState& other) const
{
    Settings changes;
    for (const auto& [setting, value] : settings) {
        // What only this state has goes back to its unset value: a volume of 10240 here and none
        // there gives 12800. If it already has that value, nothing needs to be sent.
        if (other.settings.count(setting) == 0 && value != GetUnsetValue(setting))
            changes[setting] = GetUnsetValue(setting);
    }
    for (const auto& [setting, value] : other.settings) {
        const auto own = settings.find(setting);
        if (own == settings.end() || own->second != value)
            changes[setting] = value;
    }
    // The program is therefore sent again even when it is the same. In the map it comes behind the
    // bank, as the order of sending requires.
    if (changes.count(controller::Bank) != 0) // It is only heard with the next program.
        changes[Program] = other.GetProgram();
    return changes;
}

bool ChannelState::HasSame(int32_t setting, const ChannelState& other) const
{
    const auto own = settings.find(setting);
    const auto others = other.settings.find(setting);
    const bool isSet = own != settings.end();
    // Unset differs from set here, even if the value is the one that synthesizers assume.
    return isSet == (others != other.settings.end()) && (!isSet || own->second == others->second);
}

bool ChannelState::IsPassing(int32_t setting)
{
    return setting == controller::Modulation || setting == Bend || setting == Pressure ||
           (setting >= controller::Sustain && setting <= LastPedal);
}

// The channels of a part

CMidiInstrument::PortAndChannel GetOutputOf(const CMidiInstrument& instrument)
{
    return {instrument.GetPortIndex(), instrument.GetChannel()};
}

ChannelStates GetChannelStatesAt(const CMidiPart& part, int32_t time, const EarlyPlayers& early)
{
    const auto endOf = [&](const CMidiInstrument& instrument) {
        const auto player = early.empty() ? early.end() : early.find(GetOutputOf(instrument));
        // With time 1920 and a player who comes in 120 ticks early, events up to 1800 count.
        return player == early.end() ? time : time - player->second;
    };
    std::vector<const CMidiTrackEvent*> events;
    for (const auto& track : part.GetTracks()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            if (event->IsChannelEvent() && event->GetKind() != status::NoteOn && event->GetInstrument() != nullptr &&
                event->GetAbsoluteTime() <= endOf(*event->GetInstrument()))
                events.push_back(event);
        }
    }
    // Several tracks may share a channel, so their events are merged by time. Those of the same
    // time keep their order, which matters for a bank and its program.
    std::stable_sort(events.begin(), events.end(),
                     [](const auto* a, const auto* b) { return a->GetAbsoluteTime() < b->GetAbsoluteTime(); });
    ChannelStates states;
    for (const CMidiTrackEvent* event : events)
        states[GetOutputOf(*event->GetInstrument())].Follow(*event);
    return states;
}

bool SetsChannel(const CMidiTrackEvent& event)
{
    const int32_t number = event.GetSubType();
    return event.GetKind() == status::PitchBend || event.GetKind() == status::ChannelPressure ||
           event.GetKind() == status::ProgramChange ||
           (event.GetKind() == status::ControlChange && number != controller::Bank && !SetsParameter(event) &&
            number < controller::AllSoundOff);
}

bool SetsParameter(const CMidiTrackEvent& event)
{
    // No controller has the number -1, so other kinds of events match nothing below.
    const int32_t number = event.GetKind() == status::ControlChange ? event.GetSubType() : -1;
    return number == controller::DataEntry || number == controller::DataEntry + controller::FirstLowByte ||
           (number >= controller::DataIncrement && number <= controller::LastParameterNumber);
}

} // namespace vx
