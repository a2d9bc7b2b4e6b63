/*
 * Finds the two lines of music at which the corners of a rubber band lie, and puts them in musical
 * order. For each corner the line with the smallest sum of horizontal and vertical distance wins.
 * The set must hold at least one line.
 */
#include "UI/ScoreView/SelectionRect.h"

#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/System.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vx {

namespace {

int64_t DistanceToRange(int64_t value, int64_t low, int64_t high)
{
    // Zero inside the range. For 10 to 20, a value of 4 gives 6, 15 gives 0 and 23 gives 3.
    return std::max({low - value, value - high, int64_t{0}});
}

int64_t DistanceAbove(const SystemLine& line, CPoint point)
{
    return DistanceToRange(point.y, line.FirstStaff()->GetRect().top, line.LastStaff()->GetRect().bottom);
}

/// From all these lines that are on the same page: one may begin further in than the others.
int64_t DistanceBeside(const std::set<const SystemLine*>& lines, const SystemLine& line, CPoint point)
{
    // The line itself is in the set, so this start value is always replaced before the caller adds
    // to it.
    int64_t least = std::numeric_limits<int64_t>::max();
    for (const SystemLine* other : lines) {
        const CRect& rect = other->FirstStaff()->GetRect();
        if (&other->GetPage() == &line.GetPage())
            least = std::min(least, DistanceToRange(point.x, rect.left, rect.right));
    }
    return least;
}

} // namespace

std::pair<LineCorner, LineCorner> CSelectionRect::FindCorners(const std::set<const SystemLine*>& lines) const
{
    const auto findLine = [&](CPoint corner) {
        const auto distance = [&](const SystemLine* line) {
            return DistanceBeside(lines, *line, corner) + DistanceAbove(*line, corner);
        };
        return LineCorner{*std::min_element(lines.begin(), lines.end(),
                                            [&](const SystemLine* a, const SystemLine* b) {
                                                // At equal distance the earlier bar wins; otherwise
                                                // the order of pointers in the set would decide.
                                                return std::pair(distance(a), a->FirstBar().GetIndex()) <
                                                       std::pair(distance(b), b->FirstBar().GetIndex());
                                            }),
                          corner};
    };
    // On one line the bars are equal, and the corner further left comes first.
    const auto place = [](const LineCorner& at) { return std::pair(at.line->FirstBar().GetIndex(), at.corner.x); };
    const LineCorner from = findLine(start.logical), to = findLine(end.logical);
    return place(to) < place(from) ? std::pair(to, from) : std::pair(from, to);
}

} // namespace vx
