#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CCharRecognizer;

/// Where an umlaut touches its neighbour, the two are read as one letter, but the dots tell where it is. Replaces the
/// symbol at that place, the height of whose small letters is given, by two; returns false if there are no such dots.
bool CutBelowDots(CCharRecognizer& recognizer, SymbolList& symbols, size_t index, int smallHeight);

} // namespace vx
