/*
 * Turns a mark into changed and added notes around the measure that owns the group. Notes are
 * gathered first, by chord, head or note; then Apply runs Prepare and hands those that qualify to
 * Play. The protected helpers are there for such overrides: they shorten, lengthen or split a
 * note, and whatever they add passes through Generate, which records it so that the destructor can
 * take it out again.
 */
#include "MIDI/Performance/MidiMarkGroup.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/WrittenTicks.h"

#include <algorithm>
#include <utility>

namespace vx {

CMidiMarkGroup::CMidiMarkGroup(Kind kind, CMidiMeasure& home) : CMidiNoteGroup(kind), home(home) { AddMeasure(home); }

CMidiMarkGroup::~CMidiMarkGroup()
{
    // Ends only because detaching an event leads back to OnEventDeleted, which shrinks the list.
    // This has to happen here: in the base destructor the call would no longer reach this class's
    // override.
    while (!generated.empty())
        generated.back()->DetachFromMeasure();
}

void CMidiMarkGroup::OnEventDeleted(CMidiTrackEvent& event)
{
    generated.erase(std::remove(generated.begin(), generated.end(), &event), generated.end());
}

bool CMidiMarkGroup::AddNote(CMidiNote& note)
{
    const CNoteBaseChunk* tied = note.GetNoteChunk()->GetNextTiedNote();
    // A tie within the home measure needs no further registration. The note must have a chunk in
    // the score.
    if (tied != nullptr && tied->GetMeasure() != home.GetScoreMeasure())
        ReachIntoNextMeasure();
    return CMidiNoteGroup::AddNote(note);
}

void CMidiMarkGroup::AddHead(const CNoteBaseChunk& head)
{
    if (CMidiNote* note = MidiNoteOf(&head))
        AddNote(*note);
}

void CMidiMarkGroup::AddChord(const CDurationChunk& stem)
{
    for (const CNoteBaseChunk* head = nullptr; (head = stem.GetNextNote(head)) != nullptr;)
        AddHead(*head);
}

void CMidiMarkGroup::ReachIntoPreviousMeasure()
{
    if (home.GetPrevious() != nullptr)
        AddMeasure(*home.GetPrevious());
}

void CMidiMarkGroup::ReachIntoNextMeasure()
{
    if (home.GetNext() != nullptr)
        AddMeasure(*home.GetNext());
}

void CMidiMarkGroup::Apply(CMidiMeasure& measure)
{
    // The home test comes first, so that a call for the neighbouring measure does not use up the
    // single application.
    if (&measure != &home || std::exchange(applied, true))
        return;
    Prepare();
    for (CMidiNote* note : GetNotes()) {
        if (note->GetDuration() > 0 && GroupAppliesToNote(*note, *this))
            Play(*note);
    }
}

CMidiTrackEvent& CMidiMarkGroup::Generate(std::unique_ptr<CMidiTrackEvent> event, CMidiMeasure& measure, int32_t offset)
{
    event->SetGeneratingGroup(this);
    event->SetTimeOffsets(offset, offset);
    // Recorded before the move, which leaves the pointer empty. The measure owns the event from
    // then on; the group only refers to it.
    generated.push_back(event.get());
    return measure.AddEvent(std::move(event));
}

CMidiNote& CMidiMarkGroup::GenerateNote(const CMidiNote& model, CMidiMeasure& measure, int32_t offset, int32_t length)
{
    auto note = std::make_unique<CMidiNote>(model);
    note->SetId(home.GetMidi().NextObjectId());
    note->SetDurations(length, 0); // none of it is written
    note->SetInstrument(model.GetInstrument());
    return static_cast<CMidiNote&>(Generate(std::move(note), measure, offset));
}

CMidiNote& CMidiMarkGroup::GenerateAcrossBars(const CMidiNote& model, int32_t time, int32_t length, CMidiNote& before)
{
    CMidiMeasure* measure = home.GetTrack().GetMeasureInSystem(time);
    const int32_t offset = time - measure->GetSystem().GetStartTime();
    // With measures of 1920 ticks, 300 ticks from offset 1800 become 120 here and 180 tied on at
    // the start of the next. What is left after the last measure is dropped.
    CMidiNote& first = GenerateNote(model, *measure, offset, std::min(length, measure->GetDuration() - offset));
    before.GetLastTiedNote().SetNextOrnamentNote(&first);
    for (CMidiNote* last = &first; (length -= last->GetDuration()) > 0 && measure->GetNext() != nullptr;) {
        measure = measure->GetNext();
        CMidiNote& rest = GenerateNote(model, *measure, 0, std::min(length, measure->GetDuration()));
        rest.SetOrder(-model.GetOrder()); // before all that begins there
        last->SetNextTiedNote(&rest);
        last = &rest;
    }
    return first;
}

void CMidiMarkGroup::SetPlayedLength(CMidiNote& note, int32_t length)
{
    const bool isOrnamented = std::any_of(note.GetGroups().begin(), note.GetGroups().end(), [](const auto* group) {
        return group->GetKind() >= Kind::Glissando && group->GetKind() <= Kind::Turn;
    });
    const int32_t room = isOrnamented ? note.GetDuration() : home.GetDuration() - note.GetTimeOffset();
    // At offset 1440 of 1920 the room is 480, so a length of 600 gives 480 here and 120 in the
    // next measure. An ornamented note can only get shorter.
    note.SetDuration(std::min(length, room));

    CMidiMeasure* next = home.GetNext();
    // Also false when there is no next measure, as null is never among the measures.
    const bool reachesNext = std::find(GetMeasures().begin(), GetMeasures().end(), next) != GetMeasures().end();
    if (length <= room || !reachesNext || isOrnamented)
        return;
    CMidiNote& rest = GenerateNote(note, *next, 0, std::min(length - room, next->GetDuration()));
    rest.SetOrder(-note.GetOrder()); // before all that begins there
    note.SetNextTiedNote(&rest);
}

void CMidiMarkGroup::Replace(CMidiNote& note, const std::vector<Stroke>& strokes)
{
    // Tie and length are read before both are overwritten. There must be at least one stroke; the
    // note takes only its length and keeps its own offset and key.
    CMidiNote* tied = note.GetNextTiedNote();
    const int32_t length = note.GetDuration();
    note.SetNextTiedNote(nullptr);
    note.SetDuration(strokes.front().length);

    CMidiNote* last = &note;
    for (auto stroke = strokes.begin() + 1; stroke != strokes.end(); ++stroke) {
        CMidiNote& next = GenerateNote(note, home, note.GetTimeOffset() + stroke->start, stroke->length);
        next.SetPitch(stroke->key);
        last->SetNextOrnamentNote(&next);
        last = &next;
    }
    // For a note of 480, a last stroke from 240 lasting 240 reaches the tie; one lasting 220 does
    // not.
    if (tied != nullptr && tied->GetPitch() == last->GetPitch() &&
        strokes.back().start + strokes.back().length == length)
        last->SetNextTiedNote(tied);
    else
        last->SetNextOrnamentNote(tied);
}

} // namespace vx
