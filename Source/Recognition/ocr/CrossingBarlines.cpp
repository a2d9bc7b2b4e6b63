/*
 * Finds the gap between each two neighbouring staves, looks there for columns that have ink from
 * top to bottom, and clears the line in them out of the page. All rows of a line are measured
 * before the first pixel goes, so that the medians of its edges, and not the letters across it,
 * tell where it stands. The page is changed in place, and the boxes of what was taken out are
 * returned.
 */
#include "Recognition/ocr/CrossingBarlines.h"

#include "ImageEditor/Image.h"
#include "Recognition/SignSizes.h"
#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

constexpr double LowestGap = 1; // staff spaces

/// The rows between two staves.
CRect GapBelow(const StaffRecord& upper, const StaffRecord& lower)
{
    // Sloping staves are allowed for: the lower end of the upper staff and the higher end of the
    // lower one count. The 2 pixels keep the staff lines out.
    return {std::max(upper.First().x, lower.First().x), std::max(upper.First().Bottom(), upper.Last().Bottom()) + 2,
            std::min(upper.Last().x, lower.Last().x), std::min(lower.First().Top(), lower.Last().Top()) - 2};
}

/// Those with ink in every row, there or right beside it.
std::vector<Run> FindInkedColumns(const CImage& page, const CRect& gap)
{
    const int bytes = (page.Width() + 7) / 8;
    // One bit for each pixel, the highest being the leftmost. A bit outlives a row with ink at it
    // or beside it, so a line may waver by a pixel: 0x10 lets 0x38 through.
    std::vector<uint8_t> inked(size_t(bytes), 0xFF);
    for (int y = gap.top; y < gap.bottom; ++y) {
        const uint8_t* const row = page.RowPointer(y);
        for (int i = 0; i < bytes; ++i) {
            const int before = i > 0 ? row[i - 1] : 0, behind = i + 1 < bytes ? row[i + 1] : 0;
            inked[size_t(i)] &= uint8_t(row[i] | row[i] << 1 | row[i] >> 1 | before << 7 | behind >> 7);
        }
    }
    std::vector<Run> columns;
    for (int x = std::max(gap.left, 0); x < std::min(gap.right, page.Width()); ++x)
        if ((inked[size_t(x / 8)] >> (7 - x % 8) & 1) == 0)
            continue;
        else if (!columns.empty() && columns.back().end == x)
            ++columns.back().end;
        else
            columns.push_back({x, x + 1});
    return columns;
}

/// The run that has the most of these columns' ink.
Run RunAt(const CImage& page, int y, Run columns)
{
    const auto isInk = [&](int x) { return x >= 0 && x < page.Width() && page.GetPixel(x, y) != 0; };
    // Tries the middle, then -1, +1, -2, +2 from it, which for columns 10 to 12 reaches from 9 to
    // 13.
    int x = (columns.start + columns.end) / 2;
    for (int distance = 1; !isInk(x) && distance <= columns.Length() + 1; ++distance)
        x += distance % 2 == 0 ? distance : -distance;
    Run run{x, x};
    while (isInk(run.start - 1))
        --run.start;
    while (isInk(run.end))
        ++run.end;
    return run;
}

int Median(std::vector<int> values)
{
    // The values must not be empty. Of an even number, the higher middle one counts: 7 of 3, 5, 7,
    // 9.
    const auto middle = values.begin() + long(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

/// What is left of a run when the barline goes: nothing, or a letter's stroke. One that ends at the barline or runs
/// along it stands out on one side.
Run WithoutBarline(const Run& run, const Run& barline)
{
    // With a barline from 100 to 104, a run from 90 to 104 keeps 90 to 100. One from 98 to 104
    // keeps 98 to 102, as a stroke is taken to be no thinner than the barline.
    const int left = barline.start - run.start, right = run.end - barline.end;
    if (std::max(left, right) <= 1)
        return {run.start, run.start};
    if (std::min(left, right) > 1)
        return run;
    return left > right ? Run{run.start, run.start + std::max(left, barline.Length())}
                        : Run{run.end - std::max(right, barline.Length()), run.end};
}

/// Returns its box; empty when it was none.
CRect EraseBarline(CImage& page, const CRect& gap, Run columns, int widest)
{
    std::vector<Run> runs;
    std::vector<int> starts, ends;
    for (int y = gap.top; y < gap.bottom; ++y) {
        runs.push_back(RunAt(page, y, columns));
        starts.push_back(runs.back().start);
        ends.push_back(runs.back().end);
    }
    // Letters widen some of the runs, but hardly the median. What is too wide leaves the page
    // untouched.
    const Run barline{Median(starts), Median(ends)};
    if (barline.Length() > widest)
        return {};
    for (int y = gap.top; y < gap.bottom; ++y) {
        const Run &run = runs[size_t(y - gap.top)], kept = WithoutBarline(run, barline);
        for (int x = run.start; x < run.end; ++x)
            if (x < kept.start || x >= kept.end)
                page.SetPixel(x, y, 0);
    }
    return {barline.start, gap.top, barline.end, gap.bottom};
}

} // namespace

std::vector<CRect> EraseCrossingBarlines(CImage& page, const StaffTable& staves)
{
    std::vector<CRect> erased;
    for (int i = 0; i + 1 < staves.Count(); ++i) {
        // The tests below keep the rows within the page.
        CRect gap = GapBelow(staves[i], staves[i + 1]);
        const int space = staves[i].space;
        if (gap.Height() >= LowestGap * space && gap.top >= 0 && gap.bottom <= page.Height() && gap.Width() > 0)
            for (const Run& columns : FindInkedColumns(page, gap))
                if (const CRect box = EraseBarline(page, gap, columns, int(sizes::WidestBarline * space));
                    !box.IsEmpty())
                    erased.push_back(box);
    }
    return erased;
}

} // namespace vx
