#pragma once

#include <optional>
#include <vector>

namespace vx {

/// The values that a setting of a scanner may have: those of a list, or all of a range.
struct AllowedValues
{
    struct Range
    {
        double minimum;
        double maximum;
    };

    std::vector<double> list; ///< In any order.
    std::optional<Range> range;

    std::optional<Range> GetBounds() const; ///< Nothing when there is neither a list nor a range.
};

/// Returns the allowed value that is nearest to the requested one, of two equally near ones the larger. Nothing when
/// there is neither a list nor a range.
std::optional<double> FitToAllowedValues(const AllowedValues& allowed, double requested);

/// Carries a value from one scale over to another. Where both reach across 0, that stays the neutral value.
double ScaleToRange(double value, AllowedValues::Range from, AllowedValues::Range to);

} // namespace vx
