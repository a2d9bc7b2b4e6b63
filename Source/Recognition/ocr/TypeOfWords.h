#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CRunLengthImage;

// Whether two neighbours in a line have one type, as the words of one text have. Where they have too few letters to
// tell, they do.

bool HaveOneSlant(const SymbolResult& left, const SymbolResult& right);
bool HaveOneWeight(const CRunLengthImage& page, const SymbolResult& left, const SymbolResult& right);

constexpr double LeastRatioOfBold = 1.38; ///< to other type; words of one type differ by less than a third

/// How wide the upright strokes of the letters are, in pixels; 0 without ink.
double StrokeWidth(const CRunLengthImage& page, const CRect& word);

} // namespace vx
