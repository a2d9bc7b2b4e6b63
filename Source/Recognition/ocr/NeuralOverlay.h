#pragma once

#include "Recognition/neural/SymbolData.h"
#include "Recognition/ocr/OcrResults.h"

#include <memory>

namespace vx {

using NeuralSymbols = std::vector<std::shared_ptr<trevakin::ComplexSymbolData>>;

/// Lets the characters that the network is sure of correct, replace or join those of our own recogniser. Both lists are
/// ordered by their left edges.
void MergeNeuralSymbols(SymbolList& symbols, const NeuralSymbols& textSymbols);

/// Removes the dots and commas that overlap another character: they are pieces of it.
void RemoveStrayPunctuation(SymbolList& symbols);

CString NeuralClassText(int code); ///< the character that a code of the network stands for

} // namespace vx
