#pragma once

#include "MIDI/Transcription/CopiedNotation.h"

#include <cstdint>
#include <utility>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CStaff;
struct NotationLinks;

/// A slur hangs on places in its measures, but belongs to notes. It goes where they go when the MIDI views move them,
/// and goes with them when they are deleted.
class SlursOfNotes
{
public:
    void Remember(const CMeasure& measure); ///< Before anything is changed.
    /// Call it when all notes are written and tied.
    void Follow(CEditTransaction& transaction, const NotationLinks& links) const;

private:
    /// The bar and the time of an event.
    using Moment = std::pair<int, int32_t>;

    struct Chord
    {
        CDurationChunk* chunk;
        std::vector<int32_t> noteIds; ///< Last those where their ties begin.
    };
    struct Slur
    {
        CStaff* staff;
        int32_t id;
        Moment start;
        Moment end;
        std::vector<Chord> chords;
    };

    static Moment MomentOf(const CDurationChunk& chunk);
    static CDurationChunk* FindNow(const Chord& chord, const NotationLinks& links);

    std::vector<Slur> slurs;
};

/// Chords that were written for pasted notes, with what these have brought.
using CopiedChords = std::vector<std::pair<CDurationChunk*, const CopiedNotation::Piece*>>;

/// Joins those between which there was a slur where they were copied.
void WriteCopiedSlurs(CEditTransaction& transaction, CopiedChords chords);

} // namespace vx
