#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

// What the words of a line say about its kind. The engines also read fingerings, ornaments and scraps of notes, as
// digits, signs and a letter here and there.

bool IsChordName(const CString& word);
/// Where the first of several chord names ends that were printed without room between them; 0 when they are none.
int FindNextChordName(const CString& text);
/// Whether it can hardly be anything but a chord, though some of its letters are not read, or wrongly.
bool IsWornChordName(const CString& word);
/// Whether a 3 hangs below the end of what stands before it: the number of a triplet, close to a chord's name.
bool IsTripletBelowEnd(const SymbolResult& before, const SymbolResult& number);
bool ReadsLikeChords(const LineResult& words); ///< more than half of them are chord names, a bar number aside

/// The figures of a thorough bass, such as "6 5 9 8 6/5". Fingers are smaller, and tuplets of few kinds.
bool ReadsLikeFigures(const LineResult& words);

/// German names, such as "G e H7 a": an H is our B, and a small letter says minor.
bool ReadsLikeGermanChords(const LineResult& words);

/// What stands under the left hand of an accordion and names the button of each chord: "M M 7 m". The bass may stand
/// before it, as in "F M M" or "FMM".
bool ReadsLikeBassButtons(const LineResult& words);

/// Of the syllables, hyphens and extenders of a line, those that somebody could sing; 0 unless most are such.
int CountSingable(const SymbolList& pieces);
bool HasHyphenBetweenSyllables(const SymbolList& pieces);
bool HoldsSyllables(const SymbolList& pieces); ///< one of several has an extender behind it
/// At least half of its words are those of musicians, such as "dolce" or "rit.", small ones aside. What is in the score
/// already does not count.
bool ReadsLikeDirections(const LineResult& words);
/// Among so many other words, "rit" and "fine" are sung, and what looks like "mp" is "my".
bool ReadsLikeVerse(const LineResult& words);
/// Whether there is something to sing in a line that may be too short to read like a verse, and nothing for players.
bool MayHoldSyllables(const LineResult& words);

/// Whether a phrase begins with how strings or mouthpieces are to be used, as "pizz." and "con sord." do.
bool NamesTechnique(const CString& phrase);

/// "P." among other words is somebody's first name, no dynamic.
bool IsInitial(const LineResult& words, size_t i);

/// A year behind a sign that looks like a letter in a ring.
bool IsCopyright(const CString& text);

/// Three letters in a row, or one of the short directions that musicians know.
bool HasWord(const CString& text);
/// Such a direction as it is printed, also when its points and blanks were misread; empty for any other text.
CString FindShortDirection(const CString& phrase);
bool IsNumberOfWork(const CString& text);         ///< such as "Op.1 No.5" or "K. 155"
bool IsRomanNumberWithPoint(const CString& text); ///< as movements have one: "II."
bool IsShortDirection(const CString& line);       ///< such as "R.H." or "No. 5", alone or among other words

} // namespace vx
