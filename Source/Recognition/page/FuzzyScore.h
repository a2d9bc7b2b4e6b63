#pragma once

#include <initializer_list>

namespace vx {

/// One measurement of a shape, and what it should be: it counts fully between the two core values, not at all outside
/// the two support values, and in part between them.
struct FuzzyCriterion
{
    double weight = 0;
    double supportLow = 0;
    double supportHigh = 0;
    double coreLow = 0;
    double coreHigh = 0;
    double value = 0;

    double Membership() const;
};

/// The weighted mean of the memberships, from 0 to 1; 0 when nothing has any weight.
double FuzzyScore(std::initializer_list<FuzzyCriterion> criteria);

} // namespace vx
