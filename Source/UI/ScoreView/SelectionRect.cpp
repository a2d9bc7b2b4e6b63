#include "UI/ScoreView/SelectionRect.h"

#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"

#include <algorithm>

namespace vx {

static int64_t DistanceFrom(const SystemLine& line, CPoint point)
{
    const CRect top = line.FirstStaff()->GetRect(), bottom = line.LastStaff()->GetRect();
    const int64_t dx = std::max({top.left - point.x, point.x - top.right, 0});
    const int64_t dy = std::max({top.top - point.y, point.y - bottom.bottom, 0});
    return dx * dx + dy * dy;
}

std::pair<CPoint, CPoint> CSelectionRect::FindCorners(const SystemLine& first, const SystemLine& last) const
{
    const CPoint from = start.logical, to = end.logical;
    const bool isTurned =
        DistanceFrom(first, to) + DistanceFrom(last, from) < DistanceFrom(first, from) + DistanceFrom(last, to);
    return isTurned ? std::pair(to, from) : std::pair(from, to);
}

} // namespace vx
