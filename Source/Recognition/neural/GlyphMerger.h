#pragma once

#include "Recognition/neural/TextSymbols.h"

#include <optional>

namespace vx::trevakin {

/// Repairs characters that the scan left in pieces: joins neighbours whose common rectangle reads better than they do.
class GlyphMerger
{
public:
    GlyphMerger(TextSymbols& symbols, const RankFunction& rank) : symbols(symbols), rank(rank) {}

    void Run();

private:
    using Place = TextSymbols::iterator;
    using Symbol = std::shared_ptr<ComplexSymbolData>;

    /// What becomes of two or three neighbours.
    struct Merge
    {
        Symbol symbol;
        Place kept;                   // gets the symbol
        Place dropped;                // is part of it now
        std::optional<Place> between; // the third, part of it as well
    };

    std::optional<Merge> Decide(Place place) const;
    Merge Choose(const Merge& merge, const std::optional<Merge>& next) const;
    std::optional<Merge> JoinDot(Place place) const;
    std::optional<Merge> JoinNeighbour(Place place) const;
    Symbol Rank(const XYWHRect& rect) const;

    TextSymbols& symbols;
    const RankFunction& rank;
};

} // namespace vx::trevakin
