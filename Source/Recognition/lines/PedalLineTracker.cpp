/*
 * Measures the piece of line under the middle of the candidate and judges it by its thin columns
 * and the shape of its two ends. Once that first piece passes, Detect walks outwards to the left
 * and then to the right, from notch to notch, and measures each further piece in the same way.
 * Both walks add to box and gaps, and the size is checked only after them, so the results count
 * only when Detect returns true.
 */
#include "Recognition/lines/PedalLineTracker.h"

namespace vx {

namespace {

constexpr double ThickestLine = 2.5; // staff lines
constexpr int LengthOfSureLine = 4;  // spaces
constexpr int WidestNotch = 3;       // spaces
constexpr int SteepestLine = 30;     // columns for each row
// Needs two ends that are not odd and three spaces of thin line: 0.5 * 0.75 + 0.25 + 0.25 = 0.875.
// With one odd end the sum stops at 0.75.
constexpr double LeastCoverage = 0.875;
constexpr double LeastStraightnessBetweenHooks = 0.25;
constexpr double LeastStraightnessOfRest = 0.2;       // of a piece behind a notch
constexpr double ShortestLine = 2.6, TallestHook = 4; // spaces

} // namespace

CPedalLineTracker::CPedalLineTracker(const StaveParams& staff)
    : staff(staff), image(*staff.image), tolerance(int(staff.LineSum() * ThickestLine / std::max(staff.LineCount(), 1)))
{}

double CPedalLineTracker::Segment::Coverage() const
{
    return 0.5 * straightness + 0.25 * (left.end != End::Odd) + 0.25 * (right.end != End::Odd);
}

bool CPedalLineTracker::Detect(const CRect& candidate)
{
    if (!BelowStaff({candidate.Center().x, candidate.top}))
        return false;
    const Segment first = MeasureSegment({candidate.Center().x, candidate.bottom});
    const bool isShortBracket = first.left.end == End::Hook && first.right.end == End::Hook &&
                                first.straightness >= LeastStraightnessBetweenHooks;
    if (first.Coverage() < LeastCoverage && !isShortBracket)
        return false;
    box = first.box;
    // Extend fills gaps from the middle outwards, so those of the left side come in descending
    // order until they are sorted.
    open.left = !Extend(first, -1);
    open.right = !Extend(first, +1);
    std::sort(gaps.begin(), gaps.end());
    // A barline on the lowest line of a staff is no hook, nor are those of a triplet or an "L" the ends of a pedal
    // line.
    const int height = box.Height() - box.Width() / SteepestLine;
    return box.Width() >= ShortestLine * staff.Space() && height <= TallestHook * staff.Space() &&
           (first.left.end != End::Plain || first.right.end != End::Plain);
}

bool CPedalLineTracker::BelowStaff(CPoint point) const
{
    return point.x >= staff.record->xStart && point.x <= staff.record->xEnd &&
           point.y > staff.LinesAt(point.x).Bottom();
}

CPedalLineTracker::Segment CPedalLineTracker::MeasureSegment(CPoint near) const
{
    Run across = image.ColumnRunAt(near.x, near.y);
    // From a white pixel go to the nearer ink: in a gap from row 10 up to 20, row 12 leads to row
    // 9.
    if (!across.black)
        across = image.ColumnRunAt(near.x, near.y - across.start < across.end - near.y ? across.start - 1 : across.end);
    if (!across.black)
        return {};

    // On a scan the line wanders from row to row.
    const StrokeEnds ends = image.TraceHorizontalStroke({near.x, across.start, near.x + 1, across.end}, 0);
    Segment segment;
    segment.left.last = ends.first;
    segment.right.last = {ends.last.x - 1, ends.last.y};
    int thin = 0;
    Run line = image.ColumnRunAt(ends.first.x, ends.first.y);
    // Thick columns, where a hook or another stroke meets the line, are followed but neither
    // counted nor put into the box. With a space of 10, ten thin columns give 0.25.
    for (int x = ends.first.x; x < ends.last.x && line.black; line = RunBeside(++x, line))
        if (line.Length() <= tolerance)
            ++thin, segment.box.UnionWith({x, line.start, x + 1, line.end});
    segment.straightness = std::min(1.0, double(thin) / (LengthOfSureLine * staff.Space()));
    // Must come before the ends are probed, since their hooks make the box higher.
    if (segment.box.Height() > tolerance + segment.box.Width() / SteepestLine)
        return {};
    ProbeEnd(segment, -1);
    ProbeEnd(segment, +1);
    return segment;
}

Run CPedalLineTracker::RunBeside(int x, const Run& run) const
{
    Run lowest;
    // The range is one row wider on both sides, so that runs touching only at a corner still
    // connect.
    image.ForEachBlackRunOfColumn(x, run.start - 1, run.end + 1, [&](const Run& met) { lowest = met; });
    return lowest;
}

/// Follows the ink at the end of the line from column to column. A hook or a notch becomes a part of the box.
void CPedalLineTracker::ProbeEnd(Segment& segment, int direction) const
{
    Segment::Side& side = direction < 0 ? segment.left : segment.right;
    const auto [edge, row] = side.last;

    // A hook stands on the last columns of the line itself.
    int x = edge - direction * tolerance;
    Run run = image.ColumnRunAt(x, row);
    int top = run.start, bottom = run.end;
    bool hasRisen = false, isDownAgain = false;
    while (run.black && !isDownAgain && std::abs(x - edge) <= WidestNotch * staff.Space()) {
        top = std::min(top, run.start);
        bottom = std::max(bottom, run.end);
        hasRisen |= run.end < row - staff.Space() / 4;
        // A notch has to leave the line entirely and come back to it as a thin run, so a mere
        // upright stroke never sets this.
        isDownAgain = hasRisen && run.start >= row - tolerance && run.Length() <= tolerance && run.end >= row;
        if (run = RunBeside(x + direction, run); run.black)
            x += direction;
    }

    const bool rises = row - top > std::max(tolerance, staff.Space() / 2), goesOn = (x - edge) * direction >= tolerance;
    side.reach = x;
    // The order matters: a notch also goes on past the edge and would be odd if that were asked
    // first.
    side.end = bottom > row + tolerance ? End::Odd
               : rises && isDownAgain   ? End::Notch
               : goesOn                 ? End::Odd
               : rises                  ? End::Hook
                                        : End::Plain;
    if (side.end == End::Notch || side.end == End::Hook)
        segment.box.UnionWith({x, top, x + 1, row + 1});
}

bool CPedalLineTracker::Extend(Segment segment, int direction)
{
    while (segment.Towards(direction).end == End::Notch) {
        const Segment::Side side = segment.Towards(direction);
        const CPoint beyond(side.reach + direction * tolerance, side.last.y);
        segment = MeasureSegment(beyond);
        const int facing = segment.Towards(-direction).last.x;
        // The new piece must begin farther out than the old one ended. Otherwise the same piece
        // could be found again and the loop would not end.
        if (!BelowStaff(beyond) || segment.straightness <= LeastStraightnessOfRest ||
            (facing - side.last.x) * direction <= 0)
            return true;
        gaps.push_back((side.last.x + facing + 1) / 2);
        box.UnionWith(segment.box);
    }
    return segment.Towards(direction).end != End::Plain;
}

} // namespace vx
