#pragma once

#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/SymbolData.h"

#include <algorithm>
#include <functional>
#include <list>
#include <memory>
#include <string_view>

namespace vx::trevakin {

/// The symbols of a text area, from left to right.
using TextSymbols = std::list<std::shared_ptr<ComplexSymbolData>>;

/// Tells which characters a rectangle may show, the likeliest first; at least one.
using RankFunction = std::function<std::vector<RankedSymbol>(const XYWHRect&)>;

inline int BestCode(const ComplexSymbolData& symbol) { return symbol.ranking.front().code; }
inline float BestProbability(const ComplexSymbolData& symbol) { return symbol.ranking.front().probability; }
inline bool IsAnyOf(std::string_view characters, const ComplexSymbolData& symbol)
{
    return std::any_of(characters.begin(), characters.end(),
                       [&](char character) { return CodeOfCharacter(character) == BestCode(symbol); });
}

// The last column and row that still belong to the rectangle
inline int LastColumn(const XYWHRect& rect) { return rect.x + rect.width - 1; }
inline int LastRow(const XYWHRect& rect) { return rect.y + rect.height - 1; }

inline bool LiesInside(const XYWHRect& inner, const XYWHRect& outer)
{
    return outer.x <= inner.x && LastColumn(inner) <= LastColumn(outer) && outer.y <= inner.y &&
           LastRow(inner) <= LastRow(outer);
}

inline XYWHRect UnionOf(const XYWHRect& a, const XYWHRect& b)
{
    const int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(LastColumn(a), LastColumn(b)) - x + 1, std::max(LastRow(a), LastRow(b)) - y + 1};
}

} // namespace vx::trevakin
