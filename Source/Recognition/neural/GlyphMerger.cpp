#include "Recognition/neural/GlyphMerger.h"

#include "Recognition/neural/SymbolCodes.h"

namespace vx::trevakin {

namespace {

constexpr float NoCharacter = 0.01F; // every class is this low for a fragment
constexpr int Small = 5;             // pixels: no letter is smaller

bool IsFragment(const ComplexSymbolData& symbol) { return BestProbability(symbol) < NoCharacter; }

/// Two pieces that are one character when their common rectangle reads as it surely enough. An "h" is never made of
/// "l" and "t": those stand in "molto". This is about ink that has not become a text yet, and tells only where it is
/// worth looking once more; how finished texts are misread is the subject of ocr/MisreadLetters.h.
struct KnownPair
{
    char whole;
    float above;
    const char* left;
    const char* right;
    bool evenFragments = false; // either piece may also be one that reads as nothing
};
constexpr KnownPair KnownPairs[] = {
    {'"', 0.91F, ",", ","},   {'O', 0.87F, "(L", ")"},  {'o', 0.87F, "(L", ")"}, {'d', 0.79F, "(", "}"},
    {'e', 0.25F, "C(", ">A"}, {'h', 0.63F, "Il}", "l"}, {'m', 0.92F, "n", "1l"}, {'n', 0.68F, "Ilr", "l1", true},
    {'t', 0.48F, "|", "."},   {'u', 0.21F, "lI", "l"},  {'w', 0.93F, "/M", "r"}, {'w', 0.91F, "1Il", ")"},
    {'D', 0.91F, "1Il", ")"}, {'y', 0.59F, "\\", ","},
};

bool IsKnownPair(const ComplexSymbolData& whole, const ComplexSymbolData& left, const ComplexSymbolData& right)
{
    return std::any_of(std::begin(KnownPairs), std::end(KnownPairs), [&](const KnownPair& pair) {
        auto fits = [&](const char* characters, const ComplexSymbolData& piece) {
            return IsAnyOf(characters, piece) || (pair.evenFragments && IsFragment(piece));
        };
        return BestCode(whole) == CodeOfCharacter(pair.whole) && BestProbability(whole) > pair.above &&
               fits(pair.left, left) && fits(pair.right, right);
    });
}

/// Whether the common rectangle of two pieces reads better than they do.
bool ReadsBetter(const ComplexSymbolData& whole, const ComplexSymbolData& left, const ComplexSymbolData& right)
{
    constexpr float Sure = 0.99F, Doubtful = 0.67F;
    const float probability = BestProbability(whole);
    auto completes = [&](const ComplexSymbolData& piece, const ComplexSymbolData& rest) {
        return BestCode(whole) == BestCode(piece) && probability >= BestProbability(piece) &&
               BestProbability(rest) < Sure;
    };
    auto improves = [&](const ComplexSymbolData& piece) {
        return probability >= BestProbability(piece) && BestProbability(piece) < Doubtful;
    };
    auto takesDot = [&](const ComplexSymbolData& piece, const ComplexSymbolData& dot) {
        return BestCode(dot) == SymbolCode::Dot && BestCode(whole) == BestCode(piece) &&
               probability > BestProbability(piece);
    };
    // Two letters that touch look like an "m" or a "w" too often.
    if (IsAlphanumeric(BestCode(whole)) && !IsAnyOf("mw", whole) &&
        (completes(left, right) || completes(right, left) || (improves(left) && improves(right))))
        return true;
    return takesDot(left, right) || takesDot(right, left) || IsKnownPair(whole, left, right);
}

/// Whether the outer of two symbols, one inside the other, stands for both.
bool Swallows(const ComplexSymbolData& outer, const ComplexSymbolData& inner)
{
    return (inner.width < Small && inner.height < Small) || BestProbability(outer) > BestProbability(inner) ||
           BestCode(inner) == SymbolCode::Dot;
}

bool StandsCloselyAboveOrBelow(const XYWHRect& piece, const XYWHRect& symbol)
{
    return (LastRow(piece) < symbol.y && symbol.y - LastRow(piece) < symbol.height) ||
           (piece.y > LastRow(symbol) && piece.y - LastRow(symbol) < symbol.height);
}

} // namespace

void GlyphMerger::Run()
{
    for (Place place = symbols.begin(); place != symbols.end();) {
        const std::optional<Merge> merge = Decide(place);
        if (!merge) {
            ++place;
            continue;
        }
        const bool again = merge->kept == place; // the new symbol may be a piece as well
        *merge->kept = merge->symbol;
        symbols.erase(merge->dropped);
        if (merge->between)
            symbols.erase(*merge->between);
        if (!again)
            ++place;
    }
}

/// A symbol that fits its neighbour may fit the one after it better: looks ahead as long as each has a partner, then
/// settles the merges from the last to the first.
std::optional<GlyphMerger::Merge> GlyphMerger::Decide(Place place) const
{
    constexpr std::size_t MostPieces = 10; // more in a row are hatching, not text
    std::vector<Merge> open;
    std::optional<Merge> settled;
    while (open.size() < MostPieces && !(settled = JoinDot(place))) {
        const std::optional<Merge> merge = JoinNeighbour(place);
        if (!merge)
            break;
        open.push_back(*merge);
        place = merge->dropped;
    }
    for (; !open.empty(); open.pop_back())
        settled = Choose(open.back(), settled);
    return settled;
}

/// Decides between a merge and that of its second piece with the next one.
GlyphMerger::Merge GlyphMerger::Choose(const Merge& merge, const std::optional<Merge>& next) const
{
    if (!next || next->kept != merge.dropped || next->dropped == merge.kept)
        return merge;
    const ComplexSymbolData &first = **merge.kept, &third = **next->dropped;
    if (BestProbability(first) < 0.1F && BestProbability(third) > 0.5F && BestProbability(*merge.symbol) > 0.5F)
        return merge;

    // A third piece within the first two, as the dot in "li", is a part of either symbol: the surer one has it.
    if (LiesInside(third, *merge.symbol))
        return BestProbability(*next->symbol) > BestProbability(*merge.symbol) ? *next : merge;

    const Symbol all = Rank(UnionOf(*merge.symbol, third));
    const bool isM = IsAnyOf("m", *all) && BestProbability(*all) > 0.96F && IsAnyOf("n", *merge.symbol) &&
                     IsAnyOf("u", *next->symbol);
    if (isM || BestCode(*all) == BestCode(*merge.symbol))
        return {all, merge.kept, next->dropped, merge.dropped};
    const bool nextIsBetter = BestProbability(first) + BestProbability(*next->symbol) >
                              BestProbability(*merge.symbol) + BestProbability(third);
    return nextIsBetter ? *next : merge;
}

/// Gives "i" and "j" their dots, and "g" its lower half.
std::optional<GlyphMerger::Merge> GlyphMerger::JoinDot(Place place) const
{
    constexpr int Reach = 10; // pixels that a dot may begin before its stem
    const ComplexSymbolData& symbol = **place;
    if (symbol.height <= Small)
        return {};
    auto join = [&](Place other, const char* letters, float above) -> std::optional<Merge> {
        for (; other != symbols.end() && (*other)->x <= LastColumn(symbol); ++other) {
            if (!StandsCloselyAboveOrBelow(**other, symbol))
                continue;
            const Symbol whole = Rank(UnionOf(symbol, **other));
            if (BestProbability(*whole) > above && IsAnyOf(letters, *whole))
                return Merge{whole, place, other, {}};
        }
        return {};
    };

    if (IsFragment(symbol) || IsAnyOf("),1IJ\\]`lt|", symbol)) {
        Place first = place;
        while (first != symbols.begin() && (*std::prev(first))->x > symbol.x - Reach)
            --first;
        if (const std::optional<Merge> merge = join(first, "ij", 0.21F))
            return merge;
    }
    if (IsFragment(symbol) || IsAnyOf("m", symbol))
        return join(std::next(place), "g", 0.46F);
    return {};
}

/// Joins the symbol with one beside it that is part of the same character.
std::optional<GlyphMerger::Merge> GlyphMerger::JoinNeighbour(Place place) const
{
    constexpr int Gap = 5; // pixels
    const Symbol& symbol = *place;
    for (Place next = std::next(place); next != symbols.end(); ++next) {
        const Symbol& other = *next;
        if (other->x - (symbol->x + symbol->width) >= Gap)
            break;
        if (LastRow(*symbol) < other->y || symbol->y > LastRow(*other))
            continue;
        if (LiesInside(*other, *symbol)) {
            if (Swallows(*symbol, *other) || IsAnyOf(">", *other))
                return Merge{symbol, place, next, {}};
            continue;
        }
        if (LiesInside(*symbol, *other)) {
            if (Swallows(*other, *symbol))
                return Merge{other, place, next, {}};
            continue;
        }
        const XYWHRect both = UnionOf(*symbol, *other);
        if (both.width <= Small || both.height <= Small)
            continue;
        const Symbol whole = Rank(both);
        if (ReadsBetter(*whole, *symbol, *other))
            return Merge{whole, place, next, {}};
    }
    return {};
}

GlyphMerger::Symbol GlyphMerger::Rank(const XYWHRect& rect) const
{
    return std::make_shared<ComplexSymbolData>(ComplexSymbolData{rect, rank(rect)});
}

} // namespace vx::trevakin
