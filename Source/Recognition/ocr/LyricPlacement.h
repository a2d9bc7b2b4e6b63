#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CScoreBuilder;

/// Appends the syllables of a word, and its hyphens and extenders as pieces of their own. Each gets its share of the
/// box.
void CutIntoSyllables(const SymbolResult& word, SymbolList& pieces);

/// Whether most syllables stand in the middle below a note. Directions begin there.
bool StandBelowNotes(const CScoreBuilder& builder, int cursor, const SymbolList& pieces);

/// Hangs the pieces of a line on the notes above them, as the next verse of the cursor's staff. The row is that of the
/// top of the line.
void PlaceVerse(CScoreBuilder& builder, int cursor, const SymbolList& pieces, int y);

} // namespace vx
