// Events come to their times on a track, and notes are cut at the barlines.

#include "MIDI/MidiTrack.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"

namespace vx {

namespace {

// An end of track on a barline closes the bar before instead of asking for a new one. After four
// bars of 1920 ticks, an end at 7680 stands in the fourth at offset 1920.
AtBarline SideOf(const CMidiTrackEvent& event)
{
    return event.IsMeta(meta::EndOfTrack) ? AtBarline::Earlier : AtBarline::Later;
}

/// Whether the tie is there only because a free note crosses a barline.
bool IsFreeTie(const CMidiNote& later)
{
    return later.GetPrevTiedNote() != nullptr && !later.IsDerived() && later.GetGeneratingGroup() == nullptr;
}

/// Ties a new note to this one, at the start of the measure.
CMidiNote& ContinueIn(CMidiMeasure& measure, CMidiNote& note, int32_t duration)
{
    auto piece = std::make_unique<CMidiNote>(note);
    // The copy would otherwise share the id of the note it continues.
    piece->SetId(measure.GetMidi().NextObjectId());
    piece->SetDerived(false);
    piece->SetTimeOffsets(0, 0);
    piece->SetDurations(duration, duration);
    piece->SetInstrument(note.GetInstrument());
    // Tied before AddEvent, so that the measure receives the piece as a continuation; after the
    // move the pointer is empty.
    note.SetNextTiedNote(piece.get());
    return measure.AddEvent(std::move(piece));
}

void DeleteLaterPieces(CMidiNote& note)
{
    for (CMidiNote* piece = note.GetNextTiedNote(); piece != nullptr;) {
        // Read first, because the detached piece is deleted at the end of the next statement.
        CMidiNote* next = piece->GetNextTiedNote();
        piece->DetachFromMeasure();
        piece = next;
    }
}

} // namespace

CMidiTrackEvent* CMidiTrack::AddEventAt(std::unique_ptr<CMidiTrackEvent> event, int32_t time)
{
    // The pointer stays good after the move below, since the measure then owns the same object.
    CMidiNote* note = AsNote(event.get());
    const int32_t duration = note == nullptr ? 0 : note->GetDuration();
    // Added in 64 bits so that the sum cannot overflow. The last tick counts, not the end: 480
    // ticks at 1920 reach 2399.
    if (time < 0 || !part.CanReach(int64_t{time} + duration - 1))
        return nullptr;
    const CMidiSystem* system = part.EnsureSystemAtNoUndo(time, SideOf(*event));
    if (system == nullptr)
        return nullptr;
    const int32_t offset = time - system->GetStartTime();
    event->SetTimeOffsets(offset, offset);
    CMidiTrackEvent& added = GetMeasure(system->GetIndex())->AddEvent(std::move(event));
    // Cutting needs the note's measure, so it comes after the note has been added.
    if (note != nullptr)
        SetNoteDuration(*note, duration);
    return &added;
}

std::unique_ptr<CMidiTrackEvent> CMidiTrack::TakeEvent(CMidiTrackEvent& event)
{
    std::unique_ptr<CMidiTrackEvent> taken = event.DetachFromMeasure();
    if (CMidiNote* note = AsNote(&event)) {
        // Summed before the later pieces go: 480 tied to 960 leaves one note of 1440.
        const int32_t total = note->GetTiedDuration();
        DeleteLaterPieces(*note);
        note->SetDurations(total, total);
    }
    return taken;
}

bool CMidiTrack::MoveEvent(CMidiTrackEvent& event, int32_t time)
{
    if (CMidiNote* note = AsNote(&event))
        return PlaceEvent(*note, time, note->GetTiedDuration());
    const CMidiSystem* system = time < 0 ? nullptr : part.EnsureSystemAtNoUndo(time, SideOf(event));
    if (system == nullptr)
        return false;
    if (&event.GetMeasure()->GetSystem() == system)
        event.SetTimeOffsets(time - system->GetStartTime(), time - system->GetStartTime());
    else
        AddEventAt(TakeEvent(event), time);
    return true;
}

bool CMidiTrack::PlaceEvent(CMidiNote& note, int32_t time, int32_t duration)
{
    // All checks come before TakeEvent, so a refusal here leaves the note where it was.
    if (time < 0 || !part.CanReach(int64_t{time} + duration - 1))
        return false;
    const CMidiSystem* system = part.EnsureSystemAtNoUndo(time);
    if (system == nullptr)
        return false;
    if (&note.GetMeasure()->GetSystem() == system) {
        note.SetTimeOffsets(time - system->GetStartTime(), time - system->GetStartTime());
        return SetNoteDuration(note, duration);
    }
    std::unique_ptr<CMidiTrackEvent> taken = TakeEvent(note);
    // Replaces the total that TakeEvent has set, because AddEventAt reads the length from the
    // note.
    note.SetDurations(duration, duration);
    return AddEventAt(std::move(taken), time) != nullptr;
}

bool CMidiTrack::SetNoteDuration(CMidiNote& note, int32_t duration)
{
    if (!part.CanReach(int64_t{note.GetAbsoluteTime()} + duration - 1))
        return false;
    // A score gets no more bars this way: there the last piece sounds on beyond the end.
    part.EnsureSystemAtNoUndo(note.GetAbsoluteTime() + duration, AtBarline::Earlier);

    CMidiNote* piece = &note;
    while (true) {
        CMidiMeasure* nextMeasure = piece->GetMeasure()->GetNext();
        // With 1500 ticks at offset 1440 of a 1920-tick bar, the room is 480 and 1020 go on into
        // the next bar.
        const int32_t room = piece->GetMeasure()->GetDuration() - piece->GetTimeOffset();
        if (duration <= room || nextMeasure == nullptr)
            break;
        piece->SetDurations(room, room);
        duration -= room;
        CMidiNote* next = piece->GetNextTiedNote();
        // A piece that already starts the next bar is kept with its identity; any other
        // continuation is dropped and built anew.
        if (next != nullptr && (next->GetMeasure() != nextMeasure || next->GetTimeOffset() != 0)) {
            DeleteLaterPieces(*piece);
            next = nullptr;
        }
        // A new piece first gets all that remains, and the next pass trims it to its bar.
        piece = next != nullptr ? next : &ContinueIn(*nextMeasure, *piece, duration);
    }
    // A shortened note loses the pieces it no longer reaches.
    DeleteLaterPieces(*piece);
    piece->SetDurations(duration, duration);
    return true;
}

// Runs once the new measure is in place. Only ties that lead from the bar before to the bar behind
// are opened, and a piece as long as the new bar goes between the two.
void CMidiTrack::TieThrough(int newSystem)
{
    CMidiMeasure& measure = *GetMeasure(newSystem);
    if (measure.GetNext() == nullptr)
        return;
    for (CMidiNote* later : measure.GetNext()->CollectNotes()) {
        if (IsFreeTie(*later) && later->GetPrevTiedNote()->GetMeasure() == measure.GetPrevious())
            ContinueIn(measure, *later->GetPrevTiedNote(), measure.GetDuration()).SetNextTiedNote(later);
    }
}

// Has to run while the measure still exists. It joins the neighbours of a piece that goes, so the
// chain stays whole but is shorter by that piece. Notes that begin or end in the bar are left
// alone.
void CMidiTrack::TiePast(int goingSystem)
{
    for (CMidiNote* note : GetMeasure(goingSystem)->CollectNotes()) {
        if (IsFreeTie(*note) && note->GetNextTiedNote() != nullptr)
            note->GetPrevTiedNote()->SetNextTiedNote(note->GetNextTiedNote());
    }
}

// A new event is not stored here: endOfTrack is set through SetEndOfTrack, which is kept for the
// event.
void CMidiTrack::SetEndOfTrackAt(int32_t time)
{
    if (endOfTrack != nullptr)
        MoveEvent(*endOfTrack, time);
    else
        AddEventAt(std::make_unique<CMidiMetaEOT>(GetMidi().NextObjectId()), time);
}

} // namespace vx
