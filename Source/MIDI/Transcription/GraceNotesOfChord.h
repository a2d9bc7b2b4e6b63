#pragma once

#include "MIDI/Events/MidiNote.h"

#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CLongChunkData;
class CVerticalEventChunk;

// The MIDI views do not show grace notes. They belong to a chord, and stay with it whatever is done to it there.

/// The events of one chord's grace notes, in their order.
struct GraceNotes
{
    std::vector<CVerticalEventChunk*> before;
    std::vector<CVerticalEventChunk*> behind; ///< As after a trill. Only the last chord of a bar has these.
    std::vector<CLongChunkData*> slurs = {};  ///< Those between them and the chord.

    bool IsEmpty() const { return before.empty() && behind.empty(); }
};

GraceNotes FindGraceNotes(const CDurationChunk& chord);
void MoveGraceNotes(CEditTransaction& transaction, const GraceNotes& graceNotes, const CDurationChunk& chord);
void DeleteGraceNotes(CEditTransaction& transaction, const GraceNotes& graceNotes);

/// What a copied note takes along of them.
struct CopiedGraceNotes
{
    struct Chord
    {
        uint8_t kind; ///< A CVerticalEventChunk::Grace.
        bool isBehind;
        bool isBeamed; ///< With the one before it.
        int32_t durationCode;
        int32_t stemLength;
        std::vector<NoteSound> notes; ///< With the velocities that the score stores.
    };
    std::vector<Chord> chords;
};

std::shared_ptr<const CopiedGraceNotes> CopyGraceNotes(const CDurationChunk& chord); ///< Null when there are none.
void WriteGraceNotes(CEditTransaction& transaction, const CopiedGraceNotes& copied, const CDurationChunk& chord);

} // namespace vx
