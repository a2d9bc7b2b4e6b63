#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CVerticalEventChunk;

// Where words are sung. They go from note to note of one voice. Where that voice has neither notes nor rests, as in
// bars that both voices of a staff sing together, its singers read the notes of the others.

/// Whether a word can begin there: nothing is sung on grace notes and rests, and notes that are tied to those before
/// them only go on.
bool IsSungBy(const CVerticalEventChunk& event, int voice);
/// Whether a syllable of that verse begins there. Slurred notes share one, unless another verse divides them.
bool BeginsSyllable(const CVerticalEventChunk& event, int voice, int verse);

/// Returns the next or the previous event on which a voice sings, or which has a word of that verse all the same. A
/// later verse goes to its own ending, and leaves out those of the others.
CVerticalEventChunk* FindSungNeighbour(const CVerticalEventChunk& event, bool next, int voice, int verse);

/// Returns the events over which a word is held that ends behind the next note: that note, and what is tied to it.
std::vector<CVerticalEventChunk*> CollectHeldNotes(const CVerticalEventChunk& event, int voice, int verse);

/// When nothing more is sung behind the event, or only after the music has been repeated, this returns the event on
/// which the next verse begins: where the present one began, or where the next one has no words yet. Otherwise null.
CVerticalEventChunk* FindStartOfNextVerse(CVerticalEventChunk& event, int voice, int verse);

/// Returns the verse that sang alone before the event and broke off within a word; 0 when there is none.
int FindUnfinishedVerse(const CVerticalEventChunk& event);

/// Returns the voice of the note that lies at this note position. Beside the notes it is the first voice.
int FindVoiceAt(const CVerticalEventChunk& event, int32_t notePosition);

/// Returns the voice that the words around an event belong to. Where they fit several, it is the given one.
int FindVoiceOfWords(const CVerticalEventChunk& event, int verse, int voice);
/// The same for a verse that is complete. A drone begins all its notes together with the melody, which has words in
/// another row then.
int FindVoiceOfVerse(const CVerticalEventChunk& event, int verse, int voice);
/// The same for words that were chosen without a note: where they fit several voices, it is the one that has the fewest
/// other notes between them.
int FindVoiceOfWords(const CVerticalEventChunk& event, int verse);

/// Whether the word belongs to others alone, who sing an echo or an answer: this voice lacks notes for half of it.
bool IsSungByOthers(const CVerticalEventChunk& event, int verse, int voice);

} // namespace vx
