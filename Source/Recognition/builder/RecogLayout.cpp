#include "Recognition/builder/RecogLayout.h"

#include "Score/ScoreUnits.h"

namespace vx {

int RecogStaff::VerticalPosition(int y) const
{
    constexpr int MiddleLine = (ReferenceStep + 4) * HeightOfStep, LineDistance = 2 * HeightOfStep;
    const int above = (rect.top + rect.bottom) / 2 - y;
    // The rectangle of a staff with few lines is higher than they are, so only their spacing can tell.
    if (lineCount < 4)
        return MiddleLine + above * LineDistance / std::max(lineSpacing, 1);
    return MiddleLine + int(double((lineCount - 1) * LineDistance) / std::max(rect.Height(), 1) * above);
}

void RecogSystem::Insert(size_t index, const RecogStaff& staff)
{
    const CRect& more = staff.rect;
    rect = staves.empty() ? more
                          : CRect(std::min(rect.left, more.left), std::min(rect.top, more.top),
                                  std::max(rect.right, more.right), std::max(rect.bottom, more.bottom));
    staves.insert(staves.begin() + index, staff);
}

} // namespace vx
