#pragma once

#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/ocr/OcrResults.h"

#include <utility>

namespace vx {

/// How tall the small letters of a word are, by its box and the letters that it has.
double SmallLetterHeight(const SymbolResult& word);

/// The rows above and below a word that taller and deeper letters would fill. Without them, the tesseract library takes
/// small letters for capitals.
std::pair<int, int> MissingRoom(const SymbolResult& word);

/// The word with all ink beside it, up to the next spaces: letters that could not be read, or pieces that are taken for
/// words of their own.
CRect ExtentOfWord(const OcrPageImages& page, const SymbolResult& word);
/// That extent with all rows of the ink beside the word, which may be taller or deeper.
CRect WithTallerInk(const OcrPageImages& page, const CRect& extent, const SymbolResult& word);

} // namespace vx
