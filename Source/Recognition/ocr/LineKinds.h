#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

// What the words of a line say about its kind. The engines also read fingerings, ornaments and scraps of notes, as
// digits, signs and a letter here and there.

bool IsChordName(const CString& word);
bool ReadsLikeChords(const LineResult& words); ///< more than half of them are chord names, a bar number aside

/// Of the syllables, hyphens and extenders of a line, those that somebody could sing; 0 unless most are such.
int CountSingable(const SymbolList& pieces);
bool HasHyphenBetweenSyllables(const SymbolList& pieces);
/// Among so many other words, "rit" and "fine" are sung, and what looks like "mp" is "my".
bool ReadsLikeVerse(const LineResult& words);

/// Three letters in a row, or one of the short directions that musicians know.
bool HasWord(const CString& text);
bool IsShortDirection(const CString& line); ///< such as "R.H." or "No. 5", alone or among other words

} // namespace vx
