/*
 * Fits numbers to what a setting accepts and carries them between scales. Where there is a list,
 * the range is ignored.
 */
#include "ImageEditor/Scanning/AllowedValues.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

std::optional<AllowedValues::Range> AllowedValues::GetBounds() const
{
    if (list.empty())
        return range;
    const auto [least, most] = std::minmax_element(list.begin(), list.end());
    return Range{*least, *most};
}

std::optional<double> FitToAllowedValues(const AllowedValues& allowed, double requested)
{
    if (!allowed.list.empty()) {
        // Pairs compare by distance first, then by the negated value: for 250, the ranks of 200
        // and 300 are (50, -200) and (50, -300), so 300 wins.
        const auto rank = [&](double value) { return std::pair(std::abs(value - requested), -value); };
        return *std::min_element(allowed.list.begin(), allowed.list.end(),
                                 [&](double a, double b) { return rank(a) < rank(b); });
    }
    if (allowed.range)
        return std::min(std::max(requested, allowed.range->minimum), allowed.range->maximum);
    return std::nullopt;
}

double ScaleToRange(double value, AllowedValues::Range from, AllowedValues::Range to)
{
    const auto reachesAcrossZero = [](AllowedValues::Range range) { return range.minimum < 0 && range.maximum > 0; };
    // Each side of 0 has its own factor: from -100..100 to -50..200, -50 becomes -25 and 50
    // becomes 100.
    if (reachesAcrossZero(from) && reachesAcrossZero(to))
        return value < 0 ? value * to.minimum / from.minimum : value * to.maximum / from.maximum;
    const double share = from.maximum > from.minimum ? (value - from.minimum) / (from.maximum - from.minimum) : 0.5;
    return to.minimum + share * (to.maximum - to.minimum);
}

} // namespace vx
