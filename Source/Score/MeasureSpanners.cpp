// The spanners that cross a measure.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

// Keeps the list of spanner pieces that cross a measure, and gathers the spanners that touch it.
// The list holds bare pointers and owns nothing, so a piece must be removed before it is
// destroyed. CollectSpanners reads this list first, then asks the elements, chords and notes for
// the spanners they know of.
void CMeasure::AddPiece(CLongChunk& piece)
{
    // In the order of the ids they are drawn the same after an undo.
    const auto isOlder = [](const CLongChunk* a, const CLongChunk* b) { return a->GetId() < b->GetId(); };
    pieces.insert(std::upper_bound(pieces.begin(), pieces.end(), &piece, isOlder), &piece);
}

// The piece is found by its address and must be in the list, since erasing at the end is
// undefined.
void CMeasure::RemovePiece(CLongChunk& piece) { pieces.erase(std::find(pieces.begin(), pieces.end(), &piece)); }

// Appends to what the vector already holds. A spanner can come up repeatedly, for example when
// several chords share a beam.
void CMeasure::CollectSpanners(std::vector<CLongChunkData*>& found) const
{
    const auto add = [&](CLongChunkData* spanner) {
        if (spanner != nullptr)
            found.push_back(spanner);
    };
    for (const CLongChunk* piece : pieces)
        add(&piece->GetData());
    for (const auto& element : chunks) {
        if (element->IsLongChunkEnd())
            add(static_cast<const CLongChunkEnd&>(*element).GetData());
        if (element->tag != tags::VerticalEvent)
            continue;
        const auto& event = static_cast<const CVerticalEventChunk&>(*element);
        for (const CDurationChunk* chunk = nullptr; (chunk = event.NextVoiceChunk(chunk)) != nullptr;) {
            add(chunk->GetBeam());
            add(chunk->GetTwoStemData());
            for (const CNoteBaseChunk* note = nullptr; (note = chunk->GetNextNote(note)) != nullptr;) {
                add(note->GetIncomingTie());
                add(note->GetOutgoingTie());
            }
            // Beams and ties are asked of every chunk, but glissandi need the notes of a
            // CStemChunk, and the cast is valid only behind this test.
            if (chunk->tag != tags::Stem)
                continue;
            for (const auto& note : static_cast<const CStemChunk*>(chunk)->GetNotes()) {
                add(note->GetIncomingGlissando());
                add(note->GetOutgoingGlissando());
            }
        }
    }
}

} // namespace vx
