/*
 * Builds a tuplet up from the halves of its bracket and its number, and hands it to the score. The
 * setters of the halves keep the total rectangle, from which the tests and the search for the
 * number start. A lone half becomes whole in one of two ways: a half that was found by itself is
 * joined to it, or its rows are followed to the other one. Both need a number in the gap and leave
 * the tuplet as it was when there is none.
 */
#include "Recognition/lines/Tuplet.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinLines.h"
#include "Recognition/lines/TupletNotes.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cstdlib>

namespace vx {

namespace {

constexpr int NearTuplet = 10;                       // pixels
constexpr int WidestGap = 3, FarthestOtherHalf = 10; // widths of a head

/// Whether a number stands about in the middle of its gap, by the room to its left and to its right.
bool IsCentred(int left, int right, int noteWidth)
{
    // With no room on one side the ratio below would ask for none on the other, so a number that
    // touches one half passes if the other side has at most two heads of room.
    if (std::min(left, right) == 0)
        return std::max(left, right) <= 2 * noteWidth;
    // Room of 10 and 50 pixels passes, 10 and 51 does not.
    return std::abs(left - right) <= 5 * std::min(std::abs(left), std::abs(right));
}

} // namespace

void CTuplet::SetLeftPart(const CRect& rect)
{
    leftPart = rect;
    total = total.IsEmpty() ? rect : BoundsOf(total, rect);
    // The bounds can only grow, so the edge is set outright: a new left part that starts further
    // right takes the edge with it.
    total.left = rect.left;
}

void CTuplet::SetRightPart(const CRect& rect)
{
    rightPart = rect;
    total = total.IsEmpty() ? rect : BoundsOf(total, rect);
    total.right = rect.right;
}

void CTuplet::SetNumber(const LocatedNumber& found, Kind newKind)
{
    number = found.value;
    numberRect = found.rect;
    kind = newKind;
}

bool CTuplet::Intersects(const CRect& rect) const { return RectsMeet(total, rect); }

bool CTuplet::ContainsNear(const CRect& rect) const
{
    CRect around = total;
    around.Grow(NearTuplet, NearTuplet);
    return HasBothParts() && Encloses(around, rect);
}

bool CTuplet::NumberCovers(const CRect& rect) const
{
    return PerMille(RectIntersectionArea(numberRect, rect), rect.Width() * rect.Height()) >= 650;
}

CRect CTuplet::GapRect(int width) const
{
    if (total.IsEmpty() || (!HasBothParts() && width <= 0))
        return {};
    const int left = leftPart.IsEmpty() ? rightPart.left - width : leftPart.right + 1;
    // The box lies across the outer edge, one height to either side: a bracket above its notes
    // with rows 100 to 120 gives 80 to 120.
    const int y = side < 0 ? total.top : total.bottom;
    return {left, y - total.Height(), rightPart.IsEmpty() ? left + width : rightPart.left, y + total.Height()};
}

bool CTuplet::JoinHalves(const CTuplet& other, const StaffGauge& gauge)
{
    const bool otherIsLeft = other.total.Center().x < total.Center().x;
    const CTuplet &left = otherIsLeft ? other : *this, &right = otherIsLeft ? *this : other;
    if (side != other.side || !left.rightPart.IsEmpty() || !right.leftPart.IsEmpty() ||
        std::abs(total.Center().y - other.total.Center().y) >= 2 * gauge.beam ||
        right.total.left - left.total.right >= WidestGap * gauge.noteWidth ||
        HoldsBarline(gauge, {left.total.left, right.total.right}))
        return false;

    // Filled in on a copy, so that a gap without a number leaves this half untouched for the next
    // candidate.
    CTuplet whole = *this;
    if (otherIsLeft)
        whole.SetLeftPart(other.leftPart);
    else
        whole.SetRightPart(other.rightPart);
    // Halves that were found beside a number know it.
    std::optional<LocatedNumber> found = other.kind == Bracket && kind == Bracket && other.numberRect == numberRect
                                             ? LocatedNumber{number, numberRect}
                                             : ReadTupletNumber(gauge, whole.GapRect(0));
    if (!found)
        found = FindUnreadThree(StaffGauge(gauge.set, staff), whole.GapRect(0), {whole.total.left, whole.total.right});
    if (!found)
        return false;
    *this = whole;
    SetNumber(*found, Bracket);
    return true;
}

void CTuplet::CompleteFromOneSide(const StaffGauge& gauge)
{
    const int dx = rightPart.IsEmpty() ? 1 : -1;
    const CRect half = dx > 0 ? leftPart : rightPart;
    const int edge = dx > 0 ? half.right : half.left;
    const auto nextLongRun = [&](int y) {
        // Goes from run to run, away from the half. An empty run has to end the walk, since x
        // would not move on from it.
        for (int x = edge + dx; std::abs(x - edge) <= FarthestOtherHalf * gauge.noteWidth;) {
            const Run run = gauge.image.RowRunAt(x, y);
            if (run.Length() == 0 || (run.black && run.Length() > gauge.noteWidth))
                return run;
            x = dx > 0 ? run.end : run.start - 1;
        }
        return Run();
    };
    for (int y = half.top; y <= half.bottom; ++y) {
        const Run run = nextLongRun(y);
        if (!run.black)
            continue;
        const ArcSegment line = ExtendBracketLine(gauge, {run.start, y, run.end, y});
        const Span gap = dx > 0 ? Span{edge, line.from.x - 1} : Span{line.to.x, edge};
        if (HoldsBarline(gauge, {std::min(half.left, line.from.x), std::max(half.right, line.to.x)}))
            continue;
        const std::optional<LocatedNumber> found = ReadTupletNumber(gauge, GapRect(gap.Length()));
        if (!found)
            continue;
        // A number out of the middle ends the whole search, while a row without a line or a
        // number, or with a barline, just leads to the next row.
        if (!IsCentred(found->rect.left - gap.first, gap.end - found->rect.right, gauge.noteWidth))
            return;
        if (dx > 0)
            SetRightPart({gap.end, half.top, line.to.x, half.bottom});
        else
            SetLeftPart({line.from.x, half.top, gap.first, half.bottom});
        SetNumber(*found, Bracket);
        return;
    }
}

void CTuplet::Emit(CScoreBuilder& builder, int cursor, bool doubtful) const
{
    // Below the notes top and bottom change places, so that the first of them is the outer edge on
    // both sides.
    const CRect rect = side < 0 ? total : CRect(total.left, total.bottom, total.right, total.top);
    if (builder.SetCursorToStaff(cursor, staff))
        builder.AddTuplet(cursor, rect, {number, kind == Bracket, doubtful});
}

} // namespace vx
