#pragma once

#include "Framework/Core/String.h"

#include <string_view>

namespace vx {

// Small things about recognised words, which are in UTF-8.

/// What our own engine writes for a glyph that it cannot read: a wide one, one of the size of small letters, a tall
/// one, one that reaches below the baseline, and a narrow one.
constexpr const char* OcrMarks = "*@^$~";
constexpr const char* MarksOfLetters = "*@^$"; ///< a narrow glyph may be a speck
inline bool IsMarkOfLetter(char byte) { return byte == '*' || byte == '@' || byte == '^' || byte == '$'; }

/// Stands behind each letter that the engine is sure of, from the time when a word goes into the score until it is held
/// against a dictionary.
constexpr char SureMark = '\x01';

/// The letters with which the names of chords begin; a "C" may have been read as a "c".
constexpr const char* ChordRoots = "ABCDEFG";
constexpr const char* ChordRootsAsRead = "ABCDEFGc";
inline bool IsChordRoot(char byte) { return byte >= 'A' && byte <= 'G'; }

/// Removes the marks of unread glyphs, or makes a blank of each short run of them. Those of sure letters always go.
void ReplaceOcrMarks(CString& text, bool toBlank);
/// Dashes, curly apostrophes and ligatures become what a typewriter has.
void SimplifyTypography(CString& text);
/// Makes one letter of the two in "coeur" and "oeil", but not of those in "Noel".
void JoinOe(CString& text);

/// A letter of ASCII, or a part of any other character.
inline bool IsLetterByte(char byte)
{
    return uint8_t(byte) >= 0x80 || (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z');
}

/// Without the signs before its first letter or digit and behind its last.
std::string_view WithoutPunctuation(std::string_view word);

/// Returns how high a word is, by the height of capitals: "arco" has neither a tall letter nor one that reaches below
/// the line. 0 when it has no letters, or signs that may reach farther.
double HeightInCapitals(std::string_view word);

/// What follows the numbers of verses that a word begins with, as in "2.You" or "1.3.".
CString WithoutNumberOfVerse(const CString& word);

int CountCharacters(const char* text);
int CountLetters(const char* text); ///< only those of ASCII
int CountLettersWithAccented(const char* text);
int CountLettersAndDigits(const char* text);

} // namespace vx
