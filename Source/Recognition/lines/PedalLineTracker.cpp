#include "Recognition/lines/PedalLineTracker.h"

namespace vx {

namespace {

constexpr double ThickestLine = 2.5;  // staff lines
constexpr int LengthOfSureLine = 4;   // spaces
constexpr int WidestNotch = 3;        // spaces
constexpr double LeastCoverage = 0.875;
constexpr double LeastStraightnessOfRest = 0.2; // of a piece behind a notch

} // namespace

CPedalLineTracker::CPedalLineTracker(const StaveParams& staff)
    : staff(staff), image(*staff.image), tolerance(int(staff.LineSum() * ThickestLine / std::max(staff.LineCount(), 1)))
{}

double CPedalLineTracker::Segment::Coverage() const
{
    return 0.5 * straightness + 0.25 * (left != End::Odd) + 0.25 * (right != End::Odd);
}

bool CPedalLineTracker::Detect(const CRect& candidate)
{
    if (!BelowStaff({candidate.Center().x, candidate.top}))
        return false;
    const Segment first = MeasureSegment({candidate.Center().x, candidate.bottom});
    if (first.Coverage() < LeastCoverage)
        return false;
    box = first.box;
    Extend(first, -1);
    Extend(first, +1);
    std::sort(gaps.begin(), gaps.end());
    return first.left != End::Plain || first.right != End::Plain;
}

bool CPedalLineTracker::BelowStaff(CPoint point) const
{
    return point.x >= staff.record->xStart && point.x <= staff.record->xEnd && point.y > staff.LinesAt(point.x).Bottom();
}

CPedalLineTracker::Segment CPedalLineTracker::MeasureSegment(CPoint near) const
{
    Run across = image.ColumnRunAt(near.x, near.y);
    if (!across.black)
        across = image.ColumnRunAt(near.x, near.y - across.start < across.end - near.y ? across.start - 1 : across.end);
    if (!across.black)
        return {};

    Segment segment;
    segment.line = {near.x, across.start, near.x, across.end};
    int longest = 0;
    for (int y = across.start; y < across.end; ++y) {
        const Run along = image.RowRunAt(near.x, y);
        segment.line.left = std::min(segment.line.left, along.start);
        segment.line.right = std::max(segment.line.right, along.end);
        if (along.Length() > longest)
            longest = along.Length(), segment.row = y;
    }
    int thin = 0;
    for (int x = segment.line.left; x < segment.line.right; ++x) {
        const Run run = image.ColumnRunAt(x, segment.row);
        thin += run.black && run.Length() <= tolerance;
    }
    segment.straightness = std::min(1.0, double(thin) / (LengthOfSureLine * staff.Space()));
    segment.box = segment.line;
    segment.left = ProbeEnd(segment, -1);
    segment.right = ProbeEnd(segment, +1);
    return segment;
}

/// Follows the ink beyond the end of the line from column to column. A hook or a notch becomes a part of the box.
CPedalLineTracker::End CPedalLineTracker::ProbeEnd(Segment& segment, int direction) const
{
    const Run along = image.RowRunAt(segment.line.Center().x, segment.row);
    const int edge = direction < 0 ? along.start : along.end - 1;
    const Run gap = image.RowRunAt(edge + direction, segment.row);
    const int behindGap = direction < 0 ? gap.start - 1 : gap.end;

    // A hook stands on the last columns of the line itself.
    int top = segment.line.top, bottom = segment.line.bottom;
    for (int inside = 0; inside < tolerance; ++inside)
        if (const Run run = image.ColumnRunAt(edge - inside * direction, segment.row); run.black)
            top = std::min(top, run.start), bottom = std::max(bottom, run.end);

    Run last = image.ColumnRunAt(edge, segment.row);
    int x = edge;
    for (; x != behindGap && std::abs(x - edge) <= WidestNotch * staff.Space(); x += direction) {
        Run next;
        image.ForEachBlackRunOfColumn(x + direction, last.start - 1, last.end + 1, [&](const Run& run) { next = run; });
        if (!next.black)
            break;
        last = next;
        top = std::min(top, last.start);
        bottom = std::max(bottom, last.end);
    }

    const bool rises = segment.line.top - top > tolerance, goesOn = std::abs(x - edge) >= tolerance;
    if (bottom > segment.line.bottom + tolerance / 2)
        return End::Odd;
    const End end = !rises           ? (goesOn ? End::Odd : End::Plain)
                    : x == behindGap ? End::Notch
                                     : (goesOn ? End::Odd : End::Hook);
    if (end == End::Notch || end == End::Hook)
        segment.box.UnionWith({x, top, x + 1, segment.line.bottom});
    return end;
}

void CPedalLineTracker::Extend(Segment segment, int direction)
{
    while (segment.EndAt(direction) == End::Notch) {
        const int edge = direction < 0 ? segment.line.left : segment.line.right;
        const Run beyond = image.RowRunAt(direction < 0 ? segment.box.left : segment.box.right - 1, segment.row);
        const CPoint middle(beyond.Middle(), segment.row);
        const Segment next = MeasureSegment(middle);
        const int facing = direction < 0 ? next.line.right : next.line.left;
        if (!beyond.black || !BelowStaff(middle) || next.straightness <= LeastStraightnessOfRest ||
            (facing - edge) * direction <= 0)
            return;
        gaps.push_back((edge + facing) / 2);
        box.UnionWith(next.box);
        segment = next;
    }
}

} // namespace vx
