/*
 * Works out which MIDI settings hold for each voice of a staff at a given bar by replaying its
 * events, and inserts events so that a measure begins with wanted settings. One replay helper
 * serves whole measures as well as just the events at time 0. Settings are divided in two by one
 * test: those that go with the notes come from the music, the others from the staff, and the two
 * halves are joined in one map by voice. To write them, the state before a measure is compared
 * with the wanted one and only the differences go in. Around a deletion, the state is captured
 * before the edit and restored after it.
 */
#include "Score/Edits/ControlHandover.h"

#include "MIDI/MidiTypes.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

// Later events replace earlier ones, so the result depends on the order of the chunks. A negative
// voice counts as voice 0. A voice gets an entry only when one of its events counts, so an empty
// map means that nothing was set.
template <class Condition>
void FollowEvents(StaffControls& controls, const CMeasure& measure, Condition counts)
{
    for (const auto& chunk : measure.GetChunks()) {
        const auto* event = dynamic_cast<const CMidiChunk*>(chunk.get());
        if (event != nullptr && event->tag != tags::MetaEvent && event->tag != tags::SysExEvent && counts(*event))
            controls[std::max(event->GetVoice(), 0)].Follow(*event);
    }
}

StaffControls FindControlsAtStart(const CMeasure& measure)
{
    StaffControls controls;
    FollowEvents(controls, measure, [](const CMidiChunk& event) { return event.GetTime() == 0; });
    return controls;
}

// The dividing line between FindMix, which leaves these out, and AddPlaying, which takes only
// these.
bool BelongsToNotes(int32_t setting)
{
    return ChannelState::IsPassing(setting) || setting == controller::Volume || setting == controller::Expression;
}

void InsertControl(CEditTransaction& transaction, CMeasure& measure, int voice, int32_t setting, int32_t value)
{
    MidiChunkData data;
    data.voice = voice;
    data.value2 = setting;
    data.value3 = value;
    RecordTag kind = tags::ControlEvent;
    // Program changes and bends carry their value in value2, where a controller has its number.
    if (setting == ChannelState::Program || setting == ChannelState::Bend) {
        kind = setting == ChannelState::Program ? tags::ProgramChange : tags::PitchBend;
        data.value2 = value;
    }
    else if (setting == ChannelState::Pressure) {
        kind = tags::ChannelPressure;
    }
    CMidiChunk::Insert(transaction, measure, kind, data);
}

} // namespace

// The bar itself is not included, so bar 0 gives an empty map.
StaffControls FindControlsBefore(const CStaff& staff, int bar)
{
    StaffControls controls;
    for (const CMeasure* measure : staff.GetMeasures()) {
        if (measure->GetIndex() < bar)
            FollowEvents(controls, *measure, [](const CMidiChunk&) { return true; });
    }
    return controls;
}

StaffControls FindMix(const CStaff& staff, int bar)
{
    StaffControls mix;
    const StaffControls opening = FindControlsAtStart(*staff.GetMeasure(0));
    // Nothing comes before bar 0, so there the events at its very start are used instead.
    for (const auto& [voice, state] : bar == 0 ? opening : FindControlsBefore(staff, bar)) {
        for (const auto& [setting, value] : state.GetSettings()) {
            if (!BelongsToNotes(setting))
                mix[voice].Set(setting, value);
        }
    }
    // The loop above has left out the volume. It comes from the opening: with 100 at the start and
    // a fade to 20 before this bar, the mix gets 100.
    for (const auto& [voice, state] : opening) {
        const auto volume = state.GetSettings().find(controller::Volume);
        if (volume != state.GetSettings().end())
            mix[voice].Set(controller::Volume, volume->second);
    }
    return mix;
}

StaffControls AddPlaying(StaffControls mix, const StaffControls& ofMusic)
{
    for (const auto& [voice, state] : ofMusic) {
        for (const auto& [setting, value] : state.GetSettings()) {
            if (BelongsToNotes(setting))
                mix[voice].Set(setting, value);
        }
    }
    return mix;
}

void BeginWithControls(CEditTransaction& transaction, CMeasure& measure, const StaffControls& wanted)
{
    StaffControls now = FindControlsBefore(measure.GetStaff(), measure.GetIndex());
    // Adds voices that nothing has set so far, as the loop below visits only those in this map.
    for (const auto& [voice, state] : wanted)
        now.try_emplace(voice);
    StaffControls own = FindControlsAtStart(measure);
    for (auto& [voice, state] : now) {
        const auto found = wanted.find(voice);
        ChannelState goal = found == wanted.end() ? ChannelState() : found->second;
        // Without a program event, the voice has the program of the staff. Filling it in on both
        // sides keeps a missing entry from looking like a change.
        for (ChannelState* each : {&state, &goal}) {
            if (each->GetSettings().count(ChannelState::Program) == 0)
                each->SetProgram(measure.GetStaff().GetVoiceProgram(voice));
        }
        for (const auto& [setting, value] : state.FindChangesTo(goal)) {
            // What the measure sets at time 0 wins over the wanted value, and settings from
            // FirstParameter upwards are not written.
            if (own[voice].GetSettings().count(setting) == 0 && setting < ChannelState::FirstParameter)
                InsertControl(transaction, measure, voice, setting, value);
        }
    }
}

// Has to run before the edit, while the events that are going can still be read.
ControlsBehind::ControlsBehind(const std::vector<const CMeasure*>& going)
{
    for (const CMeasure* measure : going) {
        StaffControls set;
        FollowEvents(set, *measure, [](const CMidiChunk&) { return true; });
        if (set.empty())
            continue;
        // The first measure that stays is the one to restore. If bars 3 and 4 both go and both
        // hold events, each leads to bar 5, which is stored once.
        CMeasure* next = measure->GetNextSystemMeasure();
        while (next != nullptr && std::find(going.begin(), going.end(), next) != going.end())
            next = next->GetNextSystemMeasure();
        const bool isKnown =
            std::any_of(measures.begin(), measures.end(), [&](const auto& each) { return each.first == next; });
        if (next != nullptr && !isKnown)
            measures.emplace_back(next, FindControlsBefore(next->GetStaff(), next->GetIndex()));
    }
}

// Has to run after the edit, since BeginWithControls compares with what the remaining events set
// by then. The stored measures must still exist.
void ControlsBehind::Restore(CEditTransaction& transaction) const
{
    for (const auto& [measure, controls] : measures)
        BeginWithControls(transaction, *measure, controls);
}

} // namespace vx
