// Hairpins from a row of their upper line: that line is followed down to the tip, and the lower one from there.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"

#include <cmath>

namespace vx {

namespace {

constexpr int NarrowestHairpin = 2;                                   // widths of a head
constexpr double LeastOpening = 0.6;                                  // of the thickness of all staff lines
constexpr double MostUnequalLines = 0.4;                              // of the shorter one
constexpr double ThickestTip = 0.8;                                   // beams
constexpr double LongestUprightLeft = 0.6, LongestUprightRight = 0.5; // beams; a slanted line moves on sooner

class WedgeTracer
{
public:
    explicit WedgeTracer(const StaffGauge& staff) : staff(staff), image(staff.image), step(staff.noteWidth / 5) {}

    /// Follows one end of the runs of a slanted line downwards, the left (-1) or the right one (+1), and returns where
    /// the line ends. None when it stands upright somewhere, or does not go down at all.
    std::optional<CPoint> FollowEdgeDown(CPoint from, int dx) const
    {
        const auto edgeOf = [dx](const Run& run) { return dx < 0 ? run.start : run.end - 1; };
        const auto movedOn = [&](const Run& a, const Run& b) {
            return std::abs(a.start - b.start) >= step && std::abs(a.end - b.end) >= step;
        };
        Run previous = image.RowRunAt(from.x, from.y), anchor;
        CPoint point(previous.black ? edgeOf(previous) : from.x, from.y);
        for (int stayed = 0;;) {
            const Run run = RunBelow(point, dx);
            if (!run.black)
                return point.y != from.y ? std::optional(point) : std::nullopt;
            if (movedOn(run, previous) || (stayed > 0 && movedOn(run, anchor)))
                stayed = 0;
            else if (stayed++ == 0)
                anchor = previous;
            else if (IsStub(run, anchor) || stayed > (dx < 0 ? LongestUprightLeft : LongestUprightRight) * staff.beam)
                return std::nullopt;
            point = {edgeOf(run), point.y + 1};
            previous = run;
        }
    }

    /// The line that leaves the tip in a direction, from whichever row of the tip it gets furthest.
    std::optional<ArcSegment> LowerLine(CPoint tip, int dx, bool mayBeApart) const
    {
        const Run column = image.ColumnRunAt(tip.x, tip.y);
        std::optional<ArcSegment> best;
        int y = column.start;
        for (; y < column.end && std::abs(tip.y - y) <= ThickestTip * staff.beam; ++y)
            if (const std::optional<CPoint> end = FollowEdgeDown({tip.x, y}, dx);
                end && (end->x - (best ? best->to.x : tip.x)) * dx > 0)
                best = {{tip.x, y}, *end};
        if (best || !mayBeApart || column.end - tip.y > 1)
            return best;

        // The lines do not quite touch.
        y = tip.y + 2;
        const Run run = image.RowRunAt(tip.x, y);
        const int beyond = dx > 0 ? run.end : run.start - 1;
        if (std::abs(beyond - tip.x) > staff.noteWidth)
            return std::nullopt;
        const CPoint start(run.black ? tip.x : beyond, y);
        if (const std::optional<CPoint> end = FollowEdgeDown(start, dx))
            return ArcSegment{start, *end};
        return std::nullopt;
    }

private:
    /// The run that carries the line on in the next row, over a small gap; a white one when there is none.
    Run RunBelow(CPoint point, int dx) const
    {
        const int y = point.y + 1;
        const auto beyond = [](const Run& run, int direction) { return direction < 0 ? run.start - 1 : run.end; };
        Run run = image.RowRunAt(point.x, y);
        if (!run.black)
            return std::abs(beyond(run, -dx) - point.x) < step ? image.RowRunAt(beyond(run, -dx), y) : run;
        const Run gap = image.RowRunAt(beyond(run, dx), y), next = image.RowRunAt(beyond(gap, dx), y);
        if (gap.Length() < step && next.black)
            run = {std::min(run.start, next.start), std::max(run.end, next.end), true};
        return run;
    }

    bool IsStub(const Run& run, const Run& anchor) const
    {
        return run.Length() < 2 * step && std::abs(run.start - anchor.start) < step &&
               std::abs(run.end - anchor.end) < step;
    }

    const StaffGauge& staff;
    const CRunLengthImage& image;
    const int step; ///< what the ends of a line's runs move from one row to the next, at least
};

bool HaveSimilarLengths(const ArcSegment& a, const ArcSegment& b, int noteWidth)
{
    return std::abs(a.Length() - b.Length()) <=
           std::max<double>(MostUnequalLines * std::min(a.Length(), b.Length()), noteWidth);
}

} // namespace

std::optional<CArcheInfo> CLongSymbolRecognizer::FindHairpin(const StaffGauge& staff, const CRect& seed,
                                                             CArcheInfo::Kind kind)
{
    const int opens = kind == CArcheInfo::Crescendo ? 1 : -1, n = staff.noteWidth;
    const WedgeTracer tracer(staff);
    const CPoint mouth(opens > 0 ? seed.right : seed.left, seed.top);
    const std::optional<CPoint> tip = tracer.FollowEdgeDown({seed.left, seed.top}, -opens);
    if (!tip || (mouth.x - tip->x) * opens < NarrowestHairpin * n)
        return std::nullopt;
    const std::optional<ArcSegment> lower = tracer.LowerLine(*tip, opens, opens < 0 || mouth.x - tip->x > 3 * n);
    if (!lower)
        return std::nullopt;

    CArcheInfo hairpin;
    hairpin.kind = kind;
    hairpin.upperLine = {*tip, mouth};
    hairpin.lowerLine = *lower;
    const int end = opens > 0 ? std::min(mouth.x, lower->to.x) : std::max(mouth.x, lower->to.x);
    hairpin.apexRect =
        hairpin.innerRect = {std::min(tip->x, end), hairpin.upperLine.YAt(end), std::max(tip->x, end), lower->YAt(end)};
    if ((end - tip->x) * opens < NarrowestHairpin * n || hairpin.apexRect.Height() < LeastOpening * staff.lineSum ||
        hairpin.IsBetweenStaffMisplaced(staff) || !HaveSimilarLengths(hairpin.upperLine, *lower, n) ||
        !hairpin.IsWedgeOpen(staff))
        return std::nullopt;
    return hairpin;
}

} // namespace vx
