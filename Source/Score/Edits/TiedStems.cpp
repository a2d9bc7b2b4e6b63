#include "Score/Edits/TiedStems.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"

#include <algorithm>
#include <vector>

namespace vx {

void FollowAcrossMiddle(CEditTransaction& transaction, CStemChunk& moved, int32_t oldPosition, int32_t newPosition)
{
    std::vector<CStemChunk*> stems = {&moved};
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
    for (CStemChunk* stem : stems)
        stem->FollowNoteAcrossMiddle(transaction, oldPosition, newPosition);
}

} // namespace vx
