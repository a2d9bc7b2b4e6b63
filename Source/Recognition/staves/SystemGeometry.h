#pragma once

#include "Recognition/staves/StaffTable.h"

namespace vx {

/// Where a line that crosses a whole system meets each of its staves. On a page that lies askew or is warped it does
/// not keep to one column: it follows the ends of the staves where those line up, and else their slope.
class SystemGeometry
{
public:
    SystemGeometry(const StaffTable& table, const StaffRange& system, int unit);

    /// How far right of its place on the first staff the line meets another one, near a column.
    int Shift(int staff, int x) const;

private:
    const StaffTable& table;
    const StaffRecord& first;
    bool endsLineUp = true;
};

} // namespace vx
