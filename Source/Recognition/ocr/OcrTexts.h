#pragma once

#include "Framework/Core/String.h"

namespace vx {

// Small things about recognised words, which are in UTF-8.

/// What our own engine writes for a glyph that it cannot read: a wide one, one of the size of small letters, a tall
/// one, one that reaches below the baseline, and a narrow one.
constexpr const char* OcrMarks = "*@^$~";

/// Removes the marks, or makes a blank of each short run of them.
void ReplaceOcrMarks(CString& text, bool toBlank);
/// Dashes, curly apostrophes and ligatures become what a typewriter has.
void SimplifyTypography(CString& text);

int CountCharacters(const char* text);
int CountLetters(const char* text); ///< only those of ASCII
int CountLettersAndDigits(const char* text);

} // namespace vx
