#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CRunLengthImage;
class CScoreBuilder;
class CVerticalEventChunk;

/// Appends the syllables of a word, and its hyphens and extenders as pieces of their own. Each gets its share of the
/// box.
void CutIntoSyllables(const SymbolResult& word, SymbolList& pieces);
SymbolList SyllablesOf(const LineResult& words);

/// Gives each word behind which a thin line begins on its baseline an extender. The engines overlook most of them.
void FindExtenders(const CRunLengthImage& page, int baseline, int staffSpace, SymbolList& pieces);

/// Whether most syllables stand in the middle below a note. Directions begin there.
bool StandBelowNotes(const CScoreBuilder& builder, int cursor, const SymbolList& pieces);

/// Hangs the pieces of a line on the notes above them.
void PlaceVerse(const CScoreBuilder& builder, int cursor, const CRunLengthImage& page, SymbolList pieces, int verse);

} // namespace vx
