/*
 * Looks for dots and thin strokes by counting black pixels in boxes of the recognizer's reference
 * image. The main trick is to count a box twice, once tight and once a little wider: equal counts
 * mean that the mark stands by itself, a higher one that it belongs to something larger. Right and
 * bottom edges of the boxes lie just outside them. Nothing is changed in the image or the
 * recognizer, so the functions can be called in any order once a reference image is set.
 */
#include "Recognition/ocr/TinyMarks.h"

#include "Recognition/ocr/CharRecognizer.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

constexpr int LargestTinyPoint = 3, ShortestThinHyphen = 3; // pixels
constexpr double LeastInkOfStroke = 0.4;                    // of the room above a dot

} // namespace

bool HasStrokeAbove(const CCharRecognizer& recognizer, const CRect& dot)
{
    const CRect gap(dot.left, dot.top - 1, dot.right, dot.top);
    // For a dot with its top at 20 and a height of 3, this covers rows 8 to 18, and row 19 is the
    // gap that must be blank.
    const CRect stroke(dot.left, dot.top - 4 * dot.Height(), dot.right, dot.top - 1);
    CRect around = stroke;
    around.Grow(1, 0);
    const int ink = recognizer.CountReferenceInk(stroke);
    // One more column on either side must add no ink, or the stroke is part of something wider.
    // Over a dot 3 wide and 3 high the room has 33 pixels, of which at least 14 must be black.
    return recognizer.CountReferenceInk(gap) == 0 && recognizer.CountReferenceInk(around) == ink &&
           ink >= LeastInkOfStroke * stroke.Width() * stroke.Height();
}

/// What stands in the next line is further off.
bool HasDotBelow(const CCharRecognizer& recognizer, const CRect& stroke, int baseline)
{
    const CRect gap(stroke.left - 1, stroke.bottom, stroke.right + 1, stroke.bottom + 1);
    // Reaches two rows below the baseline or below a third of the stroke's height, whichever is
    // lower. A stroke of height 12 that ends at 30 above a baseline at 33 gives max(34, 33) + 2 =
    // 36.
    const CRect dot(stroke.left - 1, stroke.bottom, stroke.right + 1,
                    std::max(stroke.bottom + stroke.Height() / 3, baseline) + 2);
    CRect around = dot;
    around.Grow(2, 0);
    ++around.bottom; // the stem of a note comes from further below
    const int ink = recognizer.CountReferenceInk(dot);
    return ink >= SmallestPoint * SmallestPoint && recognizer.CountReferenceInk(gap) == 0 &&
           recognizer.CountReferenceInk(around) == ink;
}

/// In small and coarse print a full stop has no more pixels than a speck, but it is square and stands on the baseline
/// by itself.
CRect FindTinyPoint(const CCharRecognizer& recognizer, const CRect& letter)
{
    // Five rows, the last of them just below the letter's box, and half a letter height to the
    // right. One column beside the letter is left out.
    CRect room(letter.right + 1, letter.bottom - LargestTinyPoint - 1, letter.right + letter.Height() / 2,
               letter.bottom + 1);
    const auto endsInPoint = [&] {
        return recognizer.CountReferenceInk({room.right - 1, room.top, room.right, room.bottom}) > 0;
    };
    // A point cut by the right edge would be measured too small, so the room grows while its last
    // column has ink, by three columns at most.
    for (int i = 0; i < LargestTinyPoint && endsInPoint(); ++i)
        ++room.right;
    const int ink = recognizer.CountReferenceInk(room);
    // Between 4 and 9 pixels. As the ink is not zero, the trimming below must also stop before the
    // box is empty.
    if (ink < SmallestPoint * SmallestPoint || ink > LargestTinyPoint * LargestTinyPoint)
        return {};
    CRect point = room;
    const auto holdsAll = [&](const CRect& box) { return recognizer.CountReferenceInk(box) == ink; };
    // Each side moves inwards as long as no ink is lost, which leaves the tightest box around it.
    while (holdsAll({point.left + 1, point.top, point.right, point.bottom}))
        ++point.left;
    while (holdsAll({point.left, point.top + 1, point.right, point.bottom}))
        ++point.top;
    while (holdsAll({point.left, point.top, point.right - 1, point.bottom}))
        --point.right;
    while (holdsAll({point.left, point.top, point.right, point.bottom - 1}))
        --point.bottom;
    CRect around = point;
    around.Grow(2, 2);
    // The box must be completely black, its sides may differ by one pixel, and two pixels around
    // it must be blank. So 2 by 3 with 6 black pixels passes, while 3 by 3 with 8 does not.
    const bool isPoint = point.Width() * point.Height() == ink && std::abs(point.Width() - point.Height()) <= 1 &&
                         point.bottom >= letter.bottom - 1 && holdsAll(around);
    return isPoint ? point : CRect();
}

CRect FindThinHyphen(const CCharRecognizer& recognizer, const CRect& room)
{
    const std::vector<CRect> pieces = recognizer.FindOtherInk(room, {});
    const auto isHyphen = [&](const CRect& piece) {
        // A piece that reaches the last row of the room is refused, as it may go on below.
        return piece.Height() <= ThinHyphen && piece.Width() >= ShortestThinHyphen &&
               piece.Width() <= 2 * room.Height() && piece.bottom < room.bottom;
    };
    // One piece of another shape spoils the whole room. The test for empty is needed because
    // all_of is true of no pieces.
    if (pieces.empty() || !std::all_of(pieces.begin(), pieces.end(), isHyphen))
        return {};
    return *std::min_element(pieces.begin(), pieces.end(),
                             [](const CRect& a, const CRect& b) { return a.left < b.left; });
}

/// Its columns hold nothing but a thin stroke.
CRect FindStuckHyphen(const CCharRecognizer& recognizer, const CRect& letter, int top, int bottom)
{
    const auto isThinStroke = [&](int x) {
        const int ink = recognizer.CountReferenceInk({x, letter.top, x + 1, letter.bottom});
        // The second count makes sure that the column's ink lies between the given rows, not
        // elsewhere in the letter.
        return ink > 0 && ink <= ThinHyphen && recognizer.CountReferenceInk({x, top, x + 1, bottom}) == ink;
    };
    int right = letter.left;
    while (right < letter.right && isThinStroke(right))
        ++right;
    // Only an unbroken run of columns from the letter's left edge counts, and it needs three of
    // them. The box keeps the given rows and is not trimmed to the ink.
    return right - letter.left < ShortestThinHyphen ? CRect() : CRect(letter.left, top, right, bottom);
}

} // namespace vx
