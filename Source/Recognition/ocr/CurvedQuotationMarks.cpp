/*
 * Looks for pairs of small unsure symbols that stand like the two strokes of one quotation mark,
 * and turns both into apostrophes or commas. A pair must be of like size and height, and a sure
 * letter near by must show by its own box that the pair is high enough or low enough. Symbols are
 * changed in place, none is added or removed, and the search for a partner relies on their order
 * from left to right.
 */
#include "Recognition/ocr/CurvedQuotationMarks.h"

#include "Recognition/ocr/TextLineState.h"
#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

namespace vx {

namespace {

constexpr double HighestMark = 0.65; // by the height of small letters
constexpr int FarthestLetter = 3;    // heights of the mark; a full stop or a comma may stand between them

bool IsSureLetter(const SymbolResult& symbol)
{
    // Only the first byte is looked at. The cast is needed because isalpha is undefined for
    // negative values.
    return symbol.isSure && symbol.IsAccepted() && std::isalpha(uint8_t(symbol.Recognized[0])) != 0;
}

double SmallHeightBy(const SymbolResult& letter)
{
    return letter.rect.Height() * (letter.Recognized.FindAnyOf("acemnorsuvwxz") == 0 ? 1 : SmallLetterShare);
}

// Works in either order and is negative where the two overlap: 10 to 14 and 17 to 20 give 3.
int GapBetween(const CRect& a, const CRect& b) { return std::max(b.left - a.right, a.left - b.right); }

/// One may have lost its tail, and where the networks have seen both as one letter, that holds the second.
bool AreTwoStrokes(const SymbolResult& first, const SymbolResult& second)
{
    const CRect &a = first.rect, &b = second.rect;
    if (first.isSure || second.isSure)
        return false;
    CRect around = a;
    around.Grow(1, 1);
    const int lower = std::min(a.Height(), b.Height()), higher = std::max(a.Height(), b.Height());
    // Either the first box holds the second, or they stand side by side with level tops. Heights
    // of 10 and 6 still go together, 10 and 4 do not.
    return Encloses(around, b) ||
           (std::abs(a.top - b.top) <= 1 && 2 * lower >= higher && b.left - a.right <= std::max(a.Width(), b.Width()) &&
            b.left >= a.left + lower / 2 && a.Width() <= higher && b.Width() <= higher);
}

enum class Place
{
    None,
    High, ///< on both sides of a letter
    Low,  ///< before its foot
};

Place PlaceBeside(const CRect& mark, const SymbolResult& letter)
{
    const CRect& box = letter.rect;
    // The small letters' height is the measure, so that a capital and an "a" give the same limits.
    const double size = SmallHeightBy(letter);
    if (GapBetween(mark, box) < 0 || GapBetween(mark, box) > FarthestLetter * mark.Height() ||
        mark.Height() > HighestMark * size)
        return Place::None;
    if (mark.bottom <= box.Center().y + 1 && mark.bottom > box.top - size / 2)
        return Place::High;
    // Letters with a tail are left out, since their box ends below the line of writing.
    const bool isLow = mark.left < box.left && mark.top > box.Center().y && mark.bottom >= box.bottom &&
                       mark.top <= box.bottom && letter.Recognized.FindAnyOf("gjpqy") != 0;
    return isLow ? Place::Low : Place::None;
}

void SetStroke(SymbolResult& stroke, const CRect& box, Place place)
{
    stroke.rect = box;
    stroke.Recognized = place == Place::Low ? "," : "'";
    stroke.Group = SymbolGroup::Recognized;
    // The former readings go too, as they belonged to a misread letter.
    stroke.Alternative.Clear();
    stroke.Guess.Clear();
}

} // namespace

void ReadCurvedQuotationMarks(SymbolList& symbols)
{
    const auto placeOf = [&](const CRect& mark) {
        for (const SymbolResult& symbol : symbols)
            if (const Place place = IsSureLetter(symbol) ? PlaceBeside(mark, symbol) : Place::None;
                place != Place::None)
                return place;
        return Place::None;
    };
    const auto isAboveLetter = [&](const CRect& mark) { // as the dots of an umlaut are
        return std::any_of(symbols.begin(), symbols.end(), [&](const SymbolResult& symbol) {
            const CRect& box = symbol.rect;
            return symbol.IsAccepted() && box.left < mark.right && box.right > mark.left && box.bottom > mark.bottom &&
                   box.top < mark.bottom + mark.Height();
        });
    };
    const auto findSecond = [&](size_t first) { // other lines have letters there, too
        // Returns 0 for none, which can't be a partner as the search starts behind the first.
        size_t second = first + 1;
        const int right = symbols[first].rect.right + symbols[first].rect.Height();
        while (second < symbols.size() && symbols[second].rect.left <= right &&
               !AreTwoStrokes(symbols[first], symbols[second]))
            ++second;
        return second < symbols.size() && symbols[second].rect.left <= right ? second : 0;
    };
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        const size_t second = findSecond(i);
        if (second == 0)
            continue;
        const size_t third = findSecond(second);
        // Copies, because SetStroke overwrites the boxes.
        const CRect a = symbols[i].rect, b = symbols[second].rect;
        if (third != 0 && GapBetween(b, symbols[third].rect) <= GapBetween(a, b)) // a comma before the mark
            continue;
        CRect mark;
        mark.Union(a, b);
        const Place place = placeOf(mark);
        if (place == Place::None || (place == Place::Low && std::abs(a.bottom - b.bottom) > 1) || isAboveLetter(mark))
            continue;
        // Splitting at the middle keeps the two apart even when one box held both: 10 to 20 and 16
        // to 20 become 10 to 15 and 16 to 20.
        const int middle = mark.Center().x;
        SetStroke(symbols[i], {mark.left, mark.top, std::min(a.right, middle), mark.bottom}, place);
        SetStroke(symbols[second], {std::max(b.left, middle), mark.top, mark.right, mark.bottom}, place);
    }
}

} // namespace vx
