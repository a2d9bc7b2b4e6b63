/*
 * Picks, from the channel events that are about to be cleared, those that have to stay because
 * their effect reaches beyond them. FindSoundingBars() gathers the bars and outputs where staying
 * notes sound, and FindLastingControls() takes that set together with the test for clearing. It
 * walks the events of the tracks in time order and tracks, for each control, the value that
 * survives. Nothing in the part is changed: both functions just return sets.
 */
#include "MIDI/Operations/LastingControls.h"

#include "MIDI/ChannelState.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

namespace vx {

SoundingBars FindSoundingBars(const CMidiPart& part, const std::function<bool(const CMidiTrackEvent& note)>& stays)
{
    SoundingBars bars;
    if (part.GetScorePart() != nullptr)
        return bars;
    for (const auto& track : part.GetTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            if (AsNote(event) != nullptr && !event->IsDependent() && event->GetInstrument() != nullptr && stays(*event))
                bars.emplace(event->GetMeasure()->GetSystem().GetIndex(), GetOutputOf(*event->GetInstrument()));
        }
    }
    return bars;
}

LastingControls FindLastingControls(const CMidiPart& part, const SoundingBars& sounding,
                                    const std::function<bool(CMidiTrackEvent&)>& isCleared)
{
    std::vector<CMidiTrackEvent*> events;
    for (const auto& track : part.GetTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            if (SetsChannel(*event))
                events.push_back(event);
        }
    }
    // Events were collected track by track, but the last one of a control is the latest in time,
    // on whichever track. Those at the same time keep their collected order.
    std::stable_sort(events.begin(), events.end(),
                     [](const auto* a, const auto* b) { return a->GetAbsoluteTime() < b->GetAbsoluteTime(); });

    struct Control
    {
        std::pair<uint32_t, uint32_t> kept;
        // The latest cleared event since the kept value, null when there is none.
        const CMidiTrackEvent* last = nullptr;
    };
    constexpr int32_t LeastPressed = 64;
    std::map<std::tuple<const CMidiTrack*, uint32_t, int32_t>, Control> controls;
    LastingControls lasting;
    for (CMidiTrackEvent* event : events) {
        // Tracks of a file may share a channel, and each staff of a score has its own.
        const CMidiTrack* owner = part.GetScorePart() == nullptr ? nullptr : event->GetTrack();
        Control& control = controls[{owner, event->GetStatus(), event->GetSubType()}];
        const std::pair value = {event->GetMessage(1), event->GetMessage(event->GetMessageCount())};
        const bool isNeeded =
            event->GetInstrument() != nullptr &&
            sounding.count({event->GetMeasure()->GetSystem().GetIndex(), GetOutputOf(*event->GetInstrument())}) != 0;
        const bool isRelease = event->Is(status::ControlChange, controller::Sustain) &&
                               SecondData(value.first) < LeastPressed && SecondData(control.kept.first) >= LeastPressed;
        if (!isCleared(*event)) {
            control = {value};
        }
        else if (isNeeded || isRelease) {
            control = {value};
            lasting.insert(event);
        }
        else {
            // A later cleared event takes the place of the one before; a null here erases nothing.
            // With 80 kept and then 100 and 80 cleared, the 100 is entered and taken out again,
            // and the last 80 equals the kept value, so neither stays.
            lasting.erase(control.last);
            control.last = event;
            if (value != control.kept)
                lasting.insert(event);
        }
    }
    return lasting;
}

} // namespace vx
