// From a rough box to the exact extent of the stroke or blob in it.

#include "Recognition/page/RunLengthImage.h"

namespace vx {

namespace {

/// Follows a stroke along the rows or along the columns. In its points x runs along a line and y counts the lines.
class StrokeTracer
{
public:
    // Keeps a reference to the lines, so they must outlive the tracer. With scale.sixth = 20,
    // longRun is 20 - 5 = 15.
    StrokeTracer(const RunLines& lines, const PageScale& scale)
        : lines(lines), unit(scale.unit), longRun(scale.sixth - scale.sixth / 4)
    {}

    // Starts from the longest black run on the box's lines, the first one if several are equal,
    // and then moves each end outwards by itself. A box without black gives default ends.
    StrokeEnds Trace(const Rect16& box, int gapTolerance) const
    {
        Run stroke;
        int line = 0;
        for (int y = box.top; y < box.bottom; ++y)
            if (const Run run = LongestRun(y, box.left, box.right); run.Length() > stroke.Length())
                stroke = run, line = y;
        if (stroke.Length() == 0)
            return {};
        BridgeGaps(stroke, line, gapTolerance);
        return {Extended({stroke.start, line}, -1), Extended({stroke.end, line}, +1)};
    }

private:
    Run LongestRun(int line, int from, int to) const
    {
        Run longest;
        // Runs are taken whole, so the longest may begin before the range or end after it. A run
        // of length 0 would leave position where it is, hence the break.
        for (int position = std::max(from, 0); position < to;) {
            const Run run = lines.RunAt(line, position);
            if (run.Length() == 0)
                break;
            if (run.black && run.Length() > longest.Length())
                longest = run;
            position = run.end;
        }
        return longest;
    }

    void BridgeGaps(Run& stroke, int line, int tolerance) const
    {
        // The piece beyond the gap must be long enough to belong to the stroke. With unit = 20, a
        // stroke of 100 needs more than 25, and one of 30 needs more than 40 / 4 = 10. A tolerance
        // of 0 bridges nothing.
        const auto continues = [&](const Run& gap, const Run& beyond) {
            return gap.Length() < tolerance && beyond.black &&
                   beyond.Length() > std::max(stroke.Length(), 2 * unit) / 4;
        };
        const Run gapBefore = lines.RunAt(line, stroke.start - 1), before = lines.RunAt(line, gapBefore.start - 1);
        if (continues(gapBefore, before))
            stroke.start = before.start;
        // The stroke may have grown at its start by now, which raises the length asked of the
        // piece after it.
        const Run gapAfter = lines.RunAt(line, stroke.end), after = lines.RunAt(line, gapAfter.end);
        if (continues(gapAfter, after))
            stroke.end = after.end;
    }

    struct Neighbour
    {
        Run run;
        int lineStep = 0;
    };

    /// How far a run reaches in a direction; more is farther.
    static int Reach(const Run& run, int direction) { return direction > 0 ? run.end : -run.start; }

    /// The black run beside the end, or the one beside that when it leads much farther.
    Neighbour NeighbourOf(CPoint end, int side, int direction) const
    {
        // The end of a run is exclusive, so the last black pixel on the right is at end.x - 1.
        const int position = direction > 0 ? end.x - 1 : end.x;
        const Run near = lines.RunAt(end.y + side, position), far = lines.RunAt(end.y + 2 * side, position);
        if (!near.black)
            return {};
        if (far.black && Reach(far, direction) - Reach(near, direction) > longRun)
            return {far, 2 * side};
        return {near, side};
    }

    // Climbs from line to line while a neighbouring run carries the stroke on, as a slanted or
    // curved stroke needs. Each step has a gain above 0, so the end moves strictly outwards and
    // the loop must finish.
    CPoint Extended(CPoint end, int direction) const
    {
        for (;;) {
            const Neighbour before = NeighbourOf(end, -1, direction), after = NeighbourOf(end, +1, direction);
            const Neighbour& next = after.run.Length() > before.run.Length() ? after : before;
            // A run two lines away has to be twice as long as one beside the end.
            const int leastLength = longRun * std::abs(next.lineStep);
            const int gain = Reach(next.run, direction) - end.x * direction;
            // The part of the run that lies next to the stroke already traced. With longRun = 15,
            // end.x = 100 and a run from 80 to 130 on the next line, gain is 30 and alongside 20,
            // more than 15 / 4 = 3, so the end moves to 130.
            const int alongside = next.run.Length() - gain;
            if (!next.run.black || gain <= 0 || next.run.Length() <= leastLength || alongside <= leastLength / 4)
                return end;
            end.Offset(gain * direction, next.lineStep);
        }
    }

    const RunLines& lines;
    const int unit;
    const int longRun; // shorter runs beside a stroke belong to something else
};

/// Whether a line holds any black from first to last.
bool HoldsBlack(const RunLines& lines, int line, int first, int last)
{
    // Both first and last count. If the run at first is white, the next one is black and starts at
    // run.end, unless the line ends there.
    const Run run = lines.RunAt(line, std::max(first, 0));
    return run.black || (run.end <= last && run.Length() > 0 && run.end < lines.Length());
}

} // namespace

StrokeEnds CRunLengthImage::TraceHorizontalStroke(const Rect16& box, int gapTolerance) const
{
    return StrokeTracer(rows, scale).Trace(box, gapTolerance);
}

StrokeEnds CRunLengthImage::TraceVerticalStroke(const Rect16& box, int gapTolerance) const
{
    // The tracer's x runs along a column, so the box goes in with its axes swapped and the points
    // are swapped back.
    const auto [first, last] =
        StrokeTracer(columns, scale).Trace({box.top, box.left, box.bottom, box.right}, gapTolerance);
    return {{first.y, first.x}, {last.y, last.x}};
}

void CRunLengthImage::GrowBoxHorizontally(Rect16& box) const
{
    // Stops at the first column without black between top and bottom. Those rows stay fixed, so
    // ink that leaves them isn't followed.
    while (HoldsBlack(columns, box.right + 1, box.top, box.bottom))
        ++box.right;
    while (HoldsBlack(columns, box.left - 1, box.top, box.bottom))
        --box.left;
}

// Widens first, then uses the wider box to look for black above and below. A side that reaches the
// limit makes the result false, though the box keeps its growth.
bool CRunLengthImage::GrowBoxLimited(Rect16& box, int limit) const
{
    while (box.Width() < limit && HoldsBlack(columns, box.right + 1, box.top, box.bottom))
        ++box.right;
    while (box.Width() < limit && HoldsBlack(columns, box.left - 1, box.top, box.bottom))
        --box.left;
    while (box.Height() < limit && HoldsBlack(rows, box.top - 1, box.left, box.right))
        --box.top;
    while (box.Height() < limit && HoldsBlack(rows, box.bottom + 1, box.left, box.right))
        ++box.bottom;
    return box.Height() < limit && box.Width() < limit;
}

void CRunLengthImage::GrowBoxDown(Rect16& box, int runLength) const
{
    for (; HoldsBlack(rows, box.bottom + 1, box.left, box.right); ++box.bottom) {
        const int y = box.bottom + 1;
        Run run = RowRunAt(std::max(box.left, 0), y);
        if (!run.black)
            run = RowRunAt(run.end, y);
        // A row is taken in if its first black run is at least runLength long or more black
        // follows it up to box.right. A lone short run ends the growth.
        if (run.Length() < runLength && !HoldsBlack(rows, y, run.end, box.right))
            return;
    }
}

} // namespace vx
