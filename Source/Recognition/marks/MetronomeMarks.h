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
/// gives none, and false. The box of the note loses what stands close before it, such as a word or a letter in its
/// frame.
bool ReadMetronomeMark(CLocMgrSet& set, int staff, MetronomeSigns& signs);

} // namespace vx
