#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

/// The marks around a phrase are two small curved strokes, which pass for all sorts of letters and figures. They are
/// known by their size and by where they stand beside a letter, and become apostrophes or commas. The symbols are
/// ordered by their left edges.
void ReadCurvedQuotationMarks(SymbolList& symbols);

} // namespace vx
