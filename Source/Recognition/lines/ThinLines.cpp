/*
 * Follows thin ink through the black runs of the image: a bracket line is lengthened from both
 * ends of its seed, and among some columns the stroke that reaches farthest from a row is picked.
 */
#include "Recognition/lines/ThinLines.h"

#include "Recognition/lines/StaffGauge.h"

namespace vx {

namespace {

/// From a black pixel to the last one in a direction.
CPoint FollowThinLine(const StaffGauge& staff, CPoint point, int dx, int widestGap)
{
    const auto beyond = [dx](const Run& run) { return dx < 0 ? run.start - 1 : run.end; };
    for (;;) {
        const Run column = staff.image.ColumnRunAt(point.x, point.y);
        // With five lines of 15 pixels together, a column of 8 or more ends the walk.
        if (!column.black || column.Length() >= 2 * staff.lineSum / staff.params.LineCount() + 2)
            return point;
        CPoint best = point;
        for (int y = column.start; y < column.end; ++y) {
            int x = beyond(staff.image.RowRunAt(point.x, y)) - dx;
            // Only a row whose ink ends in this column may jump a gap; the next round goes on from
            // where it lands.
            if (const Run gap = staff.image.RowRunAt(x + dx, y);
                x == point.x && gap.Length() <= widestGap && staff.image.IsBlack(beyond(gap), y))
                x = beyond(gap);
            if ((x - best.x) * dx > 0)
                best = {x, y};
        }
        if (best == point)
            return point;
        point = best;
    }
}

} // namespace

ArcSegment ExtendBracketLine(const StaffGauge& staff, const CRect& seed, LineBreaks breaks)
{
    // The right edge is exclusive, hence one pixel in and out again.
    return {FollowThinLine(staff, {seed.left, seed.top}, -1, breaks.left),
            FollowThinLine(staff, {seed.right - 1, seed.top}, 1, breaks.right) + CSize(1, 0)};
}

VerticalStroke LongestVerticalStroke(const CRunLengthImage& image, int left, int right, int y)
{
    VerticalStroke best{left};
    for (int x = left; x < right; ++x) {
        const Run run = image.ColumnRunAt(x, y);
        if (!run.black)
            continue;
        int top = run.start, bottom = run.end;
        for (const int beside : {x - 1, x + 1}) { // it may lean a little
            if (const Run above = image.ColumnRunAt(beside, run.start - 1); above.black)
                top = std::min(top, above.start);
            if (const Run below = image.ColumnRunAt(beside, run.end); below.black)
                bottom = std::max(bottom, below.end);
        }
        // With y at 100, a stroke from 90 to 140 has extent 40, its longer side; of equals the
        // leftmost stays.
        if (const int extent = std::max(y - top, bottom - y); extent > best.extent)
            best = {x, extent, bottom - y >= y - top};
    }
    return best;
}

} // namespace vx
