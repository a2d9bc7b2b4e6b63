#pragma once

#include "Recognition/XYWHRect.h"

#include <vector>

namespace vx {

class CLocMgrSet;

struct FoundTimeSignature
{
    XYWHRect box;
    int numerator = 0;   ///< 0 for the signs of common time and cut time
    int denominator = 0; ///< for those signs, 4 and 2
};

/// Everything on a staff that the networks read as a time signature. They are asked only where ink fills all spaces
/// above each other, as two numbers do, or just the middle two, as the back of a C does.
std::vector<FoundTimeSignature> FindTimeSignaturesOnStaff(const CLocMgrSet& set, int staff);

} // namespace vx
