// Slurs and ties from their apex: the arms are followed row by row, and through the staff lines that they meet.

#include "Recognition/lines/ArcStrokes.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/PedalLineTracker.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cstdlib>

namespace vx {

namespace {

// In thicknesses of a beam
constexpr double ThickestApex = 0.8;
constexpr double LeastDrop = 0.6; // of the deeper arm; what is flatter is a line

constexpr double MostThickColumns = 0.4; // of an apex
constexpr int WidestStepBack = 3;        // pixels, of an arm from one row to the next

/// Follows one arm away from the apex. Its *tip* in a row is the end of its run on the side where it is going.
class ArmTracer
{
public:
    ArmTracer(const StaffGauge& staff, int dx, int dy, bool insideStaff)
        : staff(staff), image(staff.image), dx(dx), dy(dy), insideStaff(insideStaff)
    {}

    /// Returns its end.
    CPoint Trace(CPoint from, bool isFromApex = true) const
    {
        Run previous = image.RowRunAt(from.x, from.y), anchor = previous;
        const int limit = BandLimit(from);
        CPoint end(TipOf(previous), from.y), anchorEnd = end;
        for (int y = from.y + dy;; y += dy) {
            const Run run = NextRun(end.x, y);
            if (!run.black)
                return end;
            if (IsLine(run, previous, (limit - y) * dy))
                return CrossLine(end, isFromApex ? std::optional(from.x) : std::nullopt);
            if (!HardlyMoved(run, previous) || !HardlyMoved(run, anchor))
                anchor = run, anchorEnd = {TipOf(run), y};
            else if (std::abs(y - anchorEnd.y) >= staff.beam / 2)
                return anchorEnd; // it has run into something upright
            end = {TipOf(run), y};
            previous = run;
        }
    }

private:
    int TipOf(const Run& run) const { return dx < 0 ? run.start : run.end - 1; }
    int TailOf(const Run& run) const { return dx < 0 ? run.end - 1 : run.start; }
    static bool HardlyMoved(const Run& a, const Run& b)
    {
        return std::abs(a.start - b.start) < 2 && std::abs(a.end - b.end) < 2;
    }

    /// The row just before the next staff that the arm would meet.
    int BandLimit(CPoint point) const
    {
        const int margin = staff.space / 10;
        const auto before = [&](const StaffGauge& met) {
            return dy > 0 ? met.TopAt(point.x) - margin : met.BottomAt(point.x) + margin;
        };
        if ((point.y > staff.BottomAt(point.x)) != (dy > 0))
            return before(staff);
        const std::optional<StaffGauge> next = staff.Neighbour(dy, point.x);
        return next ? before(*next) : dy > 0 ? image.Height() : 0;
    }

    /// A white one when the arm does not reach the row.
    Run NextRun(int x, int y) const
    {
        const Run run = image.RowRunAt(x, y);
        if (run.black || run.Length() == 0)
            return run;
        const int behindGap = TailOf(run) - dx;
        return std::abs(behindGap - x) <= WidestStepBack ? image.RowRunAt(behindGap, y) : run;
    }

    bool IsLine(const Run& run, const Run& previous, int rowsToStaff) const
    {
        const bool hasDoubled = run.Length() > 2 * previous.Length();
        if (insideStaff)
            return hasDoubled;
        const double thinRun = dy > 0 ? 1.5 * staff.noteWidth : staff.noteWidth;
        return (run.Length() > 3 * staff.noteWidth && rowsToStaff < staff.line) ||
               (hasDoubled && (previous.Length() < thinRun || std::abs(rowsToStaff) < 2));
    }

    /// Goes straight on from the last point before a line. Returns that point when the arm does not come out again.
    CPoint CrossLine(CPoint last, std::optional<int> apexEnd) const
    {
        const std::optional<ArcSegment> course = CourseAt(last, apexEnd);
        if (!course)
            return last;
        CPoint end = course->to;
        for (int x = end.x + dx; image.IsBlack(x, course->YAt(x)); x += dx)
            end = {x, course->YAt(x)};
        if ((end.y - course->to.y) * dy < 2 || (end.x - course->to.x) * dx < 2)
            return last;
        if (image.RowRunAt(end.x, end.y).Length() >= staff.noteWidth)
            return insideStaff ? last : end;
        return insideStaff ? end : Trace(end, false);
    }

    /// The direction in which the arm arrives in a row: from the middle of an earlier run to the middle of that row's.
    std::optional<ArcSegment> CourseAt(CPoint point, std::optional<int> apexEnd) const
    {
        const Run run = image.RowRunAt(point.x, point.y);
        for (int x = TailOf(run); (run.Middle() - x) * dx >= 0; x += dx) {
            const Run column = image.ColumnRunAt(x, point.y);
            const int y = dy > 0 ? column.start : column.end - 1;
            if (y == point.y)
                continue;
            CPoint earlier(image.RowRunAt(x, y).Middle(), y);
            if (apexEnd && (*apexEnd - earlier.x) * dx > 0 && image.IsBlack(*apexEnd, y))
                earlier.x = *apexEnd;
            return ArcSegment{earlier, {run.Middle(), point.y}};
        }
        return std::nullopt;
    }

    const StaffGauge& staff;
    const CRunLengthImage& image;
    const int dx;
    const int dy;
    const bool insideStaff;
};

/// Whether too many of the columns are thick where they cross a row. Those of a stem or a head may count more.
bool HasThickColumns(const StaffGauge& staff, int left, int right, int y, int weightOfTall)
{
    int thick = 0;
    for (int x = left; x < right; ++x)
        if (const Run run = staff.image.ColumnRunAt(x, y); run.black && run.Length() > int(ThickestApex * staff.beam))
            thick += run.Length() > 2 * staff.beam ? weightOfTall : 1;
    return thick > MostThickColumns * (right - left);
}

bool IsBeamLike(const StaffGauge& staff, const CArcheInfo& arc)
{
    const int shorterArm = std::min(arc.LeftArm(), arc.RightArm());
    if (shorterArm + arc.apexRect.Width() >= 2 * staff.noteWidth || shorterArm >= 3)
        return false;
    return HasThickColumns(staff, arc.apexRect.left, arc.apexRect.right,
                           arc.convexDown ? arc.apexRect.bottom : arc.apexRect.top, 5);
}

bool IsImplausibleInnerArc(const StaffGauge& staff, const CArcheInfo& arc)
{
    const int height = arc.innerRect.Height();
    const bool isFlat = height <= 1.2 * staff.beam || height < 2 * arc.apexRect.Height();
    if (isFlat && arc.innerRect.Width() > 10 * staff.noteWidth && !IsTieBetweenNotes(staff, arc))
        return true;
    return arc.HasSolidArms(staff);
}

/// The arc of a seed, whatever its arms turn out to be.
CArcheInfo TraceArms(const StaffGauge& staff, const CRect& seed, int dy, bool insideStaff)
{
    CArcheInfo arc;
    arc.staff = staff.index;
    arc.convexDown = dy < 0;
    arc.apexRect = ApexRect(staff, seed, dy);
    const auto endOf = [&](int dx, int x) {
        const CPoint end = ArmTracer(staff, dx, dy, insideStaff).Trace({x, seed.top});
        return (end.x - x) * dx > 0 ? end : CPoint(x, seed.top);
    };
    arc.start = endOf(-1, seed.left);
    arc.end = endOf(1, seed.right - 1);
    RefineEndsAtNoteheads(staff, seed, arc);
    arc.kind = std::abs(arc.end.y - arc.start.y) < staff.beam ? CArcheInfo::Tie : CArcheInfo::Slur;
    arc.UpdateInnerRect();
    return arc;
}

/// How far the ends lie from the row of the seed: the nearer one, and the farther one.
std::pair<int, int> DropsOf(const CArcheInfo& arc, const CRect& seed)
{
    const int dy = arc.convexDown ? -1 : 1;
    return std::minmax({(arc.start.y - seed.top) * dy, (arc.end.y - seed.top) * dy});
}

bool IsFlat(const StaffGauge& staff, const CArcheInfo& arc, const CRect& seed)
{
    return DropsOf(arc, seed).second < LeastDrop * staff.beam;
}

bool HasArms(const StaffGauge& staff, const CArcheInfo& arc, const CRect& seed)
{
    const int width = arc.end.x - arc.start.x;
    const bool isLongLine = width > staff.image.Width() / 2 && DropsOf(arc, seed).first < staff.beam;
    return !isLongLine && width - (seed.Width() - 1) >= staff.noteWidth / 2;
}

} // namespace

bool CLongSymbolRecognizer::IsThickSeed(const StaffGauge& staff, const CRect& seed)
{
    return HasThickColumns(staff, seed.left, seed.right, seed.top, 1);
}

bool CLongSymbolRecognizer::FindArc(const StaffGauge& staff, const CRect& seed, Pass pass)
{
    if (IsInTuplet(seed))
        return false;
    CRect clef = seed;
    if (staff.Holds(seed.Center()))
        return !set.clefs.HasIntersecting(clef) && TraceInnerArc(staff, seed, pass);
    clef.top -= pass == Upward ? staff.space : 0; // The round foot of a clef may hang out of its box.
    const bool isClef = set.clefs.HasIntersecting(clef) && seed.Width() < clef.Width();
    return !isClef && TraceOuterArc(staff, seed, pass);
}

bool CLongSymbolRecognizer::TraceOuterArc(const StaffGauge& staff, const CRect& seed, Pass pass)
{
    CArcheInfo arc = TraceArms(staff, seed, pass, false);
    if (IsFlat(staff, arc, seed) || !HasArms(staff, arc, seed)) { // The hooks of a pedal line have no width.
        const int bottom = std::max(seed.top, staff.space);
        return pass == Upward &&
               OfferAsPedalBracket({seed.left, bottom - staff.space, seed.right - 1, bottom}, staff.index);
    }
    arc.staff = staff.StaffForSymbol(-pass, {arc.apexRect.left, arc.apexRect.Center().y});
    if (pass == Upward && OfferAsPedalBracket(arc.innerRect, arc.staff))
        return false;
    if (MergesWithExisting(arc) || arc.IsImplausibleArc(staff) || IsBeamLike(staff, arc))
        return false;
    AddArc(arc);
    return true;
}

bool CLongSymbolRecognizer::TraceInnerArc(const StaffGauge& staff, const CRect& seed, Pass pass)
{
    const CArcheInfo arc = TraceArms(staff, seed, pass, true);
    if (IsFlat(staff, arc, seed) || !HasArms(staff, arc, seed) || JoinsInnerArc(staff, arc) ||
        IsImplausibleInnerArc(staff, arc))
        return false;
    AddArc(arc);
    return true;
}

bool CLongSymbolRecognizer::MergesWithExisting(const CArcheInfo& arc)
{
    for (CArcheInfo& existing : arcs)
        if (const CRect before = existing.apexRect; !existing.IsHairpin() && arc.AbsorbInto(existing)) {
            if (existing.apexRect != before)
                NoteApex(existing.apexRect);
            return true;
        }
    return false;
}

/// Within the staff an arc may come in pieces, each with one arm.
bool CLongSymbolRecognizer::JoinsInnerArc(const StaffGauge& staff, const CArcheInfo& arc)
{
    if (MergesWithExisting(arc))
        return true;
    if (!arc.IsOneArmed())
        return false;
    const int y = arc.apexRect.Center().y;
    const CPoint beyondApex(std::abs(arc.RightArm()) < 2 ? staff.image.RowRunAt(arc.end.x, y).end
                                                         : staff.image.RowRunAt(arc.start.x - 1, y).start - 1,
                            y);
    const auto areNear = [&](CPoint a, CPoint b) {
        return std::abs(a.y - b.y) < staff.beam && std::abs(a.x - b.x) < 1.5 * staff.noteWidth;
    };
    for (CArcheInfo& other : arcs) {
        if (other.IsHairpin())
            continue;
        if (areNear(other.start, arc.end))
            other.start = arc.start;
        else if (areNear(other.end, arc.start))
            other.end = arc.end;
        else if (other.apexRect.Contains(beyondApex)) {
            other.apexRect.UnionWith(arc.apexRect);
            NoteApex(other.apexRect);
            if (arc.start.x < other.start.x)
                other.start = arc.start;
            else
                other.end = arc.end;
        }
        else
            continue;
        other.UpdateInnerRect();
        return true;
    }
    return false;
}

/// Whether a flat shape under the notes is a part of a pedal line.
bool CLongSymbolRecognizer::OfferAsPedalBracket(const CRect& rect, int staff)
{
    if (MeetsLongPedal(rect))
        return true;
    // Below a system it may stand nearer to the next one.
    const CPoint middle = rect.Center();
    if (const StaffGauge nearest(set, staff); middle.y < nearest.TopAt(middle.x))
        if (const auto above = nearest.Neighbour(-1, middle.x);
            above && !set.SystemOfStaff(above->index).Contains(staff))
            staff = above->index;
    CPedalLineTracker tracker(set.StaffData(staff).context);
    if (!tracker.Detect(rect))
        return false;
    set.longPedals.AddPedal(staff, tracker.box, tracker.gaps, tracker.open);
    return true;
}

} // namespace vx
