// The time line of a part: where its bars lie, and times as the user reads and writes them.

#include "MIDI/MidiPart.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSettings.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace vx {

namespace {

// Decides to which bar a time on a barline belongs. With an end of 1920, the time 1920 is not held
// for the later side but is held for the other one; 1919 is held for both.
bool Holds(int32_t end, int32_t time, AtBarline side) { return side == AtBarline::Later ? time < end : time <= end; }

/// An event that is out of its track while the barlines move.
struct LiftedEvent
{
    CMidiTrack* track;
    // Read before the event is taken out, on the old barlines.
    int32_t time;
    std::unique_ptr<CMidiTrackEvent> event;
};

/// Takes out all that stands in the bars from this one on or sounds into them, the latest first.
void LiftEvents(CMidiTrack& track, int firstSystem, std::vector<LiftedEvent>& lifted)
{
    // Collected first and taken out afterwards, since TakeEvent would change the lists that these
    // loops walk.
    std::vector<CMidiTrackEvent*> events;
    for (int index = firstSystem; index < track.GetMeasureCount(); ++index) {
        for (const auto& event : track.GetMeasure(index)->GetEvents()) {
            // A note that began in an earlier bar shows up here as a dependent piece, so its first
            // note is lifted in its place. Looking in the first bar is enough: a tie that comes
            // from before it must pass through it.
            if (!event->IsDependent() && !event->IsMeta(meta::TimeSignature))
                events.push_back(event.get());
            else if (const CMidiNote* note = index == firstSystem ? AsNote(event.get()) : nullptr)
                events.push_back(&note->GetFirstTiedNote());
        }
    }
    // Latest first here, and MoveBarlines walks the list backwards, so the events return in their
    // old order.
    for (auto event = events.rbegin(); event != events.rend(); ++event) {
        const int32_t time = (*event)->GetAbsoluteTime();
        lifted.push_back({&track, time, track.TakeEvent(**event)});
    }
}

} // namespace

int32_t CMidiPart::GetEndTime() const { return systems.empty() ? 0 : systems.back()->GetEndTime(); }

int32_t CMidiPart::GetContentsEnd() const
{
    int32_t end = 0;
    for (const auto& track : tracks) {
        // Ends may stand on the last barline; whatever else stands there needs the bar behind it.
        const CMidiTrackEvent* event = track->GetPreviousEvent(nullptr);
        // Walks back from the last event of the track only as far as events can still raise the
        // end. With a note-off at 1920 the end is 1920; a note that starts at 1920 then makes it
        // 1921, and earlier events are not looked at.
        for (; event != nullptr && event->GetAbsoluteTime() >= end; event = track->GetPreviousEvent(event)) {
            const bool isEnd = event->GetKind() == status::NoteOff || event->IsMeta(meta::EndOfTrack);
            end = event->GetAbsoluteTime() + (isEnd ? 0 : 1);
        }
    }
    return end;
}

CMidiSystem* CMidiPart::FindSystemAt(int32_t time, AtBarline side) const
{
    if (systems.empty())
        return nullptr;
    // Relies on start times in rising order, as UpdateStartTimes leaves them. The search begins at
    // the second bar, so an earlier time falls to the first. With bars at 0, 1920 and 3840, the
    // time 1920 gives the second bar for the later side and the first bar for the other.
    const auto next = std::partition_point(systems.begin() + 1, systems.end(), [&](const auto& system) {
        return !Holds(system->GetStartTime(), time, side);
    });
    return (next - 1)->get();
}

// Tells whether the time line could be extended to a bar that holds this time. It takes 64 bits so
// that callers can test a sum before they narrow it.
bool CMidiPart::CanReach(int64_t time) const
{
    if (time < GetEndTime())
        return true;
    const MidiMetre metre = systems.empty() ? MidiMetre() : systems.back()->GetMetre();
    // The quotient counts the whole bars between the end and the time, so the sum is the index of
    // the bar that would hold it. With 4 bars of 1920 ticks, the time 11520 gives 4 + 3840 / 1920
    // = 6, the seventh bar.
    return time <= MostTicks &&
           GetSystemCount() + (time - GetEndTime()) / metre.GetBarTicks(midi.GetDivision()) < MostBars;
}

CMidiSystem* CMidiPart::EnsureSystemAtNoUndo(int32_t time, AtBarline side)
{
    while (systems.empty() || !Holds(GetEndTime(), time, side)) {
        // A part of a score gets no bars this way. On the earlier side a time equal to the end is
        // already held, so the tick before it is the one that needs a bar.
        if (GetScorePart() != nullptr || !CanReach(side == AtBarline::Later ? time : time - 1))
            return nullptr;
        AppendSystem();
    }
    return FindSystemAt(time, side);
}

CMidiSystem* CMidiPart::EnsureSystemAt(CEditTransaction& transaction, int32_t time, AtBarline side)
{
    while (systems.empty() || !Holds(GetEndTime(), time, side)) {
        const int32_t held = side == AtBarline::Later ? time : time - 1;
        if (!CanReach(held))
            return nullptr;
        const int formerCount = GetSystemCount();
        const int32_t barTicks = systems.empty() ? 0 : systems.back()->GetMetre().GetBarTicks(midi.GetDivision());
        // Adds all the bars needed at once. With an end of 3840, bars of 1920 and 9000 to be held,
        // 5160 / 1920 + 1 = 3 bars move the end to 9600. Without bars there is no length to count
        // with yet, so one is inserted and the next round does the rest.
        InsertMidiSystemsOp(transaction, *this, formerCount, barTicks == 0 ? 1 : (held - GetEndTime()) / barTicks + 1);
        // The insertion was refused; without this the loop would never end.
        if (GetSystemCount() == formerCount)
            return nullptr;
    }
    return FindSystemAt(time, side);
}

// Each bar builds on the one before it, so the bars before firstSystem must already be right. A
// bar that counts as 4 and has the number 2 gives the next one the number 6.
void CMidiPart::UpdateStartTimes(int firstSystem)
{
    for (int systemIndex = firstSystem; systemIndex < GetSystemCount(); ++systemIndex) {
        CMidiSystem& system = *systems[systemIndex];
        const CMidiSystem* previous = GetSystem(systemIndex - 1);
        system.startTime = previous == nullptr ? 0 : std::min(previous->GetEndTime(), MostTicks);
        system.firstBar = previous == nullptr ? 0 : previous->firstBar + previous->GetRepeatCount();
    }
}

// The order matters: events leave all tracks while the old barlines still give their times, then
// the lengths change, the starts are computed anew, and only then can AddEventAt find the right
// bars. In a part of a score nothing is lifted and events stay in their measures.
void CMidiPart::MoveBarlines(int firstSystem, const std::function<void()>& change, const Placer& place)
{
    midi.StopForEdit();
    std::vector<LiftedEvent> lifted;
    for (const auto& track : tracks) {
        if (GetScorePart() == nullptr)
            LiftEvents(*track, firstSystem, lifted);
        else
            track->RegisterChanges();
    }
    change();
    UpdateStartTimes(firstSystem);
    for (auto entry = lifted.rbegin(); entry != lifted.rend(); ++entry) {
        // The placer gets the old time and sees the event while it is out of its track.
        const int32_t time = place ? place(*entry->event, entry->time) : entry->time;
        entry->track->AddEventAt(std::move(entry->event), time);
    }
}

// Bars as the user counts them

int CMidiPart::GetMeasureNumber(const CMidiSystem& system) const { return system.firstBar; }

BarBeatTick CMidiPart::TimeToMeasureBeatTick(int32_t time) const
{
    const CMidiSystem* system = FindSystemAt(time);
    if (system == nullptr)
        return {};
    const int32_t offset = time - system->GetStartTime();
    // A repeated bar is divided by its single length. If it starts at 7680 with the number 4, bars
    // of 1920 and beats of 480, the time 10100 has the offset 2420: bar 5, beat 1, tick 20, all
    // counted from 0.
    const int32_t inBar = offset % system->GetLength();
    return {system->firstBar + offset / system->GetLength(), inBar / system->GetBeatTicks(),
            inBar % system->GetBeatTicks()};
}

int32_t CMidiPart::MeasureBeatTickToTime(const BarBeatTick& place) const
{
    if (systems.empty() || place.bar < 0 || place.beat < 0 || place.tick < 0)
        return 0;
    // The last entry whose number is not above the wanted bar; it may stand for several bars, and
    // the difference is the place among them.
    const CMidiSystem* system = (std::partition_point(systems.begin() + 1, systems.end(),
                                                      [&](const auto& later) { return later->firstBar <= place.bar; }) -
                                 1)
                                    ->get();
    int64_t bars = place.bar - system->firstBar;
    int64_t beats = place.beat;

    // Beats that the bar does not have are those of the next ones.
    for (; system->GetNext() != nullptr; system = system->GetNext(), bars = 0) {
        const int64_t beatsLeft = (system->GetRepeatCount() - bars) * system->GetMetre().numerator;
        // A bar can last longer than its metre says, so a beat beyond the numerator stays here
        // while it lies within the duration. Otherwise it is carried: beat 5 of a 4/4 bar becomes
        // beat 1 of the next. The last bar takes whatever is left.
        if (beats < beatsLeft || bars * system->GetLength() + beats * system->GetBeatTicks() < system->GetDuration())
            break;
        beats -= beatsLeft;
    }
    const int64_t time =
        system->GetStartTime() + bars * system->GetLength() + beats * system->GetBeatTicks() + place.tick;
    // Testing the tick before allows the barline that closes the last possible bar.
    return CanReach(time - 1) ? static_cast<int32_t>(time) : -1;
}

CString CMidiPart::FormatTime(int32_t time) const
{
    if (!ShowsTimesAsTicks())
        return FormatPosition(TimeToMeasureBeatTick(time));
    CString text;
    text.Format("%d", time);
    return text;
}

CString CMidiPart::FormatPosition(const BarBeatTick& place) const
{
    // FormatTime and FormatPosition call each other, but under opposite settings, so neither call
    // comes back.
    if (ShowsTimesAsTicks())
        return FormatTime(MeasureBeatTickToTime(place));
    CString text;
    text.Format("%d:%d:%04d", place.bar + 1, place.beat + 1, place.tick);
    return text;
}

int32_t CMidiPart::ParseTime(const CString& text) const
{
    if (ShowsTimesAsTicks()) {
        char* end;
        const long long time = std::strtoll(text, &end, 10);
        // Text without a number reads as 0 with characters left over, which tells "abc" from a
        // real 0.
        return time < 0 || (time == 0 && *end != 0) || !CanReach(time - 1) ? -1 : static_cast<int32_t>(time);
    }
    // Missing numbers become 0, so a bar and a beat must both be written; "5:2" is accepted and
    // "5" is not.
    const BarBeatTick written = ParseBarBeatTick(text, {0, 0, 0});
    if (written.bar < 1 || written.beat < 1 || written.tick < 0)
        return -1;
    return MeasureBeatTickToTime({written.bar - 1, written.beat - 1, written.tick});
}

int32_t CMidiPart::ParseTypedTime(const CString& text) const
{
    if (ShowsTimesAsTicks())
        return text.IsEmpty() ? -1 : ParseTime(text);
    // The beat defaults to 1, so "5" means the start of the fifth bar. A missing bar stays 0 and
    // is refused.
    const BarBeatTick place = ParseBarBeatTick(text, {0, 1, 0});
    const bool isPlace = place.bar > 0 && place.beat > 0 && place.tick >= 0;
    return isPlace ? MeasureBeatTickToTime({place.bar - 1, place.beat - 1, place.tick}) : -1;
}

BarBeatTick ParseBarBeatTick(const char* text, BarBeatTick missing)
{
    // Fills its own copy of the defaults from left to right and stops at the first gap: "3::20"
    // sets only the bar. Negative numbers become -1 and huge ones INT32_MAX, so callers can still
    // refuse them.
    for (int32_t* field : {&missing.bar, &missing.beat, &missing.tick}) {
        char* end;
        const long long number = std::strtoll(text, &end, 10);
        if (end == text)
            break;
        *field = static_cast<int32_t>(std::clamp<long long>(number, -1, INT32_MAX));
        if (*end != ':')
            break;
        text = end + 1;
    }
    return missing;
}

} // namespace vx
