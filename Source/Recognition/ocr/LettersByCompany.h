#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

// Letters that look the same, and that only the words around them tell apart: "ll", "Il", "II" and "11" may all be
// right. No list of words can choose there, so these rules go by the place. Where a list knows what was meant, the
// prices of MisreadLetters.h decide.

/// Among digits "O" is a zero and a stroke a one; among letters a one is a stroke, and among capitals that is an "I".
void ReadByCompany(CString& word, bool isInsideWord);

/// Bare strokes are an "l", an "I" or a one. A line of chord names is none for this.
void ReadByCompany(LineResult& words, bool isSung);

/// "Più" and what the other words of "sotto voce" and its like tell
void ReadDirections(LineResult& words);

/// It is no word, but "I" is one. Between two hyphens stands the "l" of "wa-l-zer".
void ReadLoneStroke(LineResult& words, size_t i);

/// Nobody sings a flat sign, but the h of "Ah" looks like one.
void ReadFlatsAsLetters(LineResult& words);

} // namespace vx
