/*
 * Keeps the events of one track in one bar as a sorted list and answers lookups and selections
 * from it. An event enters through TakeOver, which finds its place, and leaves through
 * RemoveEvent; both keep the event's pointer back to its measure in step with the list. When
 * something changes that decides an event's place, ResortEvent has to put it right, because
 * InsertInOrder and CountEventsBefore search by halves and rely on the order. Lookups by time or
 * by neighbour first become an index, from which the scans run forwards or backwards.
 */
#include "MIDI/MidiMeasure.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiEventOrder.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/MidiNoteGroup.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cassert>

namespace vx {

namespace {

using EventList = std::vector<std::unique_ptr<CMidiTrackEvent>>;

// Both branches place a new event behind those that compare equal to it, so equals keep the order
// in which they came. With offsets 0, 240 and 480 in the list, another 240 that compares equal to
// the first goes to index 2.
void InsertInOrder(EventList& events, std::unique_ptr<CMidiTrackEvent> event)
{
    const auto comesBefore = [](const auto& a, const auto& b) { return MeasureEventLess(*a, *b); };
    if (events.empty() || !comesBefore(event, events.back()))
        events.push_back(std::move(event));
    else
        events.insert(std::upper_bound(events.begin(), events.end(), event, comesBefore), std::move(event));
}

std::unique_ptr<CMidiTrackEvent> TakeOut(EventList& events, size_t index)
{
    // The pointer is moved out first, so that the erase destroys an empty slot and not the event.
    std::unique_ptr<CMidiTrackEvent> event = std::move(events[index]);
    events.erase(events.begin() + static_cast<ptrdiff_t>(index));
    return event;
}

bool IsOnChannels(CMidiTrackEvent& event, uint32_t channelMask)
{
    // An event without a channel passes whatever the mask is. Otherwise bit n stands for channel
    // n, so a mask of 5 lets channels 0 and 2 through. The & 31 keeps the shift within the 32 bits
    // of the mask.
    return !event.IsChannelEvent() || (channelMask >> (static_cast<CMidiEvent&>(event).GetChannel() & 31) & 1) != 0;
}

} // namespace

CMidiMeasure::CMidiMeasure(int32_t id, CMidiTrack& track, CMidiSystem& system)
    : CMidiRangeSelectionObject(id), track(track), system(system)
{}

// Events need their track and part to leave, so the part empties its measures while all of it is still there.
CMidiMeasure::~CMidiMeasure() { assert(events.empty() && groups.empty()); }

// Where it stands

CMidi& CMidiMeasure::GetMidi() const { return track.GetMidi(); }

CMeasure* CMidiMeasure::GetScoreMeasure() const { return static_cast<CMeasure*>(GetPartner()); }

// A measure has no index of its own but reads that of its bar, so renumbering the bars moves it
// along.
CMidiMeasure* CMidiMeasure::GetNext() const { return track.GetMeasure(system.GetIndex() + 1); }

CMidiMeasure* CMidiMeasure::GetPrevious() const { return track.GetMeasure(system.GetIndex() - 1); }

const CMidiMeasure& CMidiMeasure::GetSounding() const
{
    const CMidiMeasure* sounding = this;
    // Walks back over flagged measures: when 5 and 6 repeat and 4 does not, 6 sounds like 4. When
    // the flags reach back to the start of the track there is nothing to repeat, and the measure
    // stands for itself.
    while (sounding != nullptr && sounding->RepeatsPrevious())
        sounding = sounding->GetPrevious();
    return sounding != nullptr ? *sounding : *this;
}

int32_t CMidiMeasure::GetDuration() const { return system.GetDuration(); }

void CMidiMeasure::RegisterChange() { track.GetPart().AddToChangeList(*this); }

// Events

std::vector<CMidiTrackEvent*> CMidiMeasure::CollectEvents() const
{
    std::vector<CMidiTrackEvent*> all;
    all.reserve(events.size());
    for (const auto& event : events)
        all.push_back(event.get());
    return all;
}

std::vector<CMidiNote*> CMidiMeasure::CollectNotes() const
{
    std::vector<CMidiNote*> notes;
    for (const auto& event : events) {
        if (CMidiNote* note = AsNote(event.get()))
            notes.push_back(note);
    }
    return notes;
}

void CMidiMeasure::TakeOver(std::unique_ptr<CMidiTrackEvent> event)
{
    // The redirect ends at a measure whose track is special, so the first measure of a bar has to
    // be on such a track.
    if (event->IsConductorEvent() && !track.IsSpecial())
        return system.GetFirstMeasure().TakeOver(std::move(event));
    // Taken before the move, since the pointer is empty afterwards.
    CMidiTrackEvent& added = *event;
    InsertInOrder(events, std::move(event));
    // Set before OnAttached, so that the event already knows its measure when it reacts.
    added.measure = this;
    added.OnAttached();
}

std::unique_ptr<CMidiTrackEvent> CMidiMeasure::RemoveEvent(CMidiTrackEvent& event)
{
    // The playback session hears of it while the event is still in the list and still knows its
    // measure.
    if (CMidiPlaybackSession* session = GetMidi().FindPlaybackSession())
        session->OnEventDeleted(event);
    // The index has to be found before the event's measure is cleared, because IndexOfEvent
    // asserts it. OnDetached is handed the measure, as the event no longer has it by then.
    std::unique_ptr<CMidiTrackEvent> removed = TakeOut(events, IndexOfEvent(event));
    event.measure = nullptr;
    event.OnDetached(*this);
    return removed;
}

void CMidiMeasure::ClearAll()
{
    ReleaseGroups();
    while (!events.empty()) {
        // A note-off is not removed by itself; its start event is removed instead. The loop relies
        // on the end leaving together with its start, or it would meet the same end again. The
        // returned pointer is dropped, which deletes the event.
        CMidiTrackEvent& last = *events.back();
        RemoveEvent(last.GetKind() == status::NoteOff ? static_cast<CMidiDurationEndEvent&>(last).GetStartEvent()
                                                      : last);
    }
}

// The place of an end depends on its note, so both come out before either goes back in.
void CMidiMeasure::ResortEvent(CMidiTrackEvent& event)
{
    // Only the list is rearranged here: the event keeps its measure, and neither OnAttached nor
    // OnDetached runs. An end must lie in the same measure as its start, since its index is looked
    // up here.
    const CMidiTrackEvent* end = event.HasDuration() ? static_cast<CMidiDurationEvent&>(event).GetEndEvent() : nullptr;
    std::unique_ptr<CMidiTrackEvent> takenEnd = end == nullptr ? nullptr : TakeOut(events, IndexOfEvent(*end));
    // The event is out of the list before its new place is searched, because one entry out of
    // order would mislead the binary search.
    InsertInOrder(events, TakeOut(events, IndexOfEvent(event)));
    if (takenEnd != nullptr)
        InsertInOrder(events, std::move(takenEnd));
}

void CMidiMeasure::SortEventsInMode(ValueMode mode)
{
    const auto comesBefore = [mode](const auto& a, const auto& b) { return MeasureEventLess(*a, *b, mode); };
    // The stable sort leaves events that compare equal in their present order. A later call with
    // the current mode restores the order that the binary searches need.
    if (!std::is_sorted(events.begin(), events.end(), comesBefore))
        std::stable_sort(events.begin(), events.end(), comesBefore);
}

// Finding events

// From the back, where the newest events are.
size_t CMidiMeasure::IndexOfEvent(const CMidiTrackEvent& event) const
{
    assert(event.GetMeasure() == this);
    // The loop has no lower bound and counts on the event being in the list; without it the index
    // would wrap below 0.
    size_t index = events.size() - 1;
    while (events[index].get() != &event)
        --index;
    return index;
}

CMidiTrackEvent* CMidiMeasure::FindEventById(int32_t eventId) const
{
    const auto found =
        std::find_if(events.begin(), events.end(), [&](const auto& event) { return event->GetId() == eventId; });
    return found == events.end() ? nullptr : found->get();
}

CMidiNote* CMidiMeasure::FindNote(int32_t offset, int key) const
{
    // Starts at the first event at or after the offset and stops at the first later one. For 240
    // among the offsets 0, 240, 240 and 480 it looks at indices 1 and 2. Events other than notes
    // are passed over.
    for (size_t index = CountEventsBefore(offset); index < events.size() && events[index]->GetTimeOffset() == offset;
         ++index) {
        CMidiNote* note = AsNote(events[index].get());
        if (note != nullptr && note->GetPitch() == key)
            return note;
    }
    return nullptr;
}

size_t CMidiMeasure::CountEventsBefore(int32_t offset, ValueMode mode) const
{
    // The count is also the index of the first event that is not before the offset. In other modes
    // it ends at the first such event even if earlier times follow: original times 0, 240 and 120
    // give 1 for an offset of 200.
    const auto isBefore = [&](const auto& event) { return event->GetTimeOffset(mode) < offset; };
    // The list need not be sorted by original times.
    const auto first = mode == ValueMode::Current ? std::partition_point(events.begin(), events.end(), isBefore)
                                                  : std::find_if_not(events.begin(), events.end(), isBefore);
    return first - events.begin();
}

CMidiTrackEvent* CMidiMeasure::FindLastEventBefore(int32_t offset, ValueMode mode) const
{
    const size_t count = CountEventsBefore(offset, mode);
    return count == 0 ? nullptr : events[count - 1].get();
}

CMidiTrackEvent* CMidiMeasure::FindFirstEventFrom(int32_t offset, ValueMode mode) const
{
    const size_t count = CountEventsBefore(offset, mode);
    return count == events.size() ? nullptr : events[count].get();
}

CMidiTrackEvent* CMidiMeasure::FindLastEventOfKindBefore(int32_t offset, int32_t kind, int32_t subType) const
{
    // The count serves as an exclusive end, so an event exactly at the offset is not found here,
    // while FindEventOfKindFrom includes it.
    return FindBackwards(CountEventsBefore(offset), kind, subType);
}

CMidiTrackEvent* CMidiMeasure::FindEventOfKindFrom(int32_t offset, int32_t kind, int32_t subType) const
{
    return FindForwards(CountEventsBefore(offset), kind, subType);
}

CMidiTrackEvent* CMidiMeasure::GetNextEvent(const CMidiTrackEvent* event) const
{
    const size_t next = event == nullptr ? 0 : IndexOfEvent(*event) + 1;
    return next < events.size() ? events[next].get() : nullptr;
}

CMidiTrackEvent* CMidiMeasure::GetPreviousEvent(const CMidiTrackEvent* event) const
{
    const size_t end = event == nullptr ? events.size() : IndexOfEvent(*event);
    return end > 0 ? events[end - 1].get() : nullptr;
}

CMidiTrackEvent* CMidiMeasure::FindNextEventOfKind(const CMidiTrackEvent* after, int32_t kind, int32_t subType) const
{
    return FindForwards(after == nullptr ? 0 : IndexOfEvent(*after) + 1, kind, subType);
}

CMidiTrackEvent* CMidiMeasure::FindPreviousEventOfKind(const CMidiTrackEvent* before, int32_t kind,
                                                       int32_t subType) const
{
    return FindBackwards(before == nullptr ? events.size() : IndexOfEvent(*before), kind, subType);
}

CMidiTrackEvent* CMidiMeasure::FindForwards(size_t first, int32_t kind, int32_t subType) const
{
    for (size_t index = first; index < events.size(); ++index) {
        if (events[index]->Is(kind, subType))
            return events[index].get();
    }
    return nullptr;
}

CMidiTrackEvent* CMidiMeasure::FindBackwards(size_t end, int32_t kind, int32_t subType) const
{
    // The index stays one above the slot that is tested, so the unsigned value can stop at 0
    // without wrapping.
    for (size_t index = end; index > 0; --index) {
        if (events[index - 1]->Is(kind, subType))
            return events[index - 1].get();
    }
    return nullptr;
}

CMidiMetaKeySignature* CMidiMeasure::GetKeySignature(bool orOfSpecialTrack) const
{
    CMidiMetaKeySignature* own = system.GetKeySignature(track.GetIndex());
    // Track index 0 is that of the special track.
    return own == nullptr && orOfSpecialTrack ? system.GetKeySignature(0) : own;
}

// What is in it

bool CMidiMeasure::HasSavedSelection() const
{
    return std::any_of(events.begin(), events.end(), [](const auto& event) { return event->GetSavedSelection(); });
}

void CMidiMeasure::AddNoteStatistics(NoteStatistics& statistics) const
{
    for (const CMidiNote* note : CollectNotes()) {
        // Adds to what is there, so one record can gather several measures; it has to start out
        // zeroed. Keys 60, 64 and 60 give a sum of 184, a count of 3 and two used keys. The pitch
        // serves as an index and must be below KeyCount.
        statistics.keySum += note->GetPitch();
        ++statistics.count;
        statistics.usedKeys[note->GetPitch()] = true;
    }
}

// Selection

void CMidiMeasure::SelectRange(int32_t start, int32_t end, uint32_t channelMask)
{
    // The loop reads the stored range back instead of using the arguments.
    StoreRange(start, end, GetDuration());
    for (const auto& event : events) {
        // A negative end means no upper limit. The end itself is included: with 480, an event at
        // 480 is selected and one at 481 ends the walk. Events outside the range keep the
        // selection they had.
        if (GetRangeEnd() >= 0 && event->GetTimeOffset() > GetRangeEnd())
            break;
        if (IsOnChannels(*event, channelMask) && event->GetTimeOffset() >= GetRangeStart())
            event->Select();
    }
}

void CMidiMeasure::SelectEarlyEvents(bool on, uint32_t channelMask)
{
    for (const auto& event : events) {
        // Early means played within this bar but meant for its end or later, such as an event at
        // offset 1900 of a 1920 long bar that is meant for 1920.
        const bool isEarly = event->GetTimeOffset() < GetDuration() && !event->IsMeantBefore(system.GetEndTime());
        if (!isEarly || !IsOnChannels(*event, channelMask))
            continue;
        if (on)
            event->Select();
        else
            event->Deselect();
    }
}

void CMidiMeasure::VisitEvents(const ObjectVisitor& visit)
{
    // Walks the list itself, so the visitor must not add or remove events; CollectEvents is there
    // for that.
    for (const auto& event : events)
        visit(*event);
}

} // namespace vx
