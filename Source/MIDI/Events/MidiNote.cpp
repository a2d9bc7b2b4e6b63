/*
 * Keeps events that last, above all notes, together with the separate event that marks their end.
 * Changes of duration, of ties or of the measure all lead to UpdateEndEvent, which adds, moves or
 * removes that end event. Of a chain of tied notes only the last can have one. Tie and ornament
 * links are stored on both sides, and their setters keep the two sides in step. Selection, mark
 * and instrument are treated as common to all notes that the chains connect.
 */
#include "MIDI/Events/MidiNote.h"

#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/NoteNames.h"
#include "MIDI/Performance/MidiNoteGroup.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"

#include <utility>

namespace vx {

namespace {

// Limits the value before narrowing it; the cast alone would turn 300 into 44.
uint8_t DataByte(int32_t value) { return static_cast<uint8_t>(ClampMidiData(value)); }

} // namespace

// Events that last

CMidiDurationEvent::CMidiDurationEvent(const CMidiDurationEvent& other)
    : CMidiEvent(other), duration(other.duration), originalDuration(other.originalDuration)
{}

void CMidiDurationEvent::SetDurations(int32_t current, int32_t original)
{
    // Without a real change the end event is left alone. Otherwise both durations are stored
    // before the notification, because UpdateEndEvent reads them both.
    if (current == duration && original == originalDuration)
        return;
    duration = current;
    originalDuration = original;
    OnDurationChanged();
}

// Brings the end event in line with the present state, so it can be called after any change. The
// measure owns the end event; endEvent only points to it and must be cleared whenever the end
// event is taken out.
void CMidiDurationEvent::UpdateEndEvent()
{
    if (GetMeasure() == nullptr || !NeedsEndEvent()) {
        // The pointer is cleared before the detaching starts, so nothing called from there finds
        // the old end event through it.
        if (endEvent != nullptr)
            std::exchange(endEvent, nullptr)->DetachFromMeasure();
        return;
    }
    // Current and original ends are worked out separately: a note at 480 lasting 240 ends at 720,
    // while its original values may give another end.
    const int32_t end = GetTimeOffset() + duration;
    const int32_t originalEnd = GetTimeOffset(ValueMode::Original) + originalDuration;
    if (endEvent == nullptr) {
        auto made = std::make_unique<CMidiDurationEndEvent>(*this);
        // The times are set before the event is added, so the measure receives it with its final
        // position.
        made->SetTimeOffsets(end, originalEnd);
        endEvent = &GetMeasure()->AddEvent(std::move(made));
    }
    else {
        endEvent->SetTimeOffsets(end, originalEnd);
        GetMeasure()->ResortEvent(*this);
    }
}

void CMidiDurationEvent::OnAttached()
{
    CMidiEvent::OnAttached();
    UpdateEndEvent();
}

void CMidiDurationEvent::OnDetached(CMidiMeasure& former)
{
    // UpdateEndEvent drops the end event when GetMeasure() is null.
    CMidiEvent::OnDetached(former);
    UpdateEndEvent();
}

void CMidiDurationEvent::Resort()
{
    // An event with an end has to take it along when its own time changes; UpdateEndEvent moves
    // the end and then has the measure sort this event again.
    if (endEvent != nullptr)
        UpdateEndEvent();
    else
        CMidiEvent::Resort();
}

// Notes

CMidiNote::CMidiNote(int32_t id, int32_t key, int32_t velocity, int32_t offset, int32_t ticks)
    : CMidiDurationEvent(id, status::NoteOn)
{
    SetPitch(key);
    SetVelocities(velocity, velocity, false);
    SetOffVelocities(velocity, velocity, false);
    SetTimeOffsets(offset, offset);
    // The new note is in no measure yet, so this creates no end event. That happens in OnAttached.
    SetDurations(ticks, ticks);
}

CMidiNote::CMidiNote(const CMidiNote& other) : CMidiDurationEvent(other), MidiNoteValues(other) {}

CMidiNote::~CMidiNote()
{
    // Each RemoveNote must take its group out of this note's list, or the loop would not end.
    while (!groups.empty())
        groups.back()->RemoveNote(*this);
    // Clearing through the setters also resets the neighbours' pointers, which would otherwise
    // refer to a destroyed note. A note tied to this one becomes the last of its chain and can get
    // an end event of its own.
    SetPrevTiedNote(nullptr);
    SetNextTiedNote(nullptr);
    SetPrevOrnamentNote(nullptr);
    SetNextOrnamentNote(nullptr);
}

std::unique_ptr<CMidiTrackEvent> CMidiNote::CopyValues() const { return std::make_unique<CMidiNote>(*this); }

void CMidiNote::AssignFrom(const CMidiNote& other)
{
    // The ornament links are cut first, with both sides updated, before the values of the other
    // note are taken over. Times and durations go through their setters so that the end event
    // follows.
    SetPrevOrnamentNote(nullptr);
    SetNextOrnamentNote(nullptr);
    static_cast<MidiNoteValues&>(*this) = other;
    SetTimeOffsets(other.GetTimeOffset(), other.GetTimeOffset(ValueMode::Original));
    SetDurations(other.GetDuration(), other.GetDuration(ValueMode::Original));
    BindInstrument(other.GetInstrument());
}

// Sound

CString CMidiNote::GetNoteName() const { return MidiNoteName(key); }

int32_t CMidiNote::GetVelocity(ValueMode mode) const
{
    return mode == ValueMode::Current ? velocity : originalVelocity;
}

int32_t CMidiNote::GetOffVelocity(ValueMode mode) const
{
    return mode == ValueMode::Current ? offVelocity : originalOffVelocity;
}

// Applies the change to this note alone, or to each piece of its tie from the first to the last,
// whichever piece it was called on.
template <class Change>
void CMidiNote::ChangeTied(bool allTied, Change change)
{
    if (!allTied)
        return change(*this);
    for (CMidiNote* note = &GetFirstTiedNote(); note != nullptr; note = note->nextTied)
        change(*note);
}

void CMidiNote::SetVelocities(int32_t current, int32_t original, bool allTied)
{
    ChangeTied(allTied, [&](CMidiNote& note) {
        note.velocity = DataByte(current);
        note.originalVelocity = DataByte(original);
    });
}

void CMidiNote::SetOffVelocities(int32_t current, int32_t original, bool allTied)
{
    ChangeTied(allTied, [&](CMidiNote& note) {
        note.offVelocity = DataByte(current);
        note.originalOffVelocity = DataByte(original);
    });
}

void CMidiNote::SetSound(NoteSound sound)
{
    // Key and attack velocity reach all tied pieces, and the velocity becomes both the current and
    // the original one. Off velocities stay as they are.
    ChangeTied(true, [&](CMidiNote& note) { note.SetPitch(sound.key); });
    SetVelocities(sound.velocity, sound.velocity, true);
}

// Ties

void CMidiNote::SetNextTiedNote(CMidiNote* next)
{
    if (next == nextTied)
        return;
    // A note can have only one predecessor, so the next note is first released from its old one,
    // which then updates its own end event.
    if (next != nullptr && next->prevTied != nullptr)
        next->prevTied->SetNextTiedNote(nullptr);
    // The former successor now begins a chain of its own, and whether its chain still needs an end
    // may have changed with that.
    if (CMidiNote* former = std::exchange(nextTied, next)) {
        former->prevTied = nullptr;
        former->OnDurationChanged();
    }
    if (next != nullptr) {
        next->prevTied = this;
        JoinSelection(*next);
    }
    // Comes last because NeedsEndEvent looks at nextTied: with a successor this note loses its end
    // event, without one it may get it back.
    OnDurationChanged();
}

void CMidiNote::SetPrevTiedNote(CMidiNote* previous)
{
    if (previous != nullptr)
        previous->SetNextTiedNote(this);
    else if (prevTied != nullptr)
        prevTied->SetNextTiedNote(nullptr);
}

// Does not ask whether the two notes are tied to each other. This note must be tied onward into
// another measure, the other must be tied from another measure, and neither of those ties may lead
// to a note added by a mark. Key and instrument must match too.
bool CMidiNote::IsTiedOverJumpTo(const CMidiNote& other) const
{
    const auto leadsOverBarline = [](const CMidiNote* first, const CMidiNote* second) {
        return first != nullptr && second != nullptr && first->GetMeasure() != second->GetMeasure() &&
               !second->IsAddedByMark();
    };
    return key == other.key && GetInstrument() == other.GetInstrument() && leadsOverBarline(this, nextTied) &&
           leadsOverBarline(other.prevTied, &other);
}

CMidiNote& CMidiNote::GetFirstTiedNote() const
{
    const CMidiNote* note = this;
    while (note->prevTied != nullptr)
        note = note->prevTied;
    return const_cast<CMidiNote&>(*note);
}

CMidiNote& CMidiNote::GetLastTiedNote() const
{
    const CMidiNote* note = this;
    while (note->nextTied != nullptr)
        note = note->nextTied;
    return const_cast<CMidiNote&>(*note);
}

int32_t CMidiNote::GetTiedDuration(ValueMode mode) const
{
    int32_t total = 0;
    for (const CMidiNote* note = &GetFirstTiedNote(); note != nullptr; note = note->nextTied)
        total += note->GetDuration(mode);
    return total;
}

// A note of the score that finds no time in its bar does not sound, and so does not end.
bool CMidiNote::NeedsEndEvent() const
{
    // A last piece from the score with 0 ticks still needs an end if an earlier piece of the tie
    // has, say, 240, because the whole tie then sounds.
    return nextTied == nullptr && (!IsDerived() || GetDuration() > 0 || GetTiedDuration() > 0);
}

void CMidiNote::OnDurationChanged()
{
    UpdateEndEvent();
    // The end of such a chain depends on its total duration. If an earlier piece grows from 0 to
    // 240 ticks, a last piece of 0 ticks now needs an end event, so it has to be checked as well.
    if ((IsDerived() || GetGeneratingGroup() != nullptr) && nextTied != nullptr)
        GetLastTiedNote().UpdateEndEvent();
}

// Ornaments and groups

void CMidiNote::SetNextOrnamentNote(CMidiNote* next)
{
    // Both old links are undone before the new one is made, so no third note goes on pointing to
    // either of the two.
    if (next != nullptr && next->prevOrnament != nullptr)
        next->prevOrnament->nextOrnament = nullptr;
    if (nextOrnament != nullptr)
        nextOrnament->prevOrnament = nullptr;
    nextOrnament = next;
    if (next != nullptr) {
        next->prevOrnament = this;
        JoinSelection(*next);
    }
}

void CMidiNote::SetPrevOrnamentNote(CMidiNote* previous)
{
    if (previous != nullptr)
        previous->SetNextOrnamentNote(this);
    else if (prevOrnament != nullptr)
        prevOrnament->SetNextOrnamentNote(nullptr);
}

void CMidiNote::InvalidateGroups()
{
    for (CMidiNoteGroup* group : groups)
        group->RegisterAllChanges();
}

void CMidiNote::OnAttached()
{
    CMidiDurationEvent::OnAttached();
    // Runs over a copy, so the loop stays valid even if an update changes the list of groups.
    for (CMidiNoteGroup* group : std::vector(groups))
        group->UpdateMeasureLinks();
}

// Tests this note, then those before it, then those after it, and stops at the first hit.
template <class Test>
bool CMidiNote::AnyInChains(Test test) const
{
    for (const CMidiNote* note = this; note != nullptr; note = note->GetPreviousInChains()) {
        if (test(*note))
            return true;
    }
    for (const CMidiNote* note = GetNextInChains(); note != nullptr; note = note->GetNextInChains()) {
        if (test(*note))
            return true;
    }
    return false;
}

bool CMidiNote::GetMark() const
{
    // The base class is named on purpose: a plain GetMark would search the chains again from each
    // note and never finish.
    return AnyInChains([](const CMidiNote& note) { return note.CMidiObject::GetMark(); });
}

void CMidiNote::SetSelected(bool on)
{
    const auto change = [on](CMidiNote& note) { on ? note.CMidiObject::Select() : note.CMidiObject::Deselect(); };
    // Relies on the notes of a chain agreeing: if this one is already as wanted, the others are
    // not looked at. The loops below likewise stop at the first note that already has the wanted
    // state. JoinSelection keeps this true when chains are linked.
    if (on == IsSelected())
        return;
    change(*this);
    // A piece that is added to a chain of thousands finds the others as they are to be.
    const auto differs = [on](const CMidiNote* note) { return note != nullptr && note->IsSelected() != on; };
    for (CMidiNote* note = GetPreviousInChains(); differs(note); note = note->GetPreviousInChains())
        change(*note);
    for (CMidiNote* note = GetNextInChains(); differs(note); note = note->GetNextInChains())
        change(*note);
}

/// Before this note is chained to the next one: one that is selected selects the other's chain.
void CMidiNote::JoinSelection(CMidiNote& next)
{
    if (IsSelected() != next.IsSelected())
        (IsSelected() ? next : *this).Select();
}

CMidiTrackEvent* CMidiNote::GetOriginEvent()
{
    CMidiNote* note = this;
    // Only a note generated by a group is traced back to the start of its chains; any other is its
    // own origin.
    while (GetGeneratingGroup() != nullptr && note->GetPreviousInChains() != nullptr)
        note = note->GetPreviousInChains();
    return note;
}

void CMidiNote::SetInstrument(CMidiInstrument* newInstrument)
{
    // Binds each note directly, since calling SetInstrument on the neighbours would come back to
    // this note.
    for (CMidiNote* note = this; note != nullptr; note = note->GetPreviousInChains())
        note->BindInstrument(newInstrument);
    for (CMidiNote* note = GetNextInChains(); note != nullptr; note = note->GetNextInChains())
        note->BindInstrument(newInstrument);
}

// The score

CNoteBaseChunk* CMidiNote::GetNoteChunk() const { return static_cast<CNoteBaseChunk*>(GetPartner()); }

void CMidiNote::SetNoteChunk(CNoteBaseChunk* chunk)
{
    SetPartner(chunk);
    // When the chunk is taken away, the fallback keeps the voice of the last one.
    if (chunk != nullptr)
        SetFallbackChunkValue(chunk->GetVoice());
}

int32_t CMidiNote::GetWrittenVelocity() const
{
    return IsDerived() && GetNoteChunk() != nullptr ? GetNoteChunk()->GetVelocity() : originalVelocity;
}

bool CMidiNote::IsGrace() const { return GetNoteChunk() != nullptr && GetNoteChunk()->IsGrace(); }

void CMidiNote::ReleaseFromScore()
{
    // Has to be read first: after Unlink and SetDerived(false) the velocity of the chunk could no
    // longer be reached through GetWrittenVelocity.
    const int32_t written = GetWrittenVelocity();
    while (!groups.empty())
        groups.back()->RemoveNote(*this);
    Unlink();
    SetDerived(false);
    SetVelocities(written, written, false);
    SetOrder(GetId());
}

// Messages

void CMidiNote::ReadData(int32_t first, int32_t second)
{
    // The second byte serves as both attack and release velocity, as in the constructor.
    SetPitch(first);
    SetVelocities(second, second, false);
    SetOffVelocities(second, second, false);
}

uint32_t CMidiNote::GetStatus(int message) const
{
    return CMidiEvent::GetStatus(message) - (message > 0 ? 0 : status::NoteOn - status::NoteOff);
}

uint32_t CMidiNote::GetMessage(int message) const
{
    return PackMessage(GetStatus(message), key, message >= 0 ? velocity : offVelocity);
}

uint32_t CMidiNote::GetFileMessage(int message, ValueMode mode) const
{
    // In a file, velocity 0 ends a note. One that no score keeps would be lost that way, so it is as soft as can be.
    const int32_t softest = GetTrack() != nullptr && GetTrack()->GetMidi().GetScore() == nullptr ? 1 : 0;
    // The lower limit applies to the attack only: a velocity of 0 is written as 1 when there is no
    // score, while an off velocity of 0 stays 0. Unlike GetMessage, the key goes through
    // GetSoundingKey.
    return PackMessage(GetStatus(message), GetSoundingKey(key),
                       message >= 0 ? std::max(GetVelocity(mode), softest) : GetOffVelocity(mode));
}

void CMidiNote::WriteEndEvent(CMidiFileBuffer& file, ValueMode mode) const
{
    WriteMessage(file, GetFileMessage(-1, mode), GetDataByteCount());
}

bool CMidiNote::CanEdit(ValueMode mode) const
{
    // What continues a tie has its end to send, however short it is.
    const bool sounds =
        prevTied != nullptr ||
        (IsDerived() ? GetTiedDuration() > 0 : GetDuration() != 0 || GetTimeOffset() != GetMeasure()->GetDuration());
    // Current values can be edited whenever the note sounds. Original values are also closed to
    // grace notes and to notes generated by a group. A note outside the score with no duration
    // counts as silent only at the very end of its bar, and checking that requires a measure.
    if (!sounds || mode == ValueMode::Current)
        return sounds;
    return GetGeneratingGroup() == nullptr && !IsGrace();
}

} // namespace vx
