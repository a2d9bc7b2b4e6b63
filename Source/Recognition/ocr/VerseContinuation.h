#pragma once

#include "Recognition/ocr/OcrResults.h"

namespace vx {

class CVerticalEventChunk;

/// Some engravers leave no room for verses that are silent in a system, so only the words tell whose line it is that
/// stands there alone. They have to go on from the system before, and those of the next system from there.
///
/// The events are those of the staff in the system before; the next system has a line for each verse, or none that
/// counts. Returns the first verse when nothing tells.
int FindContinuedVerse(const std::vector<CVerticalEventChunk*>& before, const SymbolList& line,
                       const std::vector<SymbolList>& next);

} // namespace vx
