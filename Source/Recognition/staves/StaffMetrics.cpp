#include "Recognition/staves/StaffMetrics.h"

#include <cmath>

namespace vx {

namespace {

constexpr int WidestSpacing = 150; // pixels: a large staff at 1200 dpi

int IndexOfLargest(const std::vector<int>& values)
{
    return int(std::max_element(values.begin(), values.end()) - values.begin());
}

} // namespace

StaffMetrics StaffMetrics::Of(const CRunLengthImage& image)
{
    // Three runs at the same distance are nearly always lines of a staff.
    constexpr int Columns = 200, NarrowestSpacing = 5;
    std::vector<int> thicknesses(WidestSpacing), spacings(WidestSpacing);
    for (int x = 0; x < image.Width(); x += image.Width() / Columns + 1) {
        int lastStart = 0, lastSpacing = 0;
        image.ForEachBlackRunOfColumn(x, 0, image.Height(), [&](const Run& run) {
            const int spacing = run.start - lastStart;
            if (std::abs(spacing - lastSpacing) <= 1 && spacing >= NarrowestSpacing && spacing < WidestSpacing &&
                run.Length() < spacing)
                ++spacings[spacing], ++thicknesses[run.Length()];
            lastStart = run.start, lastSpacing = spacing;
        });
    }
    return {IndexOfLargest(thicknesses), IndexOfLargest(spacings)};
}

int MeasureSkewOfLines(const CRunLengthImage& image, const StaffMetrics& metrics)
{
    constexpr int Columns = 120;
    constexpr double SteepestSlope = 0.1; // nearly six degrees
    constexpr int LargestLevelDrop = 12;  // pixels from one side of the page to the other

    std::vector<CPoint> points;
    for (int x = 0; x < image.Width(); x += image.Width() / Columns + 1)
        image.ForEachBlackRunOfColumn(x, 0, image.Height(), [&](const Run& run) {
            const Run gap = image.ColumnRunAt(x, run.end);
            if (metrics.IsThin(run) && std::abs(gap.end - run.start - metrics.spacing) <= 2)
                points.emplace_back(x, run.Middle());
        });

    // Seen along the right slope, the points crowd into the fewest rows.
    const int steepest = int(SteepestSlope * image.Width());
    std::vector<int> rows;
    const auto crowding = [&](int drop) {
        rows.assign(image.Height() + 2 * steepest + 2, 0);
        long long sum = 0;
        const double slope = double(drop) / image.Width();
        for (const CPoint& point : points)
            sum += rows[int(point.y + steepest + 0.5 - slope * point.x)]++;
        return sum;
    };
    int best = 0;
    long long most = crowding(0);
    const auto search = [&](int from, int to, int step) {
        for (int drop = std::max(from, -steepest); drop <= std::min(to, steepest); drop += step)
            if (const long long sum = crowding(drop); sum > most)
                best = drop, most = sum;
    };
    const int coarseStep = std::max(1, metrics.spacing / 4);
    search(-steepest, steepest, coarseStep);
    search(best - coarseStep, best + coarseStep, 1);
    return std::abs(best) <= LargestLevelDrop ? 0 : int(std::lround(double(image.Width()) / best));
}

} // namespace vx
