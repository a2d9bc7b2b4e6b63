/*
 * Puts notes, tablature notes and rests into a measure, given the place as a fraction of the
 * measure and the length as a number. The length is turned into a written value with dots, an
 * event is found or made at the place, and the chord or rest goes into the voice there. When that
 * fails the result is null, and the measure is tidied so that no empty event remains. Another
 * function moves the events of a measure to where a second one has the same times.
 */
#include "Score/Edits/MeasureBuilding.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"

#include <cmath>

namespace vx {

namespace {

struct WrittenValue
{
    int32_t code;
    int32_t dots;
};

/// What is shorter than the shortest value that can be written becomes that value.
WrittenValue DecodeLength(int32_t length)
{
    // The highest bit gives the value and each set bit directly below it a dot. A quarter is 128,
    // so 192 is a quarter with one dot and 224 one with two. In 160 the bit for 64 is missing, so
    // the remaining 32 is dropped.
    constexpr int32_t BitOfBreve = 1024;
    int32_t bit = BitOfBreve;
    for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code, bit /= 2) {
        if ((length & bit) == 0)
            continue;
        int32_t dots = 0;
        for (bit /= 2; (length & bit) != 0; bit /= 2)
            ++dots;
        return {code, dots};
    }
    // Reached when none of the bits is set: 3 becomes the shortest value, while 0 and 2048 become
    // a quarter.
    return {length > 0 && length < BitOfBreve ? duration::HundredTwentyEighth : duration::Quarter, 0};
}

CVerticalEventChunk& GetOrInsertEvent(CEditTransaction& transaction, CMeasure& measure, double fraction, bool last)
{
    // While a measure is only partly filled its times are not final, but the position of a fraction is.
    const auto position = static_cast<int32_t>(fraction * MeasureWidth);
    CVerticalEventChunk* atPosition = measure.FindVerticalEventAtPosition(position, false, last);
    CVerticalEventChunk* atTime = measure.FindVerticalEventAtFraction(fraction, last);
    // An event at the position wins when none has the time, or when the durations do not fill the
    // measure properly and its times cannot be relied on. Otherwise the time decides.
    if (atPosition != nullptr && (atTime == nullptr || measure.HasDurationError()))
        return *atPosition;
    if (atTime != nullptr)
        return *atTime;
    CVerticalEventChunk& event = InsertVerticalEvent(transaction, measure, position);
    // Rounded up: a third of a measure of length 512 starts at 171.
    event.SetTime(static_cast<int32_t>(std::ceil(measure.GetMeasureLength() * fraction)));
    return event;
}

/// Returns the chord of this value that the voice has, or a new one when the voice is free.
template <class Stem>
Stem* FindOrInsertChord(CEditTransaction& transaction, CVerticalEventChunk& event, int voice, WrittenValue value,
                        Stem* (*insert)(CEditTransaction&, CVerticalEventChunk&, int, int32_t))
{
    if (CDurationChunk* present = event.GetVoiceChunk(voice)) {
        const bool sameValue = present->GetDurationCode() == value.code && present->GetDots() == value.dots;
        // A voice has one value at a time, so another value gives null. So does a rest, or a chord
        // of another type than the one asked for, through the cast.
        return sameValue ? dynamic_cast<Stem*>(present) : nullptr;
    }
    Stem* stem = insert(transaction, event, voice, value.code);
    if (stem != nullptr && value.dots > 0)
        stem->ChangeDots(transaction, value.dots, false);
    return stem;
}

} // namespace

CNoteChunk* InsertNoteAt(CEditTransaction& transaction, CMeasure& measure, int key, double fraction, int32_t length,
                         int voice)
{
    CVerticalEventChunk& event = GetOrInsertEvent(transaction, measure, fraction, true);
    CStemChunk* stem = FindOrInsertChord(transaction, event, voice, DecodeLength(length), &GetOrInsertStem);
    if (stem == nullptr) {
        // The event may have been inserted just for this note.
        measure.DeleteEmptyVerticalEvents(transaction);
        return nullptr;
    }
    CNoteChunk& note = InsertNote(transaction, *stem, NotePositionAt(0));
    note.SetMidiKeyWithUndo(transaction, key);
    return &note;
}

CTabulatureNoteChunk* InsertTabNoteAt(CEditTransaction& transaction, CMeasure& measure, int key, double fraction,
                                      int32_t length, int voice)
{
    CVerticalEventChunk& event = GetOrInsertEvent(transaction, measure, fraction, true);
    CTabulatureStemChunk* stem =
        FindOrInsertChord(transaction, event, voice, DecodeLength(length), &GetOrInsertTabStem);
    CTabulatureNoteChunk* note = stem == nullptr ? nullptr : InsertTabNoteForKey(transaction, *stem, key);
    if (note != nullptr) {
        // The id is read while the note surely exists; after the new layout the pointer may
        // dangle, so the note is looked up again from the event.
        const int32_t noteId = note->GetId();
        event.RelayoutTablature(transaction); // may delete the new note, and its stem
        const CDurationChunk* left = event.GetVoiceChunk(voice);
        note = dynamic_cast<CTabulatureNoteChunk*>(left == nullptr ? nullptr : left->FindChild(noteId));
    }
    if (note == nullptr)
        measure.CleanUp(transaction);
    return note;
}

CRestChunk* InsertRestAt(CEditTransaction& transaction, CMeasure& measure, double fraction, int32_t length, int voice)
{
    const WrittenValue value = DecodeLength(length);
    CRestChunk* rest =
        InsertRest(transaction, GetOrInsertEvent(transaction, measure, fraction, false), voice, value.code);
    if (rest == nullptr)
        measure.DeleteEmptyVerticalEvents(transaction);
    else if (value.dots > 0)
        rest->ChangeDots(transaction, value.dots, false);
    return rest;
}

void AlignEventsTo(CEditTransaction& transaction, CMeasure& measure, const CMeasure& other)
{
    std::vector<std::pair<CVerticalEventChunk*, int32_t>> moves;
    // All targets are worked out before the first move, since moving events may affect their
    // times.
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents())
        moves.emplace_back(event, other.TimeToPosition(event->GetTime()));

    // No event may overtake another on the way: that would change their order, and so their times.
    for (const auto& [event, position] : moves) {
        // Moves to the left go from front to back, so that the event before has already made room.
        if (position < event->GetPosition())
            event->SetPositionWithUndo(transaction, position);
    }
    for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
        // Moves to the right go from back to front. With events at 10 and 20 bound for 30 and 40,
        // the second moves first; otherwise the first would pass it on its way to 30.
        if (move->second > move->first->GetPosition())
            move->first->SetPositionWithUndo(transaction, move->second);
    }
}

} // namespace vx
