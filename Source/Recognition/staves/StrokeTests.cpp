/*
 * Decides by counting ink whether an upright stroke in a staff can be a barline, or is rather a
 * stem, a chord of numbers or a line that runs on past the staff. StrokeProbe measures the columns
 * and rows in and beside a stroke, and the tests compare these counts with the staff's space, the
 * sum of its line thicknesses and the unit of the image scale. StrokeRows measures the stroke row
 * by row for IsPlainLine, which asks IsStem only in doubtful cases. The tests keep no state, so
 * each can be called by itself.
 */
#include "Recognition/staves/StrokeTests.h"

#include <climits>

namespace vx {

namespace {

// Of the rows of a plain line. Slurs that cross it take some; even an open head takes more than the last leaves.
constexpr int LeastInkedPercent = 80, LeastBarePercent = 75, SurelyBarePercent = 98;
constexpr int LeastBareOfThickPercent = 85;
constexpr int LeastEvenPercent = 75; // of the rows about the middle between two strings

// In spaces
constexpr double LeastGapOfStems = 0.5; // worn barlines have shorter ones
constexpr double LeastHeadReach = 0.75, LeastHeadHeight = 0.5;

/// Whether a column is dark enough to be a barline that leaves the staff on one side only.
bool IsTall(int ink, int height) { return ink >= height - (height + 4) / 8 - (height + 2) / 4; }
// A sixteenth may be missing: of 164 rows, 154 must be inked. Below 16 rows none may be missing.
bool IsNearlyFull(int ink, int height) { return ink >= height - height / 16; }

/// Whether the staff is about as empty on one side of a stroke as on the other, and the stroke stands out from it.
bool CheckStrokeSides(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke, int reach)
{
    const int u = image.Scale().unit, lineSum = staff.lineSum;
    const StrokeProbe probe(image, stroke.left, stroke.right);
    const StrokeProbe::Sides sides = probe.SideMinima(stroke.top + u, stroke.bottom - u, 2 * u);
    // Where the staff is empty, a column beside the stroke holds just the staff lines, which is
    // lineSum. If that is 10, a count of 11 to 14 passes at once; from 15 on, sides that are about
    // equally dark rule the stroke out.
    if (sides.Larger() > lineSum) {
        if (sides.Larger() < lineSum + (lineSum + 1) / 2)
            return true; // only blurred
        if (sides.Difference() < u)
            return false;
    }
    if (sides.Difference() >= u) {
        // The staff lines stop at the staff's end, so the sides may well differ there. The length
        // of the stroke decides instead.
        if (std::abs(stroke.right - staff.xEnd) < 2 * u)
            return probe.Columns(stroke.top, stroke.bottom, u / 2).max > reach + lineSum + lineSum / 2;
        if (sides.Difference() > u + u / 2 && lineSum - sides.Difference() / 4 - u < sides.Larger())
            return false;
    }

    const int middle = stroke.Center().y;
    // Uneven sides of the upper half count against the stroke only if its darkest column also
    // differs from its height by more than a unit, when looked at two units further up and down.
    if (probe.SideMinima(stroke.top, middle, u).Difference() > 2 * u &&
        std::abs(probe.Columns(stroke.top - 2 * u, stroke.bottom + 2 * u, u / 2).max - stroke.Height()) > u)
        return false;
    return probe.StandsOut(stroke.top, middle, u, 3 * u, 2 * u) &&
           probe.StandsOut(middle, stroke.bottom, u, lineSum / 2, lineSum / 2 + 1);
}

} // namespace

int NearestColumnAtLeast(const Profile& columns, int start, int threshold, int least)
{
    // Goes outwards one column at a time until both sides are used up, and tries the right one
    // first: from 10, with 8 and 12 both dark enough, the result is 12. Without columns it is -1.
    for (int distance = 0; start - distance >= least || start + distance < columns.Size(); ++distance)
        for (const int x : {start + distance, start - distance})
            if (x >= least && x < columns.Size() && columns[x] >= threshold)
                return x;
    return -1;
}

ProfileStats StrokeProbe::Columns(int top, int bottom, int margin) const
{
    return image.ColumnProfile(image.Clipped({left - margin, top, right + margin, bottom}));
}

bool StrokeProbe::RunsThrough(int top, int bottom, int margin) const
{
    // Each row needs ink somewhere in the band, but not in the same column. So a slanting or
    // slightly shifted line still runs through.
    return image.RowProfile(image.Clipped({left - margin, top, right + margin, bottom})).min > 0;
}

StrokeProbe::Sides StrokeProbe::SideMinima(int top, int bottom, int width) const
{
    // The least inked column counts, so ink beside the stroke shows up only if it fills the whole
    // width. A narrower blot leaves the minimum at what the staff lines give.
    return {image.ColumnProfile(image.Clipped({left - width, top, left, bottom})).min,
            image.ColumnProfile(image.Clipped({right, top, right + width, bottom})).min};
}

bool StrokeProbe::StandsOut(int top, int bottom, int sideWidth, int tolerance, int contrast) const
{
    const Sides sides = SideMinima(top, bottom, sideWidth);
    return sides.Difference() <= tolerance && Columns(top, bottom).max - sides.Larger() >= contrast;
}

bool StrokeProbe::ShowsAtBothEnds(int top, int bottom) const
{
    // The margin is at least one column, so that the range compares the stroke with the paper
    // beside it even at a small unit.
    const int u = image.Scale().unit, quarter = (bottom - top) / 4, margin = std::max(1, u / 2);
    return Columns(top, top + quarter, margin).Range() >= u && Columns(bottom - quarter, bottom, margin).Range() >= u;
}

bool CheckGapRunSides(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& rect, int meanSpace)
{
    const int u = image.Scale().unit, s = staff.space;
    const Rect16 window = image.Clipped(rect);
    Profile columns;
    image.ColumnProfile(window, columns);
    // Of several equally dark columns, the one nearest to the middle of the window is taken. There
    // is none only if the window has no columns.
    const int darkest = NearestColumnAtLeast(columns, columns.Size() / 2, columns.max);
    if (darkest < 0)
        return false;
    // The threshold lies halfway between mean and maximum: with 20 and 60, a column needs 40 to
    // belong to the stroke.
    const Span dark = columns.Widened({darkest, darkest + 1}, (columns.mean + columns.max + 1) / 2);
    const int left = window.left + dark.first, right = window.left + dark.end;
    // Near either end of the staff its lines are missing on one side, so comparing the sides would
    // tell nothing, and the stroke passes.
    for (const int x : {left, (left + right) / 2, right})
        if (std::abs(x - staff.xEnd) < u / 2 + 2 * u || std::abs(x - staff.xStart) < u + u / 2)
            return true;

    const StrokeProbe probe(image, left, right);
    const StrokeProbe::Sides sides = probe.SideMinima(window.top + u, window.bottom - u, 2 * u);
    const int difference = sides.Difference();
    if (sides.Larger() > u + std::max(staff.lineSum, s) && difference > (u + 1) / 2)
        return false;
    if (difference >= std::max(u, std::min(sides.left, sides.right))) {
        if (std::abs(right - staff.xEnd) < 2 * u)
            return probe.Columns(window.top, window.bottom, u / 2).max > meanSpace + s + s / 2;
        if (difference > u + u / 2 && s - difference / 4 - u < sides.Larger())
            return false;
    }
    const int middle = window.Center().y;
    return probe.StandsOut(window.top, middle, 4 * u, s / 2, s / 2 + 1) &&
           probe.StandsOut(middle, window.bottom, 4 * u, s / 2, s / 2 + 1);
}

// Stems of two staves that happen to stand above each other can look like one barline. Between the
// staves they leave a white gap and have a head at one side, and both are required. With a space
// of 20, that takes 10 white rows in a row, and 10 rows in a row where ink reaches 15 or more
// beyond the stroke on one side and less than 10 on the other.
bool AreStemsInLine(const CRunLengthImage& image, const StaffRecord& upper, const StaffRecord& lower,
                    const BarlineEntry& stroke)
{
    const int s = (upper.space + lower.space) / 2, slack = s / 5;
    const int top = StaffLinesAt(upper, stroke.x0).Bottom(), bottom = StaffLinesAt(lower, stroke.x0).Top();
    int white = 0, beside = 0; // rows so far
    bool hasGap = false, hasHead = false;
    for (int y = top; y < bottom; ++y) {
        int left = INT_MAX, right = 0;
        // Runs that touch the narrow band count in their full length, which is how a head that
        // reaches far beyond it is noticed. If right stays 0, the row is white.
        image.ForEachBlackRunOfRow(y, stroke.x0 - slack, stroke.x1 + slack,
                                   [&](const Run& run) { left = std::min(left, run.start), right = run.end; });
        const auto [shorter, longer] = std::minmax({stroke.x0 - left, right - stroke.x1});
        white = right == 0 ? white + 1 : 0;
        beside = right > 0 && longer >= LeastHeadReach * s && shorter < s / 2 ? beside + 1 : 0;
        hasGap |= white >= LeastGapOfStems * s;
        hasHead |= beside >= LeastHeadHeight * s;
    }
    return hasGap && hasHead;
}

bool CheckStrokeNeighbourhood(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke, int reach)
{
    const int u = image.Scale().unit, top = stroke.top, bottom = stroke.bottom, middle = stroke.Center().y;
    const StrokeProbe probe(image, stroke.left, stroke.right);
    // A line that runs on for eight units beyond either end is no barline of this staff alone.
    // This is the only test on a coarse image, where the finer ones below would have too few
    // pixels to go by.
    if (probe.RunsThrough(top - 8 * u, top + u, u) || probe.RunsThrough(bottom - u, bottom + 8 * u, u))
        return false;
    if (!image.Scale().IsFine())
        return true;
    if (probe.Columns(top - u - reach, top).max >= reach || probe.Columns(bottom, bottom + u + reach).max >= reach)
        return false;
    if (!CheckStrokeSides(image, staff, stroke, reach))
        return false;

    // A head on one side of a stem that leaves the staff
    if (probe.SideMinima(top - reach, middle + reach / 2, u).Difference() > staff.lineSum + staff.lineSum / 2 &&
        probe.RunsThrough(top - reach / 2, top + u, u))
        return false;
    if (probe.SideMinima(middle + reach / 2, bottom + reach, u).Difference() > u &&
        probe.RunsThrough(bottom, bottom + reach, u))
        return false;
    return probe.ShowsAtBothEnds(top, bottom);
}

StrokeRows StrokeRows::Of(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke)
{
    const StaffSegment lines = StaffLinesAt(staff, stroke.x0);
    // Rows this close to a staff line are left out, as the line itself would make the stroke look
    // wide. With five lines and a lineSum of 15, these are the rows up to 2 from a line's middle.
    const int s = staff.space, slack = std::max(1, s / 10), halfLine = staff.lineSum / lines.lineCount / 2 + 1;
    const auto isOnLine = [&](int y) {
        return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                           [&](int lineY) { return std::abs(y - lineY) <= halfLine; });
    };
    std::vector<int> widths;
    int rows = 0;
    for (int y = lines.OuterTop(); y < lines.OuterBottom(); ++y) {
        if (isOnLine(y))
            continue;
        ++rows;
        int left = INT_MAX, right = 0;
        image.ForEachBlackRunOfRow(y, stroke.x0 - slack, stroke.x1 + slack,
                                   [&](const Run& run) { left = std::min(left, run.start), right = run.end; });
        if (right > left)
            widths.push_back(right - left);
    }
    // This also keeps the divisions below from a row count of zero.
    if (widths.empty())
        return {};
    std::sort(widths.begin(), widths.end());
    // Crossing symbols only make rows wider, so the lower quartile stands for the bare stroke even
    // if many rows are crossed. With a quartile of 4 and a space of 20, rows up to 8 wide are
    // bare.
    const int width = widths[widths.size() / 2], widestBare = widths[widths.size() / 4] + std::max(2, s / 5);
    const auto bare = std::upper_bound(widths.begin(), widths.end(), widestBare) - widths.begin();
    // Both shares are of all rows between the lines, so white rows lower both: of 100 rows, 90
    // inked and 80 of them bare give 90 and 80.
    return {width, 100 * int(widths.size()) / rows, 100 * int(bare) / rows};
}

bool IsPlainLine(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke)
{
    const StrokeRows rows = StrokeRows::Of(image, staff, stroke);
    if (rows.width > staff.space / 2) // the stems of two digits above each other are as thick
        return rows.barePercent >= LeastBareOfThickPercent;
    // IsStem is asked only below SurelyBarePercent, since a head would have widened more rows than
    // that leaves.
    return rows.inkedPercent >= LeastInkedPercent && rows.barePercent >= LeastBarePercent &&
           (rows.barePercent >= SurelyBarePercent || !IsStem(image, staff, stroke));
}

bool IsStem(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke)
{
    const StaffSegment lines = StaffLinesAt(staff, stroke.x0);
    const int s = staff.space, top = lines.OuterTop(), bottom = lines.OuterBottom();
    const StrokeProbe probe(image, stroke.x0, stroke.x1);
    const auto isReached = [&](int from, int to) { return probe.Columns(from, to, std::max(1, s / 10)).max >= s / 3; };
    // A stroke that does not get to both outer lines is taken for a stem without looking for
    // heads.
    if (!isReached(top, top + s * 2 / 3) || !isReached(bottom - s * 2 / 3, bottom))
        return true;

    // Even an open head has this much ink in every column; a slur is thinner, and shows on both sides.
    const int leastHeadInk = std::max(2, s / 5), width = s * 2 / 3;
    // The windows searched for heads are two spaces high and so hold two staff lines, whose ink is
    // no part of a head. Five lines with a lineSum of 16 give 30 / 5 = 6.
    const int inkOfTwoLines = lines.lineCount > 1 ? 2 * (staff.lineSum - 1) / lines.lineCount : staff.lineSum;
    const auto hasHead = [&](int from, int to) {
        const StrokeProbe::Sides sides = probe.SideMinima(from, to, width);
        // The darker side must exceed both the other side and the two staff lines. With a space of
        // 20 and 6 for the lines, it needs 10 in each of its 13 columns, and 4 more than the other
        // side.
        return std::min(sides.Difference(), sides.Larger() - inkOfTwoLines) >= leastHeadInk;
    };
    // The heads of a second stand on both sides, and unlike a slur or a beam they soon end there.
    const auto hasSecond = [&](int from, int to) {
        const StrokeProbe::Sides near = probe.SideMinima(from, to, width), far = probe.SideMinima(from, to, 2 * s);
        return std::min(near.left, near.right) - inkOfTwoLines >= leastHeadInk &&
               far.Larger() - inkOfTwoLines < leastHeadInk;
    };
    const auto isHeld = [&](int from, int to) { return hasHead(from, to) || hasSecond(from, to); };
    // Heads are looked for about the two outer lines only, and not where the staff ends before a
    // head would have room at the right.
    return staff.xEnd - stroke.x1 >= width &&
           (isHeld(top - s * 2 / 3, top + s * 4 / 3) || isHeld(bottom - s * 4 / 3, bottom + s * 2 / 3));
}

bool IsChordOfNumbers(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke)
{
    if (staff.LineCount() <= 5)
        return false;
    const StaffSegment lines = StaffLinesAt(staff, stroke.x0);
    const int slack = std::max(3, staff.space / 10);
    std::vector<int> widths;
    for (int i = 1; i < lines.lineCount; ++i) {
        const int distance = lines.lineY[i] - lines.lineY[i - 1];
        // Only the middle half between two strings is measured, which keeps clear of their own
        // ink: at a distance of 20, the rows from 5 to 14 below the upper one.
        for (int y = lines.lineY[i - 1] + distance / 4; y < lines.lineY[i] - distance / 4; ++y) {
            // A row without ink keeps its 0 and later counts as uneven, so the gaps between
            // numbers tell against a line.
            int& width = widths.emplace_back(0);
            image.ForEachBlackRunOfRow(y, stroke.x0 - slack, stroke.x1 + slack,
                                       [&](const Run& run) { width = std::max(width, run.Length()); });
        }
    }
    if (widths.empty())
        return false;
    std::sort(widths.begin(), widths.end());
    const int width = widths[widths.size() / 2], tolerance = std::max(2, staff.space / 8);
    const auto even = std::count_if(widths.begin(), widths.end(),
                                    [&](int other) { return other > 0 && std::abs(other - width) <= tolerance; });
    // A line is about equally wide in all rows, while digits vary. Of 50 rows, 37 even ones make
    // it a chord, and 38 do not.
    return 100 * even < LeastEvenPercent * int(widths.size());
}

bool CheckStrokeEndsAbove(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke)
{
    const int u = image.Scale().unit, s = staff.space, top = stroke.top, bottom = stroke.bottom;
    const StrokeProbe probe(image, stroke.left, stroke.right);
    const auto ink = [&](int from, int to) { return probe.Columns(from, to, u).max; };
    if (!image.Scale().IsFine())
        return !probe.RunsThrough(top - 2 * u, top, s) || ink(top - 2 * s - u, top - u) <= s / 2;

    // Ink must go on at three distances, more than half a space, one space and two spaces of it,
    // so that a short symbol above the staff is not taken for a continuation.
    const bool runsOn = ink(top - s, top) > s / 2 && ink(top - 2 * s - u, top - u) > s &&
                        ink(top - 4 * s - u, top - u) > 2 * s && probe.RunsThrough(top - 2 * u, top + 2 * u, s);
    if (!runsOn) {
        // Without a link to the staff below, ending at the top is enough. With one, the stroke
        // should also go on for three spaces below the staff, though gaps are allowed.
        if (!(staff.barlineLinks & StaffLink::Below) || IsTall(ink(top + s, bottom + 3 * s), stroke.Height() + 2 * s))
            return true;
        const int centre = stroke.Center().x;
        // A probe without width splits the stroke at its centre, so its left and right halves are
        // compared with each other.
        const StrokeProbe halves(image, centre, centre);
        if (halves.SideMinima(top - s / 2, bottom + s / 2, stroke.Width() / 2 + 2 * u).Difference() > 4 * u)
            return false;
    }
    // A stroke that goes on above is accepted only if it is almost unbroken through the staff and
    // four spaces below, as a line that joins several staves is. The height given matches the rows
    // measured.
    return IsNearlyFull(ink(top - u, bottom + 4 * s), stroke.Height() + u + 4 * s);
}

bool CheckStrokeEndsBelow(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke)
{
    const int u = image.Scale().unit, s = staff.space, top = stroke.top, bottom = stroke.bottom;
    const StrokeProbe probe(image, stroke.left, stroke.right);
    const auto ink = [&](int from, int to) { return probe.Columns(from, to, u).max; };
    if (!image.Scale().IsFine())
        return !probe.RunsThrough(bottom + u, bottom + 2 * u, s) || ink(bottom + u, bottom + u + 2 * s) <= s / 2;

    // The mirror image of the test above the staff, but here the ink counts alone tell whether the
    // stroke goes on.
    const bool runsOn = ink(bottom, bottom + s) > s / 2 && ink(bottom + u, bottom + u + 2 * s) > s &&
                        ink(bottom + u, bottom + u + 4 * s) > 2 * s;
    if (!runsOn &&
        (!(staff.barlineLinks & StaffLink::Above) || IsTall(ink(top - 3 * s, bottom - s), stroke.Height() + 2 * s)))
        return true;
    // Here the link to the staff above matters, so the nearly unbroken line is sought from four
    // spaces above the staff down to its bottom.
    return IsNearlyFull(ink(top - 4 * s, bottom + u), stroke.Height() + u + 4 * s);
}

} // namespace vx
