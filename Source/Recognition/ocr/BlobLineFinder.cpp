#include "Recognition/ocr/BlobLineFinder.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int FarthestPart = 100;   // rows between two blobs that are still compared
constexpr int Overhang = 5;         // pixels by which a dot may stand out beside its letter
constexpr int LargeDot = 10;        // pixels; a smaller one cannot be as round
constexpr double LeastDotInk = 0.9; // of the box without its rim
constexpr double HighestDot = 0.35; // above an "i", by the height of its stroke
constexpr int TopBand = 8;          // rows below the highest blob: those that begin there measure the next line
constexpr size_t MostMeasuredBlobs = 100;
constexpr size_t FewestMeasuredBlobs = 8; // with fewer the page's mean height has a say
constexpr double TallerThanLetters = 1.5; // times their mean height, before a blob may hold two of them
constexpr int WidestSpeck = 5;            // pixels; a speck does not bend a line
constexpr int SlimmestBracket = 3;        // widths to a height
constexpr int ThickestExtender = 4;       // pixels
constexpr double MostInkOfBracket = 0.2;  // of its box; letters that touch have more

/// 1 for blobs in neighbouring rows, less when they share rows.
int RowGap(const CBlob& upper, const CBlob& lower) { return lower.y - upper.Bottom() + 1; }

bool IsWithinColumns(const CBlob& part, const CBlob& whole, int overhangLeft, int overhangRight)
{
    return part.x >= whole.x - overhangLeft && part.Right() <= whole.Right() + overhangRight;
}

/// The mark is small beside the body, and close to it.
bool IsSmallAndNear(const CBlob& mark, const CBlob& body, int gap)
{
    return gap < body.height / 2 && gap < 3 * mark.height && 2 * mark.height < body.height;
}

/// The full stop above an "l" of the next verse is further off than the dot of an "i".
bool IsOfVerseAbove(const CBlob& dot, const CBlob& letter, int gap)
{
    return gap > 2 * dot.height && gap > HighestDot * letter.height;
}

/// Of an ending or a tuplet, or a slur, which would make one word of the letters beside and below it.
bool IsBracket(const CBlob& blob)
{
    return blob.width >= SlimmestBracket * blob.height &&
           blob.pixelCount <= MostInkOfBracket * blob.width * blob.height;
}

/// The line that holds a syllable may touch the next one. Of the two only the letter stays.
void CutOffExtender(CBlob& blob)
{
    int line = 0; // where it ends
    while (line < blob.width && CountInk(*blob.image, {line, 0, line + 1, blob.height}) <= ThickestExtender)
        ++line;
    const int width = blob.width - line;
    if (width > 2 * blob.height || 2 * width < blob.height || line < blob.height)
        return;
    blob.SetImage(blob.image->GetSubImage({line, 0, blob.width, blob.height}));
    blob.x += line;
    blob.pixelCount = CountInk(*blob.image, {0, 0, blob.width, blob.height});
}

int MiddleRow(const CBlob& blob) { return blob.y + blob.height / 2; }

/// As it stands under the arm of an "r" or a "y", which makes it no part of that letter.
bool IsFullStopBehind(const CBlob& dot, const CBlob& letter)
{
    const CRect besideLetter(dot.x - letter.x, dot.y - letter.y, letter.width, dot.Bottom() - letter.y);
    return MiddleRow(dot) > MiddleRow(letter) && CountInk(*letter.image, besideLetter) == 0;
}

} // namespace

void BlobLineFinder::Run()
{
    blobs = ExtractBlobs(image); // in the order of their tops
    for (CBlob& blob : blobs)
        if (!IsTinyBlob(blob) && IsBracket(blob))
            CutOffExtender(blob);
    const auto isNoLetter = [](const CBlob& blob) { return IsTinyBlob(blob) || IsBracket(blob); };
    blobs.erase(std::remove_if(blobs.begin(), blobs.end(), isNoLetter), blobs.end());
    KeepBlobsInRegions();
    CutBetweenRows();
    GroupDiacritics();

    double heights = 0;
    for (const CBlob& blob : blobs)
        heights += blob.height;
    const int meanHeight = blobs.empty() ? 0 : int(heights / double(blobs.size()));
    for (BlobLine line; !(line = NextLine(meanHeight)).empty();)
        lines.push_back(std::move(line));
}

/// Where verses stand close, the tail of a "g" touches the letter below it. The letters beside them stand in two rows;
/// this returns the row between those, and 0 where there is only one.
int BlobLineFinder::FindRowBetween(const CBlob& tall) const
{
    std::vector<int> bottoms, tops; // of the letters in the upper row, and of those in the lower one
    for (const CBlob& other : blobs) {
        const int gap = std::max(other.x - tall.Right(), tall.x - other.Right());
        const bool isLetter = 4 * other.height >= tall.height && 4 * other.height <= 3 * tall.height;
        if (!isLetter || gap > 2 * tall.height || other.Bottom() <= tall.y || other.y >= tall.Bottom())
            continue;
        if (MiddleRow(other) < MiddleRow(tall))
            bottoms.push_back(other.Bottom());
        else
            tops.push_back(other.y);
    }
    if (bottoms.empty() || tops.empty())
        return 0;
    const auto median = [](std::vector<int>& rows) {
        const auto middle = rows.begin() + long(rows.size() / 2);
        std::nth_element(rows.begin(), middle, rows.end());
        return *middle;
    };
    const int bottom = median(bottoms), top = median(tops);
    return bottom < top ? (bottom + top) / 2 : 0;
}

void BlobLineFinder::CutBetweenRows()
{
    double heights = 0;
    for (const CBlob& blob : blobs)
        heights += blob.height;
    std::vector<CBlob> kept;
    for (const CBlob& blob : blobs) {
        const bool isTall = blob.height * double(blobs.size()) > TallerThanLetters * heights;
        const int row = isTall ? FindRowBetween(blob) - blob.y : 0;
        if (row <= 0 || row >= blob.height) {
            kept.push_back(blob);
            continue;
        }
        for (const CRect& rows : {CRect(0, 0, blob.width, row), CRect(0, row, blob.width, blob.height)}) {
            CImage half = blob.image->GetSubImage(rows);
            for (CBlob& piece : ExtractBlobs(half)) {
                piece.x += blob.x, piece.y += blob.y + rows.top;
                kept.push_back(std::move(piece));
            }
        }
    }
    blobs = std::move(kept);
    std::stable_sort(blobs.begin(), blobs.end(), [](const CBlob& a, const CBlob& b) { return a.y < b.y; });
}

void BlobLineFinder::KeepBlobsInRegions()
{
    if (regions.empty())
        return;
    std::vector<CBlob> kept;
    auto region = regions.begin();
    for (CBlob& blob : blobs) {
        while (region != regions.end() && blob.y > region->bottom)
            ++region;
        if (region != regions.end() && blob.y >= region->top && blob.Bottom() - 1 <= region->bottom)
            kept.push_back(std::move(blob));
    }
    blobs = std::move(kept);
}

void BlobLineFinder::GroupDiacritics()
{
    MeasureGapsBelow();
    for (size_t index = 0; index < blobs.size(); ++index)
        JoinNearestPart(index);
}

void BlobLineFinder::MeasureGapsBelow()
{
    for (auto upper = blobs.begin(); upper != blobs.end(); ++upper)
        for (auto lower = upper + 1; lower != blobs.end() && RowGap(*upper, *lower) <= FarthestPart; ++lower)
            if (IsWithinColumns(*upper, *lower, 0, Overhang))
                upper->gapBelow = std::min(upper->gapBelow, RowGap(*upper, *lower));
}

void BlobLineFinder::JoinNearestPart(size_t index)
{
    CBlob& upper = blobs[index];
    for (size_t other = index + 1; other < blobs.size() && RowGap(upper, blobs[other]) <= FarthestPart; ++other) {
        CBlob& lower = blobs[other];
        if (lower.x > upper.x && lower.y < upper.Bottom() - 1 && upper.y < lower.y - lower.height)
            lower.gapLeft = std::min(lower.gapLeft, lower.x - upper.Right() + 1);
        if (RowGap(upper, lower) > upper.gapBelow)
            continue;
        const bool isPair = IsDotPair(upper, lower);
        if (!isPair && !IsOneCharacter(upper, lower))
            continue;
        upper.Merge(lower);
        if (isPair) {
            upper.umlautOffset = CBlob::UmlautDots;
            MarkUmlautBelow(upper, other);
        }
        blobs.erase(blobs.begin() + other);
        return;
    }
}

bool BlobLineFinder::IsDotPair(CBlob& upper, CBlob& lower) const
{
    const int size = std::min(upper.height, lower.height);
    const int gap = std::max(lower.x - upper.Right(), upper.x - lower.Right()) + 1;
    return 2 * (lower.y - upper.y) < size && gap > 0 && gap < 2 * size && IsSolidDot(upper) && IsSolidDot(lower);
}

void BlobLineFinder::MarkUmlautBelow(const CBlob& dots, size_t first)
{
    const auto letter = std::find_if(blobs.begin() + first, blobs.end(), [&](const CBlob& blob) {
        const int gap = RowGap(dots, blob);
        return gap > 0 && gap < dots.gapLeft && IsWithinColumns(dots, blob, Overhang, Overhang) &&
               IsSmallAndNear(dots, blob, gap);
    });
    if (letter != blobs.end())
        letter->umlautOffset = letter->y - dots.y;
}

bool BlobLineFinder::IsOneCharacter(CBlob& upper, CBlob& lower) const
{
    const int gap = RowGap(upper, lower);
    if (gap < 0) // a dot within the box of another blob
        return IsWithinColumns(lower, upper, 0, 0) && upper.height > -gap && IsSolidDot(lower) &&
               !IsFullStopBehind(lower, upper);
    if (gap == 0)
        return false;
    if (IsWithinColumns(upper, lower, 0, Overhang) && gap < upper.gapLeft && IsSmallAndNear(upper, lower, gap) &&
        !IsOfVerseAbove(upper, lower, gap))
        return IsSolidDot(upper); // i, j
    if (IsWithinColumns(lower, upper, Overhang, Overhang) && gap < lower.gapBelow && gap <= lower.height + 1 &&
        IsSmallAndNear(lower, upper, gap))
        return IsSolidDot(lower); // !, ?; the dot of a note below a flat is further off
    return IsWithinColumns(upper, lower, Overhang, Overhang) && gap < 2 * lower.height && IsSolidDot(lower) &&
           IsSolidDot(upper); // a colon
}

bool BlobLineFinder::IsSolidDot(CBlob& blob) const
{
    if (blob.dotState)
        return *blob.dotState;
    const double aspect = double(blob.width) / blob.height;
    const bool isRound = std::max(blob.width, blob.height) >= LargeDot ? aspect >= 0.8 && aspect <= 1.2
                                                                       : aspect >= 0.65 && aspect <= 1.4;
    const bool mayBeCutOff = blob.Bottom() > image.Height() - 2;
    const int side = std::min(blob.width, blob.height), rim = side > 4 ? 2 : side > 2 ? 1 : 0;
    const CRect inside(rim, rim, blob.width - rim, blob.height - rim);
    blob.dotState = isRound && !mayBeCutOff &&
                    double(CountInk(*blob.image, inside)) / (inside.Width() * inside.Height()) >= LeastDotInk;
    return *blob.dotState;
}

/// Begins at the height of the highest blobs that are left, and follows the line to the right as it rises or falls.
BlobLine BlobLineFinder::NextLine(int meanHeight)
{
    if (blobs.empty())
        return {};
    size_t count = 0;
    double top = 0, bottom = 0;
    for (; count < std::min(blobs.size(), MostMeasuredBlobs) && blobs[count].y < blobs[0].y + TopBand; ++count) {
        top += blobs[count].y;
        bottom += blobs[count].Bottom() - 1;
    }
    top /= double(count);
    bottom /= double(count);
    int height = int(bottom - top + 0.5);
    if (count < FewestMeasuredBlobs)
        height = (meanHeight + height) / 2;

    BlobLine line;
    const auto takeLeftmost = [&](int left, int lowestMiddle) {
        auto best = blobs.end();
        for (auto blob = blobs.begin(); blob != blobs.end() && blob->y <= lowestMiddle; ++blob)
            if (MiddleRow(*blob) <= lowestMiddle && blob->x >= left && (best == blobs.end() || blob->x < best->x))
                best = blob;
        if (best == blobs.end())
            return false;
        line.push_back(std::move(*best));
        blobs.erase(best);
        return true;
    };
    if (!takeLeftmost(0, int((count < FewestMeasuredBlobs ? top + height : bottom) + 0.5)))
        return {};
    int middle = int((top + bottom) / 2 + 0.5);
    while (takeLeftmost(line.back().x, middle + 3 * height / 4 - 1))
        if (line.back().width > WidestSpeck || line.back().height > height / 2)
            middle = (3 * middle + MiddleRow(line.back())) / 4;
    return line;
}

} // namespace vx
