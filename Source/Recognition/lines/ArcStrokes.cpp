/*
 * Grows strokes of ink from column to column and matches them with the note heads of a staff, to
 * find how thick an arc is at its apex and where its arms really end. RefineEndsAtNoteheads picks
 * a pair of heads, collects the strokes beside both and moves the ends onto two strokes that fit
 * together. It needs the ends and the direction of the arc to be set, and leaves the inner box for
 * the caller to update. IsTieBetweenNotes runs the same search for heads with a test of distance.
 */
#include "Recognition/lines/ArcStrokes.h"

#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <climits>

namespace vx {

namespace {

struct HeadPair
{
    CRect left;
    CRect right;
};

int SquaredDistanceTo(const CRect& head, CPoint point)
{
    const int dx = head.Center().x - point.x, dy = head.Center().y - point.y;
    return dx * dx + dy * dy;
}

/// Of the pairs of heads at one position that the test lets through, the one that is nearest to the ends of the arc.
template <class Test>
std::optional<HeadPair> NearestHeadPair(const StaffGauge& staff, const CArcheInfo& arc, Test test)
{
    struct Head
    {
        const CLocStem* stem;
        const CLocNote* note;
    };
    std::vector<Head> lefts, rights;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
        for (const CLocNote& note : stem.notes) {
            // The two tests are independent, so one head may enter both lists; the demand for
            // different stems below keeps it from being paired with itself.
            if (test(note.headRect, arc.start))
                lefts.push_back({&stem, &note});
            if (test(note.headRect, arc.end))
                rights.push_back({&stem, &note});
        }

    std::optional<HeadPair> best;
    int least = INT_MAX;
    for (const Head& left : lefts)
        for (const Head& right : rights) {
            const HeadPair pair{left.note->headRect, right.note->headRect};
            const int distance = SquaredDistanceTo(pair.left, arc.start) + SquaredDistanceTo(pair.right, arc.end);
            // Heads of one chord share a stem, so no arc joins them. Of pairs at equal distance
            // the first one found stays.
            if (left.stem != right.stem && left.note->position == right.note->position &&
                pair.left.left < pair.right.left && distance < least)
                best = pair, least = distance;
        }
    return best;
}

/// A piece of an arc from its end beside a head to where it meets a staff line or something thick.
struct EndStroke
{
    Interval Rows() const { return {std::min(outer.first, inner.first), std::max(outer.last, inner.last)}; }
    /// Whether the arm runs that way towards its end.
    bool Goes(int dy) const
    {
        // A level stroke, with the same rows at both ends, counts as going down but not as going
        // up.
        return dy > 0 ? outer.first >= inner.first || outer.last >= inner.last
                      : outer.first < inner.first && outer.last < inner.last;
    }

    int x = 0; ///< of the outer end
    Interval outer;
    Interval inner;
};

/// In the box beside a head, on its side dx, where the arc is expected.
std::vector<EndStroke> StrokesBeside(const StaffGauge& staff, const CRect& head, int dx, int dy)
{
    const int reach = (3 * staff.space + 1) / 2;
    const CPoint centre = head.Center();
    // The arms come to the head in the direction dy, so the box lies on the opposite side of its
    // centre: above it when they go down. With a space of 15 it reaches 46 / 2 = 23 pixels beyond
    // the edge of the head.
    CRect box(centre, centre + CSize(dx * (reach + head.Width() / 2), -dy * (reach + head.Height() / 2)));
    box.Normalize();

    std::vector<EndStroke> strokes;
    std::vector<std::vector<Interval>> visited(box.Width() + 1); // by the distance from the head's centre
    for (int distance = 0; distance <= box.Width(); ++distance) {
        const int x = centre.x + distance * dx;
        staff.image.ForEachBlackRunOfColumn(x, box.top, box.bottom, [&](const Run& run) {
            const auto overlaps = [&](Interval rows) { return rows.first < run.end && run.start <= rows.last; };
            // Ink that an earlier stroke has passed through would yield that stroke again from a
            // later column, so it is skipped, as is a run that sticks out of the box.
            if (run.start < box.top || run.end > box.bottom ||
                std::any_of(visited[distance].begin(), visited[distance].end(), overlaps))
                return;
            GrowingStroke stroke(staff.image, x, {run.start, run.end - 1}, dx);
            do {
                if (const size_t reached = (stroke.x - centre.x) * dx; reached < visited.size())
                    visited[reached].push_back(stroke.Rows());
                // A stroke that is thick or on a line in its very first column is dropped, and so
                // is one that ends before it meets either.
                if (stroke.Thickness() >= staff.thickestStroke || staff.TouchesStaffLine(stroke.Rows(), stroke.x) >= 0)
                    return stroke.x != x ? strokes.push_back({x, {run.start, run.end - 1}, stroke.Rows()}) : void();
            } while (stroke.Step());
        });
    }
    return strokes;
}

/// Moves an end of the arc to the outer end of the stroke, if ink leads from there to it.
void MoveEndOnto(const StaffGauge& staff, const EndStroke& stroke, int dx, int dy, CPoint& end)
{
    const CPoint tip(stroke.x, dy > 0 ? stroke.outer.last : stroke.outer.first);
    // The end may move only outwards and further along dy; any other tip would shorten the arc.
    if ((end.x - tip.x) * dx < 0 || (tip.y - end.y) * dy < 0)
        return;
    const XYWHRect between{std::min(tip.x, end.x), std::min(tip.y, end.y), std::abs(end.x - tip.x) + 1,
                           std::abs(end.y - tip.y) + 1};
    // With dy = 1, a left end at (100, 50) and a tip at (90, 56), the ink must lead from column 90
    // to column 100 within rows 50 to 56, and cover row 50 when it arrives.
    GrowingStroke ink(staff.image, stroke.x, stroke.outer, dx);
    while (ink.x != end.x)
        if (!ink.Step(between))
            return;
    if (ink.Holds(end.y))
        end = tip;
}

} // namespace

bool GrowingStroke::Step(const XYWHRect& clip)
{
    // The new runs are gathered in the spare list, so that a failed step leaves at least one run
    // in place; Rows and Thickness depend on that.
    next.clear();
    image.ColumnRunList(runs, x + dx, RunKind::Black, next, clip, true);
    if (next.empty())
        return false;
    runs.swap(next);
    x += dx;
    return true;
}

void GrowingStroke::KeepOnlyOuterRun(int dy) { runs = {dy > 0 ? runs.back() : runs.front()}; }

bool GrowingStroke::Holds(int y) const
{
    return std::any_of(runs.begin(), runs.end(), [y](Interval run) { return run.first <= y && y <= run.last; });
}

CRect ApexRect(const StaffGauge& staff, const CRect& seed, int dy)
{
    CRect apex = seed;
    // From either side, the first column whose run is thinner than a beam decides; thicker ones,
    // such as those of a crossing stem, are passed over. Without a thin column the seed is
    // returned as it is.
    for (const int dx : {1, -1})
        for (int x = dx > 0 ? seed.left : seed.right - 1; seed.left <= x && x < seed.right; x += dx)
            if (const Run run = staff.image.ColumnRunAt(x, seed.top); run.black && run.Length() < staff.beam) {
                if (dy > 0)
                    apex.bottom = std::max(apex.bottom, run.end);
                else
                    apex.top = std::min(apex.top, run.start);
                break;
            }
    return apex;
}

void RefineEndsAtNoteheads(const StaffGauge& staff, const CRect& seed, CArcheInfo& arc)
{
    const int dy = arc.convexDown ? -1 : 1, width = arc.end.x - arc.start.x;
    const int farthest = dy > 0 ? std::max(arc.start.y, arc.end.y) : std::min(arc.start.y, arc.end.y);
    // For ends at (100, 50) and (160, 54) with dy = 1 and a space of 10, this spans columns 40 to
    // 220 and reaches down to row 54 + 30 = 84.
    CRect searched(arc.start.x - width, seed.top, arc.end.x + width + 1, farthest + dy * 3 * staff.space);
    searched.Normalize();
    const std::optional<HeadPair> heads =
        NearestHeadPair(staff, arc, [&](const CRect& head, CPoint) { return searched.Contains(head.Center()); });
    if (!heads || seed.left < heads->left.left || seed.right > heads->right.right)
        return;

    const std::vector<EndStroke> rights = StrokesBeside(staff, heads->right, -1, dy);
    // The first two strokes whose rows overlap or directly adjoin are taken as the two sides of
    // one arc. Its ends are then moved independently, so one may stay where it was.
    for (const EndStroke& left : StrokesBeside(staff, heads->left, 1, dy))
        for (const EndStroke& right : rights)
            if (left.Goes(dy) && right.Goes(dy) && left.Rows().first <= right.Rows().last + 1 &&
                right.Rows().first <= left.Rows().last + 1) {
                MoveEndOnto(staff, left, 1, dy, arc.start);
                MoveEndOnto(staff, right, -1, dy, arc.end);
                return;
            }
}

bool IsTieBetweenNotes(const StaffGauge& staff, const CArcheInfo& arc)
{
    const auto isNear = [&](const CRect& head, CPoint end) {
        // The limit is about 2.8 spaces for both ends together: with a space of 10 the sum of the
        // squares may be 800, so one end may be 28 pixels off if the other is exact.
        return SquaredDistanceTo(head, end) <= 8 * staff.space * staff.space;
    };
    return NearestHeadPair(staff, arc, isNear).has_value();
}

} // namespace vx
