/*
 * Answers questions about one track by walking its measures in bar order, and keeps what it
 * remembers between calls: the name event, the use counts of instruments and the automatic program
 * changes. The measure at an index belongs to the bar of that index, so the part turns a time into
 * a bar and the bar's index picks the measure. Event searches share one helper that steps from
 * measure to measure. Instrument lookups rest on the counts that channel events report through
 * CountInstrumentUse, and UpdateAutomaticPrograms reads the same counts to settle which program
 * changes the track begins with.
 */
#include "MIDI/MidiTrack.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"

#include <algorithm>
#include <set>

namespace vx {

constexpr TextId PartAndTrackText = 24756;
constexpr TextId PartTrackAndNameText = 24757;
constexpr TextId NumberText = 24758;
constexpr TextId NumberAndNameText = 24759;

CMidiTrack::CMidiTrack(int32_t id, CMidiPart& part) : CMidiRangeSelectionObject(id), part(part) {}

// Defined here because the header only declares CMidiMeasure, and destroying the vector of
// unique_ptr needs the complete type.
CMidiTrack::~CMidiTrack() = default;

// From the first measure on, so that no tied note becomes the last of its chain and gets an end event.
void CMidiTrack::ClearAll()
{
    for (const auto& measure : measures)
        measure->ClearAll();
}

// Where it stands

CMidi& CMidiTrack::GetMidi() const { return part.GetMidi(); }

// The cast is unchecked: nothing but a staff may be set as the partner of a track.
CStaff* CMidiTrack::GetStaff() const { return static_cast<CStaff*>(GetPartner()); }

int CMidiTrack::GetNumber() const { return part.GetFirstTrackNumber() + index; }

bool CMidiTrack::IsDrumTrack() const { return part.GetDrumTrack() == this; }

// Names

CString CMidiTrack::GetName() const
{
    if (GetStaff() != nullptr)
        return GetNameForLists(*GetStaff());
    return nameEvent != nullptr ? CString(DecodeMidiText(nameEvent->GetString())) : ownName;
}

CString CMidiTrack::GetDisplayName(bool shortForm) const
{
    const CString name = GetName();
    // Points into name, which therefore has to live until the text is formatted.
    const char* characters = name;
    CString text;
    // The part is named only in the long form and when there are at least two. Its index counts
    // from 0 and gets 1 added; the track index is shown as it is, because 0 is the special track.
    // Track 3 of the second part gives 2 and 3.
    if (shortForm || GetMidi().GetPartCount() < 2)
        text.FormatById(name.IsEmpty() ? NumberText : NumberAndNameText, index, characters);
    else
        text.FormatById(name.IsEmpty() ? PartAndTrackText : PartTrackAndNameText, part.GetIndex() + 1, index,
                        characters);
    return text;
}

// The own name is stored even while a staff or a name event hides it from GetName. Without a
// staff, an existing name event still decides what GetName returns.
void CMidiTrack::SetName(const CString& name)
{
    ownName = name;
    if (GetStaff() != nullptr && GetStaff()->GetName() != name)
        GetStaff()->SetName(name);
}

// The name event is the first of its kind, so none stands before both it and the measure that has changed.
void CMidiTrack::UpdateNameFromEvent(const CMidiMeasure& changed)
{
    const CMidiMeasure* named = nameEvent == nullptr ? nullptr : nameEvent->GetMeasure();
    // With the name event in bar 3, a change in bar 5 cannot matter. A change in bar 3 or before
    // it can, and the search then starts at the changed bar.
    if (named != nullptr && named->GetSystem().GetIndex() < changed.GetSystem().GetIndex())
        return;
    nameEvent = nullptr;
    for (const CMidiMeasure* measure = &changed; measure != nullptr && nameEvent == nullptr;
         measure = measure->GetNext())
        nameEvent = static_cast<CMidiMetaText*>(measure->FindNextEventOfKind(nullptr, status::Meta, meta::TrackName));
}

// Measures

CMidiMeasure* CMidiTrack::GetMeasure(int systemIndex) const
{
    return systemIndex >= 0 && systemIndex < GetMeasureCount() ? measures[systemIndex].get() : nullptr;
}

CMidiMeasure* CMidiTrack::GetMeasureInSystem(int32_t time, AtBarline side) const
{
    // The side matters for a time on a barline, where it decides between the bar that ends and the
    // one that begins.
    const CMidiSystem* system = part.FindSystemAt(time, side);
    return system == nullptr ? nullptr : GetMeasure(system->GetIndex());
}

CMidiMeasure* CMidiTrack::FindMeasureAt(CEditTransaction& transaction, int32_t time, AtBarline side)
{
    // May lengthen the whole part, so the measure is looked up by index only afterwards.
    const CMidiSystem* system = part.EnsureSystemAt(transaction, time, side);
    return system == nullptr ? nullptr : GetMeasure(system->GetIndex());
}

void CMidiTrack::InsertMeasure(int systemIndex)
{
    // The part must already hold the new bar at this index, since the measure keeps a reference to
    // it. Later measures move up by one; an index equal to the count appends.
    measures.insert(measures.begin() + systemIndex,
                    std::make_unique<CMidiMeasure>(GetMidi().NextObjectId(), *this, *part.GetSystem(systemIndex)));
}

void CMidiTrack::RegisterChanges()
{
    for (const auto& measure : measures)
        measure->RegisterChange();
}

// Events

std::vector<CMidiTrackEvent*> CMidiTrack::CollectEvents() const
{
    // The pointers stay owned by the measures and are valid only as long as their events exist.
    std::vector<CMidiTrackEvent*> all;
    for (const auto& measure : measures) {
        for (const auto& event : measure->GetEvents())
            all.push_back(event.get());
    }
    return all;
}

namespace {

/// Asks one measure after the other, from that of the event or from the given one, until one has an answer.
template <class Search>
CMidiTrackEvent* SearchMeasures(const CMidiTrackEvent* event, const CMidiMeasure* first,
                                CMidiMeasure* (CMidiMeasure::*step)() const, Search search)
{
    // The event counts only in its own measure. It is reset to null on each step, so that every
    // further measure is searched from its end in the walking direction.
    for (const CMidiMeasure* measure = event == nullptr ? first : event->GetMeasure(); measure != nullptr;
         measure = (measure->*step)(), event = nullptr) {
        if (CMidiTrackEvent* found = search(*measure, event))
            return found;
    }
    return nullptr;
}

} // namespace

CMidiTrackEvent* CMidiTrack::GetNextEvent(const CMidiTrackEvent* event) const
{
    return SearchMeasures(event, GetFirstMeasure(), &CMidiMeasure::GetNext, std::mem_fn(&CMidiMeasure::GetNextEvent));
}

CMidiTrackEvent* CMidiTrack::GetPreviousEvent(const CMidiTrackEvent* event) const
{
    // In a track without measures the index is -1, GetMeasure gives null and the search ends at
    // once.
    return SearchMeasures(event, GetMeasure(GetMeasureCount() - 1), &CMidiMeasure::GetPrevious,
                          std::mem_fn(&CMidiMeasure::GetPreviousEvent));
}

CMidiTrackEvent* CMidiTrack::FindNextEvent(const CMidiTrackEvent* event, int32_t kind, int32_t subType) const
{
    return SearchMeasures(event, GetFirstMeasure(), &CMidiMeasure::GetNext,
                          [&](const CMidiMeasure& measure, const CMidiTrackEvent* after) {
                              return measure.FindNextEventOfKind(after, kind, subType);
                          });
}

CMidiTrackEvent* CMidiTrack::FindPreviousEvent(const CMidiTrackEvent* event, int32_t kind, int32_t subType) const
{
    return SearchMeasures(event, GetMeasure(GetMeasureCount() - 1), &CMidiMeasure::GetPrevious,
                          [&](const CMidiMeasure& measure, const CMidiTrackEvent* before) {
                              return measure.FindPreviousEventOfKind(before, kind, subType);
                          });
}

CMidiTrackEvent* CMidiTrack::FindLastEventBefore(int32_t time, int32_t kind, int32_t subType) const
{
    // The limit is taken relative to each bar. With bars of 1920 ticks and time 4000 it is 160 in
    // the third bar, but 2080 in the second, beyond its end, so that whole bar qualifies.
    return SearchMeasures(nullptr, GetMeasureInSystem(time), &CMidiMeasure::GetPrevious,
                          [&](const CMidiMeasure& measure, const CMidiTrackEvent*) {
                              return measure.FindLastEventOfKindBefore(time - measure.GetSystem().GetStartTime(), kind,
                                                                       subType);
                          });
}

CMidiTrackEvent* CMidiTrack::FindEventAt(int32_t time, int32_t kind, int32_t subType) const
{
    const CMidiMeasure* measure = GetMeasureInSystem(time);
    if (measure == nullptr)
        return nullptr;
    CMidiTrackEvent* found = measure->FindEventOfKindFrom(time - measure->GetSystem().GetStartTime(), kind, subType);
    // The search yields the first event from the offset on, which may come later than asked for,
    // so its time is compared again.
    return found != nullptr && found->GetAbsoluteTime() == time ? found : nullptr;
}

CMidiTrack::NoteRange CMidiTrack::GetNoteRange() const
{
    NoteRange range;
    for (const auto& measure : measures) {
        for (const CMidiNote* note : measure->CollectNotes()) {
            // The -1 of an empty range would win every minimum, so the first note sets the lowest
            // pitch directly. The maximum needs no such case.
            range.lowest = range.lowest < 0 ? note->GetPitch() : std::min(range.lowest, note->GetPitch());
            range.highest = std::max(range.highest, note->GetPitch());
        }
    }
    return range;
}

// Instruments

int CMidiTrack::GetInstrumentUseCount(const CMidiInstrument& instrument) const
{
    for (const InstrumentUse& use : instrumentUses) {
        if (use.instrument == &instrument)
            return use.events;
    }
    return 0;
}

// Each event has to be counted out with the same isNote with which it was counted in, or the entry
// never returns to zero.
void CMidiTrack::CountInstrumentUse(CMidiInstrument& instrument, bool isNote, int change)
{
    auto use = std::find_if(instrumentUses.begin(), instrumentUses.end(),
                            [&](const InstrumentUse& known) { return known.instrument == &instrument; });
    // The insertion may move the vector's storage, so the iterator it returns replaces the old
    // one.
    if (use == instrumentUses.end())
        use = instrumentUses.insert(use, {&instrument, 0, 0});
    use->events += change;
    if (isNote) {
        // Reports only when the track starts or stops playing notes with the instrument: from 0 to
        // 1 and from 1 to 0, but not from 1 to 2.
        if (use->notes == 0 || use->notes + change == 0)
            GetMidi().RegisterInstrumentChange();
        use->notes += change;
    }
    // Entries without events go, so an instrument in the list is one that the track uses.
    if (use->events == 0)
        instrumentUses.erase(use);
}

CMidiInstrument* CMidiTrack::GetInstrument() const
{
    if (!instrumentUses.empty()) {
        // A program change anywhere in the track goes before the first note, even if it comes
        // later. When there are neither, the other events leave the staff's first voice, then the
        // oldest entry in the list.
        for (const int32_t kind : {status::ProgramChange, status::NoteOn}) {
            if (const CMidiTrackEvent* first = FindNextEvent(nullptr, kind))
                return first->GetInstrument();
        }
    }
    if (GetStaff() != nullptr)
        return &GetStaff()->GetVoiceInstrument(0);
    return instrumentUses.empty() ? nullptr : instrumentUses.front().instrument;
}

CMidiInstrument* CMidiTrack::GetInstrumentAt(int32_t time) const
{
    // On a staff the time makes no difference.
    if (GetStaff() != nullptr)
        return GetInstrument();
    // The search excludes its limit, so 1 is added to include a change at the very time: one at
    // 480 is found for 480.
    const CMidiTrackEvent* change = FindLastEventBefore(time + 1, status::ProgramChange);
    return change == nullptr ? nullptr : change->GetInstrument();
}

CMidiProgramChange* CMidiTrack::FindProgramChange(int32_t time, int channel, int port) const
{
    const auto isOnChannel = [&](const CMidiInstrument* instrument) {
        return instrument != nullptr && instrument->GetChannel() == channel && instrument->GetPortIndex() == port;
    };
    // Saves the walk back through all program changes when the track does not use the channel on
    // that port.
    if (std::none_of(instrumentUses.begin(), instrumentUses.end(),
                     [&](const InstrumentUse& use) { return isOnChannel(use.instrument); }))
        return nullptr;
    CMidiTrackEvent* change = FindLastEventBefore(time + 1, status::ProgramChange);
    while (change != nullptr && !isOnChannel(change->GetInstrument()))
        change = FindPreviousEvent(change, status::ProgramChange);
    return static_cast<CMidiProgramChange*>(change);
}

CMidiInstrument* CMidiTrack::FindInstrument(int32_t time, int channel, int port) const
{
    const CMidiProgramChange* change = FindProgramChange(time, channel, port);
    return change == nullptr ? nullptr : change->GetInstrument();
}

std::vector<CMidiProgramChange*> CMidiTrack::FindProgramsBehindJump(const CMidiSystem& left,
                                                                    const CMidiSystem& entered) const
{
    std::vector<CMidiProgramChange*> found;
    std::set<const CMidiInstrument*> changed;
    const auto isLater = [&](const CMidiTrackEvent& change) {
        return change.GetAbsoluteTime() >= entered.GetStartTime();
    };
    // Walks back from the end of the bar that is left. Changes from the entered bar on note their
    // instrument; the nearest earlier change of a noted instrument is taken and clears it. Say an
    // instrument changes at 0 and 5000, and the jump leads from 7680 to 1920: 5000 notes it, 0 is
    // returned. The walk ends once no instrument is open.
    for (CMidiTrackEvent* change = FindLastEventBefore(left.GetEndTime(), status::ProgramChange);
         change != nullptr && (isLater(*change) || !changed.empty());
         change = FindPreviousEvent(change, status::ProgramChange)) {
        if (isLater(*change))
            changed.insert(change->GetInstrument());
        else if (changed.erase(change->GetInstrument()) > 0)
            found.push_back(static_cast<CMidiProgramChange*>(change));
    }
    return found;
}

void CMidiTrack::UpdateAutomaticPrograms()
{
    std::vector<CMidiInstrument*> announced;
    // Walks a copy, because a change that goes may be removed from the list through
    // ForgetAutomaticProgram meanwhile.
    for (CMidiProgramChange* change : std::vector(automaticPrograms)) {
        CMidiInstrument* instrument = change->GetInstrument();
        // The automatic change is itself one use, so a count of 1 means that nothing else needs
        // the instrument.
        if (change->GetMeasure() == GetFirstMeasure() && instrument != nullptr &&
            GetInstrumentUseCount(*instrument) > 1)
            announced.push_back(instrument);
        else
            change->DetachFromMeasure();
    }
    // A copy again, since adding a change counts as a use and alters the entries.
    for (const InstrumentUse& use : std::vector(instrumentUses)) {
        if (std::find(announced.begin(), announced.end(), use.instrument) != announced.end())
            continue;
        auto change = std::make_unique<CMidiProgramChange>(GetMidi().NextObjectId());
        change->SetFollowsInstrument(true);
        change->SetInstrument(use.instrument);
        change->SetDerived(true);
        change->SetOrder(use.instrument->GetVoice() - CStaff::VoiceCount); // by voice, and before all others
        automaticPrograms.push_back(&GetFirstMeasure()->AddEvent(std::move(change)));
    }
}

// Compares addresses only, so the change itself is not read; one that is not in the list has no
// effect.
void CMidiTrack::ForgetAutomaticProgram(const CMidiProgramChange& change)
{
    automaticPrograms.erase(std::remove(automaticPrograms.begin(), automaticPrograms.end(), &change),
                            automaticPrograms.end());
}

// Selection

void CMidiTrack::SelectRange(int32_t start, int32_t end, uint32_t channelMask)
{
    StoreRange(start, end, part.GetEndTime());
    // Read back, because StoreRange may have adjusted both. A negative end means an open one.
    start = GetRangeStart();
    end = GetRangeEnd();
    for (const auto& measure : measures) {
        const int32_t barStart = measure->GetSystem().GetStartTime();
        if (end >= 0 && barStart >= end)
            break;
        // The bounds are relative to the bar. For 1000 to 3000 and bars of 1920 ticks, the first
        // bar gets 1000 to 3000 and the second ends at 1080.
        if (start < measure->GetSystem().GetEndTime())
            measure->SelectRange(std::max(start - barStart, OpenBound), end < 0 ? OpenBound : end - barStart,
                                 channelMask);
    }
    // What is early stands in the bar before.
    for (const int32_t barline : {start, end}) {
        // Skips an open end and the start of the track, where there is no bar before, so
        // GetPrevious below has a measure to return.
        const CMidiMeasure* behind = barline <= 0 ? nullptr : GetMeasureInSystem(barline);
        if (behind != nullptr && behind->GetSystem().GetStartTime() == barline)
            behind->GetPrevious()->SelectEarlyEvents(barline == start, channelMask);
    }
}

void CMidiTrack::VisitContainers(const ContainerVisitor& visit)
{
    for (const auto& measure : measures)
        visit(*measure);
}

} // namespace vx
