/*
 * Builds, for each column of the part, a list of running ink sums with one entry more than the
 * rows, so that BlackCount subtracts two entries.
 */
#include "Recognition/page/ColumnCounts.h"

namespace vx {

ColumnCounts::ColumnCounts(const CRunLengthImage& image, const CRect& part) : area(image.Clipped(part))
{
    if (area.IsEmpty())
        return;
    sums.reserve(size_t(area.Width()) * (area.Height() + 1));
    for (int x = area.left; x < area.right; ++x) {
        int sum = 0, y = area.top;
        image.ForEachBlackRunOfColumn(x, area.top, area.bottom, [&](const Run& run) {
            for (; y < run.start; ++y)
                sums.push_back(sum);
            // Each entry is stored before its own pixel counts: ink in rows 1 and 2 of four gives
            // 0, 0, 1, 2, 2.
            for (; y < std::min(run.end, int(area.bottom)); ++y)
                sums.push_back(sum++);
        });
        for (; y <= area.bottom; ++y)
            sums.push_back(sum);
    }
}

bool ColumnCounts::Covers(const CRect& box) const
{
    return !box.IsEmpty() && box.left >= area.left && box.right <= area.right && box.top >= area.top &&
           box.bottom <= area.bottom;
}

} // namespace vx
