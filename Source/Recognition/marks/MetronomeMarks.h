#pragma once

#include "Recognition/page/RectGeometry.h"

namespace vx {

class CLocMgrSet;

struct MetronomeSigns
{
    CRect note; ///< with its dots
    CRect number;
};

/// Takes a note with an equals sign and a number above a system as the tempo that they give. What cannot be read whole
/// gives none, and false.
bool ReadMetronomeMark(CLocMgrSet& set, int staff, const MetronomeSigns& signs);

} // namespace vx
