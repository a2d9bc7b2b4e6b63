#pragma once

#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CNoteChunk;
class CStemChunk;

// Notes begin where their voice has got to. So a note that leaves its voice for another keeps its time only when hidden
// rests stand in for it there, and lead up to it here. These return false, and change nothing, when the other voice has
// notes of another length at that time.

/// Takes all along that is beamed or tied to the chord or rest. Where notes of other lengths are in the way, the two
/// voices change places until both have ended together; it returns false where they do not.
bool MoveToVoiceWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, int voice);
/// Returns false when some of them had to stay.
bool MoveToVoiceWithUndo(CEditTransaction& transaction, const std::vector<CDurationChunk*>& chunks, int voice);
/// Leaves the other notes of its chord, and those under its beam, where they are.
bool MoveToVoiceWithUndo(CEditTransaction& transaction, CNoteChunk& note, int voice);

/// The lower half of the notes of each chord goes to another voice, with stems down. The chords belong to one voice of
/// one measure; those with an odd number of notes stay as they are. But where both voices are to share single notes,
/// each gets them, unless another voice has notes there.
void SplitChordsWithUndo(CEditTransaction& transaction, const std::vector<CStemChunk*>& chords,
                         bool sharesSingleNotes = false);
/// Whether it has an even number of notes, and no tremolo with another chord.
bool IsDivisible(const CStemChunk& chord);

} // namespace vx
