/*
 * Answers questions of position against one staff, taking its lines afresh at the column asked
 * for, so the answers follow a staff that slants or bends. The sizes are worked out once, in the
 * constructor, from the parameters of the staff.
 */
#include "Recognition/lines/StaffGauge.h"

#include "Recognition/localisation/LocMgrSet.h"

#include <cstdlib>

namespace vx {

// Members that read params, space or lineSum need those declared before them. The last value is
// two thirds of a space, rounded: 13 for a space of 20.
StaffGauge::StaffGauge(const CLocMgrSet& set, int index)
    : set(set), image(set.UnerasedImage()), params(set.StaffData(index).context), index(index), space(params.Space()),
      height(params.height), noteWidth(std::max(1, params.hollowHeadWidth.Mean())), beam(params.beamThickness.Mean()),
      lineSum(params.LineSum()), line(lineSum / params.LineCount()), thickestStroke((4 * space + 3) / 6)
{}

bool StaffGauge::Holds(CPoint point) const
{
    const StaffSegment lines = params.LinesAt(point.x);
    return lines.OuterTop() <= point.y && point.y <= lines.OuterBottom();
}

bool StaffGauge::IsOnLine(CPoint point) const
{
    const StaffSegment lines = params.LinesAt(point.x);
    return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                       [&](int y) { return std::abs(y - point.y) <= (line + 2) / 2; });
}

int StaffGauge::TouchesStaffLine(Interval span, int x) const
{
    const StaffSegment lines = params.LinesAt(x);
    const auto distance = [&](int y) { return std::max({0, span.first - y, y - span.last}); };
    const int nearest = *std::min_element(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                                          [&](int a, int b) { return distance(a) < distance(b); });
    if (distance(nearest) == 0)
        return nearest;

    // The line is not where it should be. Unless other ink is near enough to be that line, the span holds it.
    const int reach = std::max(3, (space + 2) / 5);
    // A black pixel at the expected row, or ink close to it outside the span, is taken for the
    // line itself, and the answer is -1.
    const Run gap = image.ColumnRunAt(x, nearest);
    const auto isOtherInk = [&](int y) { return distance(y) > 0 && std::abs(y - nearest) <= reach; };
    return distance(nearest) >= reach || gap.black || isOtherInk(gap.start - 1) || isOtherInk(gap.end) ? -1 : nearest;
}

bool StaffGauge::IsBesideLine(const CRect& dot) const
{
    return TouchesStaffLine({dot.top - line, dot.bottom + line}, dot.Center().x) >= 0;
}

std::optional<StaffGauge> StaffGauge::Neighbour(int direction, int x) const
{
    const auto neighbours = set.NeighboursAt(index, direction, x);
    if (neighbours.IsEmpty())
        return std::nullopt;
    return StaffGauge(set, neighbours[0]->staffIndex);
}

int StaffGauge::StaffForSymbol(int side, CPoint point) const
{
    const int fromOwn = side > 0 ? TopAt(point.x) - point.y : point.y - BottomAt(point.x);
    const std::optional<StaffGauge> other = Neighbour(-side, point.x);
    if (fromOwn <= 0 || !other)
        return index;
    // The other staff wins unless it is about four times as far: with 10 rows to the own staff, 39
    // to the other still choose the other, 40 do not.
    const int fromOther = side > 0 ? point.y - other->BottomAt(point.x) : other->TopAt(point.x) - point.y;
    return fromOther / 4 < fromOwn ? other->index : index;
}

} // namespace vx
