#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx::trevakin {

/// The answer to one question: what stands in this rectangle. All zero when there is no answer.
struct SymbolData : XYWHRect
{
    int code = 0;
    float margin = 0; // how far the best class is ahead of the second
};

/// One candidate of a ranking.
struct RankedSymbol
{
    static constexpr int TwoDots = 1; // a mark: two dots stand above the character

    int code = 0;
    float probability = 0; // 0 to 1
    int marks = 0;
};

/// A rectangle with its best candidates, best first. Whoever asks sets the length of the ranking.
struct ComplexSymbolData : XYWHRect
{
    std::vector<RankedSymbol> ranking;
};

} // namespace vx::trevakin
