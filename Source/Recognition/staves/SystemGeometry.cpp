/*
 * Predicts how far a vertical line shifts on each staff, by blending the offsets of both staff
 * ends, or from the staff's slope when neighbouring ends differ by two units or more.
 */
#include "Recognition/staves/SystemGeometry.h"

#include <cstdlib>

namespace vx {

SystemGeometry::SystemGeometry(const StaffTable& table, const StaffRange& system, int unit)
    : table(table), first(table[system.first])
{
    for (int i = system.first + 1; i < system.end; ++i)
        if (std::abs(table[i].xStart - table[i - 1].xStart) >= 2 * unit ||
            std::abs(table[i].xEnd - table[i - 1].xEnd) >= 2 * unit)
            endsLineUp = false;
}

int SystemGeometry::Shift(int staffIndex, int x) const
{
    const StaffRecord& staff = table[staffIndex];
    const int width = std::max(1, staff.xEnd - staff.xStart);
    if (!endsLineUp) {
        const int drop = staff.Last().Top() - staff.First().Top();
        // Seen at right angles: a staff 400 rows below the first, falling 10 rows over 1000
        // columns, gives -4.
        return -(StaffLinesAt(staff, x).Top() - StaffLinesAt(first, x).Top()) * drop / width;
    }
    const int fromStart = std::clamp(x - staff.xStart, 0, width);
    return ((width - fromStart) * (staff.xStart - first.xStart) + fromStart * (staff.xEnd - first.xEnd)) / width;
}

} // namespace vx
