#include "Recognition/neural/TextMarks.h"

#include <cstdlib>

namespace vx::trevakin {

namespace {

constexpr float SureDots = 0.75F; // of an umlaut: dust looks like them
constexpr float SurePart = 0.6F;
constexpr float Likely = 0.5F; // as sure as a thin stroke gets: "l", "I" and "|" share their probability

using Place = TextSymbols::iterator;

// What the parts look like

bool IsDot(const ComplexSymbolData& symbol) { return IsAnyOf(".", symbol); }

/// A comma, an apostrophe or a grave accent: only its height in the line tells which.
bool IsSmallStroke(const ComplexSymbolData& symbol) { return IsAnyOf("',`", symbol); }

bool IsStem(const ComplexSymbolData& symbol) { return IsAnyOf("|1Il", symbol); }

bool IsHook(const ComplexSymbolData& symbol) { return IsAnyOf("?", symbol); }

// How they stand to each other; all of it in proportion to the first

bool IsBeside(const XYWHRect& first, const XYWHRect& part)
{
    return part.x >= LastColumn(first) && part.x < first.x + 3 * first.width && part.y >= first.y - first.height / 2 &&
           LastRow(part) <= LastRow(first) + first.height / 2;
}

/// In one column, or slanted as in italics.
bool SharesColumns(const XYWHRect& first, const XYWHRect& part)
{
    return std::abs(2 * part.x + part.width - 2 * first.x - first.width) <= 3 * first.width;
}

bool IsBelow(const XYWHRect& first, const XYWHRect& part)
{
    return SharesColumns(first, part) && part.y > LastRow(first) && part.y < first.y + 5 * first.height;
}

bool IsAbove(const XYWHRect& first, const XYWHRect& part)
{
    return SharesColumns(first, part) && LastRow(part) < first.y && LastRow(part) >= first.y - 2 * first.height;
}

bool IsAtFoot(const XYWHRect& first, const XYWHRect& part)
{
    const int middle = part.x + part.width / 2;
    return middle >= first.x - 1 && middle <= first.x + first.width && part.y > LastRow(first) &&
           part.y <= LastRow(first) + first.height / 2;
}

/// A sign of two parts; the first rule that fits counts.
struct MarkRule
{
    char mark;
    bool (*isFirst)(const ComplexSymbolData&);
    bool (*isPart)(const ComplexSymbolData&);
    bool (*fits)(const XYWHRect& first, const XYWHRect& part);
};
constexpr MarkRule MarkRules[] = {
    {'"', IsSmallStroke, IsSmallStroke, IsBeside}, {':', IsDot, IsDot, IsBelow},   {':', IsDot, IsDot, IsAbove},
    {';', IsDot, IsSmallStroke, IsBelow},          {'!', IsStem, IsDot, IsAtFoot}, {'?', IsHook, IsDot, IsAtFoot},
};

/// The next symbol from a place on that is a sure part of the one examined.
template <class Test>
Place FindPart(TextSymbols& symbols, Place from, const ComplexSymbolData& first, float sure, Test isPart)
{
    const int end = first.x + 3 * first.width;
    for (; from != symbols.end() && (*from)->x < end; ++from)
        if (from->get() != &first && BestProbability(**from) >= sure && isPart(**from))
            return from;
    return symbols.end();
}

void Join(TextSymbols& symbols, ComplexSymbolData& first, Place part)
{
    static_cast<XYWHRect&>(first) = UnionOf(first, **part);
    symbols.erase(part);
}

void JoinTwoDots(TextSymbols& symbols, Place start, ComplexSymbolData& letter)
{
    auto isDot = [&](const ComplexSymbolData& part) {
        return (IsDot(part) || IsSmallStroke(part)) && part.x >= letter.x && LastColumn(part) <= LastColumn(letter) &&
               LastRow(part) <= letter.y && LastRow(part) >= letter.y - letter.height / 2;
    };
    const Place first = FindPart(symbols, start, letter, SureDots, isDot);
    if (first == symbols.end())
        return;
    const Place second = FindPart(symbols, std::next(first), letter, SureDots, isDot);
    if (second == symbols.end())
        return;
    letter.ranking.front().marks |= RankedSymbol::TwoDots;
    Join(symbols, letter, second);
    Join(symbols, letter, first);
}

} // namespace

void JoinTextMarks(TextSymbols& symbols)
{
    for (Place place = symbols.begin(); place != symbols.end(); ++place) {
        ComplexSymbolData& symbol = **place;
        if (BestProbability(symbol) < Likely)
            continue;
        Place start = place; // no part begins further left
        while (start != symbols.begin() && (*std::prev(start))->x >= symbol.x - 2 * symbol.width)
            --start;

        if (IsAnyOf("AOUaou", symbol)) {
            JoinTwoDots(symbols, start, symbol);
            continue;
        }
        for (const MarkRule& rule : MarkRules) {
            if (!rule.isFirst(symbol))
                continue;
            const Place part = FindPart(symbols, start, symbol, SurePart, [&](const ComplexSymbolData& other) {
                return rule.isPart(other) && rule.fits(symbol, other);
            });
            if (part != symbols.end()) {
                Join(symbols, symbol, part);
                symbol.ranking.front().code = CodeOfCharacter(rule.mark);
                break;
            }
        }
    }
}

} // namespace vx::trevakin
