#pragma once

#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {

/// Returns the measure that holds the staff above or below for notes of this one: that of the next ordinary staff, as
/// an ossia in between may come and go. Only from an ossia it is the very next one. The step says which way to look,
/// as `&CMeasure::GetPrevStaffMeasure`.
inline CMeasure* FindNeighbourForNotes(const CMeasure& measure, CMeasure* (CMeasure::*step)() const)
{
    CMeasure* other = (measure.*step)();
    while (other != nullptr && other->GetStaff().IsOssia() && !measure.GetStaff().IsOssia())
        other = (other->*step)();
    return other;
}

/// Looks at all measures of other staves that can have notes on the staff of this one.
template <class Look>
void ForEachNeighbourWithNotesOn(const CMeasure& measure, const Look& look)
{
    for (const auto step : {&CMeasure::GetPrevStaffMeasure, &CMeasure::GetNextStaffMeasure}) {
        CMeasure* other = (measure.*step)();
        for (; other != nullptr && other->GetStaff().IsOssia(); other = (other->*step)())
            look(*other);
        if (other != nullptr)
            look(*other);
    }
}

} // namespace vx
