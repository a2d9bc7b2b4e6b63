// The performance groups act on a measure, and what they leave is cleaned up.

#include "MIDI/MidiMeasure.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/Performance/MidiNoteGroup.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

bool IsGenerated(const CMidiTrackEvent& event) { return event.GetGeneratingGroup() != nullptr; }

int32_t EndOffset(const CMidiNote& note) { return note.GetTimeOffset() + note.GetDuration(); }

void DeleteGeneratedNote(CMidiNote& note)
{
    if (note.GetPrevOrnamentNote() != nullptr && note.GetNextOrnamentNote() != nullptr)
        note.GetPrevOrnamentNote()->SetNextOrnamentNote(note.GetNextOrnamentNote());
    note.DetachFromMeasure();
}

/// Lets the note begin later and end where it did. False, and nothing changes, when nothing of it would be left.
bool DelayStart(CMidiNote& note, int32_t start)
{
    const int32_t remaining = EndOffset(note) - start;
    if (remaining <= 0)
        return false;
    note.SetTimeOffset(start);
    note.SetDuration(remaining);
    return true;
}

/// Whether only a slur or another mark holds a note until then.
bool IsHeldOnByMark(const CMidiNote& note, int32_t offset)
{
    return note.IsAddedByMark() ||
           (!IsGenerated(note) && offset >= note.GetTimeOffset() + note.GetDuration(ValueMode::Original));
}

/// One key cannot sound twice in one voice. What a group has added or changed gives way to what is written, and what is
/// only held on to all that is struck then. Returns the note that sounds last of the two.
CMidiNote* ResolveOverlap(CMidiNote& earlier, CMidiNote& later)
{
    const bool isStruck = later.GetPrevTiedNote() == nullptr;
    if (IsGenerated(later) && !(isStruck && IsHeldOnByMark(earlier, later.GetTimeOffset()))) {
        if (later.GetPrevTiedNote() == nullptr && DelayStart(later, EndOffset(earlier)))
            return &later;
        DeleteGeneratedNote(later);
        return &earlier;
    }
    if (IsGenerated(earlier) || (earlier.HasGroups() && earlier.GetNextTiedNote() == nullptr)) {
        const int32_t shortened = later.GetTimeOffset() - earlier.GetTimeOffset();
        if (shortened > 0 && earlier.GetNextTiedNote() == nullptr)
            earlier.SetDuration(shortened);
        else if (IsGenerated(earlier))
            DeleteGeneratedNote(earlier);
    }
    else if (later.HasGroups() && later.GetPrevTiedNote() == nullptr) {
        DelayStart(later, EndOffset(earlier));
    }
    return &later;
}

} // namespace

void CMidiMeasure::Refresh()
{
    if (!groups.empty()) {
        std::stable_sort(groups.begin(), groups.end(), GroupOrderLess);
        for (CMidiNoteGroup* group : std::vector(groups))
            group->Apply(*this);
    }
    // A group of the measure before may have tied notes into this one.
    if (!groups.empty() ||
        std::any_of(events.begin(), events.end(), [](const auto& event) { return IsGenerated(*event); })) {
        ResolveNoteOverlaps();
        RemoveDuplicateTempos();
    }
}

void CMidiMeasure::SetOwnGroups(std::vector<std::unique_ptr<CMidiNoteGroup>> made) { ownGroups = std::move(made); }

void CMidiMeasure::ReleaseGroups()
{
    ownGroups.clear();
    while (!groups.empty()) {
        groups.back()->RegisterAllChanges(); // its other measures sound different without this one
        groups.back()->RemoveMeasure(*this);
    }
}

void CMidiMeasure::ResolveNoteOverlaps()
{
    CMidiNote* sounding[CStaff::VoiceCount][KeyCount] = {};
    for (CMidiNote* note : CollectNotes()) {
        const CMidiInstrument* instrument = note->GetInstrument();
        if (instrument == nullptr || instrument->GetStaff() == nullptr)
            continue;
        CMidiNote*& last = sounding[instrument->GetVoice()][note->GetPitch()];
        if (note->GetPrevTiedNote() != nullptr && note->GetPrevTiedNote()->GetMeasure() == this) {
            last = last == note->GetPrevTiedNote() ? note : last;
            continue;
        }
        last = last != nullptr && EndOffset(*last) > note->GetTimeOffset() ? ResolveOverlap(*last, *note) : note;
    }
}

void CMidiMeasure::RemoveDuplicateTempos()
{
    std::vector<CMidiTrackEvent*> overruled;
    CMidiTrackEvent* previous = nullptr;
    for (const auto& event : events) {
        if (!event->IsMeta(meta::Tempo))
            continue;
        if (previous != nullptr && previous->GetTimeOffset() == event->GetTimeOffset() && IsGenerated(*previous))
            overruled.push_back(previous);
        previous = event.get();
    }
    for (CMidiTrackEvent* tempo : overruled)
        RemoveEvent(*tempo);
}

} // namespace vx
