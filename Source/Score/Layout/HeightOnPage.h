#pragma once

#include "Score/ScoreUnits.h"

namespace vx {

/// A height on the page, counted from a staff and from its neighbours: elements of the staff may stand on those, too.
struct HeightOnPage
{
    int32_t own;
    int32_t above; ///< from the staff above
    int32_t below; ///< from the staff below

    /// Returns it counted from the staff that another height is counted from.
    int32_t LikeThat(int32_t height) const
    {
        const int32_t flag = height & HeightFlags;
        return flag == HeightFromStaffAbove ? above : flag == HeightFromStaffBelow ? below : own;
    }
    HeightOnPage Raised(int32_t by) const { return {own + by, above + by, below + by}; }
};

} // namespace vx
