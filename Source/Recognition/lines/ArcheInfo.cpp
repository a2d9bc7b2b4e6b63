/*
 * Holds the geometry of arcs and hairpins, and the tests that decide whether a traced shape is
 * kept, merged with another or passed on to the score. An arc is an apex box with an arm to its
 * start and another to its end; a hairpin is a box with an upper and a lower line, whose opening
 * is measured from column to column. The inner box is derived from the ends and the apex, so
 * UpdateInnerRect must follow a change to them before IsImplausibleArc or AbsorbInto reads it.
 * HandOver gives the shape to the builder and marks it as handled.
 */
#include "Recognition/lines/ArcheInfo.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Resources/SymbolCommands.h"

#include <cmath>

namespace vx {

namespace {

// An arc with one arm: what that must drop for each column
constexpr double LeastDropOfShortArm = 0.75, LeastDropOfArm = 0.4;
constexpr double MostInkAroundArms = 0.9; // of their boxes

// An arc that goes on from another, in heights of that one's apex
constexpr double MostStepOfContinuation = 0.2, MostGapOfContinuation = 0.3;

/// Shares of a hairpin's width
struct WedgeLimits
{
    double mostFaulty;  ///< columns that are filled, or lack a line
    double mostPastTip; ///< columns beyond the place where its lines meet
};
// A crescendo may have more faulty columns than a decrescendo, but its lines must meet closer to
// the tip.
constexpr WedgeLimits CrescendoLimits{0.45, 0.25}, DecrescendoLimits{0.25, 0.35};

int AreaOf(const CRect& rect) { return rect.Width() * rect.Height(); }

} // namespace

int ArcSegment::YAt(int x) const
{
    // Columns outside the segment are extrapolated, and a vertical one yields its end. The offset
    // from that end is cut towards zero: from (0, 0) to (10, 5), column 5 gives 5 - 2 = 3.
    return from.x == to.x ? to.y : to.y + int(double(from.y - to.y) / (from.x - to.x) * (x - to.x));
}

double ArcSegment::Length() const { return std::hypot(to.x - from.x, to.y - from.y); }

// Arcs

bool CArcheInfo::IsOneArmed() const { return std::abs(LeftArm()) < 2 || std::abs(RightArm()) < 2; }

void CArcheInfo::UpdateInnerRect()
{
    // The box goes from the outer edge of the apex to the end that lies farther from it, so the
    // nearer end falls inside.
    innerRect = convexDown ? CRect(start.x, std::min(start.y, end.y), end.x, apexRect.bottom)
                           : CRect(start.x, apexRect.top, end.x, std::max(start.y, end.y));
}

int CArcheInfo::YAt(int x) const
{
    const int apex = convexDown ? apexRect.bottom : apexRect.top;
    const auto onArm = [&](CPoint end, int from) { // which bends more and more
        // The share is squared, which makes the arm a parabola that leaves the apex level. With
        // the apex at row 40 from column 100 and the start at (80, 60), column 90 has the share
        // 0.5 and lies at 40 + 20 / 4 = 45.
        const double share = from != end.x ? double(x - from) / (end.x - from) : 1;
        return apex + int(std::lround((end.y - apex) * share * share));
    };
    return x < apexRect.left ? onArm(start, apexRect.left) : x > apexRect.right ? onArm(end, apexRect.right) : apex;
}

bool CArcheInfo::IsImplausibleArc(const StaffGauge& gauge) const
{
    const int n = gauge.noteWidth;
    if (innerRect.Width() > 10 * n && innerRect.Height() <= 1.2 * gauge.beam)
        return true;

    // The distances to the two edges of the apex, the smaller one first. The tests below use
    // whichever is stricter for them.
    const auto fromApex = [&](CPoint point) {
        return std::minmax({std::abs(point.y - apexRect.top), std::abs(point.y - apexRect.bottom)});
    };
    if (LeftArm() < 1 || RightArm() < 1) {
        // With one arm missing, the other must clearly bend. If a head is 20 wide, an arm of 10
        // columns has to drop 8 rows and one of 40 columns 16. If both are missing, the span is
        // below 1 and the arc is rejected.
        const int span = LeftArm() < 1 ? RightArm() : LeftArm(), drop = fromApex(LeftArm() < 1 ? end : start).first;
        if (span < 1 || drop < span * (span < n ? LeastDropOfShortArm : LeastDropOfArm))
            return true;
    }
    const auto isLongAndFlat = [&](int arm, CPoint point) {
        return arm > 2 * n && fromApex(point).second < gauge.beam;
    };
    if (isLongAndFlat(LeftArm(), start) || isLongAndFlat(RightArm(), end))
        return true;
    if (apexRect.Width() > 3 * n && LeftArm() + RightArm() < n)
        return true;
    CRect apex = apexRect;
    return gauge.set.GuitarSymbolAt(apex) || HasSolidArms(gauge);
}

bool CArcheInfo::HasSolidArms(const StaffGauge& gauge) const
{
    // Arms that together are as wide as the apex are enough of an arc, whatever ink surrounds
    // them.
    if (LeftArm() + RightArm() >= apexRect.Width())
        return false;
    const auto density = [&](int left, int right, int y) {
        const CRect box(left, std::min(y, apexRect.top), right, std::max(y, apexRect.bottom));
        // An empty box, as a missing arm leaves it, counts as full; the box of the other arm must
        // then be more than 0.8 black for the mean to exceed 0.9.
        return box.IsEmpty() ? 1. : double(gauge.image.BlackCount(box)) / AreaOf(box);
    };
    return (density(start.x, apexRect.left, start.y) + density(apexRect.right, end.x, end.y)) / 2 > MostInkAroundArms;
}

// True means that the caller must not add this arc as well: the existing one already stands for
// both, unchanged, replaced or extended.
bool CArcheInfo::AbsorbInto(CArcheInfo& existing) const
{
    const int shared = RectIntersectionArea(innerRect, existing.innerRect);
    if (shared == 0)
        return false;
    // This comes before the test of the existing arc, so when both have one arm the existing one
    // stays.
    if (start == existing.start || end == existing.end || IsOneArmed())
        return true;
    if (existing.IsOneArmed())
        return existing = *this, true;
    // Two arcs that bend opposite ways and share more than half of the smaller box cannot both be
    // real; the larger one is kept.
    if (convexDown != existing.convexDown && 2 * shared > std::min(AreaOf(innerRect), AreaOf(existing.innerRect))) {
        if (AreaOf(innerRect) > AreaOf(existing.innerRect))
            existing = *this;
        return true;
    }

    // What is left may be the next piece of the same arc. For an apex 10 high, the centres may
    // differ by 1 row and the gap between the apexes may be 1 or 2 columns; apexes that touch or
    // overlap are not joined.
    const int height = existing.apexRect.Height();
    if (std::abs(existing.apexRect.Center().y - apexRect.Center().y) >= MostStepOfContinuation * height)
        return false;
    const auto isSmall = [&](int gap) { return 0 < gap && gap < MostGapOfContinuation * height; };
    if (isSmall(apexRect.left - existing.apexRect.right))
        existing.apexRect.right = apexRect.right, existing.end = end;
    else if (isSmall(existing.apexRect.left - apexRect.right))
        existing.apexRect.left = apexRect.left, existing.start = start;
    else
        return false;
    existing.UpdateInnerRect();
    return true;
}

// Hairpins

bool CArcheInfo::IsBetweenStaffMisplaced(const StaffGauge& gauge)
{
    const CPoint centre = apexRect.Center();
    const int margin = gauge.space / 10;
    const bool isBelow = gauge.BottomAt(centre.x) < apexRect.bottom;
    const std::optional<StaffGauge> other = gauge.Neighbour(isBelow ? 1 : -1, centre.x);
    const StaffGauge *above = &gauge, *below = other ? &*other : nullptr;
    if (!isBelow)
        std::swap(above, below);

    // Without a staff on one side, the edge of the page is the limit there.
    const int ceiling = above != nullptr ? above->BottomAt(centre.x) + margin : -1;
    const int floor = below != nullptr ? below->TopAt(centre.x) - margin : gauge.image.Height();
    if (apexRect.top <= ceiling || apexRect.bottom >= floor)
        return true;
    // Besides answering, this assigns the hairpin to its staff; when it is misplaced, the old
    // staff stays.
    staff = other ? StaffOfDynamic(gauge.set, apexRect)->staffIndex : gauge.index;
    return false;
}

bool CArcheInfo::IsWedgeOpen(const StaffGauge& gauge) const
{
    if (apexRect.IsEmpty())
        return false;
    const bool opensRight = kind == Crescendo;
    const int mouth = opensRight ? apexRect.right : apexRect.left, tip = opensRight ? apexRect.left : apexRect.right;
    const int step = opensRight ? -1 : 1, n = gauge.noteWidth;
    // Turns negative beyond the point where the lines cross.
    const auto opening = [&](int x) { return lowerLine.YAt(x) - upperLine.YAt(x); };

    int filledRun = 0, missingRun = 0, faulty = 0, x = mouth;
    for (bool seenOpen = false; x != tip + step; x += step) {
        const int top = upperLine.YAt(x), bottom = lowerLine.YAt(x);
        const Run inside = gauge.image.ColumnRunAt(x, (top + bottom) / 2);
        // Ink in the middle is expected here and must not count as a fault. An open column has to
        // come first, or a solid shape would pass.
        if (inside.black && seenOpen && apexRect.Width() > 3 * n && 3 * opening(x) <= 2 * gauge.beam)
            break; // near the tip the lines have run together
        if (inside.black)
            ++faulty, ++filledRun, missingRun = 0;
        else if (filledRun = 0; inside.start < top - gauge.beam / 2 || inside.end > bottom + gauge.beam / 2)
            ++faulty, ++missingRun;
        else
            seenOpen = true;
        if (filledRun > n || missingRun > n)
            return false;
    }
    const WedgeLimits& limits = opensRight ? CrescendoLimits : DecrescendoLimits;
    // Measured against the columns walked so far, not the whole width: after 100 columns a
    // crescendo may have 45 faulty ones.
    if (faulty > limits.mostFaulty * std::abs(x - mouth))
        return false;
    // Goes on by the lines alone to where they meet. A crescendo 80 wide may have at most 20
    // columns left from there to its tip.
    while ((tip - x) * step > 0 && opening(x) >= 1)
        x += step;
    return (tip - x) * step <= limits.mostPastTip * apexRect.Width();
}

bool CArcheInfo::IsOpenAtTip() const
{
    constexpr int LeastOpening = 4; // the part of its mouth
    const int left = lowerLine.YAt(apexRect.left) - upperLine.YAt(apexRect.left),
              right = lowerLine.YAt(apexRect.right) - upperLine.YAt(apexRect.right);
    // With a mouth of 20 rows, a tip of 5 is still closed (4 * 5 = 20) and one of 6 is open.
    return kind == Crescendo ? LeastOpening * left > right : LeastOpening * right > left;
}

void CArcheInfo::HandOver(CScoreBuilder& builder, int cursor, bool allowSlur,
                          const std::vector<const RecogArc*>& rivals)
{
    if (!builder.SetCursorToStaff(cursor, staff))
        return;
    if (IsHairpin()) {
        builder.AddHairpin(cursor, apexRect, kind == Crescendo, IsOpenAtTip());
        handled = true;
    }
    else if (const uint32_t made = builder.AddTieOrSlur(cursor, *this, allowSlur, rivals)) {
        // The builder has the last word on tie or slur, and the kind follows what it made. If it
        // returns 0, the arc stays unhandled.
        kind = made == commands::PaletteTie ? Tie : Slur;
        handled = true;
    }
}

} // namespace vx
