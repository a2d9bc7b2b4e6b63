/*
 * Rates measurements by trapezoids of membership and averages them by weight.
 */
#include "Recognition/page/FuzzyScore.h"

namespace vx {

namespace {

constexpr double NextToNothing = 0.00001;

// A ramp of almost no width would make the quotient meaningless, so it counts half.
double PartOfRamp(double part, double ramp) { return ramp < NextToNothing ? 0.5 : part / ramp; }

} // namespace

double FuzzyCriterion::Membership() const
{
    // Negated so that a value that is not a number also gets 0.
    if (!(value >= supportLow && value <= supportHigh))
        return 0;
    // With support from 0 and core from 4, a value of 1 gets 0.25.
    if (value < coreLow)
        return PartOfRamp(value - supportLow, coreLow - supportLow);
    return value > coreHigh ? PartOfRamp(supportHigh - value, supportHigh - coreHigh) : 1;
}

double FuzzyScore(std::initializer_list<FuzzyCriterion> criteria)
{
    double sum = 0, weights = 0;
    for (const FuzzyCriterion& criterion : criteria) {
        sum += criterion.weight * criterion.Membership();
        weights += criterion.weight;
    }
    return weights > NextToNothing ? sum / weights : 0;
}

} // namespace vx
