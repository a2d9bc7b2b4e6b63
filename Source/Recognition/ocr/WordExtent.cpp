/*
 * Estimates from a word's letters how high its small ones are, and measures with that how far the
 * word's ink may reach. ExtentOfWord widens the box sideways across narrow gaps, and WithTallerInk
 * then adds rows to that extent. Both read the page's bitmap without testing for null, and the
 * rows of the word have to lie on the page.
 */
#include "Recognition/ocr/WordExtent.h"

#include "Recognition/page/RunLengthImage.h"

namespace vx {

namespace {

constexpr double RoomAbove = 0.45, RoomBelow = 0.35; // of tall and of deep letters, by the height of small ones
constexpr double NarrowestSpace = 0.34;              // between words, likewise
constexpr int MostLetters = 8;                       // on each side, as wide as small letters are high

} // namespace

double SmallLetterHeight(const SymbolResult& word)
{
    const bool isTall = word.Recognized.FindAnyOf("bdfhijklt^'\"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ") >= 0;
    const bool isDeep = word.Recognized.FindAnyOf("gjpqy$,;") >= 0;
    // A word with both tall and deep letters, such as "high", that is 36 pixels high has small
    // letters of 20, as 36 / 1.8 = 20.
    return word.rect.Height() / (1 + isTall * RoomAbove + isDeep * RoomBelow);
}

std::pair<int, int> MissingRoom(const SymbolResult& word)
{
    const double small = SmallLetterHeight(word);
    const bool isTall = word.Recognized.FindAnyOf("bdfhijklt^'\"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ") >= 0;
    const bool isDeep = word.Recognized.FindAnyOf("gjpqy$,;") >= 0;
    // For "son", 20 pixels high, this is 9 rows above and 7 below. The letters of a rejected word
    // tell nothing, so it gets none.
    return {isTall || word.IsRejected() ? 0 : int(RoomAbove * small),
            isDeep || word.IsRejected() ? 0 : int(RoomBelow * small)};
}

CRect ExtentOfWord(const OcrPageImages& page, const SymbolResult& word)
{
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    CRect extent = word.rect;
    const auto hasInk = [&](int x) {
        for (int y = word.rect.top; y < word.rect.bottom; ++y)
            if ((bitmap.Row(y)[x / 8] & (0x80 >> x % 8)) == 0)
                return true;
        return false;
    };
    const double small = SmallLetterHeight(word), space = NarrowestSpace * small;
    const int farthest = int(MostLetters * small);
    // Gaps are measured from the edge as it moves, the total reach from the word's own box. With
    // small letters of 20, the space is 6.8: ink beyond 5 blank columns still joins, 6 blank
    // columns end the search, and nothing farther than 160 pixels is looked at.
    for (int x = extent.left - 1; x >= 0 && extent.left - x <= space && word.rect.left - x <= farthest; --x)
        if (hasInk(x))
            extent.left = x;
    for (int x = extent.right; x < bitmap.width && x + 1 - extent.right <= space && x - word.rect.right <= farthest;
         ++x)
        if (hasInk(x))
            extent.right = x + 1;
    return extent;
}

CRect WithTallerInk(const OcrPageImages& page, const CRect& extent, const SymbolResult& word)
{
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    const auto isBlack = [&](int x, int y) {
        // Only columns are checked, because neighbours may lie off the page; the loops below keep
        // the rows inside.
        return x >= 0 && x < bitmap.width && (bitmap.Row(y)[x / 8] & (0x80 >> x % 8)) == 0;
    };
    const auto goesOn = [&](int row, int step) {
        for (int x = extent.left; x < extent.right; ++x)
            if ((x < word.rect.left || x >= word.rect.right) && isBlack(x, row + step) &&
                (isBlack(x - 1, row) || isBlack(x, row) || isBlack(x + 1, row)))
                return true;
        return false;
    };
    const double small = SmallLetterHeight(word);
    CRect all = extent;
    while (all.top > 0 && extent.top - all.top < RoomAbove * small && goesOn(all.top, -1))
        --all.top;
    while (all.bottom < bitmap.height && all.bottom - extent.bottom < RoomBelow * small && goesOn(all.bottom - 1, 1))
        ++all.bottom;
    return all;
}

} // namespace vx
