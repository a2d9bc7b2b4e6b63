/*
 * Keeps the ids of the outgoing ties that lie on the side their notes ask for, so that Renew,
 * called after the chord has changed, turns just these.
 */
#include "Score/Edits/TieSides.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/TieChunkData.h"

#include <algorithm>

namespace vx {

TieSides::TieSides(CStemChunk& stem) : stem(stem)
{
    for (const auto& note : stem.GetNotes()) {
        const CTieChunkData* tie = note->GetOutgoingTie();
        if (tie != nullptr && tie->IsBelow() == note->TiesBelow())
            usual.push_back(tie->GetId());
    }
}

void TieSides::Renew(CEditTransaction& transaction) const
{
    for (const auto& note : stem.GetNotes()) {
        // A tie that is not among the ids, such as one added since, stays as it is.
        CTieChunkData* tie = note->GetOutgoingTie();
        if (tie != nullptr && tie->IsBelow() != note->TiesBelow() &&
            std::find(usual.begin(), usual.end(), tie->GetId()) != usual.end())
            tie->ChangeProperty(transaction, CTieChunkData::Below, note->TiesBelow());
    }
}

} // namespace vx
