#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

/// A tie or a slur on the page.
struct RecogArc
{
    CPoint start; ///< its left end
    CPoint end;
    CRect apexRect;  ///< the piece of its stroke where it is level
    CRect innerRect; ///< between its ends and its apex
    bool convexDown = false;
};

/// Where a line on the page has no hook, so that it may come from the system before or go on in the next one.
struct HooklessEnds
{
    bool left = false, right = false;
};

} // namespace vx
