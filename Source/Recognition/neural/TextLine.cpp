/*
 * Keeps four rows for a line of text, from top to bottom capLine, meanLine, baseline and
 * descenderLine, and tests each new symbol against them. The constructor estimates all four from
 * one character, and Accept refines them with each further one. AcceptOther uses the rows but
 * leaves them alone, so it is best called once the sure characters are in. GetCleanMembers sorts a
 * copy, so the line can go on growing.
 */
#include "Recognition/neural/TextLine.h"

#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/TextSymbols.h"

namespace vx::trevakin {

TextLine::TextLine(std::shared_ptr<ComplexSymbolData> first)
    : left(first->x), right(first->x + first->width), maxWidth(first->width)
{
    const int top = first->y, bottom = first->y + first->height;
    const bool tall = IsTallCharacter(BestCode(*first)), descends = HasDescender(BestCode(*first));
    // Only "j" is both tall and descending; it is cut into three equal parts. From row 10 with
    // height 30 the rows become 10, 20, 30 and 40.
    if (tall && descends) {
        capLine = top;
        meanLine = top + first->height / 3;
        baseline = 2 * meanLine - top;
        descenderLine = bottom;
    }
    else if (tall) {
        // Small letters are taken to be half as high as tall ones: rows 10 to 30 give 10, 20, 30
        // and 40 as well.
        capLine = top;
        meanLine = (top + bottom) / 2;
        baseline = bottom;
        descenderLine = 2 * bottom - meanLine;
    }
    else {
        meanLine = top;
        baseline = descends ? (top + bottom) / 2 : bottom;
        capLine = 2 * top - baseline;
        descenderLine = descends ? bottom : 2 * bottom - top;
    }
    members.push_back(std::move(first));
}

bool TextLine::Accept(const std::shared_ptr<ComplexSymbolData>& symbol)
{
    const int top = symbol->y, bottom = symbol->y + symbol->height;
    const bool tall = IsTallCharacter(BestCode(*symbol)), descends = HasDescender(BestCode(*symbol));
    // With the rows 10, 20, 30 and 40, an "a" from 20 to 30 fits, while one starting at 30 belongs
    // further down.
    const bool topFits = tall ? top < meanLine : capLine < top && top < baseline;
    const bool bottomFits = descends ? baseline < bottom : meanLine < bottom && bottom < descenderLine;
    if (!topFits || !bottomFits)
        return false;

    // The outer rows only move outwards. The inner ones move halfway to the new character, so they
    // follow a line that slopes.
    if (tall)
        capLine = std::min(capLine, top);
    else
        meanLine = (top + meanLine) / 2;
    if (descends)
        descenderLine = std::max(descenderLine, bottom);
    else
        baseline = (bottom + baseline) / 2;
    maxWidth = std::max(maxWidth, symbol->width);
    Add(symbol);
    return true;
}

bool TextLine::AcceptOther(const std::shared_ptr<ComplexSymbolData>& symbol)
{
    // The gap on either side must be smaller than the widest sure character so far.
    const bool near = symbol->x - maxWidth < right && left < symbol->x + symbol->width + maxWidth;
    if (!near || symbol->y >= descenderLine || symbol->y + symbol->height <= capLine)
        return false;
    Add(symbol);
    return true;
}

void TextLine::Add(const std::shared_ptr<ComplexSymbolData>& symbol)
{
    left = std::min(left, symbol->x);
    right = std::max(right, symbol->x + symbol->width);
    members.push_back(symbol);
}

std::vector<std::shared_ptr<ComplexSymbolData>> TextLine::GetCleanMembers() const
{
    std::vector<std::shared_ptr<ComplexSymbolData>> sorted = members, clean;
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a->x < b->x; });

    // The neighbours on one side count as long as they stand above or below the sign.
    auto liesInsideOne = [](const XYWHRect& sign, auto next, auto end) {
        // Neighbours are visited from the nearest outwards, and the first without a common column
        // ends the search.
        for (; next != end && (*next)->x <= LastColumn(sign) && sign.x <= LastColumn(**next); ++next)
            if (LiesInside(sign, **next))
                return true;
        return false;
    };
    // To the left only the kept symbols count. Of two signs with equal boxes the first is
    // therefore dropped and the second stays; otherwise both would vanish.
    for (auto symbol = sorted.begin(); symbol != sorted.end(); ++symbol)
        if (IsAlphanumeric(BestCode(**symbol)) || !(liesInsideOne(**symbol, clean.rbegin(), clean.rend()) ||
                                                    liesInsideOne(**symbol, symbol + 1, sorted.end())))
            clean.push_back(*symbol);
    return clean;
}

} // namespace vx::trevakin
