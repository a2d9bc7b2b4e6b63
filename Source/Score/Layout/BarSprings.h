#pragma once

#include <cstddef>
#include <vector>

namespace vx {

/// Shares the width of a bar out between its moments. The gaps between them are springs: a bar that is pulled wider
/// gives each a part of the new room. Signs that would touch keep them apart. Knows nothing of music; lengths are of
/// any unit.
class BarSprings
{
public:
    /// The way from one moment to the next. The first one begins at the left edge, the last one ends at the right edge.
    struct Gap
    {
        double fixed = 0;
        double elastic = 0; ///< what a pull of 1 adds
    };
    /// The gaps from the first up to the last need this room together. Some of it may be air, which a bar that is
    /// pulled by less than 1 leaves to its other gaps.
    struct Demand
    {
        size_t first;
        size_t last;
        double room;
        double air = 0;
    };

    /// Equal notes that follow each other, each with the gaps up to the next one, from the first up to the last. As far
    /// as there is room, none gets far less than the others, whatever stands between those.
    struct Note
    {
        size_t first;
        size_t last;
    };
    using Group = std::vector<Note>;

    BarSprings(std::vector<Gap> gaps, const std::vector<Demand>& demands, std::vector<Group> groups = {});

    /// Keeps them in order, those over few gaps first. Of several between the same gaps only the strongest count, with
    /// their air and without it.
    static void AddDemand(std::vector<Demand>& demands, const Demand& added);

    /// Returns the widths of the gaps. What a demand lacks is shared out over all its gaps.
    std::vector<double> Solve(double pull) const;
    /// Returns the widths of the gaps in a bar that is so wide, or wider than that if they need it. Only here the
    /// groups count.
    std::vector<double> Fit(double width) const;
    double FindWidth(double pull) const;
    double FindWidthWithoutDemands(double pull) const;
    /// Returns the pull that makes the bar so wide; 0 when it is always wider.
    double FindPull(double width) const;

private:
    void Even(const Group& group, std::vector<double>& widths) const;

    std::vector<Gap> gaps;
    std::vector<Demand> demands; ///< See AddDemand.
    std::vector<Group> groups;
};

/// Returns the pull that makes several bars so wide together; 0 when they are always wider.
double FindCommonPull(const std::vector<const BarSprings*>& bars, double width);

} // namespace vx
