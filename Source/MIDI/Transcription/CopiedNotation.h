#pragma once

#include "MIDI/Transcription/GraceNotesOfChord.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace vx {

class CMidiNote;

/// What a copied note remembers of a score, so that it can be written as it was. Times are in quarter notes.
struct CopiedNotation
{
    /// Where a slur begins or ends at its chord.
    struct SlurEnd
    {
        int32_t slur; ///< its id in the score that it was copied from
        bool begins;
        bool isBelow;
    };
    /// The whole note, or a part of it that is tied to the one before.
    struct Piece
    {
        double start; ///< From the start of the note.
        std::shared_ptr<const CopiedGraceNotes> graceNotes;
        bool isBeamedToNext; ///< The beam of its chord goes on to the next one.
        std::vector<SlurEnd> slurEnds;
    };
    double placeInBar;
    std::vector<Piece> pieces;

    const Piece* FindPieceAt(double start) const; ///< Returns null when none begins so far behind the start.
};

/// Returns null for a note that stands in no score.
std::shared_ptr<const CopiedNotation> CopyNotation(const CMidiNote& note, bool withGraceNotes);

/// Where the note, which may have been pasted elsewhere since, has to be divided; from its start. That is wherever
/// grace notes come between, and at all its ties where the beats lie as they did.
std::vector<double> FindTiesToKeep(const CMidiNote& note);

} // namespace vx
