#pragma once

#include <algorithm>
#include <vector>

namespace vx {

/// A page with fingerings uses most fingers several times; on any other page a few scraps look like digits.
inline bool AreFingerings(const std::vector<int>& digits)
{
    constexpr int Fingers = 5, LeastFingersInUse = 3, LeastUses = 3;
    int inUse = 0;
    for (int finger = 1; finger <= Fingers; ++finger)
        inUse += std::count(digits.begin(), digits.end(), finger) >= LeastUses;
    return inUse >= LeastFingersInUse;
}

} // namespace vx
