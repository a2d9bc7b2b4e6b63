/*
 * Decides by counting ink: each test measures one glyph along chosen lines or in corners, bands
 * and sectors, and compares the counts with limits that mostly grow with its width and height. The
 * tests keep no state and do not call each other, so they can be asked in any order. Those with a
 * least size check it before they look at a pixel. FindTriangle and FindRing can also answer that
 * the print leaves the matter open, which the tests with a plain yes or no cannot.
 */
#include "Recognition/ocr/SignShapes.h"

#include "Recognition/detection/PictureInterface.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

// In pixels
constexpr int SmallestPlus = 8, SmallestRing = 6, SmallestBrokenRing = 14;
constexpr int LowestSharp = 12;

constexpr double LeastStroke = 0.7; // of the height or the width that a stroke or a bar crosses
constexpr double LeastSharpSlimness = 1.2, MostSharpSlimness = 3.5;
constexpr double MostSpecks = 0.02; // of an area that is white
// The base is looked for in about the lowest seventh: at a height of 21 it begins at row 21 - 1 -
// 3 = 17.
constexpr int BaseDepth = 7;        // times as high is a triangle
constexpr double LeastBase = 0.7;   // of its middle

constexpr double SlimmestRing = 0.75, SlimmestCrossedRing = 0.64; // width by height; a 9 is slimmer
// A ring in a circle around it that has the radius 1
constexpr double InnerEdge = 0.65, HoleEdge = 0.5;
constexpr double LeastOfEachSide = 0.3, MostInHole = 0.3;
constexpr double StrokeEdge = 0.25; // half of the width of the band in which the stroke lies
/// How much more ink that band has than the one across it. A slanted ring without a stroke has a little more, too.
constexpr double MostOfEvenRing = 0.03, MostOfOpenRing = 0.1, MostOfBrokenRing = 0.05, LeastOfCrossedRing = 0.17,
                 LeastInCrossedRing = 0.2;

CSize SizeOf(const CPictureInterface& picture)
{
    // Right and Bottom are the last column and row themselves, hence the 1. The tests count both
    // from 0.
    return {picture.Right() - picture.Left() + 1, picture.Bottom() - picture.Top() + 1};
}

// In whole numbers, so that nothing is rounded: of a length of 10 the places 4, 5 and 6 pass, as 3
// * 3 is below 10 and 3 * 7 is not below 20.
bool IsInMiddleThird(int place, int length) { return 3 * place >= length && 3 * place < 2 * length; }

/// Ink in a part of the picture
struct Share
{
    void Add(bool isInk)
    {
        ink += isInk;
        ++area;
    }
    // An area without pixels has the share 0 rather than a division by zero.
    double Value() const { return double(ink) / std::max(1, area); }

    int ink = 0, area = 0;
};

} // namespace

/// Two strokes with two bars across them, which stand out on both sides. Each music font draws them in its own way.
bool IsSharp(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    if (height < LowestSharp || height < LeastSharpSlimness * width || height > MostSharpSlimness * width)
        return false;
    std::vector<int> strokes; // their middle columns
    int barsOutside = 0;
    // The loop runs one column past the picture. That column counts as empty and so ends a stroke
    // that touches the right edge.
    for (int x = 0, begin = -1; x <= width; ++x) {
        int ink = 0, runs = 0;
        for (int y = 0; x < width && y < height; ++y) {
            const bool isInk = picture.GetPixel(x, y) == 1;
            ink += isInk;
            // A run begins at ink that has white, or the edge, above it.
            runs += isInk && (y == 0 || picture.GetPixel(x, y - 1) == 0);
        }
        const bool isStroke = ink >= LeastStroke * height;
        if (isStroke && begin < 0)
            begin = x;
        // Strokes are stored when they end. One in the columns 4 to 6 ends at x = 7 and gets the
        // middle (4 + 7) / 2 = 5.
        if (!isStroke && begin >= 0)
            strokes.push_back((std::exchange(begin, -1) + x) / 2);
        // Bit 1 stands for a column with two runs before a stroke has ended, bit 2 for one behind
        // the second stroke. Both are needed, so the two bars must show on the left and on the
        // right.
        barsOutside |= runs != 2 ? 0 : strokes.empty() ? 1 : strokes.size() == 2 ? 2 : 0;
    }
    // The count comes first, as the margins are read from both strokes. Neither margin may be
    // wider than the distance between the strokes: at a width of 12 with strokes at 3 and 8, the
    // margins 3 and 4 fit into 5.
    if (strokes.size() != 2 || barsOutside != 3 ||
        std::max(strokes[0], width - strokes[1]) > strokes[1] - strokes[0]) // something else touches it
        return false;
    std::vector<int> edges; // where ink begins and ends between the strokes
    const int middle = (strokes[0] + strokes[1]) / 2;
    for (int y = 1; y < height; ++y)
        if (picture.GetPixel(middle, y) != picture.GetPixel(middle, y - 1))
            edges.push_back(y);
    // With white at the top, four changes mean two bars. The upper one has to end above the middle
    // and the lower one to begin below it.
    return edges.size() == 4 && edges[1] < height / 2 && edges[2] > height / 2;
}

/// A stroke and a bar that cross in the middle, with nothing in the corners.
bool IsPlus(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    // The height may differ from the width by a quarter of the width: 12 columns go with 9 to 15
    // rows.
    if (std::min(width, height) < SmallestPlus || 4 * std::abs(width - height) > width)
        return false;
    std::vector<int> inColumns(width), inRows(height);
    int inCorners = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (picture.GetPixel(x, y) == 1) {
                ++inColumns[x];
                ++inRows[y];
                // A corner lies outside the middle third in both directions, so the ends of the
                // stroke and the bar do not count here.
                inCorners += !IsInMiddleThird(x, width) && !IsInMiddleThird(y, height);
            }
    // Takes the ink of each column or row and the length that a full line would have. A long line
    // outside the middle third refuses the glyph at once, and at least one has to lie within it.
    const auto isOneStroke = [](const std::vector<int>& ink, int across) {
        const int count = int(ink.size());
        int strokes = 0;
        for (int i = 0; i < count; ++i)
            if (ink[i] >= LeastStroke * across) {
                if (!IsInMiddleThird(i, count))
                    return false;
                ++strokes;
            }
        return strokes > 0;
    };
    return inCorners <= MostSpecks * width * height && isOneStroke(inColumns, height) && isOneStroke(inRows, width);
}

/// No line across it meets ink twice, and all four ends are narrow and near the middle of their sides.
bool IsCross(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    // The shorter side needs three fifths of the longer one: 10 by 16 passes (50 against 48), 10
    // by 17 does not (50 against 51).
    if (std::min(width, height) < SmallestPlus || 5 * std::min(width, height) < 3 * std::max(width, height))
        return false;
    // Looks at the glyph line by line in one direction. An "x" fails, since its diagonals are met
    // twice by most lines above and below their crossing.
    const auto isLikeStroke = [](int lines, int length, auto hasInk) {
        int crossedTwice = 0;
        for (int line = 0; line < lines; ++line) {
            int runs = 0, begin = 0, end = 0;
            for (int i = 0; i < length; ++i)
                if (hasInk(line, i)) {
                    // The place of the first run is kept, while the end moves on to the last ink.
                    // A line with several runs is thus measured over its gaps, too.
                    if (i == 0 || !hasInk(line, i - 1))
                        begin = runs++ == 0 ? i : begin;
                    end = i + 1;
                }
            crossedTwice += runs > 1;
            const bool isEnd = line < lines / 8 || line >= lines - lines / 8;
            const int middle = (begin + end) / 2;
            // In the outer eighths the ink may span half of the line at most, and its middle has
            // to stay between one fifth and four fifths: 4 to 16 of a length of 20. Lines without
            // ink are passed over.
            if (isEnd && runs > 0 && (2 * (end - begin) > length || 5 * middle < length || 5 * middle > 4 * length))
                return false;
        }
        // One such line is forgiven below 32 lines, two from 32 on.
        return crossedTwice <= std::max(1, lines / 16); // the ends are ragged
    };
    // Once by rows and once by columns; the second call swaps the coordinates.
    return isLikeStroke(height, width, [&](int y, int x) { return picture.GetPixel(x, y) == 1; }) &&
           isLikeStroke(width, height, [&](int x, int y) { return picture.GetPixel(x, y) == 1; });
}

bool HasHole(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    // White is flooded from the four edges. What stays unmarked is enclosed.
    std::vector<bool> isReached(size_t(width) * height); // white that is joined to the outside
    std::vector<CPoint> open;
    const auto reach = [&](int x, int y) {
        if (x < 0 || y < 0 || x >= width || y >= height || isReached[size_t(y) * width + x] ||
            picture.GetPixel(x, y) == 1)
            return;
        // Marked when it is put on the list, not when it is taken off, so that no pixel gets there
        // twice.
        isReached[size_t(y) * width + x] = true;
        open.emplace_back(x, y);
    };
    for (int x = 0; x < width; ++x)
        for (int y : {0, height - 1})
            reach(x, y);
    for (int y = 0; y < height; ++y)
        for (int x : {0, width - 1})
            reach(x, y);
    while (!open.empty()) {
        const CPoint place = open.back();
        open.pop_back();
        // White spreads to the four direct neighbours, not diagonally. A line of ink whose pixels
        // touch just at their corners therefore still closes a hole.
        for (const auto& [x, y] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}})
            reach(place.x + x, place.y + y);
    }
    int enclosed = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            enclosed += picture.GetPixel(x, y) != 1 && !isReached[size_t(y) * width + x];
    // Specks do not count: in 20 by 30 pixels more than 12 have to be enclosed.
    return enclosed > MostSpecks * width * height;
}

bool IsC(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    const auto countInk = [&](int left, int right, int top, int bottom) { // in hundredths of the sides
        int ink = 0;
        for (int y = top * height / 100; y < bottom * height / 100; ++y)
            for (int x = left * width / 100; x < right * width / 100; ++x)
                ink += picture.GetPixel(x, y) == 1;
        return ink;
    };
    // The bar of a "G" would fill part of the right half somewhat below the middle. A row there
    // with ink over a quarter of the whole width is enough to refuse: 5 pixels of 20.
    for (int y = height * 2 / 5; y < height * 7 / 10; ++y) {
        int ink = 0;
        for (int x = width / 2; x < width; ++x)
            ink += picture.GetPixel(x, y) == 1;
        if (4 * ink >= width)
            return false;
    }
    // The opening on the right has to be empty, while the left side, the top and the bottom need
    // some ink. Without those three, a lone stroke could pass.
    return countInk(40, 100, 42, 58) == 0 && countInk(0, 35, 45, 55) > 0 && countInk(45, 60, 0, 20) > 0 &&
           countInk(45, 60, 80, 100) > 0;
}

Triangle FindTriangle(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    const int base = height - 1 - height / BaseDepth;
    // The middle column is followed from half the height down to the base, which is left out
    // because its own ink would look like a bar.
    for (int y = height / 2; y < base; ++y)
        if (picture.GetPixel(width / 2, y) == 1) // the bar of an "A"
            return Triangle::None;
    // A triangle comes to a point, so both upper corners have to be nearly white. The second call
    // mirrors the first.
    Share besideTop;
    for (int y = 0; y < height / 4; ++y)
        for (int x = 0; x < width / 4; ++x) {
            besideTop.Add(picture.GetPixel(x, y) == 1);
            besideTop.Add(picture.GetPixel(width - 1 - x, y) == 1);
        }
    if (besideTop.Value() > MostSpecks)
        return Triangle::None;
    Share middleOfBase; // the feet of an "A" leave it empty
    // Columns are counted, not pixels: a thin or slightly slanted base is enough if it has ink
    // somewhere in its rows.
    for (int x = width / 4; x < width - width / 4; ++x) {
        bool isInk = false;
        for (int y = base; y < height; ++y)
            isInk |= picture.GetPixel(x, y) == 1;
        middleOfBase.Add(isInk);
    }
    // Whether the base goes on to a side; at least one column is looked at even in a narrow glyph.
    const auto reachesBase = [&](int left) {
        for (int y = base; y < height; ++y)
            for (int x = left; x < left + std::max(1, width / 6); ++x)
                if (picture.GetPixel(x, y) == 1)
                    return true;
        return false;
    };
    const bool isWhole =
        middleOfBase.Value() >= LeastBase && reachesBase(0) && reachesBase(width - std::max(1, width / 6));
    return isWhole ? Triangle::Whole : Triangle::Doubtful;
}

Ring FindRing(const CPictureInterface& picture)
{
    const CSize size = SizeOf(picture);
    const int width = size.cx, height = size.cy;
    // The width is held to the looser limit here, as it is not yet known whether a stroke crosses
    // the ring. The stricter one follows once that is ruled out.
    if (std::min(width, height) < SmallestRing || width < SlimmestCrossedRing * height || height < SlimmestRing * width)
        return Ring::None;
    std::array<Share, 4> sides; // thin print may lose the top and the bottom
    Share top, bottom, hole, along, across, alongInside, acrossInside;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool isInk = picture.GetPixel(x, y) == 1;
            // The middle of each pixel, from -1 to 1 in both directions: of 10 columns the first
            // lies at -0.9 and the last at 0.9. An oval is thereby measured as a circle.
            const double right = (2 * x + 1.0) / width - 1, down = (2 * y + 1.0) / height - 1;
            const double radius = std::hypot(right, down);
            // Left and right are each split at the middle row: 0 and 1 are the upper left and
            // right, 2 and 3 the lower ones.
            if (radius >= InnerEdge && radius < 1 && std::abs(right) > std::abs(down))
                sides[(right > 0 ? 1 : 0) + (down > 0 ? 2 : 0)].Add(isInk);
            if (radius >= InnerEdge && radius < 1 && std::abs(right) < std::abs(down))
                (down > 0 ? bottom : top).Add(isInk);
            // The band of the stroke is left out, or a crossed ring would seem to be filled.
            if (radius < HoleEdge && std::abs(right + down) > StrokeEdge)
                hole.Add(isInk);
            // Right and down cancel out on the diagonal that rises to the right, where the stroke
            // lies. The other diagonal serves as its measure, since the ring itself adds ink to
            // both.
            if (std::abs(right + down) < StrokeEdge) {
                along.Add(isInk);
                // Without the outer quarter of the radius, most of the ring and the ends of the
                // stroke drop out.
                if (radius <= 1 - StrokeEdge)
                    alongInside.Add(isInk);
            }
            if (std::abs(right - down) < StrokeEdge) {
                across.Add(isInk);
                if (radius <= 1 - StrokeEdge)
                    acrossInside.Add(isInk);
            }
        }
    const bool isClosed =
        std::all_of(sides.begin(), sides.end(), [](const Share& side) { return side.Value() > LeastOfEachSide; });
    if (!isClosed || hole.Value() > MostInHole)
        return Ring::None;
    const double more = along.Value() - across.Value();
    // A lead of 0.17 is enough alone. One of 0.13 needs the inside to confirm it with a lead of
    // 0.2.
    if (more >= LeastOfCrossedRing ||
        (more > MostOfOpenRing && alongInside.Value() - acrossInside.Value() >= LeastInCrossedRing))
        return Ring::Crossed;
    // A glyph of 13 by 20 gets this far, but counts as a ring just with a stroke.
    if (width < SlimmestRing * height)
        return Ring::None;
    const bool isWhole = top.Value() > LeastOfEachSide && bottom.Value() > LeastOfEachSide;
    const bool isOpen = isWhole ? more <= MostOfOpenRing : more <= MostOfBrokenRing && height >= SmallestBrokenRing;
    // A lead of 0.08 makes a whole ring uneven, but a broken one doubtful, as its limit is 0.05. A
    // broken one below 14 rows is doubtful in any case.
    return !isOpen ? Ring::Doubtful : isWhole && std::abs(more) <= MostOfEvenRing ? Ring::Open : Ring::Uneven;
}

} // namespace vx
