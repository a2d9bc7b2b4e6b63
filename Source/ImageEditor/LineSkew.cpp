/*
 * Estimates the slant of lines by scoring one drop after another, first in coarse steps over the
 * whole range, then pixel by pixel around the best.
 */
#include "ImageEditor/LineSkew.h"

#include <algorithm>

namespace vx {

int FindDropOfLines(const std::vector<CPoint>& points, CSize page, int spacing)
{
    constexpr double SteepestSlope = 0.1;

    // Seen along the right slope, the points crowd into the fewest rows.
    const int steepest = int(SteepestSlope * page.cx);
    std::vector<int> rows;
    // Counts the pairs of points that share a row: three in one row give 0 + 1 + 2 = 3, three in
    // separate rows give 0.
    const auto crowding = [&](int drop) {
        rows.assign(page.cy + 2 * steepest + 2, 0);
        long long sum = 0;
        const double slope = double(drop) / page.cx;
        for (const CPoint& point : points)
            sum += rows[int(point.y + steepest + 0.5 - slope * point.x)]++;
        return sum;
    };
    int best = 0;
    // Level lines are the first to beat, and a tie changes nothing, so without points the result
    // is 0.
    long long most = crowding(0);
    const auto search = [&](int from, int to, int step) {
        for (int drop = std::max(from, -steepest); drop <= std::min(to, steepest); drop += step)
            if (const long long sum = crowding(drop); sum > most)
                best = drop, most = sum;
    };
    const int coarseStep = std::max(1, spacing / 4);
    search(-steepest, steepest, coarseStep);
    search(best - coarseStep, best + coarseStep, 1);
    return best;
}

} // namespace vx
