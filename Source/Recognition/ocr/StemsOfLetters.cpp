/*
 * Tells touching letters from single ones by cutting the glyph along its middle row. The cut gives
 * the stems, and the white between them is then searched for ink above or below the middle, which
 * shows where letters are joined. With another number of stems than expected, the answer stays
 * with the plainer reading.
 */
#include "Recognition/ocr/StemsOfLetters.h"

#include "Recognition/ocr/CharRecognizer.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

constexpr double WidestCounter = 1.3; // of the first one of an "m", by the second
constexpr int UnevenCounters = 1;     // pixels, in coarse print
constexpr int HighestFoot = 8;        // heights of the letter to that of the serif on which a stem stands

struct Columns
{
    int Middle() const { return (left + right) / 2; }
    int Width() const { return right - left; }

    int left, right;
};

// Columns with ink in that one row, from the left; neighbours are merged, and the right side lies
// just behind the last one.
std::vector<Columns> FindStems(const CCharRecognizer& recognizer, const CRect& glyph)
{
    std::vector<Columns> stems;
    const int y = glyph.Center().y;
    for (int x = glyph.left; x < glyph.right; ++x)
        if (recognizer.CountReferenceInk({x, y, x + 1, y + 1}) == 0)
            continue;
        else if (!stems.empty() && stems.back().right == x)
            ++stems.back().right;
        else
            stems.push_back({x, x + 1});
    return stems;
}

} // namespace

const char* ReadThreeStems(const CCharRecognizer& recognizer, const CRect& glyph)
{
    const std::vector<Columns> stems = FindStems(recognizer, glyph);
    if (stems.size() != 3)
        return "m";
    // The white between the stems, not the stems themselves.
    const Columns first{stems[0].right, stems[1].left}, second{stems[1].right, stems[2].left};
    const int middle = glyph.Center().y;
    const auto isClosed = [&](const Columns& counter, int top, int bottom) {
        return recognizer.CountReferenceInk({counter.Middle(), top, counter.Middle() + 1, bottom}) > 0;
    };
    // A "u" is joined below and open above. The lowest eighth is left out of the second gap, where
    // serifs may meet.
    if (isClosed(first, middle, glyph.bottom) && !isClosed(first, glyph.top, middle) &&
        !isClosed(second, middle, glyph.bottom - std::max(1, glyph.Height() / HighestFoot)))
        return "ur";
    // Both limits count: 7 against 5 is wide, 6 against 5 is within one pixel.
    const bool isWide =
        first.Width() > second.Width() + UnevenCounters && first.Width() >= WidestCounter * second.Width();
    return isWide && !isClosed(first, middle, glyph.bottom) ? "rn" : "m";
}

bool AreRAndM(const CCharRecognizer& recognizer, const CRect& pair)
{
    const std::vector<Columns> stems = FindStems(recognizer, pair);
    if (stems.size() != 4)
        return false;
    // The gap between the second and the third stem, which lies between the letters of "nn" but
    // inside the "m" of "rm".
    const int middle = Columns{stems[1].right, stems[2].left}.Middle();
    return recognizer.CountReferenceInk({middle, pair.top, middle + 1, pair.Center().y}) > 0;
}

} // namespace vx
