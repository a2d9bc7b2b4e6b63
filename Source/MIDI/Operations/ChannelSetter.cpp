/*
 * Writes the events that bring MIDI channels from the state they have at some time to the state
 * they should have. The constructor chooses a track for each port and channel; Open, Resume and
 * ResumeEarly compare states, and Change inserts the differences there. Pedals need more care,
 * since a lift and a press at the same time must be heard in that order. LiftPedals keeps its time
 * for Clear and PressBehindLifts, so it has to run before them.
 */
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
    // The look-up may return an instrument of the channel with another program or port, so both
    // are checked. Such a one still tells whether the new instrument is for drums.
    if (player != nullptr && player->GetProgram() == program && player->GetPortIndex() == port)
        return *player;
    return InsertMidiInstrumentOp(transaction, {program, port, channel, player != nullptr && player->IsDrum()});
}

bool IsDown(const ChannelState& state)
{
    const auto pedal = state.GetSettings().find(controller::Sustain);
    // A channel whose pedal was never set counts as not pressed.
    return pedal != state.GetSettings().end() && pedal->second >= controller::LeastPressedPedal;
}

bool IsPedalOf(const CMidiTrackEvent& event, const CMidiInstrument::PortAndChannel& channel)
{
    return event.Is(status::ControlChange, controller::Sustain) && event.GetInstrument() != nullptr &&
           GetOutputOf(*event.GetInstrument()) == channel;
}

bool IsLift(const CMidiTrackEvent* pedal)
{
    // The cast is unchecked: only control changes may come here, such as those that CollectPedals
    // gathers.
    return static_cast<const CMidiControlEvent*>(pedal)->GetValue() < controller::LeastPressedPedal;
}

/// From the start to before the end.
std::vector<CMidiTrackEvent*> CollectPedals(const CMidiPart& part, const CMidiInstrument::PortAndChannel& channel,
                                            int32_t start, int32_t end)
{
    // The result goes track by track and is not sorted by time. For a span of one tick that is the
    // order in which the events are heard, on which PressBehindLifts relies.
    std::vector<CMidiTrackEvent*> pedals;
    for (const auto& track : part.GetTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            if (event->GetAbsoluteTime() >= start && event->GetAbsoluteTime() < end && IsPedalOf(*event, channel))
                pedals.push_back(event);
        }
    }
    return pedals;
}

/// At the same time a pedal is first lifted and then pressed, whatever was written last. So a new press takes the place
/// of another one, and a new lift that of all that is there.
void MakeWayForPedal(CEditTransaction& transaction, const CMidiMeasure& measure, int32_t offset,
                     const CMidiInstrument::PortAndChannel& channel, int32_t value)
{
    // For value 0 each pedal event of the channel at this offset goes; for 127 only the presses go
    // and a lift stays. Only this measure is searched, not those of other tracks.
    for (CMidiTrackEvent* event : measure.CollectEvents()) {
        if (event->GetTimeOffset() == offset && IsPedalOf(*event, channel) &&
            (value < controller::LeastPressedPedal ||
             static_cast<CMidiControlEvent*>(event)->GetValue() >= controller::LeastPressedPedal))
            event->DeleteWithUndo(transaction);
    }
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
        // In MIDI, controllers 101 and 100 select a registered parameter, 99 and 98 one of the
        // others, hence the step of 2.
        const int32_t highNumber = controller::LastParameterNumber - (isCommon ? 0 : 2);
        const int32_t parameter = setting & ChannelState::NoParameter;
        // The number is split into two parts of seven bits: 130 gives 1 and 2. It must be complete
        // before the value follows, since data entry goes to the parameter selected last.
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
            // A note that belongs to the bar before does not count, though one that is played
            // ahead of the barline does. Channels without such a note are missing from the result.
            if (event->GetKind() != status::NoteOn || event->IsDependent() || event->GetInstrument() == nullptr ||
                event->IsMeantBefore(barline))
                continue;
            // A new channel starts at the greatest time, so that its first note always replaces
            // it.
            int32_t& time = first.try_emplace(GetOutputOf(*event->GetInstrument()), INT32_MAX).first->second;
            time = std::min(time, event->GetAbsoluteTime());
        }
    }
    return first;
}

EarlyPlayers FindEarlyPlayers(const CMidiPart& part, int32_t barline)
{
    EarlyPlayers early;
    for (const auto& [channel, time] : FindFirstNotes(part, barline)) {
        // With the barline at 1920 and the first note at 1900, the channel is 20 ticks early.
        // Channels that start on the barline or later are left out.
        if (time < barline)
            early[channel] = barline - time;
    }
    return early;
}

ChannelSetter::ChannelSetter(CEditTransaction& transaction, CMidiPart& part, const std::vector<CMidiTrack*>& preferred)
    : transaction(transaction), part(part), preferred(preferred)
{
    const auto isMissing = [](const CMidiTrack* track) { return track == nullptr || !track->IsEditable(); };
    std::vector<CMidiTrack*>& own = this->preferred;
    // Clear and the loops below use these tracks without another check, so null ones and those
    // that cannot be edited go first.
    own.erase(std::remove_if(own.begin(), own.end(), isMissing), own.end());
    // The preferred tracks stand in front and occur a second time further on. That changes
    // nothing, as try_emplace keeps the first track that claims a channel.
    std::vector<CMidiTrack*> all = own;
    for (const auto& track : part.GetTracks()) {
        if (track->IsEditable())
            all.push_back(track.get());
    }
    // Program changes count before mere use: this loop goes through all tracks before the next
    // begins. So even a track that is not preferred wins over a preferred one, if only it has a
    // program change for the channel.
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
            // Spares each pedal event of the channel at the time of LiftPedals, whatever its
            // value, so that the lifts written there remain.
            const bool isLift = time == liftedAt && IsPedalOf(*event, GetOutputOf(instrument));
            // The start is included and the end is not, so events at the end stay with the music
            // that follows.
            if (time >= start && time < end && !isLift && event->GetInstrument() != nullptr &&
                event->GetInstrument()->SameOutput(instrument) &&
                (SetsChannel(*event) || event->Is(status::ControlChange, controller::Bank)))
                event->DeleteWithUndo(transaction);
        }
    }
}

void ChannelSetter::Open(const ChannelEntrance& entrance, int32_t time, const ChannelState& now,
                         const ChannelState& early)
{
    ChannelState::Settings first;
    // What the channel will have at the barline once the early changes are written. The changes at
    // the barline are reckoned from it, so that nothing is set twice.
    ChannelState reached = now;
    // With time 1920 and entrance.time -20 the early changes go to 1900. At time 0 they would fall
    // before the piece, so first stays empty and everything is set at the barline.
    if (entrance.time < 0 && time + entrance.time >= 0) // Nobody is early at the start of the piece.
        first = early.FindChangesTo(entrance.earlyState);
    for (const auto& [setting, value] : first) {
        // If a volume is 100 at both times and the early state wants 80, it is 80 at the barline
        // too, and a wanted 80 needs no second event there.
        if (now.HasSame(setting, early)) // else the music before the barline has changed it once more
            reached.Set(setting, value);
    }
    ChannelState::Settings atStart = reached.FindChangesTo(entrance.state);
    // Settings that the opening holds are not written at the barline.
    for (const auto& [setting, value] : entrance.opening.GetSettings())
        atStart.erase(setting);
    const CMidiInstrument::PortAndChannel channel = GetOutputOf(*entrance.instrument);
    // The entrance's own track is used only when the constructor found none for the channel.
    tracks.try_emplace(channel, entrance.track);
    // Does nothing when first is empty, as it is for an entrance that is not early.
    Change(channel, time + entrance.time, first, entrance.earlyState.GetProgram());
    Change(channel, time, atStart, entrance.state.GetProgram());
}

void ChannelSetter::LiftPedals(int32_t time)
{
    liftedAt = time;
    for (const auto& [channel, state] : GetChannelStatesAt(part, time)) {
        const auto pedal = state.GetSettings().find(controller::Sustain);
        // Any value above 0 is lifted, also one that is too small to count as pressed.
        if (pedal != state.GetSettings().end() && pedal->second > 0)
            Change(channel, time, {{controller::Sustain, 0}}, state.GetProgram());
    }
}

/// Of events at the same time, those of the upper track are heard first.
void ChannelSetter::PressBehindLifts()
{
    for (const auto& [channel, track] : tracks) {
        // Just the one tick of the lifts, so LiftPedals must have set the time.
        const std::vector<CMidiTrackEvent*> pedals = CollectPedals(part, channel, liftedAt, liftedAt + 1);
        const auto lift = std::find_if(pedals.begin(), pedals.end(), IsLift);
        // Nothing to do without a lift, or when one is heard first. With a press in the upper
        // track and the lift in a lower one, the lift would end the new press; it is deleted and
        // written anew beside the first event.
        if (lift == pedals.begin() || lift == pedals.end())
            continue;
        (*lift)->DeleteWithUndo(transaction);
        InsertMidiControlEventWithUndo(transaction, *pedals.front()->GetMeasure(), pedals.front()->GetInstrument(),
                                       pedals.front()->GetTimeOffset(), controller::Sustain, 0);
    }
}

/// Pressed anew, the pedal does not let the notes before sound on.
void ChannelSetter::LiftBetween(const CMidiInstrument::PortAndChannel& channel, int32_t time, ChannelState& state)
{
    // With no pedal event at this time, a lift is written here and the press is left to
    // ResumeChannel. A single event gets a lift beside it, and two or more are left as they are.
    const std::vector<CMidiTrackEvent*> pedals = CollectPedals(part, channel, time, time + 1);
    if (pedals.empty()) {
        Change(channel, time, {{controller::Sustain, 0}}, state.GetProgram());
        // The state must follow the event: ResumeChannel then sees a difference from the wanted
        // pedal and presses it again.
        state.Set(controller::Sustain, 0);
    }
    else if (pedals.size() == 1) { // The music behind presses it itself.
        InsertMidiControlEventWithUndo(transaction, *pedals.front()->GetMeasure(), pedals.front()->GetInstrument(),
                                       pedals.front()->GetTimeOffset(), controller::Sustain, 0);
    }
}

void ChannelSetter::Resume(int32_t start, int32_t time, ChannelStates wanted)
{
    ChannelStates now = GetChannelStatesAt(part, time);
    // Channels that only the wanted states know join with an empty state, so that the loop reaches
    // them as well.
    for (const auto& [channel, state] : wanted)
        now.try_emplace(channel);
    const auto firstNotes = FindFirstNotes(part, time);
    for (auto& [channel, state] : now) {
        const bool isHeard = firstNotes.count(channel) != 0;
        // Both states have the pedal down, so a plain comparison would write nothing and the notes
        // before would sound on. That matters only where the channel has notes to come and its
        // pedal was used between start and time.
        if (isHeard && IsDown(state) && IsDown(wanted[channel]) && !CollectPedals(part, channel, start, time).empty())
            LiftBetween(channel, time, state);
        // A channel that is missing from the wanted states gets an empty one here, and so returns
        // to the defaults.
        ResumeChannel(channel, time, state, wanted[channel], isHeard);
    }
}

void ChannelSetter::ResumeEarly(int32_t time, const ChannelStates& wanted, const EarlyPlayers& early)
{
    if (early.empty())
        return;
    // Read once, before the first change is written, and for each early channel at its own time.
    ChannelStates now = GetChannelStatesAt(part, time, early);
    for (const auto& [channel, ticks] : early) {
        const auto state = wanted.find(channel);
        // The same early start that FindEarlyPlayers measured: 20 ticks before 1920 is 1900.
        ResumeChannel(channel, time - ticks, now[channel], state == wanted.end() ? ChannelState() : state->second,
                      true);
    }
}

void ChannelSetter::ResumeChannel(const CMidiInstrument::PortAndChannel& channel, int32_t time, const ChannelState& now,
                                  const ChannelState& wanted, bool isHeard)
{
    const ChannelState::Settings changes = now.FindChangesTo(wanted);
    if (isHeard)
        return Change(channel, time, changes, wanted.GetProgram());
    // A channel without notes to come gets no new settings. Only its passing ones that differ from
    // the wanted state are ended, by setting them back to their defaults.
    ChannelState::Settings endings;
    for (const auto& change : now.FindChangesTo({})) {
        if (ChannelState::IsPassing(change.first) && changes.count(change.first) != 0)
            endings.insert(change);
    }
    // Written with the program that the channel has, not the wanted one, as that is not set here.
    Change(channel, time, endings, now.GetProgram());
}

void ChannelSetter::Change(const CMidiInstrument::PortAndChannel& channel, int32_t time,
                           const ChannelState::Settings& changes, int program)
{
    const auto track = tracks.find(channel);
    // Leaves before an instrument is looked up, so that no new one is inserted for nothing. A
    // channel without a track is passed over.
    if (track == tracks.end() || changes.empty())
        return;
    // In a part that ends at 3840, time 3840 becomes 3839, and a negative time becomes 0.
    const int32_t there = std::clamp(time, 0, part.GetEndTime() - 1); // On the last barline it would need a new bar.
    CMidiMeasure& measure = *track->second->GetMeasureInSystem(there);
    const int32_t offset = there - measure.GetSystem().GetStartTime();
    // Must come before the insertion, or it would delete the new pedal event as well.
    if (const auto pedal = changes.find(controller::Sustain); pedal != changes.end())
        MakeWayForPedal(transaction, measure, offset, channel, pedal->second);
    CMidiInstrument& player = GetPlayer(transaction, part.GetMidi(), channel, program);
    for (const auto& [setting, value] : changes)
        Insert(transaction, measure, player, offset, setting, value);
}

} // namespace vx
