/*
 * Renews ties and glissandos that have got more between their ends than they had before. The
 * score's updates name the candidates; each is deleted and, where a suitable note follows, made
 * again from the same start note, hidden if it was hidden. Whatever must outlast the deletion is
 * read before it.
 */
#include "Score/Edits/PartedNotes.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Measure.h"
#include "Score/Score.h"

namespace vx {

namespace {

// The same bar counts, too: from bar 4, a note in bar 4 or 5 will do, one in bar 6 will not.
bool StandsInNextBar(const CNoteBaseChunk& note, const CNoteBaseChunk& next)
{
    return next.GetMeasure()->GetIndex() <= note.GetMeasure()->GetIndex() + 1;
}

CNoteBaseChunk* FindTieTarget(const CNoteBaseChunk& note)
{
    CNoteBaseChunk* next = note.tag == tags::Note
                               ? static_cast<CNoteBaseChunk*>(static_cast<const CNoteChunk&>(note).FindTieTarget())
                               : static_cast<const CTabulatureNoteChunk&>(note).FindTieTarget();
    // A natural that was put behind a sharp must not become one through the tie.
    const bool suits = next != nullptr && StandsInNextBar(note, *next) && next->GetMidiKey() == note.GetMidiKey();
    return suits ? next : nullptr;
}

void RelinkTie(CEditTransaction& transaction, CTieChunkData& tie)
{
    CNoteBaseChunk& start = *tie.GetStartNote();
    // Taken while the old tie still stands and written when the new one does, or when there is
    // none: a tie can change what its second note sounds.
    const KeptPitches pitches(start.GetMeasure()->GetSystem());
    const bool hidden = tie.CLongChunkData::IsHidden();
    const bool below = tie.IsBelow();
    tie.DeleteWithUndo(transaction);
    if (CNoteBaseChunk* next = FindTieTarget(start))
        start.CreateTieTo(transaction, *next, hidden, below);
    pitches.WriteAccidentals(transaction);
}

void RelinkGlissando(CEditTransaction& transaction, CGlissChunkData& glissando)
{
    CNoteChunk& start = *glissando.GetStartNote();
    const bool hidden = glissando.IsHidden();
    glissando.DeleteWithUndo(transaction);
    CNoteChunk* next = start.FindGlissTarget();
    // Unlike a tie, it may lead to another pitch, so only the distance decides.
    CGlissChunkData* renewed =
        next != nullptr && StandsInNextBar(start, *next) ? start.AddGlissandoTo(transaction, *next) : nullptr;
    if (renewed != nullptr && hidden)
        renewed->HideWithUndo(transaction, true);
}

} // namespace

void RelinkPartedNotes(CEditTransaction& transaction, CScore& score)
{
    for (const auto& [id, stretched] : score.GetUpdates().TakeStretched()) {
        auto* spanner = stretched.path.Find<CLongChunkData>(score);
        // A count that rose from 0 to 1 goes on to be relinked; one that was 1 and still is gets
        // skipped.
        if (spanner == nullptr || !spanner->IsComplete() || spanner->CountBetweenEnds() <= stretched.countBefore)
            continue;
        if (spanner->tag == tags::Tie)
            RelinkTie(transaction, static_cast<CTieChunkData&>(*spanner));
        else
            RelinkGlissando(transaction, static_cast<CGlissChunkData&>(*spanner));
    }
}

} // namespace vx
