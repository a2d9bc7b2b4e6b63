/*
 * Walks the events of one or more tracks forwards or backwards, through the bars of the model or
 * through a play order with its repeats. The track iterator keeps an entry, the time at which that
 * bar begins and the event it stands on; seeking just notes a place, from which the following Next
 * finds the event. Once started, the flat iterator has each track's lane stand on what it offers
 * next, and a heap puts the lane whose turn it is in front.
 */
#include "MIDI/MidiIterators.h"

#include "MIDI/Events/MidiTrackEvent.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/PlayOrder.h"

#include <algorithm>

namespace vx {

namespace {

int32_t TimeAtEnd(bool forward) { return forward ? INT32_MAX : INT32_MIN; }

} // namespace

void IMidiIterator::SeekInDirection(bool forward, ValueMode mode, int32_t time)
{
    SetDirection(forward);
    Seek(mode, time);
}

// One track

int CMidiTrackIterator::CountEntries() const
{
    return order != nullptr ? order->GetCount() : track.GetPart().GetSystemCount();
}

CMidiSystem* CMidiTrackIterator::SystemAt(int index) const
{
    return order != nullptr ? order->MidiSystemAt(index) : track.GetPart().GetSystem(index);
}

// For the bars 0, 1, 0, 1, 2 index 2 is a jump, because bar 1 is followed by bar 2 in the model,
// while index 4 is none. Both the index and the one before it must exist.
bool CMidiTrackIterator::JumpsInto(int index) const { return SystemAt(index - 1)->GetNext() != SystemAt(index); }

const CMidiMeasure& CMidiTrackIterator::GetWalkedMeasure() const
{
    return SystemAt(entry)->GetTrackMeasure(track)->GetSounding();
}

// In a bar of 1440 ticks that repeats a measure of 1920, the events from 1440 on are left out.
size_t CMidiTrackIterator::CountWalkedEvents() const
{
    const CMidiMeasure& walked = GetWalkedMeasure();
    const int32_t length = SystemAt(entry)->GetDuration();
    return walked.GetDuration() > length ? walked.CountEventsBefore(length) : walked.GetEvents().size();
}

void CMidiTrackIterator::Position(int index, int32_t offset, ValueMode mode)
{
    state = State::BeforeStart;
    event = nullptr;
    entry = SystemAt(index) == nullptr ? NoEntry : index;
    if (entry != NoEntry)
        baseTime = order != nullptr ? order->TicksBefore(entry) : SystemAt(entry)->GetStartTime();
    seekOffset = offset;
    seekMode = mode;
}

void CMidiTrackIterator::Seek(ValueMode mode, int32_t time)
{
    if (time < 0 || CountEntries() == 0)
        return Position(NoEntry, 0, mode);
    // Backwards, the event wanted lies before the time. With bars at 0 and 1920, time 1920 asks
    // for the bar at 1919 and gets an offset of 1920 in the first.
    if (order != nullptr)
        Position(order->IndexAtTime(forward ? time : time - 1), 0, mode);
    else
        Position(track.GetPart().FindSystemAt(time, AtBarline::Earlier)->GetIndex(), 0, mode);
    seekOffset = time - baseTime;
}

void CMidiTrackIterator::SeekScoreTime(ValueMode mode, int32_t time)
{
    if (order == nullptr || time < 0)
        return Seek(mode, time);
    const CMidiSystem* system = track.GetPart().FindSystemAt(time, forward ? AtBarline::Later : AtBarline::Earlier);
    const int index = system == nullptr ? NoEntry : order->IndexOfBar(*system->GetScoreSystem(), forward, !forward);
    // The offset is taken in model time, since baseTime counts through the play order: 4000 in a
    // bar that starts at 3840 gives 160, whatever is played before it.
    Position(index, index == NoEntry ? 0 : time - SystemAt(index)->GetStartTime(), mode);
}

void CMidiTrackIterator::SetDirection(bool newForward)
{
    if (std::exchange(forward, newForward) == newForward || IsValid())
        return;
    // Dropping the entry makes a walk that turns at its end begin from that same end in Next.
    state = IsAtStart() ? State::AtEnd : State::BeforeStart;
    entry = NoEntry;
}

// The remembered index counts only if the event is still found there. Otherwise the measure is
// searched, so the event must not have left it.
size_t CMidiTrackIterator::FindPresentEvent() const
{
    const auto& events = event->GetMeasure()->GetEvents();
    return eventIndex < events.size() && events[eventIndex].get() == event ? eventIndex
                                                                           : event->GetMeasure()->IndexOfEvent(*event);
}

// A gap is a place between two events of a measure: gap n lies before event n.
bool CMidiTrackIterator::Next()
{
    switch (state) {
    case State::BeforeStart: {
        if (entry == NoEntry)
            Position(forward ? 0 : CountEntries() - 1, forward ? INT32_MIN : INT32_MAX, ValueMode::Current);
        if (entry == NoEntry)
            return Land(State::AtEnd);
        // With events at 0, 480 and 960 and an offset of 480 the gap is 1: forwards yields the
        // event at 480, backwards the one at 0.
        const size_t gap = GetWalkedMeasure().CountEventsBefore(seekOffset, seekMode);
        return forward ? StepForwardsFrom(gap) : StepBackwardsFrom(gap);
    }
    case State::OnEvent:
        return forward ? StepForwardsFrom(FindPresentEvent() + 1) : StepBackwardsFrom(FindPresentEvent());
    case State::OnJump:
        // In either direction entry is the later bar of the jump, so turning round on a jump needs
        // no correction.
        return forward ? StepForwardsFrom(0) : StepBackwardsFrom(EnterPrevious());
    case State::AtEnd:
        break;
    }
    return false;
}

bool CMidiTrackIterator::StepForwardsFrom(size_t gap)
{
    for (; gap >= CountWalkedEvents(); gap = 0) {
        if (SystemAt(entry + 1) == nullptr)
            return Land(State::AtEnd);
        baseTime = std::min(baseTime + SystemAt(entry++)->GetDuration(), MostTicks);
        if (JumpsInto(entry))
            return Land(State::OnJump);
    }
    eventIndex = gap;
    return Land(State::OnEvent);
}

bool CMidiTrackIterator::StepBackwardsFrom(size_t gap)
{
    // A gap of 0 has nothing before it in this bar. On a jump, entry and baseTime stay with the
    // later bar until the next step.
    for (; gap == 0; gap = EnterPrevious()) {
        if (SystemAt(entry - 1) == nullptr)
            return Land(State::AtEnd);
        if (JumpsInto(entry))
            return Land(State::OnJump);
    }
    eventIndex = std::min(gap, CountWalkedEvents()) - 1;
    return Land(State::OnEvent);
}

/// Returns the gap at the end of that bar.
size_t CMidiTrackIterator::EnterPrevious()
{
    baseTime = std::max(baseTime - SystemAt(--entry)->GetDuration(), 0);
    return CountWalkedEvents();
}

bool CMidiTrackIterator::Land(State newState)
{
    state = newState;
    event = state == State::OnEvent ? GetWalkedMeasure().GetEvents()[eventIndex].get() : nullptr;
    message = forward ? 1 : -1;
    return state != State::AtEnd;
}

CMidiSystem* CMidiTrackIterator::GetSystem() const
{
    return IsAtEnd() ? nullptr : SystemAt(state == State::OnJump && !forward ? entry - 1 : entry);
}

CMidiSystem* CMidiTrackIterator::GetPrecedingSystem() const
{
    if (!IsValid())
        return nullptr;
    return SystemAt(forward ? entry - 1 : state == State::OnJump ? entry : entry + 1);
}

MidiEventRef CMidiTrackIterator::GetReference() const
{
    if (!IsValid())
        return {};
    CMidiMeasure* played = GetSystem()->GetTrackMeasure(track);
    // A measure is given for a jump and for an event borrowed from another measure; an event in
    // its own measure leaves it null.
    return {event != nullptr && event->GetMeasure() == played ? nullptr : played, event, message};
}

int32_t CMidiTrackIterator::GetTime(ValueMode mode) const
{
    // Forwards this gives INT32_MIN before the start and INT32_MAX at the end, backwards the
    // reverse, so finished lanes sort behind the others in the flat iterator's heap.
    if (!IsValid())
        return TimeAtEnd(forward == IsAtEnd());
    return baseTime + (event == nullptr ? 0 : event->GetTimeOffset(mode));
}

// Several tracks

CMidiFlatIterator::CMidiFlatIterator(bool forward, const CMidi& midi, bool withPlayOrders)
    : CMidiFlatIterator(forward, midi.CollectTracks(), withPlayOrders)
{}

CMidiFlatIterator::CMidiFlatIterator(bool forward, const CMidiPart& part, std::shared_ptr<const PlayOrder> order)
    : forward(forward), withPlayOrders(order != nullptr)
{
    for (const auto& track : part.GetTracks())
        AddLane(*track, order);
}

CMidiFlatIterator::CMidiFlatIterator(bool forward, const std::vector<CMidiTrack*>& tracks, bool withPlayOrders)
    : forward(forward), withPlayOrders(withPlayOrders)
{
    for (CMidiTrack* track : tracks)
        AddLane(*track, nullptr);
}

void CMidiFlatIterator::AddLane(CMidiTrack& track, std::shared_ptr<const PlayOrder> order)
{
    // With play orders, the first lane of a part finds no known order and becomes the one that
    // reports its jumps; later lanes of the part skip them.
    const std::shared_ptr<const PlayOrder> known = withPlayOrders ? GetPlayOrder(track.GetPart()) : nullptr;
    if (order == nullptr && withPlayOrders)
        order = known != nullptr ? known : track.GetPart().CreatePlayOrder();
    lanes.push_back({std::make_unique<CMidiTrackIterator>(forward, track, std::move(order)), known == nullptr, {}});
}

std::shared_ptr<const PlayOrder> CMidiFlatIterator::GetPlayOrder(const CMidiPart& part) const
{
    const auto found = std::find_if(lanes.rbegin(), lanes.rend(),
                                    [&](const Lane& lane) { return &lane.iterator->GetTrack().GetPart() == &part; });
    return found == lanes.rend() ? nullptr : found->iterator->GetPlayOrder();
}

void CMidiFlatIterator::Step(Lane& lane) const
{
    CMidiTrackIterator& iterator = *lane.iterator;
    bool isJump;
    do {
        iterator.Next();
        isJump = iterator.GetReference().IsJump();
    } while (isJump && !lane.reportsJumps);
    const CMidiTrack& track = iterator.GetTrack();
    // Compared from left to right: going forwards, a jump into bar 2 of part 0 at time 3840,
    // {3840, 0, 2, -1}, comes before an event of its first track, {3840, 0, 2, 0}.
    lane.place = {iterator.GetTime(mode), track.GetPart().GetIndex(), iterator.GetPlayIndex(),
                  isJump ? -1 : track.GetIndex()};
}

bool CMidiFlatIterator::ComesLater(const Lane& a, const Lane& b) const
{
    // The standard heap keeps the greatest in front, so the comparison is turned round to put the
    // next one there.
    return forward ? b.place < a.place : a.place < b.place;
}

void CMidiFlatIterator::Reorder()
{
    std::make_heap(lanes.begin(), lanes.end(), [this](const Lane& a, const Lane& b) { return ComesLater(a, b); });
}

void CMidiFlatIterator::Seek(ValueMode newMode, int32_t time)
{
    mode = newMode;
    started = false;
    for (Lane& lane : lanes)
        lane.iterator->Seek(mode, time);
}

void CMidiFlatIterator::SeekScoreTime(ValueMode newMode, int32_t time)
{
    mode = newMode;
    started = false;
    for (Lane& lane : lanes)
        lane.iterator->SeekScoreTime(mode, time);
}

bool CMidiFlatIterator::Next()
{
    if (IsAtEnd())
        return false;
    if (!std::exchange(started, true)) {
        for (Lane& lane : lanes)
            Step(lane);
        Reorder();
    }
    else {
        const auto comesLater = [this](const Lane& a, const Lane& b) { return ComesLater(a, b); };
        // Just the front lane has been used up. It is moved to the back, stepped and pushed in
        // again; a finished lane stays in the heap and sinks.
        std::pop_heap(lanes.begin(), lanes.end(), comesLater);
        Step(lanes.back());
        std::push_heap(lanes.begin(), lanes.end(), comesLater);
    }
    return !IsAtEnd();
}

void CMidiFlatIterator::SetDirection(bool newForward)
{
    if (newForward == forward)
        return;
    const bool wasValid = IsValid();
    forward = newForward;
    for (Lane& lane : lanes)
        lane.iterator->SetDirection(forward);
    // The lanes have swapped start and end themselves, so the flag follows them.
    if (!wasValid) {
        started = !started;
        return;
    }
    // The other lanes stand on what was to come. One step takes each to what it has yielded last.
    for (size_t index = 1; index < lanes.size(); ++index)
        Step(lanes[index]);
    Reorder();
}

const CMidiTrackIterator* CMidiFlatIterator::GetCurrent() const
{
    return lanes.empty() ? nullptr : lanes.front().iterator.get();
}

bool CMidiFlatIterator::IsAtEnd() const { return lanes.empty() || (started && GetCurrent()->IsAtEnd()); }

MidiEventRef CMidiFlatIterator::GetReference() const
{
    return lanes.empty() ? MidiEventRef() : GetCurrent()->GetReference();
}

CMidiSystem* CMidiFlatIterator::GetSystem() const { return lanes.empty() ? nullptr : GetCurrent()->GetSystem(); }

int32_t CMidiFlatIterator::GetTime(ValueMode timeMode) const
{
    return lanes.empty() ? TimeAtEnd(forward) : GetCurrent()->GetTime(timeMode);
}

void CMidiFlatIterator::AddTrack(CMidiTrack& track)
{
    const int32_t now = IsValid() ? GetTime(mode) : IsAtStart() ? -1 : forward ? INT32_MAX : 0;
    AddLane(track, nullptr);
    lanes.back().iterator->Seek(mode, now);
    // Before the first step, Next will step this lane with the rest; later it must already stand
    // on its next reference to take a place in the heap.
    if (started) {
        Step(lanes.back());
        Reorder();
    }
}

void CMidiFlatIterator::RemoveTrack(const CMidiTrack& track)
{
    const auto found = std::find_if(lanes.begin(), lanes.end(),
                                    [&](const Lane& lane) { return &lane.iterator->GetTrack() == &track; });
    if (found == lanes.end())
        return;
    const bool reportedJumps = found->reportsJumps;
    lanes.erase(found);
    // If the lane that reported the part's jumps is gone, another of that part must do so, or none
    // would be yielded.
    const auto heir = std::find_if(lanes.begin(), lanes.end(), [&](const Lane& lane) {
        return &lane.iterator->GetTrack().GetPart() == &track.GetPart();
    });
    if (reportedJumps && heir != lanes.end())
        heir->reportsJumps = true;
    if (started)
        Reorder();
}

// Stepping may have to look the event up in its measure, which is why it must still be there.
void CMidiFlatIterator::EventRemoved(const CMidiTrackEvent& event)
{
    bool stepped = false;
    for (Lane& lane : lanes) {
        // A measure that is repeated may offer the same event again at once.
        for (; lane.iterator->GetReference().event == &event; stepped = true)
            Step(lane);
    }
    if (stepped)
        Reorder();
}

} // namespace vx
