#pragma once

#include <algorithm>
#include <vector>

namespace vx {

constexpr int LargestFinger = 5;

/// A page with fingerings uses most fingers several times; on any other page a few scraps look like digits.
inline bool AreFingerings(const std::vector<int>& digits)
{
    constexpr int LeastFingersInUse = 3, LeastUses = 3;
    int inUse = 0;
    for (int finger = 1; finger <= LargestFinger; ++finger)
        inUse += std::count(digits.begin(), digits.end(), finger) >= LeastUses;
    return inUse >= LeastFingersInUse;
}

} // namespace vx
