#pragma once

#include "Recognition/neural/TextSymbols.h"
#include "Recognition/neural/VerObject.h"

#include <vector>

namespace vx::trevakin {

/// Separates letters that touch, which the scan has left in one piece: cuts a doubtful character where its ink is thin,
/// when the parts read much better than the whole.
class GlyphSplitter
{
public:
    /// The objects are the pieces of ink of which the symbols were made, in the order of the scanner.
    GlyphSplitter(TextSymbols& symbols, const std::vector<VerObject>& objects, const RankFunction& rank)
        : symbols(symbols), objects(objects), rank(rank)
    {}

    void Run();

private:
    using Place = TextSymbols::iterator;

    struct Column
    {
        int ink = 0, top = 0, bottom = 0; // the last row is the one before the bottom
    };
    using Columns = std::vector<Column>;

    bool StandsBesideLetter(Place place) const;
    Columns ColumnsOf(const XYWHRect& rect) const;
    void TakeInDot(XYWHRect& stem) const;
    TextSymbols Split(const ComplexSymbolData& symbol) const;

    TextSymbols& symbols;
    const std::vector<VerObject>& objects;
    const RankFunction& rank;
};

} // namespace vx::trevakin
