#pragma once

#include <vector>

/// Transposing and other edits that write notes anew would change which second note a trill, a turn or a mordent is
/// played with. This keeps it.
namespace vx {

class CEditTransaction;
class CNoteChunk;
class CStemChunk;
class CTrillChunkData;

/// A trill, a turn or a mordent is played with the note above or below the chord's highest one. Its accidental is not
/// among those of the notes, so an edit that writes these anew takes care of it:
///
///     OrnamentNotes ornaments;
///     ornaments.Remember(chord, 2, chord);  // before the edit
///     ...                                   // the chord comes to be written two semitones higher
///     ornaments.Respell(transaction);
class OrnamentNotes
{
public:
    /// Those of the chord are to be written so many semitones higher on the other one, which may be its copy.
    void Remember(const CStemChunk& chord, int semitones, const CStemChunk& heir);
    /// An accidental that still gives the right sound stays.
    void Respell(CEditTransaction& transaction) const;

private:
    struct Ornament
    {
        CTrillChunkData* trill; ///< Null for a mark.
        CNoteChunk* head;
        int direction; ///< 1 for the note above, -1 for that below.
        int wantedKey; ///< Of that note, when all has moved.
    };
    std::vector<Ornament> ornaments;
};

} // namespace vx
