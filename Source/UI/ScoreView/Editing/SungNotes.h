#pragma once

#include <cstdint>

namespace vx {

class CVerticalEventChunk;

// Where words are sung. They go from note to note of one voice. Where that voice has neither notes nor rests, as in
// bars that both voices of a staff sing together, its singers read the notes of the others.

/// Nothing is sung on grace notes and rests.
bool IsSungBy(const CVerticalEventChunk& event, int voice);

/// Returns the next or the previous event on which a voice sings, or which has a word of that verse all the same.
CVerticalEventChunk* FindSungNeighbour(const CVerticalEventChunk& event, bool next, int voice, int verse);

/// Returns the event on which the verse begins that leads to this one. Movements have verses of their own.
CVerticalEventChunk& FindStartOfVerse(CVerticalEventChunk& event, int voice, int verse);

/// Returns the voice of the note that lies at this note position. Beside the notes it is the first voice.
int FindVoiceAt(const CVerticalEventChunk& event, int32_t notePosition);

/// Returns the voice that the words around an event belong to. Where they fit several, it is the given one.
int FindVoiceOfWords(const CVerticalEventChunk& event, int verse, int voice);

} // namespace vx
