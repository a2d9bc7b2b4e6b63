#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CCharRecognizer;

/// In small slanted print the thin strokes of an "m" and a "z" have gaps, so that they fall into several characters.
/// Takes these in order of their left sides.
void JoinBrokenLetters(const CCharRecognizer& recognizer, SymbolList& symbols);

} // namespace vx
