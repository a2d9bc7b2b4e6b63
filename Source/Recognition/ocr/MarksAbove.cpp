#include "Recognition/ocr/MarksAbove.h"

#include "Recognition/ocr/Blob.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// By the height of the letter
constexpr double HighestGap = 0.45, HighestMark = 0.5, LowestAccent = 0.18, SmallestDot = 0.17;

constexpr int LowestMark = 2, NarrowestAccent = 3; // pixels
// Of an accent's width, from its upper half to its lower one. Beside the letter there may be the slanted dot of an "i".
constexpr double LeastLean = 0.2, LeastLeanBeside = 0.28;
constexpr double WidestOverhang = 0.4; // of an accent, by the width of the letter
constexpr double HighestPeak = 0.12;   // of an "A", which may be left out of its box
constexpr double SlimmestDot = 0.6, FlattestDot = 1.6, LeastDotInk = 0.65;

/// The next row above that has ink in these columns, or has none; the limit when there is no such row.
int FindRowAbove(const CImage& image, CRect columns, int row, int limit, bool hasInk)
{
    while (row > limit) {
        columns.top = row - 1;
        columns.bottom = row;
        if ((CountInk(image, columns) > 0) == hasInk)
            return row;
        --row;
    }
    return limit;
}

CRect Shrunk(const CImage& image, CRect box)
{
    const auto isEmpty = [&](int x) { return CountInk(image, {x, box.top, x + 1, box.bottom}) == 0; };
    while (box.left < box.right && isEmpty(box.left))
        ++box.left;
    while (box.left < box.right && isEmpty(box.right - 1))
        --box.right;
    return box;
}

double MiddleOfInk(const CImage& image, const CRect& box)
{
    double sum = 0;
    for (int x = box.left; x < box.right; ++x)
        sum += (x + 0.5) * CountInk(image, {x, box.top, x + 1, box.bottom});
    return sum / std::max(1, CountInk(image, box));
}

/// How far it moves to the right on its way down, by its width.
double Lean(const CImage& image, const CRect& mark)
{
    const int half = mark.Height() / 2;
    return (MiddleOfInk(image, {mark.left, mark.bottom - half, mark.right, mark.bottom}) -
            MiddleOfInk(image, {mark.left, mark.top, mark.right, mark.top + half})) /
           mark.Width();
}

bool IsDot(const CImage& image, const CRect& mark)
{
    const double aspect = double(mark.Width()) / mark.Height();
    return aspect >= SlimmestDot && aspect <= FlattestDot &&
           CountInk(image, mark) >= LeastDotInk * mark.Width() * mark.Height();
}

bool AreTwoDots(const CImage& image, const CRect& mark)
{
    for (int x = mark.left + 1; x + 1 < mark.right; ++x)
        if (CountInk(image, {x, mark.top, x + 1, mark.bottom}) == 0)
            return IsDot(image, Shrunk(image, {mark.left, mark.top, x, mark.bottom})) &&
                   IsDot(image, Shrunk(image, {x, mark.top, mark.right, mark.bottom}));
    return false;
}

/// Capitals are higher than they are wide, but their accents are no higher than others.
MarkAbove::Kind AccentIn(const CImage& image, const CRect& mark, const CRect& letter, double leastLean)
{
    const double lean = Lean(image, mark);
    const bool isAccent = std::abs(lean) >= leastLean && mark.Width() >= NarrowestAccent &&
                          mark.Height() >= LowestAccent * std::min(letter.Height(), letter.Width());
    return !isAccent ? MarkAbove::None : lean > 0 ? MarkAbove::Grave : MarkAbove::Acute;
}

/// Its two strokes meet above, in the middle.
bool IsRoof(const CImage& image, const CRect& mark)
{
    const int middle = mark.Center().x, third = std::max(1, mark.Width() / 3);
    const int footHeight = std::max(1, mark.Height() / 4); // the lowest row may hold a single pixel
    const CRect top(mark.left, mark.top, mark.right, mark.top + 1),
        foot(mark.left, mark.bottom - footHeight, mark.right, mark.bottom);
    const auto inkAt = [&](const CRect& row, int left, int right) {
        return CountInk(image, {left, row.top, right, row.bottom});
    };
    return mark.Width() > mark.Height() && inkAt(top, middle, middle + 1) > 0 &&
           CountInk(image, top) < CountInk(image, foot) + 2 && inkAt(foot, middle, middle + 1) == 0 &&
           inkAt(foot, mark.left, mark.left + third) > 0 && inkAt(foot, mark.right - third, mark.right) > 0 &&
           inkAt(top, mark.left, mark.left + 1) == 0 && inkAt(top, mark.right - 1, mark.right) == 0;
}

MarkAbove::Kind KindOf(const CImage& image, const CRect& mark, const CRect& letter)
{
    if (AreTwoDots(image, mark))
        return MarkAbove::TwoDots;
    if (IsRoof(image, mark))
        return MarkAbove::Circumflex;
    if (const MarkAbove::Kind accent = AccentIn(image, mark, letter, LeastLean); accent != MarkAbove::None)
        return accent;
    const bool isSpeck = std::min(mark.Width(), mark.Height()) < SmallestDot * letter.Height();
    return !isSpeck && IsDot(image, mark) ? MarkAbove::Dot : MarkAbove::None;
}

/// With all that hangs on to it beside the letter, as the accents of slanted letters do.
CRect WithOverhang(const CImage& image, CRect mark, const CRect& letter)
{
    const auto hasInk = [&](int x) { return CountInk(image, {x, mark.top, x + 1, mark.bottom}) > 0; };
    const int most = int(WidestOverhang * letter.Width());
    while (mark.left > letter.left - most && hasInk(mark.left) && hasInk(mark.left - 1))
        --mark.left;
    while (mark.right < letter.right + most && hasInk(mark.right - 1) && hasInk(mark.right))
        ++mark.right;
    return mark;
}

} // namespace

MarkAbove FindMarkAbove(const CImage& image, CRect letter)
{
    const int height = letter.Height();
    letter.top = FindRowAbove(image, letter, letter.top, std::max(0, letter.top - int(HighestPeak * height)), false);
    const int gapEnd = std::max(0, letter.top - std::max(LowestMark, int(HighestGap * height)) - 1);
    CRect mark = letter;
    mark.bottom = FindRowAbove(image, letter, letter.top, gapEnd, true);
    if (mark.bottom == letter.top || mark.bottom == gapEnd)
        return {};
    const int limit = std::max(0, mark.bottom - int(HighestMark * height) - 1);
    mark.top = FindRowAbove(image, letter, mark.bottom, limit, false);
    if (mark.top == limit || mark.Height() < LowestMark)
        return {};
    const auto isPartOfMore = [&](const CRect& box) {
        return CountInk(image, {box.left - 1, box.top, box.right + 1, box.bottom}) > CountInk(image, box);
    };
    mark = Shrunk(image, mark);
    const bool reachesOut = isPartOfMore(mark);
    if (reachesOut)
        mark = WithOverhang(image, mark, letter);
    if (reachesOut && isPartOfMore(mark)) // it belongs to a neighbour
        return {};
    const MarkAbove::Kind kind = !reachesOut           ? KindOf(image, mark, letter)
                                 : IsRoof(image, mark) ? MarkAbove::Circumflex
                                                       : AccentIn(image, mark, letter, LeastLeanBeside);
    return {kind, double(mark.Center().x - letter.left) / letter.Width()};
}

} // namespace vx
