#pragma once

#include "Recognition/ocr/NeuralOverlay.h"

namespace vx {

/// Reads "D.C." and "D.S." where their letters are worn. Both lists are ordered by their left edges.
void ReadJumpInitials(SymbolList& symbols, const NeuralSymbols& seen);

} // namespace vx
