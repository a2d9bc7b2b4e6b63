/*
 * Decides on which events a voice has words, and to which voice existing words belong. The base is
 * a test of a single event: a voice sings on its own notes, and on those of others while it is
 * silent without a visible rest. The walks to the next event and back to the start of a verse
 * repeat that test, but also stop at events that carry a word of the verse anyway. The choice of a
 * voice for given words turns the test round and counts the words that a voice could not have
 * sung. Nothing here changes the score.
 */
#include "UI/ScoreView/Editing/SungNotes.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

/// Whether a voice holds a note or pauses while the others go on. Hidden rests only fill up.
bool IsBusy(const CVerticalEventChunk& event, int voice)
{
    // The whole measure is searched, because a note that began earlier may still sound at this
    // event.
    const std::vector<CVerticalEventChunk*> events = event.GetMeasure()->CollectVerticalEvents();
    return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* other) {
        const CDurationChunk* chunk = other->GetVoiceChunk(voice);
        if (chunk == nullptr || other->IsGrace() || (chunk->tag == tags::Rest && chunk->IsHidden()))
            return false;
        // A whole rest stands for the full bar, whatever its length, so it counts at every time in
        // it.
        const bool fillsBar = chunk->tag == tags::Rest && chunk->GetDurationCode() == duration::Whole;
        // The end is not included: a chunk from 0 with length 4 covers 3 but not 4.
        return fillsBar || (chunk->GetStartTime() <= event.GetTime() &&
                            event.GetTime() < chunk->GetStartTime() + chunk->GetLength(true));
    });
}

CVerticalEventChunk* Neighbour(const CVerticalEventChunk& event, bool next)
{
    return next ? event.NextVerticalEvent(false, true) : event.PrevVerticalEvent(false, true);
}

} // namespace

bool IsSungBy(const CVerticalEventChunk& event, int voice)
{
    const CDurationChunk* own = event.GetVoiceChunk(voice);
    if (event.IsGrace() || event.CollectNotes().empty())
        return false;
    // A visible rest of its own makes the voice busy, so it does not sing there even when others
    // have notes.
    return (own != nullptr && own->GetFirstNote() != nullptr) || !IsBusy(event, voice);
}

CVerticalEventChunk* FindSungNeighbour(const CVerticalEventChunk& event, bool next, int voice, int verse)
{
    CVerticalEventChunk* found = Neighbour(event, next);
    // Ends with null when there are no more events in that direction.
    while (found != nullptr && !IsSungBy(*found, voice) && found->GetLyric(verse).IsEmpty())
        found = Neighbour(*found, next);
    return found;
}

CVerticalEventChunk& FindStartOfVerse(CVerticalEventChunk& event, int voice, int verse)
{
    CVerticalEventChunk* start = &event;
    for (CVerticalEventChunk* earlier = start; earlier != nullptr;) {
        // Only an event with a word moves the start, so without any words the given event comes
        // back. With words on events 2 and 5, a search from 7 returns 2, since gaps do not end it.
        if (!earlier->GetLyric(verse).IsEmpty())
            start = earlier;
        CVerticalEventChunk* before = FindSungNeighbour(*earlier, false, voice, verse);
        // Inside the first bar of a movement the walk goes on. It ends on the step from that bar
        // into the one before.
        const bool leavesMovement = before != nullptr && before->GetMeasure() != earlier->GetMeasure() &&
                                    BeginsMovement(earlier->GetMeasure()->GetSystem());
        earlier = leavesMovement ? nullptr : before;
    }
    return *start;
}

int FindVoiceAt(const CVerticalEventChunk& event, int32_t notePosition)
{
    int first = CDurationChunk::NoVoice;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const CDurationChunk* chunk = event.GetVoiceChunk(voice);
        if (chunk == nullptr || !chunk->HoldsNotes())
            continue;
        // One position beyond the outer notes still counts: a chord from 10 to 14 takes 9 to 15.
        // If several voices match, the lowest number wins.
        if (notePosition >= chunk->GetBottomNotePosition() - 1 && notePosition <= chunk->GetTopNotePosition() + 1)
            return voice;
        if (first == CDurationChunk::NoVoice)
            first = voice;
    }
    return std::max(first, 0);
}

int FindVoiceOfWords(const CVerticalEventChunk& event, int verse, int voice)
{
    constexpr int Reach = 16; // events to each side
    const auto countStrangers = [&](int singer) {
        int count = 0;
        // Both walks begin at the event itself, so its own word counts twice and up to 15 others
        // follow on each side.
        for (const bool next : {false, true}) {
            const CVerticalEventChunk* other = &event;
            for (int i = 0; i < Reach && other != nullptr; ++i, other = Neighbour(*other, next))
                count += !other->GetLyric(verse).IsEmpty() && !IsSungBy(*other, singer);
        }
        return count;
    };
    int fewest = countStrangers(voice);
    for (int other = 0; other < CVerticalEventChunk::VoiceCount; ++other) {
        const CDurationChunk* chunk = event.GetVoiceChunk(other);
        // A voice without notes here gets the best count so far and cannot win. As a tie changes
        // nothing either, the given voice stays unless another has strictly fewer strangers.
        const int count = chunk != nullptr && chunk->HoldsNotes() ? countStrangers(other) : fewest;
        if (count < fewest) {
            fewest = count;
            voice = other;
        }
    }
    return voice;
}

} // namespace vx
