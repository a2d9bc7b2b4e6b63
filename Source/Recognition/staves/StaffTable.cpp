/*
 * Answers questions about the geometry of finished staves: which of them form a system, on which
 * page of an open book they lie, and where their lines run. StaffLinesAt gives the lines at a
 * column; StaffLineY, StaffStepY and NearestStaffStep then turn line numbers, half spaces and rows
 * into each other on that result.
 */
#include "Recognition/staves/StaffTable.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

std::vector<StaffRange> StaffTable::Systems() const
{
    std::vector<StaffRange> systems;
    // A staff without Below closes its system, and the last staff closes it whatever its flags
    // say.
    for (int first = 0, last = 0; last < Count(); ++last)
        if (!(staves[last].flags & StaffLink::Below) || last + 1 == Count()) {
            systems.push_back({first, last + 1});
            first = last + 1;
        }
    return systems;
}

bool StaffTable::IsBeside(const StaffRecord& staff, int x) const
{
    if (spine > 0)
        return (staff.xStart > spine) != (x > spine);
    return staff.sideGroupFlags != 0 && (x < staff.xStart || x > staff.xEnd);
}

StaffTable StaffTable::PageOfBook(bool right) const
{
    StaffTable page = *this;
    const auto isOnOther = [&](const StaffRecord& staff) { return (staff.xStart > spine) != right; };
    page.staves.erase(std::remove_if(page.staves.begin(), page.staves.end(), isOnOther), page.staves.end());
    return page;
}

CRect StaffTable::PaperOf(const StaffRecord& staff, CRect image) const
{
    if (spine > 0)
        (staff.xStart > spine ? image.left : image.right) = spine;
    return image;
}

StaffSegment StaffLinesAt(const StaffRecord& staff, int x)
{
    if (x <= staff.xStart || staff.segmentCount < 2)
        return staff.First();
    if (x >= staff.xEnd)
        return staff.Last();
    // Finds the first point at or beyond x, or the last one. Between rows 50 at column 100 and 54
    // at column 300, column 150 gets 50 + 50 * 4 / 200 = 51.
    int next = 1;
    while (next + 1 < staff.segmentCount && staff.segments[next].x < x)
        ++next;
    const StaffSegment &left = staff.segments[next - 1], &right = staff.segments[next];
    StaffSegment lines = left;
    lines.x = x;
    for (int i = 0; i < lines.lineCount && right.x != left.x; ++i)
        lines.lineY[i] += (x - left.x) * (right.lineY[i] - left.lineY[i]) / (right.x - left.x);
    return lines;
}

int StaffLineY(const StaffSegment& lines, int line)
{
    const int spaces = lines.lineCount - 1;
    if (spaces < 1)
        return lines.Top();
    const int wholeStaves = (line >= 0 ? line : line - spaces + 1) / spaces;
    return lines.lineY[line - wholeStaves * spaces] + wholeStaves * lines.Height();
}

int StaffStepY(const StaffSegment& lines, int step)
{
    if (step % 2 == 0)
        return StaffLineY(lines, step / 2);
    return (StaffLineY(lines, (step + 1) / 2) + StaffLineY(lines, (step - 1) / 2)) / 2;
}

int NearestStaffStep(const StaffSegment& lines, int y)
{
    const int space = StaffLineY(lines, 1) - lines.Top();
    if (space <= 0)
        return 0;
    // Only the three steps around the row are compared. With the top line at 100 and spaces of 10,
    // row 127 starts at step 4 and ends at step 5, whose row is 125.
    const int wholeSpaces = std::abs(y - lines.Top()) / space;
    const int first = y < lines.Top() ? -2 * wholeSpaces - 2 : 2 * wholeSpaces;
    int nearest = first;
    for (int step = first + 1; step <= first + 2; ++step)
        if (std::abs(StaffStepY(lines, step) - y) < std::abs(StaffStepY(lines, nearest) - y))
            nearest = step;
    return nearest;
}

} // namespace vx
