/*
 * Gathers a moved chord and the chords that its ties reach in both directions, then lets each stem
 * that has no other voice sounding beside it compare its height before and after the move.
 */
#include "Score/Edits/TiedStems.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Measure.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

/// In steps, of all notes together.
int32_t HeightAboveMiddle(const CStemChunk& stem)
{
    // A sum and no mean: one note a step below the middle and one three steps above it give 2.
    int32_t sum = 0;
    for (const auto& note : stem.GetNotes())
        sum += StepOf(note->GetPosition()) - StepOf(NotePositionAt(4));
    return sum;
}

bool SoundsWithOtherVoice(const CStemChunk& stem)
{
    const std::vector<TimedVoice> chords = TimeVoices(*stem.GetMeasure());
    const auto own =
        std::find_if(chords.begin(), chords.end(), [&](const TimedVoice& timed) { return timed.chunk == &stem; });
    // A stem that TimeVoices does not list counts as standing alone.
    return own != chords.end() && std::any_of(chords.begin(), chords.end(), [&](const TimedVoice& timed) {
               return timed.chunk->GetVoice() != stem.GetVoice() && timed.chunk->HoldsNotes() &&
                      !timed.chunk->IsHidden() && timed.Overlaps(own->start, own->end);
           });
}

} // namespace

void FollowAcrossMiddle(CEditTransaction& transaction, CStemChunk& moved, int32_t stepsRisen)
{
    std::vector<CStemChunk*> stems = {&moved};
    // Two notes of a chord may be tied to the same neighbour, which must be turned only once.
    const auto add = [&](const CNoteChunk& note) {
        if (std::find(stems.begin(), stems.end(), note.GetStem()) == stems.end())
            stems.push_back(note.GetStem());
    };
    for (const auto& note : moved.GetNotes()) {
        for (const CNoteChunk* tied = note->GetPrevTiedNote(); tied != nullptr; tied = tied->GetPrevTiedNote())
            add(*tied);
        for (const CNoteChunk* tied = note->GetNextTiedNote(); tied != nullptr; tied = tied->GetNextTiedNote())
            add(*tied);
    }
    for (CStemChunk* stem : stems) {
        // The notes have moved already, so the former height is reckoned back: a sum of 2 after a
        // rise of 3 steps was -1.
        const int32_t now = NotePositionAt(4) + HeightAboveMiddle(*stem);
        if (!SoundsWithOtherVoice(*stem))
            stem->FollowNoteAcrossMiddle(transaction, now - stepsRisen, now);
    }
}

} // namespace vx
