/*
 * Records on a stem's end how many beam lines leave it to the left and to the right, and reads
 * further lines from the run-length image. AttachBeam must come first: it sets the outermost line,
 * its signed thickness and its slope, which the counting starts from. The inner count goes before
 * the outer one, since it takes up a side only while that side has exactly one line. CarryLines
 * then compares two stems of a beam, and BeamSpan and BeamedStemPart turn the result into rows and
 * a rectangle. Thickness is positive at an upper end and negative at a lower one, so the same sums
 * serve both directions.
 */
#include "Recognition/beams/StemBeams.h"

#include <cmath>

namespace vx {

namespace {

constexpr int MostOuterLines = 4;
constexpr int LeastSolidColumns = 900; // per mille of a line between two stems
constexpr StemEnd::Side BothSides[] = {StemEnd::Left, StemEnd::Right};

/// The search for further lines at one end of a stem.
class BeamLineCounter
{
public:
    // The end is held by reference, so counting writes straight into the stem, while the rectangle
    // is a copy. Rows grow downwards, hence inwards is 1 at the upper end.
    BeamLineCounter(CLocStem& stem, CLocStem::End which, const StaveParams& staff)
        : image(*staff.image), staff(staff), rect(stem.stemRect), end(stem.ends[which]),
          inwards(which == CLocStem::Upper ? 1 : -1), thickness(std::abs(end.beamThickness))
    {}

    // Steps from line to line towards the other end of the stem, trying both sides from the same
    // row. A side that fails once stays out, as a line further in cannot follow a missing one.
    // With an edge at 100 and a thickness of 8 the first window is 108 to 116; if lines end at 120
    // on the left and 122 on the right, the next window starts at 121 + 2 = 123.
    void CountInner()
    {
        // Has to precede the loop, whose first row is derived from beamY.
        SkipGapAtStemEnd();
        const int reach = std::min((staff.height + 3) / 6, staff.Space()) + 2;
        std::array<bool, 2> goesOn{end.beams[StemEnd::Left] == 1, end.beams[StemEnd::Right] == 1};
        for (int from = end.beamY + end.beamThickness; IsClearOfOtherEnd(from + end.beamThickness);) {
            int found = 0, innerSum = 0;
            for (const StemEnd::Side side : BothSides) {
                // The order of the tests matters: FindLine replaces the expected rows by those it
                // found, and the tests after it judge these.
                BeamRows rows{from, from + end.beamThickness};
                goesOn[side] = goesOn[side] && FindLine(rows, side, reach) && IsClearOfOtherEnd(rows.inner) &&
                               !IsLineOfStaff(rows, side, reach) &&
                               (LiesAsExpected(rows, side) || RunsOn(rows, side, reach));
                if (goesOn[side]) {
                    ++end.beams[side], ++found;
                    innerSum += end.lastBeamY[side] = rows.inner;
                }
            }
            if (found == 0)
                return;
            from = innerSum / found + 2 * inwards;
        }
    }

    // Searches away from the stem, so outer is here the edge next to the known beam and inner the
    // far one, which becomes the new beamY. The innermost rows in lastBeamY stay as they are.
    void CountOuter()
    {
        const int reach = std::min((staff.height + 5) / 6, staff.Space()) + 2;
        while (end.LineCount() < MostOuterLines) {
            const BeamRows expected{end.beamY - inwards, end.beamY - inwards - end.beamThickness};
            BeamRows rows = expected;
            // The right side starts from the expected rows again, because a failed search on the
            // left has changed them.
            if (!FindLine(rows, StemEnd::Left, reach) && !FindLine(rows = expected, StemEnd::Right, reach))
                return;
            const StemEnd::Side side = end.beams[StemEnd::Left] > 0 ? StemEnd::Left : StemEnd::Right;
            // For a thickness of 8, an edge at 100 and a gap of 4, the near edge is expected at 96
            // and may be off by 6.
            if (std::abs(end.beamY - GapBetweenLines(side) - rows.outer) > (3 * thickness + 2) / 4)
                return;
            // A side without lines stays at zero, so the beam does not begin to reach out there.
            for (int& lines : end.beams)
                lines += lines > 0;
            end.beamY = rows.inner;
        }
    }

private:
    int EdgeX(StemEnd::Side side) const { return side == StemEnd::Left ? rect.left : rect.right; }
    static int Outwards(StemEnd::Side side) { return side == StemEnd::Left ? -1 : 1; }

    bool IsClearOfOtherEnd(int y) const { return (inwards > 0 ? rect.bottom - y : y - rect.top) > staff.Space(); }

    /// A stem may have been found together with a staff line just beyond its beam.
    void SkipGapAtStemEnd()
    {
        // Looks at an eighth of the staff height, 5 rows for 40. A row counts as blank when one
        // white run covers the full width of the stem; the innermost blank row wins.
        for (int i = 0; i < (staff.height + 4) / 8; ++i) {
            const int y = inwards > 0 ? rect.top + i : rect.bottom - 1 - i;
            if (const Run run = image.RowRunAt(rect.Center().x, y);
                !run.black && run.start <= rect.left && run.end >= rect.right)
                end.beamY = y;
        }
    }

    // Tries the full reach first, then two thirds of it for a side with a single line. Where the
    // beam ends at this stem, ink that also appears behind the stem rules a line out, unless it
    // runs on beyond a head's width.
    bool FindLine(BeamRows& rows, StemEnd::Side side, int reach) const
    {
        const BeamRows expected = rows;
        const auto find = [&](int length) {
            const int limit = std::clamp(EdgeX(side) + Outwards(side) * length, 0, image.Width() - 1);
            rows = expected;
            return FindSlantedBand(image, rows, EdgeX(side), limit, end.slope);
        };
        const bool isAtEndOfBeam = end.beams[StemEnd::Left] == 0 || end.beams[StemEnd::Right] == 0;
        if (find(reach))
            return !isAtEndOfBeam || RunsOn(rows, side, reach) || !GoesOnBehindStem(rows, side, reach);
        // Where only this note has a second line, it may be a short stub.
        return end.beams[side] == 1 && find(2 * reach / 3) && !GoesOnBehindStem(rows, side, reach);
    }

    /// As the strokes of a tremolo do. They rise, whatever the slope of the beam is.
    bool GoesOnBehindStem(const BeamRows& rows, StemEnd::Side side, int reach) const
    {
        const StemEnd::Side other = side == StemEnd::Left ? StemEnd::Right : StemEnd::Left;
        const int x = EdgeX(other) + Outwards(other) * reach / 3, middle = (rows.outer + rows.inner) / 2;
        const auto isStroke = [&](int y) {
            const Run run = image.ColumnRunAt(x, y);
            return run.black && 2 * run.Length() > thickness;
        };
        // The second probe is half a thickness higher when looking to the right of the stem and
        // lower when looking to the left, which follows a rising stroke.
        return isStroke(middle) || isStroke(middle - Outwards(other) * thickness / 2);
    }

    /// Signed like the thickness.
    int GapBetweenLines(StemEnd::Side side) const
    {
        // Below two lines there is nothing to measure, so half a thickness is assumed. Otherwise
        // the ink of the lines is taken off the whole extent: from 100 to 132 with three lines of
        // 8 leaves 8, or 4 for each of two gaps.
        const int lines = end.beams[side];
        return lines < 2 ? (end.beamThickness + inwards) / 2
                         : (end.lastBeamY[side] - end.beamThickness * lines - end.beamY) / (lines - 1);
    }

    bool LiesAsExpected(const BeamRows& rows, StemEnd::Side side) const
    {
        // After a line ending at 108 with a gap of 4, the next should start at 112; with a
        // thickness of 8 its start may be off by 5 and its end by 6.
        const int start = end.lastBeamY[side] + GapBetweenLines(side);
        return std::abs(rows.outer - start) <= (3 * thickness + 3) / 5 &&
               std::abs(rows.blackEnd - start - end.beamThickness) < (4 * thickness + 3) / 5;
    }

    /// One that lies on the beam before it makes that thicker, but not by a whole line. One beside it is thin, though
    /// in heavy print more than half as thick as a beam.
    bool IsLineOfStaff(const BeamRows& rows, StemEnd::Side side, int reach) const
    {
        // Halfway between the two thicknesses: 5 for a beam of 8 and a staff line of 2.
        const int lineThickness = staff.lineInk / staff.Space(), leastBeside = (thickness + lineThickness) / 2;
        const int before = end.lastBeamY[side] - end.beamThickness / 2, middle = (rows.outer + rows.blackEnd) / 2;
        int columns = 0;
        for (int i = 1; i <= reach; ++i) {
            const int x = EdgeX(side) + Outwards(side) * i, shift = int(std::lround(Outwards(side) * i * end.slope));
            const auto isOfBeam = [&](int y) {
                const Run run = image.ColumnRunAt(x, y + shift);
                const bool goesOn =
                    run.start <= before + shift + thickness / 4 && run.end > before + shift - thickness / 4;
                if (!run.black || !goesOn)
                    return run.black && run.Length() >= leastBeside;
                // From the outermost line, which another line of the staff may touch
                const int outerEdge = inwards > 0 ? std::max(run.start, end.beamY + shift)
                                                  : std::min(run.end, end.beamY + shift),
                          innerEdge = inwards > 0 ? run.end : run.start;
                const int linesBefore = // that have run together
                    std::max(1, RoundedMean(std::abs(end.lastBeamY[side] + shift - outerEdge), thickness));
                // Ink merged with the lines before must add three quarters of a line to them: with
                // one line of 8 before, at least 14 rows.
                return std::abs(innerEdge - outerEdge) >= ((4 * linesBefore + 3) * thickness + 2) / 4;
            };
            columns += !isOfBeam(middle) && !isOfBeam(middle - thickness / 4) && !isOfBeam(middle + thickness / 4);
        }
        // More than two thirds of the columns must look too thin, 7 of 10, so that a few gaps or
        // blots do not decide.
        return 3 * columns > 2 * reach;
    }

    /// Whether it is too long for a head.
    bool RunsOn(const BeamRows& rows, StemEnd::Side side, int reach) const
    {
        const CPoint middle(EdgeX(side), (rows.outer + rows.inner) / 2);
        // Starts where the search stopped and goes to one and a half head widths; if the reach is
        // already that long, the answer is true.
        for (int i = reach; i < (3 * staff.filledHeadWidth.Mean() + 1) / 2; ++i) {
            const int x = middle.x + Outwards(side) * i;
            if (const Run run = image.ColumnRunAt(x, LineYAt(x, middle, end.slope));
                !run.black || run.Length() < (3 * thickness + 2) / 4)
                return false;
        }
        return true;
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const CRect rect;
    StemEnd& end;
    const int inwards, thickness;
};

} // namespace

bool AttachBeam(CLocStem& stem, CLocStem::End which, int y, Interval columns, int thickness, double slope,
                int pageHeight)
{
    StemEnd& end = stem.ends[which];
    if (end.HasBeams())
        return false;
    const bool isUpper = which == CLocStem::Upper;
    int& stemEnd = isUpper ? stem.stemRect.top : stem.stemRect.bottom;
    const int outerEdge = isUpper ? y : y + thickness, leastReach = (3 * thickness + 1) / 2;
    // A stem end close to the edge is averaged with it: for a thickness of 8, edge 100 and stem
    // end 104 give 102, but with a stem end at 110 the edge stays at 100.
    end.beamY = std::abs(outerEdge - stemEnd) <= (2 * thickness + 2) / 3 ? (outerEdge + stemEnd) / 2 : outerEdge;
    end.beamThickness = isUpper ? thickness : -thickness;
    end.lastBeamY.fill(end.beamY + end.beamThickness);
    end.slope = slope;
    // One line to a side at most, and only if the beam passes the stem by one and a half
    // thicknesses, 12 columns for 8.
    end.beams = {columns.first <= stem.stemRect.left - leastReach, columns.last >= stem.stemRect.right + leastReach};
    // Keeps the stem's own end before the next step moves it to the beam.
    end.strokeEnd = stemEnd;
    if (end.HasBeams())
        stemEnd = std::clamp(outerEdge, 0, pageHeight);
    return end.HasBeams();
}

void CountInnerBeamLines(CLocStem& stem, CLocStem::End end, const StaveParams& staff)
{
    if (stem.ends[end].LineCount() == 1)
        BeamLineCounter(stem, end, staff).CountInner();
}

void CountOuterBeamLines(CLocStem& stem, CLocStem::End end, const StaveParams& staff)
{
    if (stem.ends[end].HasBeams())
        BeamLineCounter(stem, end, staff).CountOuter();
}

// Only ever raises the count, and leaves a target without a beam alone.
void CarryLines(const CLocStem& from, CLocStem& to, CLocStem::End which, const CRunLengthImage& image)
{
    const bool goesRight = from.stemRect.left < to.stemRect.left;
    const StemEnd::Side leaving = goesRight ? StemEnd::Right : StemEnd::Left,
                        arriving = goesRight ? StemEnd::Left : StemEnd::Right;
    const StemEnd& source = from.ends[which];
    StemEnd& target = to.ends[which];
    if (!target.HasBeams() || source.beams[leaving] <= target.beams[arriving])
        return;
    // The signed thickness leads from the inner edge back to the middle of the line at either end.
    const CPoint middle(from.stemRect.Center().x, source.lastBeamY[leaving] - source.beamThickness / 2);
    const Span between =
        goesRight ? Span{from.stemRect.right, to.stemRect.left} : Span{to.stemRect.right, from.stemRect.left};
    int solid = 0;
    for (int x = between.first; x < between.end; ++x) {
        const Run run = image.ColumnRunAt(x, LineYAt(x, middle, source.slope));
        solid += run.black && 2 * run.Length() > std::abs(source.beamThickness);
    }
    if (PerMille(solid, between.Length()) < LeastSolidColumns)
        return;
    target.beams[arriving] = source.beams[leaving];
    // Takes over the source's distance between outermost and innermost line: 100 to 120 there puts
    // 110 here for a beamY of 90.
    target.lastBeamY[arriving] = target.beamY + source.lastBeamY[leaving] - source.beamY;
}

std::optional<Interval> BeamSpan(const CLocStem& stem, CLocStem::End which, StemEnd::Side side)
{
    const StemEnd& end = stem.ends[which];
    if (end.beams[side] < 1)
        return std::nullopt;
    // At a lower end the innermost line has the smaller row, so the two are put in order.
    return Interval{std::min(end.beamY, end.lastBeamY[side]), std::max(end.beamY, end.lastBeamY[side])};
}

CRect BeamedStemPart(const CLocStem& stem, CLocStem::End end)
{
    CRect part;
    for (const StemEnd::Side side : BothSides)
        if (const std::optional<Interval> rows = BeamSpan(stem, end, side))
            part.UnionWith({stem.stemRect.left, rows->first, stem.stemRect.right, rows->last});
    // The outer count moves beamY without lengthening the stem, so the rows may reach beyond it.
    part.IntersectWith(stem.stemRect);
    return part;
}

} // namespace vx
