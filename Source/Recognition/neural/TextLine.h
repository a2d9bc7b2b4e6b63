#pragma once

#include "Recognition/neural/SymbolData.h"

#include <memory>
#include <vector>

namespace vx::trevakin {

/// A line of text that grows around its first character: the rows that capitals, small letters and descenders reach,
/// learned from the characters that are sure.
class TextLine
{
public:
    explicit TextLine(std::shared_ptr<ComplexSymbolData> first);

    /// Takes a sure letter or digit that stands on this line; false when it does not.
    bool Accept(const std::shared_ptr<ComplexSymbolData>& symbol);
    /// Takes any other symbol that is near enough; false when it is not.
    bool AcceptOther(const std::shared_ptr<ComplexSymbolData>& symbol);

    /// Its symbols from left to right, without the signs that lie inside a neighbour.
    std::vector<std::shared_ptr<ComplexSymbolData>> GetCleanMembers() const;

private:
    void Add(const std::shared_ptr<ComplexSymbolData>& symbol);

    int left, right; // right is the first column behind the line
    int capLine, meanLine, baseline, descenderLine;
    int maxWidth; // of a sure character
    std::vector<std::shared_ptr<ComplexSymbolData>> members;
};

} // namespace vx::trevakin
