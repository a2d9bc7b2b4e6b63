/*
 * Finds the lowest band of ink rows in a box, narrows it to one group of columns near the middle,
 * and lists the places where its digits may be parted. The network then reads the pieces between
 * those places, and a pass from left to right keeps the least doubtful reading up to each cut, so
 * that touching digits are parted by what reads best. Columns and cuts count from the left edge of
 * the band, not of the page.
 */
#include "Recognition/rests/RestNumber.h"

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

namespace vx {

namespace {

constexpr int MostDigits = 3;
// In heights of the digits
constexpr double NarrowestDigit = 0.15, WidestDigit = 1, WidestGap = 0.6;
constexpr double LowestPart = 0.3; // anything less is a speck
constexpr int CutsPerHeight = 12;  // at most

// What speaks against a reading: digits that the network doubts or that have gaps, and cuts through ink.
constexpr double LeastDoubt = 0.05, MostDoubtOfDigit = 0.65, DoubtOfGap = 0.4;

struct Reading
{
    double doubt = 0;
    int digits = 0, number = 0;
};

/// The columns about the middle without a wide gap.
Span ColumnsOfNumber(const Profile& columns, int height)
{
    Span number;
    for (const Span& ink : columns.StretchesAtLeast(1)) {
        if (columns.Max(ink) < LowestPart * height)
            continue;
        // Specks have been skipped by now, so they neither bridge a gap nor widen the number. At
        // height 20, ink up to 12 columns further on still joins.
        if (!number.IsEmpty() && ink.first - number.end <= WidestGap * height) {
            number.end = ink.end;
            continue;
        }
        // A group that reaches past the middle is final; one that ends before it gives way to the
        // next group, if there is one.
        if (number.end > columns.Size() / 2)
            break;
        number = ink;
    }
    return number;
}

/// Both ends, and where there is less ink than beside it.
std::vector<int> PlacesToCut(const Profile& columns, Span number, int height)
{
    const int reach = std::max(1, height / CutsPerHeight);
    std::vector<int> places{number.first};
    // A cut has the least ink within reach on both sides. At height 36 reach is 3, so seven
    // columns are compared, and a flat stretch yields a cut only every third column.
    for (int x = number.first + reach; x < number.end - reach; ++x)
        if (x - places.back() >= reach && columns[x] == columns.Min({x - reach, x + reach + 1}))
            places.push_back(x);
    places.push_back(number.end);
    return places;
}

CRect TrimmedToInk(const CRunLengthImage& image, const CRect& rect)
{
    const std::vector<Span> rows = image.Rows(rect).StretchesAtLeast(1),
                            columns = image.Columns(rect).StretchesAtLeast(1);
    if (rows.empty())
        return {};
    return {rect.left + columns.front().first, rect.top + rows.front().first, rect.left + columns.back().end,
            rect.top + rows.back().end};
}

} // namespace

std::optional<RestNumber> ReadRestNumber(const CLocMgrSet& set, const CRect& box, int staffSpace)
{
    const CRunLengthImage& image = set.Image();
    const std::vector<Span> rows = image.Rows(box).StretchesAtLeast(1);
    // Searched from below. If the first band that is high enough proves too high, nothing further
    // up is tried.
    const auto row = std::find_if(rows.rbegin(), rows.rend(),
                                  [&](const Span& ink) { return ink.Length() >= sizes::LowestDigit * staffSpace; });
    if (row == rows.rend() || row->Length() > sizes::HighestDigit * staffSpace)
        return std::nullopt;
    const CRect line(box.left, box.top + row->first, box.right, box.top + row->end);
    const int height = line.Height();
    const Profile columns = image.Columns(line);
    const Span number = ColumnsOfNumber(columns, height);
    const std::vector<int> cuts = PlacesToCut(columns, number, height);

    // The best reading of what stands left of each cut
    std::vector<std::optional<Reading>> best(cuts.size());
    best[0] = Reading{};
    for (std::size_t end = 1; end < cuts.size(); ++end)
        for (std::size_t start = 0; start < end; ++start) {
            // Starts lie before the end, so their best readings are already final.
            if (!best[start] || best[start]->digits == MostDigits || cuts[end] - cuts[start] > WidestDigit * height)
                continue;
            const CRect glyph =
                TrimmedToInk(image, {line.left + cuts[start], line.top, line.left + cuts[end], line.bottom});
            if (glyph.Width() < NarrowestDigit * height || glyph.Height() < height / 2)
                continue;
            const trevakin::SymbolData digit = set.engine->RecognizeDigit(RectToXYWH(glyph));
            // Even a certain digit costs something, which favours readings with fewer digits.
            const double doubt = std::max(LeastDoubt, 1.0 - digit.margin);
            // The last cut is the edge of the number and costs nothing.
            const double cutInk = end + 1 < cuts.size() ? double(columns[cuts[end]]) / height : 0;
            const bool hasGap = columns.Min({glyph.left - line.left, glyph.right - line.left}) == 0;
            const double all = best[start]->doubt + doubt + (hasGap ? DoubtOfGap : 0) + cutInk;
            if (trevakin::IsDigitCode(digit.code) && doubt <= MostDoubtOfDigit &&
                (!best[end] || all < best[end]->doubt))
                best[end] = {all, best[start]->digits + 1,
                             10 * best[start]->number + digit.code - trevakin::SymbolCode::Digit0};
        }
    // Zero alone is no count of bars, though leading zeros pass: 07 gives 7.
    if (!best.back() || best.back()->number == 0)
        return std::nullopt;
    return RestNumber{{line.left + number.first, line.top, line.left + number.end, line.bottom}, best.back()->number};
}

} // namespace vx
