/*
 * Keeps the links between a group, its notes and the measures it is rendered with. Each link is
 * stored at both ends, so adding and removing change both lists together. A note brings its
 * measure along, and measures that CollectMeasures no longer names are dropped. The two functions
 * at the end settle the order in which groups act and which ornament gets a note.
 */
#include "MIDI/Performance/MidiNoteGroup.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiEventOrder.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>

namespace vx {

namespace {

template <class Item>
bool Contains(const std::vector<Item*>& items, const Item* item)
{
    return std::find(items.begin(), items.end(), item) != items.end();
}

// Removes one entry at most, which is enough because AddNote and AddMeasure refuse duplicates.
template <class Item>
bool Erase(std::vector<Item*>& items, const Item* item)
{
    const auto found = std::find(items.begin(), items.end(), item);
    if (found == items.end())
        return false;
    items.erase(found);
    return true;
}

bool ComesFirstInGrid(const CMidiMeasure* a, const CMidiMeasure* b)
{
    // The system decides before the track: system 0, track 2 comes before system 1, track 0.
    return std::pair(a->GetSystem().GetIndex(), a->GetTrack().GetIndex()) <
           std::pair(b->GetSystem().GetIndex(), b->GetTrack().GetIndex());
}

bool IsOrnament(CMidiNoteGroup::Kind kind)
{
    // Relies on the order of the enumeration: all kinds from Glissando to Turn count as ornaments.
    return kind >= CMidiNoteGroup::Kind::Glissando && kind <= CMidiNoteGroup::Kind::Turn;
}

} // namespace

CMidiNoteGroup::~CMidiNoteGroup()
{
    for (CMidiNote* note : notes)
        Erase(note->groups, this);
    for (CMidiMeasure* measure : measures) {
        // Unlinked first, so the measure no longer lists this group when it registers the change.
        Erase(measure->groups, this);
        measure->RegisterChange();
    }
}

int32_t CMidiNoteGroup::GetStartTime() const { return notes.empty() ? 0 : notes.front()->GetAbsoluteTime(); }

// Notes

bool CMidiNoteGroup::AddNote(CMidiNote& note)
{
    if (note.GetMeasure() == nullptr || Contains(note.groups, this))
        return false;
    note.groups.push_back(this);
    // The search needs a sorted list; a note that ranks equal goes behind those already there.
    notes.insert(std::upper_bound(notes.begin(), notes.end(), &note, GroupEventLess), &note);
    AddMeasure(*note.GetMeasure());
    return true;
}

bool CMidiNoteGroup::RemoveNote(CMidiNote& note)
{
    if (!Erase(note.groups, this))
        return false;
    Erase(notes, &note);
    const std::vector<CMidiMeasure*> wanted = CollectMeasures();
    // Walks a copy, since RemoveMeasure erases from the list itself. An override of
    // CollectMeasures can keep measures that have no notes left.
    for (CMidiMeasure* measure : std::vector(measures)) {
        if (!Contains(wanted, measure))
            RemoveMeasure(*measure);
    }
    return true;
}

void CMidiNoteGroup::RemoveAllNotes()
{
    while (!notes.empty())
        RemoveNote(*notes.back());
}

// Measures

bool CMidiNoteGroup::AddMeasure(CMidiMeasure& measure)
{
    if (Contains(measure.groups, this))
        return false;
    measure.groups.push_back(this);
    measures.insert(std::upper_bound(measures.begin(), measures.end(), &measure, ComesFirstInGrid), &measure);
    return true;
}

bool CMidiNoteGroup::RemoveMeasure(CMidiMeasure& measure)
{
    // The group's notes in that measure stay in the group.
    Erase(measure.groups, this);
    return Erase(measures, &measure);
}

std::vector<CMidiMeasure*> CMidiNoteGroup::CollectMeasures() const
{
    std::vector<CMidiMeasure*> found;
    for (const CMidiNote* note : notes) {
        if (note->GetMeasure() != nullptr && !Contains(found, note->GetMeasure()))
            found.push_back(note->GetMeasure());
    }
    return found;
}

void CMidiNoteGroup::UpdateMeasureLinks()
{
    // Notes may have moved since they were inserted, and both GetStartTime and AddNote depend on
    // the order.
    std::stable_sort(notes.begin(), notes.end(), GroupEventLess);
    const std::vector<CMidiMeasure*> wanted = CollectMeasures();
    for (CMidiMeasure* measure : std::vector(measures)) {
        if (!Contains(wanted, measure))
            RemoveMeasure(*measure);
    }
    for (CMidiMeasure* measure : wanted)
        AddMeasure(*measure);
}

void CMidiNoteGroup::RegisterAllChanges()
{
    for (CMidiMeasure* measure : measures)
        measure->RegisterChange();
}

bool GroupOrderLess(const CMidiNoteGroup* a, const CMidiNoteGroup* b)
{
    const auto isStyle = [](const CMidiNoteGroup* group) { return group->GetKind() > CMidiNoteGroup::Kind::Turn; };
    // Kinds beyond Turn act before all others; then kind decides, then start time.
    if (isStyle(a) != isStyle(b))
        return isStyle(a);
    return a->GetKind() != b->GetKind() ? a->GetKind() < b->GetKind() : a->GetStartTime() < b->GetStartTime();
}

bool GroupAppliesToNote(const CMidiNote& note, const CMidiNoteGroup& group)
{
    using Kind = CMidiNoteGroup::Kind;
    if (!IsOrnament(group.GetKind()))
        return true;
    for (const CMidiNoteGroup* earlier : note.GetGroups()) {
        if (earlier == &group)
            return true;
        // The first ornament in the note's list wins, but a glissando is not held back: with Turn
        // before Glissando both apply, the other way round only the glissando.
        if (IsOrnament(earlier->GetKind()) && group.GetKind() != Kind::Glissando)
            return false;
    }
    return false;
}

} // namespace vx
