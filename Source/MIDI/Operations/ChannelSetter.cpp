#include "MIDI/Operations/ChannelSetter.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>

namespace vx {

namespace {

/// Returns the instrument of the channel that has the program, so that the mixer shows it.
CMidiInstrument& GetPlayer(CEditTransaction& transaction, const CMidi& midi,
                           const CMidiInstrument::PortAndChannel& output, int program)
{
    const auto& [port, channel] = output;
    CMidiInstrument* player = midi.GetInstrumentList().FindByChannel(channel, program);
    if (player != nullptr && player->GetProgram() == program && player->GetPortIndex() == port)
        return *player;
    return InsertMidiInstrumentOp(transaction, {program, port, channel, player != nullptr && player->IsDrum()});
}

/// Inserts the events of one setting.
void Insert(CEditTransaction& transaction, CMidiMeasure& measure, CMidiInstrument& instrument, int32_t offset,
            int32_t setting, int32_t value)
{
    const auto control = [&](int32_t number, int32_t data) {
        InsertMidiControlEventWithUndo(transaction, measure, &instrument, offset, number, data);
    };
    if (setting == ChannelState::Program) {
        InsertMidiProgramChangeWithUndo(transaction, measure, &instrument, offset, true, value);
    }
    else if (setting == ChannelState::Bend) {
        InsertMidiPitchBendWithUndo(transaction, measure, &instrument, offset, value);
    }
    else if (setting == ChannelState::Pressure) {
        InsertMidiChannelPressureWithUndo(transaction, measure, &instrument, offset, value);
    }
    else if (setting >= ChannelState::FirstParameter) {
        const bool isCommon = setting >= ChannelState::FirstCommonParameter;
        const int32_t highNumber = controller::LastParameterNumber - (isCommon ? 0 : 2);
        const int32_t parameter = setting & ChannelState::NoParameter;
        control(highNumber, parameter >> 7);
        control(highNumber - 1, parameter & MostMidiData);
        control(controller::DataEntry, value);
        control(highNumber, MostMidiData); // so that no later value goes there by mistake
        control(highNumber - 1, MostMidiData);
    }
    else {
        control(setting, value);
    }
}

} // namespace

std::map<CMidiInstrument::PortAndChannel, int32_t> FindFirstNotes(const CMidiPart& part, int32_t barline)
{
    std::map<CMidiInstrument::PortAndChannel, int32_t> first;
    for (const auto& track : part.GetTracks()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            if (event->GetKind() != status::NoteOn || event->IsDependent() || event->GetInstrument() == nullptr ||
                event->IsMeantBefore(barline))
                continue;
            int32_t& time = first.try_emplace(GetOutputOf(*event->GetInstrument()), INT32_MAX).first->second;
            time = std::min(time, event->GetAbsoluteTime());
        }
    }
    return first;
}

ChannelSetter::ChannelSetter(CEditTransaction& transaction, CMidiPart& part, const std::vector<CMidiTrack*>& preferred)
    : transaction(transaction), part(part), preferred(preferred)
{
    const auto isMissing = [](const CMidiTrack* track) { return track == nullptr || !track->IsEditable(); };
    std::vector<CMidiTrack*>& own = this->preferred;
    own.erase(std::remove_if(own.begin(), own.end(), isMissing), own.end());
    std::vector<CMidiTrack*> all = own;
    for (const auto& track : part.GetTracks()) {
        if (track->IsEditable())
            all.push_back(track.get());
    }
    for (CMidiTrack* track : all) {
        const CMidiTrackEvent* change = nullptr;
        while ((change = track->FindNextEvent(change, status::ProgramChange)) != nullptr) {
            if (change->GetInstrument() != nullptr)
                tracks.try_emplace(GetOutputOf(*change->GetInstrument()), track);
        }
    }
    for (CMidiTrack* track : all) {
        for (const CMidiTrack::InstrumentUse& use : track->GetInstrumentUses())
            tracks.try_emplace(GetOutputOf(*use.instrument), track);
    }
}

void ChannelSetter::Clear(const CMidiInstrument& instrument, int32_t start, int32_t end)
{
    for (const CMidiTrack* track : preferred) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            const int32_t time = event->GetAbsoluteTime();
            if (time >= start && time < end && event->GetInstrument() != nullptr &&
                event->GetInstrument()->SameOutput(instrument) &&
                (SetsChannel(*event) || event->Is(status::ControlChange, controller::Bank)))
                event->DeleteWithUndo(transaction);
        }
    }
}

void ChannelSetter::Open(const ChannelEntrance& entrance, int32_t time, const ChannelState& now)
{
    ChannelState::Settings early; // A note keeps the program with which it is struck.
    ChannelState::Settings atStart;
    for (const auto& change : now.FindChangesTo(entrance.state)) {
        if (entrance.time < 0 && ChannelState::IsProgram(change.first))
            early.insert(change);
        else if (entrance.opening.GetSettings().count(change.first) == 0)
            atStart.insert(change);
    }
    const CMidiInstrument::PortAndChannel channel = GetOutputOf(*entrance.instrument);
    tracks.try_emplace(channel, entrance.track);
    Change(channel, time + entrance.time, early, entrance.state.GetProgram());
    Change(channel, time, atStart, entrance.state.GetProgram());
}

void ChannelSetter::LiftPedals(int32_t time)
{
    for (const auto& [channel, state] : GetChannelStatesAt(part, time)) {
        const auto pedal = state.GetSettings().find(controller::Sustain);
        if (pedal != state.GetSettings().end() && pedal->second > 0)
            Change(channel, time, {{controller::Sustain, 0}}, state.GetProgram());
    }
}

void ChannelSetter::Resume(int32_t time, ChannelStates wanted, bool onlyPrograms)
{
    ChannelStates now = GetChannelStatesAt(part, time);
    for (const auto& [channel, state] : wanted)
        now.try_emplace(channel);
    const auto firstNotes = FindFirstNotes(part, time);
    for (const auto& [channel, state] : now) {
        const ChannelState::Settings changes = state.FindChangesTo(wanted[channel]);
        const bool isHeard = firstNotes.count(channel) != 0;
        ChannelState::Settings needed;
        for (const auto& change : isHeard ? changes : state.FindChangesTo({})) {
            const bool isNeeded =
                onlyPrograms ? ChannelState::IsProgram(change.first) : isHeard || ChannelState::IsPassing(change.first);
            if (isNeeded && changes.count(change.first) != 0)
                needed.insert(change);
        }
        Change(channel, time, needed, isHeard ? wanted[channel].GetProgram() : state.GetProgram());
    }
}

void ChannelSetter::Change(const CMidiInstrument::PortAndChannel& channel, int32_t time,
                           const ChannelState::Settings& changes, int program)
{
    const auto track = tracks.find(channel);
    if (track == tracks.end() || changes.empty())
        return;
    const int32_t there = std::clamp(time, 0, part.GetEndTime() - 1); // On the last barline it would need a new bar.
    CMidiMeasure& measure = *track->second->GetMeasureInSystem(there);
    CMidiInstrument& player = GetPlayer(transaction, part.GetMidi(), channel, program);
    for (const auto& [setting, value] : changes)
        Insert(transaction, measure, player, there - measure.GetSystem().GetStartTime(), setting, value);
}

} // namespace vx
