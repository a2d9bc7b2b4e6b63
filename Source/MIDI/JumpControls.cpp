/*
 * Works out which channel settings differ across a jump in the playing order and makes the events
 * that even them out. FindStateBefore replays a track's events for the bar that is left and again
 * for the one that is entered; the difference is filtered and turned into events by MakeEvent.
 * Nothing is kept between calls, and the track stays unchanged.
 */
#include "MIDI/JumpControls.h"

#include "MIDI/ChannelState.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>

namespace vx {

namespace {

bool IsControl(int32_t setting)
{
    return setting < ChannelState::FirstParameter && setting != controller::Bank && setting != ChannelState::Program;
}

/// What an instrument has set before a bar.
ChannelState FindStateBefore(int bar, const CMidiTrack& track, const CMidiInstrument& instrument)
{
    ChannelState state;
    for (int index = 0; index < bar; ++index) {
        for (const auto& event : track.GetMeasure(index)->GetEvents()) {
            if (event->IsChannelEvent() && event->GetInstrument() == &instrument)
                state.Follow(*event);
        }
    }
    // Nobody need have set these: an instrument begins with the levels of the mixer.
    const ChannelState::Settings& settings = state.GetSettings();
    // The shift puts a level into the upper seven bits of a 14-bit value: 100 becomes 12800.
    // Without these defaults, a volume first set after the entered bar would have nothing to go
    // back to.
    for (const auto& [number, level] : {std::pair(controller::Volume, instrument.GetOwnVolume()),
                                        std::pair(controller::Pan, instrument.GetOwnPan())}) {
        if (settings.count(number) == 0)
            state.Set(number, level << 7);
    }
    return state;
}

/// Whether the music from the bar on begins with ending it.
bool IsEndedBehind(int bar, const CMidiTrack& track, const CMidiInstrument& instrument, int32_t setting)
{
    for (const CMidiMeasure* measure = track.GetMeasure(bar); measure != nullptr; measure = measure->GetNext()) {
        for (const auto& event : measure->GetEvents()) {
            if (!event->IsChannelEvent() || event->GetInstrument() != &instrument)
                continue;
            // A fresh state shows what this event alone sets. The first event to touch the setting
            // decides, and later ones no longer matter.
            ChannelState state;
            state.Follow(*event);
            const auto set = state.GetSettings().find(setting);
            if (set != state.GetSettings().end())
                return set->second == 0;
        }
    }
    return false;
}

std::shared_ptr<CMidiTrackEvent> MakeEvent(CMidiInstrument& instrument, int32_t setting, int32_t value)
{
    std::shared_ptr<CMidiTrackEvent> made;
    if (setting == ChannelState::Bend) {
        const auto bend = std::make_shared<CMidiPitchBend>(CMidiObject::NoId);
        bend->SetValue(value);
        made = bend;
    }
    else if (setting == ChannelState::Pressure) {
        const auto pressure = std::make_shared<CMidiChannelPressure>(CMidiObject::NoId);
        pressure->SetPressure(value);
        made = pressure;
    }
    else {
        const auto control = std::make_shared<CMidiControlEvent>(CMidiObject::NoId);
        control->SetControl({setting, value});
        made = control;
    }
    made->SetInstrument(&instrument);
    return made;
}

} // namespace

std::vector<std::shared_ptr<CMidiTrackEvent>> MakeControlsBehindJump(const CMidiTrack& track, const CMidiSystem& left,
                                                                     const CMidiSystem& entered)
{
    const bool leadsBack = entered.GetIndex() <= left.GetIndex();
    std::vector<std::shared_ptr<CMidiTrackEvent>> events;
    for (const CMidiTrack::InstrumentUse& use : track.GetInstrumentUses()) {
        if (use.events == use.notes)
            continue;
        // The bar that is left has been played, so its own events count; those of the entered bar
        // are still to come. From bar 7 back to bar 2, this compares bars 0 to 7 with bars 0 and
        // 1.
        const ChannelState now = FindStateBefore(left.GetIndex() + 1, track, *use.instrument);
        const ChannelState wanted = FindStateBefore(entered.GetIndex(), track, *use.instrument);
        for (const auto& [setting, value] : now.FindChangesTo(wanted)) {
            // On a way forward from bar 4 to bar 8, a pedal pressed in bar 3 and lifted in bar 6
            // would stay down, so it is lifted here, unless the music from bar 8 on does so first.
            if (IsControl(setting) &&
                (leadsBack || (ChannelState::IsPassing(setting) && value == 0 &&
                               !IsEndedBehind(entered.GetIndex(), track, *use.instrument, setting))))
                events.push_back(MakeEvent(*use.instrument, setting, value));
        }
    }
    return events;
}

} // namespace vx
