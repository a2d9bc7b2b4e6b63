// Tells for one stretch of dark columns whether it is a barline. Needs the line sum of the staff.

#include "Recognition/staves/RunClassifiers.h"

#include "Recognition/marks/Arpeggios.h"
#include "Recognition/staves/StrokeTests.h"

#include <optional>

namespace vx {

namespace {

/// The run with some room on both sides, but without its neighbours.
Rect16 WindowAround(const CRunLengthImage& image, const ColumnRun& run, int room, int top, int bottom)
{
    // A neighbour cuts the room short: a run from 50 to 54 with a room of 10, after a run that
    // ends at 45, gets the columns from 45 to 64.
    return image.Clipped(
        {std::max(run.x - room, run.previousEnd), top, std::min(run.End() + room, run.nextStart), bottom});
}

// ClassifyShape tries CleanBarline first, then MeasureStrokeWidth with Judge, and RoughBarline as
// the last resort. CleanBarline and MeasureStrokeWidth both fill the shared profile, each for its
// own window, so Judge may run only straight after MeasureStrokeWidth. The kind None stands for no
// barline. The image, the staff and the run are held by reference and must outlive the object.
class StaffRunClassifier
{
public:
    StaffRunClassifier(const CRunLengthImage& image, const StaffRecord& staff, const ColumnRun& run, bool isAlone,
                       OpenEnds openEnds)
        : image(image), staff(staff), run(run), isAlone(isAlone), openEnds(openEnds), u(image.Scale().unit),
          s(staff.space), lineSum(staff.lineSum), reach(s + lineSum / 8), top(StaffLinesAt(staff, run.x).OuterTop()),
          bottom(StaffLinesAt(staff, run.x).OuterBottom()), middle((top + bottom) / 2)
    {}

    BarlineEntry Classify()
    {
        const BarlineEntry stroke = ClassifyShape();
        return stroke.x0 - staff.xStart >= 2 * u && IsChordOfNumbers(image, staff, stroke) ? BarlineEntry() : stroke;
    }

private:
    BarlineEntry ClassifyShape()
    {
        if (run.width > WidestBarline(staff, u))
            return RoughBarline();
        // CleanBarline and RoughBarline both keep away from the first four reaches of the staff,
        // so there only Judge can accept a stroke. With spaces of 20 and a line sum of 16 a reach
        // is 22, which makes that 88 columns.
        const std::optional<BarlineEntry> clean = run.x > staff.xStart + 4 * reach ? CleanBarline() : std::nullopt;
        BarlineEntry stroke = clean ? *clean : MeasureStrokeWidth();
        if (!clean && stroke.Width() > 0)
            stroke.kind = Judge(stroke);
        // A clean stroke has skipped Judge, but not these tests. One that fails them still goes to
        // RoughBarline, which takes the whole run as its bounds instead of the stroke found in it.
        if (stroke.kind != StrokeKind::None && stroke.x0 - staff.xStart >= 2 * u &&
            (IsStem(image, staff, stroke) || (isAlone && IsSmallStaff() && RunsOn(stroke))))
            stroke.kind = StrokeKind::None;
        return stroke.kind == StrokeKind::None ? RoughBarline() : stroke;
    }

    /// In old print barlines lean, fray and stand close to notes: their columns say little, but their rows do.
    BarlineEntry RoughBarline() const
    {
        const BarlineEntry stroke{run.x, top - u, run.End(), bottom + u,
                                  run.width < 2 * u ? StrokeKind::Thin : StrokeKind::Thick};
        const bool isBarline = run.x > staff.xStart + 4 * reach && !RunsOn(stroke) &&
                               IsPlainLine(image, staff, stroke) && !IsStem(image, staff, stroke) && !HoldsHead(stroke);
        return isBarline ? stroke : BarlineEntry();
    }

    /// Most tests measure in units of the page, and are too lenient where a space has fewer than four.
    bool IsSmallStaff() const { return s < 4 * u; }

    /// Out of the staff, as a stem does to a head on a ledger line.
    bool RunsOn(const BarlineEntry& stroke) const
    {
        // An open end is not tested, since a barline may go on there. With spaces of 12 a closed
        // end is probed over 9 rows beyond the staff.
        const StrokeProbe probe(image, stroke.x0, stroke.x1);
        return (!openEnds.above && probe.RunsThrough(top - s * 3 / 4, top, 1)) ||
               (!openEnds.below && probe.RunsThrough(bottom, bottom + s * 3 / 4, 1));
    }

    /// On a small staff, a head and the lines make a column as dark as a barline, so the run takes in head and stem.
    bool HoldsHead(const BarlineEntry& stroke) const
    {
        // With a unit of 3 and spaces of 9, a run of 11 columns around a stroke of 3 is 8 wider,
        // more than the 6 allowed.
        return IsSmallStaff() && stroke.Width() - StrokeRows::Of(image, staff, stroke).width > s * 2 / 3;
    }

    /// Most barlines are plain to see: exactly as high as the staff, with sharp edges.
    std::optional<BarlineEntry> CleanBarline()
    {
        const Rect16 inner = WindowAround(image, run, reach / 2, top, bottom);
        const Rect16 outer = WindowAround(image, run, reach / 2, top - reach, bottom + reach);
        image.ColumnProfile(outer, columns);
        // With a unit of 4 and a staff of 80 rows, the darkest column needs 81 to 95 dark rows in
        // the outer window, which keeps out strokes that run on, and at least 77 in the inner one,
        // so that ink outside the staff cannot make up for a gap inside.
        if (std::abs(columns.max - (bottom - top + 2 * u)) >= u + u / 2 + u / 2 ||
            std::abs(image.ColumnProfile(inner).max - (bottom - top)) >= u)
            return std::nullopt;
        const int level = columns.max - 2 * u;
        const int found = NearestColumnAtLeast(columns, columns.Size() / 2, level, columns.Size() / 4);
        if (found < 0)
            return std::nullopt;
        // The core is the nearly full part, and the whole takes in its paler edges. At a unit of
        // 4, a core of 5 columns in a whole of 8 is sharp, since 3 is less than 6, and the width
        // becomes their mean, 6.
        const Span core = columns.Widened({found, found + 1}, level);
        const Span whole = columns.Widened(core, std::max(lineSum + lineSum / 4, columns.mean));
        const int width = (core.Length() + whole.Length()) / 2, x = outer.left + core.first;
        if (whole.Length() - core.Length() >= u + u / 2 || width > WidestBarline(staff, u))
            return std::nullopt;
        return BarlineEntry{x, top - u, x + width, bottom + u, width < 2 * u ? StrokeKind::Thin : StrokeKind::Thick};
    }

    /// The stroke in the middle of the run, with the kind that its width allows; without a width when there is none.
    BarlineEntry MeasureStrokeWidth()
    {
        const Rect16 window = WindowAround(image, run, reach / 2, top - u, bottom + u);
        image.ColumnProfile(window, columns);
        // A column with nothing but staff lines holds about lineSum dark rows, so the level asks
        // for clearly more: 28 for a line sum of 16. On a fine scan with spaces of 20 and an outer
        // height of 84 it rises to 40.
        int level = 2 * lineSum - lineSum / 4 + (s < lineSum ? u / 2 : 0);
        if (image.Scale().IsFine())
            level = std::max(level, LeastBarlineInk(staff));
        const int found = NearestColumnAtLeast(columns, columns.Size() / 2, level);
        if (found < 0)
            return {};
        const Span dark = columns.Widened({found, found + 1}, level - level / 16);
        // The lower end is not a place found on the page, but the top of the window plus the ink
        // of the darkest column. A broken line thus gives a shorter stroke, and SpansStaff traces
        // only about that far down.
        BarlineEntry stroke{window.left + dark.first, top - u, window.left + dark.end, window.top + columns.max};

        // Counts the columns in which the stroke fades out. A pale stroke with many of them stays
        // without a kind, and only near the start of a staff in a system does Judge still give it
        // one.
        const int blurred = columns.CountAtLeast(columns.mean + u) - columns.CountAtLeast(columns.max - u / 2);
        if (columns.max < window.Height() / 2 + 4 * u && staff.LineCount() >= 4 && blurred > u / 2)
            return stroke;
        // A thick line must be full in nearly all its columns: at a unit of 4, 10 dark columns
        // with 8 full ones pass, but 12 with 8 do not.
        const int full = columns.CountAtLeast(window.Height() - 3 * u, dark);
        if (dark.Length() < 2 * u)
            stroke.kind = StrokeKind::Thin;
        else if (dark.Length() <= WidestBarline(staff, u) && dark.Length() - full < u && full > 2 * u - u / 2)
            stroke.kind = StrokeKind::Thick;
        return stroke;
    }

    int Judge(const BarlineEntry& stroke) const
    {
        int kind = stroke.kind;
        const int ink = columns.max, fromStart = stroke.x0 - staff.xStart;
        if (isAlone && !SpansStaff(stroke))
            kind = StrokeKind::None;
        // Here the line that opens a system may stand, so the width alone decides.
        if (!isAlone && fromStart < 4 * u)
            kind = stroke.Width() < std::max(2 * u, lineSum / 2) ? StrokeKind::Thin : StrokeKind::Thick;
        if (kind == StrokeKind::None)
            return kind;
        // So near the start none of the tests below applies. With spaces of 20 and a line sum of
        // 16, less than 56 rows of ink make a short stroke.
        if (fromStart < 2 * u)
            return ink < lineSum + 2 * s ? StrokeKind::Short : kind;

        if (ink < s + s / 2 + lineSum) {
            if (kind != StrokeKind::Thin)
                return StrokeKind::None;
            kind = StrokeKind::Short;
        }
        const int height = bottom - top + 2 * u;
        // A stroke refused as part of a clef is refused for good, because RoughBarline does not
        // look so close to the start.
        const bool isClef = fromStart > s / 2 && fromStart < 2 * s;
        const StrokeProbe probe(image, stroke.x0, stroke.x1);
        if (ink < height / 2 - height / 8 || isClef || !StopsAtStaffEdges(probe))
            return StrokeKind::None;
        return image.Scale().IsFine() ? JudgeSides(probe, stroke, kind) : kind;
    }

    bool SpansStaff(const BarlineEntry& stroke) const
    {
        const Rect16 around(stroke.x0 - u, stroke.y0 - u, stroke.x1 + u, stroke.y1 + u);
        const StrokeEnds ends = image.TraceVerticalStroke(image.Clipped(around), s / 2);
        return ends.last.y - ends.first.y >= bottom - top - s / 2;
    }

    bool StopsAtStaffEdges(const StrokeProbe& probe) const
    {
        if (!openEnds.above && probe.RunsThrough(top - 8 * u, top + u, u))
            return false;
        if (!openEnds.below && probe.RunsThrough(bottom - u, bottom + 8 * u, u))
            return false;
        // One open end lifts this limit on the ink beyond the staff for both ends.
        return !image.Scale().IsFine() || openEnds.above || openEnds.below ||
               (probe.Columns(top - u - s, top).max < s && probe.Columns(bottom, bottom + s + u).max < s);
    }

    int JudgeSides(const StrokeProbe& probe, const BarlineEntry& stroke, int kind) const
    {
        const int inset = isAlone ? u : -(u + 1) / 2;
        const StrokeProbe::Sides sides = probe.SideMinima(top + inset, bottom - inset, 2 * u);
        if (!AreEmptyEnough(sides))
            return StrokeKind::None;
        if (const int difference = sides.Difference(); difference >= u) {
            if (std::abs(stroke.x1 - staff.xEnd) < 2 * u) // the staff ends here
                return probe.Columns(top, bottom, u / 2).mean > s + lineSum + lineSum / 2 ? kind : StrokeKind::None;
            // The darker side may hold hardly more than staff lines that have partly faded: with a
            // unit of 4 and a line sum of 16, sides of 8 and 0 pass, as 8 is not above the limit
            // of 10, but sides of 18 and 10 do not.
            if (difference > u + u / 2 && lineSum - difference / 4 - u < sides.Larger())
                return StrokeKind::None;
        }
        if (HasHeadAtAnEnd(probe) || !StandsOutInBothHalves(probe))
            return StrokeKind::None;
        return probe.ShowsAtBothEnds(top, bottom) ? kind : StrokeKind::None;
    }

    bool AreEmptyEnough(const StrokeProbe::Sides& sides) const
    {
        if (isAlone)
            return sides.Larger() <= lineSum + lineSum / 2;
        // The other line of a double barline darkens the side on which it stands.
        const int close = u + (u + 1) / 2, difference = sides.Difference();
        const bool previousIsClose = run.x - run.previousEnd < close, nextIsClose = run.nextStart - run.End() < close;
        // With a line sum of 16 and spaces of 20, a side may hold 20 rows of ink next to a close
        // neighbour and 19 elsewhere.
        const auto mostInk = [&](bool isClose) {
            return isClose ? std::max(lineSum, s) : std::max((6 * lineSum + 3) / 5, (4 * s + 3) / 5);
        };
        if (sides.left > mostInk(previousIsClose) || sides.right > mostInk(nextIsClose))
            return false;
        // A close neighbour should darken its own side. When the other side is clearly darker,
        // something else stands there.
        const bool farSideIsDarker =
            (previousIsClose && sides.left < sides.right) || (nextIsClose && sides.right < sides.left);
        if (farSideIsDarker && difference >= u && difference < s)
            return false;
        const int lopsided = lineSum < 1 || lineSum > (s + 1) / 2 ? 2 * u : (lineSum + 3) / 5;
        // Where the staff ends, its lines stop on one side of the stroke, so any difference is let
        // through.
        return difference < std::max(u + u / 2, lopsided) || TouchesStaffEnd();
    }

    bool TouchesStaffEnd() const { return std::abs(run.x - staff.xEnd) <= u || std::abs(run.End() - staff.xEnd) <= u; }

    bool HasHeadAtAnEnd(const StrokeProbe& probe) const
    {
        // At the top, ink on one side is not enough: the stroke must also run on past the edge of
        // the staff. At the bottom this second condition holds only within a system.
        if (probe.SideMinima(top - s, middle + s / 2, u).Difference() > lineSum / 2 &&
            probe.RunsThrough(top - s / 2, top + u, u))
            return true;
        if (isAlone)
            return probe.SideMinima(middle + s / 2, bottom + s, u).Difference() > u;
        return probe.SideMinima(middle - s / 2, bottom + s, u).Difference() > lineSum / 2 &&
               probe.RunsThrough(bottom - u, bottom + s / 2, u);
    }

    bool StandsOutInBothHalves(const StrokeProbe& probe) const
    {
        if (!isAlone && run.IsLast() && TouchesStaffEnd())
            return true;
        if (!probe.StandsOut(top, middle, u, u, 2 * u))
            return false;
        // In a system a lower half that does not stand out is forgiven if the sides of its lowest
        // quarter are nearly alike.
        return probe.StandsOut(middle, bottom, u, lineSum / 2, lineSum / 2 + 1) ||
               (!isAlone && probe.SideMinima(bottom - (bottom - top) / 4, bottom, u).Difference() <= lineSum / 2);
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const ColumnRun& run;
    const bool isAlone;
    const OpenEnds openEnds;
    // The order of declaration matters from here on: reach is computed from s and lineSum, and
    // middle from top and bottom.
    const int u, s, lineSum;
    const int reach; // a space and a little more
    const int top, bottom, middle;
    Profile columns;
};

/// The kind of a stroke that crosses a gap, or most of it.
int KindOfGapStroke(const Profile& columns, Span run, int height, int u)
{
    // In a gap of 80 rows with a unit of 4, a darkest column of 24 to 60 rows makes a short
    // stroke, and less makes none.
    if (height - columns.max >= height / 4)
        return columns.max - 2 * u >= 4 * u ? StrokeKind::Short : StrokeKind::None;
    const int darkest = NearestColumnAtLeast(columns, (run.first + run.end) / 2, columns.max / 2 + 1);
    const int width = columns.Widened({darkest, darkest + 1}, columns.max / 2 + 1).Length();
    // At a unit of 4 a stroke is thin up to 8 columns, thick up to 20, and beyond that no barline.
    const int widestThin = std::max(4, 2 * u);
    if (width > 2 * widestThin + std::max(3, u))
        return StrokeKind::None;
    return width <= widestThin ? StrokeKind::Thin : StrokeKind::Thick;
}

} // namespace

int WidestBarline(const StaffRecord& staff, int unit) { return std::max(4 * unit - 1, staff.space); }

// The second limit serves staves with few lines: two lines with spaces of 20 and an outer height
// of 24 need 18 rows of ink, not 40.
int LeastBarlineInk(const StaffRecord& staff) { return std::min(2 * staff.space, staff.First().OuterHeight() * 3 / 4); }

BarlineEntry ClassifyStaffRunInSystem(const CRunLengthImage& image, const StaffRecord& staff, const ColumnRun& run,
                                      OpenEnds openEnds)
{
    return StaffRunClassifier(image, staff, run, false, openEnds).Classify();
}

BarlineEntry ClassifyStaffRunAlone(const CRunLengthImage& image, const StaffRecord& staff, const ColumnRun& run)
{
    return StaffRunClassifier(image, staff, run, true, {}).Classify();
}

BarlineEntry ClassifyGapRun(const CRunLengthImage& image, const StaffRecord& upper, const StaffRecord& lower,
                            const ColumnRun& run)
{
    const int u = image.Scale().unit;
    const Rect16 window = WindowAround(image, run, lower.space / 2, StaffLinesAt(upper, run.x).Bottom() + u,
                                       StaffLinesAt(lower, run.x).Top() - u);
    const int height = window.Height();
    // A run that is dark almost throughout is accepted at once, whatever its width and its sides.
    // The check of the height keeps out an empty window, where the comparison would hold without
    // any ink.
    if (image.ColumnProfile({run.x, window.top, run.End(), window.bottom}).mean >= height - height / 6 && height > 0)
        return {run.x, window.top, run.End(), window.bottom, run.width <= 2 * u ? StrokeKind::Thin : StrokeKind::Thick};

    if (run.width > WidestBarline(lower, u))
        return {};

    // A neighbour less than three columns away leaves too little room to judge the sides, so that
    // check is skipped.
    const bool touchesNeighbour = run.x - run.previousEnd < 3 || run.nextStart - run.End() < 3;
    if (!touchesNeighbour && !CheckGapRunSides(image, lower, window, (upper.space + lower.space) / 2))
        return {};

    Profile columns;
    image.ColumnProfile(window, columns);
    const int leastInk = image.Scale().IsFine() ? height / 2 + height / 8 : height / 4;
    const bool isBlot =
        columns.min > columns.max / 2 || (2 * columns.min < columns.mean && columns.mean > 3 * columns.max / 4);
    // The lower limit of 1 turns away a window without ink, so KindOfGapStroke can rely on a
    // column that reaches half of the maximum plus one.
    if (columns.max < std::max(leastInk, 1) || isBlot || IsArpeggioRect(image, window))
        return {};
    // The kind may still be None although the bounds are filled in, so it is the kind that tells
    // whether there is a barline.
    return {run.x, window.top, run.End(), window.top + columns.max,
            KindOfGapStroke(columns, {run.x - window.left, run.End() - window.left}, height, u)};
}

} // namespace vx
