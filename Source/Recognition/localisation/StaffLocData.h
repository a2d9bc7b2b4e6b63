#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

class CLocMgrSet;

/// What has been located on one staff of a page. The page's CLocMgrSet owns it.
struct StaffLocData
{
    StaffLocData(CLocMgrSet& owner, int staffIndex) : owner(owner), staffIndex(staffIndex) {}

    CLocMgrSet& owner;
    const int staffIndex;
    StaveParams context;
};

/// Whether a box meets the staff between its outer lines and its ends.
bool OverlapsStaff(const StaffLocData& staff, const XYWHRect& box);

} // namespace vx
