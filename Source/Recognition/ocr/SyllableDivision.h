#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CVerticalEventChunk;

/// The middles of the notes at which syllables may begin: of all but those that a slur or a tie holds.
std::vector<int> FindSungColumns(const std::vector<CVerticalEventChunk*>& events);

/// Where syllables stand close, printers leave out the hyphen or the blank between them, and they are read as one. Each
/// still stands in the middle below its own note, which tells where one ends.
void DivideOverNotes(const std::vector<int>& columns, int staffSpace, SymbolList& pieces);

} // namespace vx
