/*
 * Compares two words by their slant and by the thickness of their strokes. Slant comes from the
 * share of italic letters, thickness from the lengths of the black runs in the rows of the page.
 * Both comparisons lean towards yes: they answer no only on a clear difference between words with
 * enough letters.
 */
#include "Recognition/ocr/TypeOfWords.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/page/RunLengthImage.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace vx {

namespace {

constexpr int FewestSlantedLetters = 3, FewestMeasuredLetters = 2;

} // namespace

bool HaveOneSlant(const SymbolResult& left, const SymbolResult& right)
{
    const auto isSlanted = [](const SymbolResult& word) {
        // Of five letters, four italic ones make a word slanted and none makes it upright. One to
        // three leave it undecided, and such a word goes with either kind.
        return 5 * word.iItalic >= 4 * CountLetters(word.Recognized);
    };
    const auto isUpright = [](const SymbolResult& word) { return 5 * word.iItalic < CountLetters(word.Recognized); };
    return CountLetters(left.Recognized) < FewestSlantedLetters ||
           CountLetters(right.Recognized) < FewestSlantedLetters ||
           !((isSlanted(left) && isUpright(right)) || (isUpright(left) && isSlanted(right)));
}

/// The level strokes make much longer runs, which are left out.
double StrokeWidth(const CRunLengthImage& page, const CRect& word)
{
    std::vector<int> runs;
    for (int y = word.top; y < word.bottom; ++y)
        page.ForEachBlackRunOfRow(y, word.left, word.right, [&](const Run& run) { runs.push_back(run.Length()); });
    if (runs.empty())
        return 0;
    const auto middle = runs.begin() + long(runs.size() / 2);
    std::nth_element(runs.begin(), middle, runs.end());
    // The limit is taken from the median before the runs are moved. Runs of 2, 3, 3, 4 and 20 have
    // the median 3, so 20 is dropped and the mean is 12 / 4 = 3. The median itself always stays,
    // so the divisor is never 0.
    const auto end = std::partition(runs.begin(), runs.end(), [most = 2 * *middle](int run) { return run <= most; });
    return double(std::accumulate(runs.begin(), end, 0)) / double(end - runs.begin());
}

bool HaveOneWeight(const CRunLengthImage& page, const SymbolResult& left, const SymbolResult& right)
{
    if (std::min(CountLetters(left.Recognized), CountLetters(right.Recognized)) < FewestMeasuredLetters)
        return true;
    const auto [thin, bold] = std::minmax({StrokeWidth(page, left.rect), StrokeWidth(page, right.rect)});
    // With a thin width of 3 the limit is 4.14. A word without ink measures 0 and can't be
    // compared, so it counts as equal.
    return bold < LeastRatioOfBold * thin || thin == 0;
}

} // namespace vx
