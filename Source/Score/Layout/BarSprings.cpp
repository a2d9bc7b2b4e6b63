/*
 * Treats each gap of a bar as a fixed part plus a part that grows with a pull. Solve turns a pull
 * into widths and widens gaps until the demands are met, and FindCommonPull searches for the pull
 * whose total reaches a given width. Fit runs that search for one bar, then evens out its groups
 * of notes within the room.
 */
#include "Score/Layout/BarSprings.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace vx {

namespace {

/// Returns which share of their air the demands lose.
double FindLostAir(double pull)
{
    // Between these two pulls the loss is linear: 0.925 costs half the air, 0.85 or less all of
    // it, 1 or more none.
    constexpr double Tight = 0.85;
    constexpr double Natural = 1;
    return std::clamp((Natural - pull) / (Natural - Tight), 0.0, 1.0);
}

} // namespace

void BarSprings::AddDemand(std::vector<Demand>& demands, const Demand& added)
{
    // Sorting by span, then by first gap, lets the binary search find an equal span and gives
    // Solve its order.
    const auto placeOf = [](const Demand& demand) { return std::pair(demand.last - demand.first, demand.first); };
    const auto found = std::partition_point(demands.begin(), demands.end(),
                                            [&](const Demand& demand) { return placeOf(demand) < placeOf(added); });
    if (found == demands.end() || placeOf(*found) != placeOf(added)) {
        demands.insert(found, added);
        return;
    }
    // Room with and without air are maximised separately, as they may come from different demands:
    // room 10 with air 4 and room 9 with air 1 merge to room 10 with air 2.
    const double withoutAir = std::max(found->room - found->air, added.room - added.air);
    found->room = std::max(found->room, added.room);
    found->air = found->room - withoutAir;
}

BarSprings::BarSprings(std::vector<Gap> gaps, const std::vector<Demand>& allDemands, std::vector<Group> groups)
    : gaps(std::move(gaps)), groups(std::move(groups))
{
    for (const Demand& demand : allDemands)
        AddDemand(demands, demand);
}

std::vector<double> BarSprings::Solve(double pull) const
{
    const double lostAir = FindLostAir(pull);
    std::vector<double> widths;
    widths.reserve(gaps.size());
    for (const Gap& gap : gaps)
        widths.push_back(gap.fixed + gap.elastic * pull);
    // Short spans come first, so a longer one counts what they already added. Widths only grow
    // here, so a demand once met stays met.
    for (const Demand& demand : demands) {
        double lacking = demand.room - demand.air * lostAir;
        double elastic = 0;
        for (size_t i = demand.first; i <= demand.last; ++i) {
            lacking -= widths[i];
            elastic += gaps[i].elastic;
        }
        if (lacking <= 0)
            continue;
        // Split by elasticity: a lack of 6 over elastic parts 1 and 2 adds 2 and 4.
        for (size_t i = demand.first; elastic > 0 && i <= demand.last; ++i)
            widths[i] += lacking * gaps[i].elastic / elastic;
        // Rigid gaps offer no ratio to split by, so the last one takes it all.
        if (elastic <= 0)
            widths[demand.last] += lacking;
    }
    return widths;
}

std::vector<double> BarSprings::Fit(double width) const
{
    const auto sum = [](const std::vector<double>& widths) {
        return std::accumulate(widths.begin(), widths.end(), 0.0);
    };
    const double pull = FindPull(width);
    std::vector<double> widths = Solve(pull);
    if (groups.empty())
        return widths;
    // Demands can force the bar beyond the requested width.
    const double room = std::max(sum(widths), width);
    std::vector<double> even;
    for (int percent = 100; percent >= 75; percent -= 5) { // All others give a little room for it.
        even = widths = Solve(pull * percent / 100);
        for (const Group& group : groups)
            Even(group, even);
        if (sum(even) <= room)
            return even;
    }
    // Even the weakest pull left the evened widths too wide, so go only part of the way: with room
    // 100, plain 90 and evened 110, the share is 0.5 and the sum is exactly 100.
    const double share = (room - sum(widths)) / (sum(even) - sum(widths));
    for (size_t i = 0; i < widths.size(); ++i)
        widths[i] += share * (even[i] - widths[i]);
    return widths;
}

void BarSprings::Even(const Group& group, std::vector<double>& widths) const
{
    constexpr double Torn = 1.6;        // times as far as the others: less is hardly seen
    constexpr double LeastShare = 0.75; // of what the farthest one got
    std::vector<double> stretches;      // times what the note asks for
    for (const Note& note : group) {
        double width = 0;
        double elastic = 0;
        for (size_t gap = note.first; gap <= note.last; ++gap) {
            width += widths[gap];
            elastic += gaps[gap].elastic;
        }
        stretches.push_back(width / std::max(elastic, 1.0));
    }
    const auto [least, most] = std::minmax_element(stretches.begin(), stretches.end());
    if (*least <= 0 || *most < Torn * *least)
        return;
    // Stretches of 10 and 20 are torn, so the first note's gaps grow by 1.5 to reach 15. Nothing
    // shrinks, so the total grows and Fit must check it again.
    const double enough = LeastShare * *most;
    for (size_t i = 0; i < group.size(); ++i) {
        for (size_t gap = group[i].first; stretches[i] < enough && gap <= group[i].last; ++gap)
            widths[gap] *= enough / stretches[i];
    }
}

double BarSprings::FindWidth(double pull) const
{
    const std::vector<double> widths = Solve(pull);
    return std::accumulate(widths.begin(), widths.end(), 0.0);
}

double BarSprings::FindWidthWithoutDemands(double pull) const
{
    return std::accumulate(gaps.begin(), gaps.end(), 0.0,
                           [&](double sum, const Gap& gap) { return sum + gap.fixed + gap.elastic * pull; });
}

double BarSprings::FindPull(double width) const { return FindCommonPull({this}, width); }

double FindCommonPull(const std::vector<const BarSprings*>& bars, double width)
{
    constexpr int Halvings = 30;
    const auto isEnough = [&](double pull) {
        return std::accumulate(bars.begin(), bars.end(), 0.0,
                               [&](double sum, const BarSprings* bar) { return sum + bar->FindWidth(pull); }) >= width;
    };
    double tooWeak = 0;
    double strong = 1;
    // The limit ends the search when no pull can reach the width, as with gaps that have no
    // elastic part.
    while (strong < 1e6 && !isEnough(strong))
        strong *= 4;
    for (int halving = 0; halving < Halvings && strong - tooWeak > 1e-4 * strong; ++halving) {
        const double middle = (tooWeak + strong) / 2;
        (isEnough(middle) ? strong : tooWeak) = middle;
    }
    // The lower end is enough only if it is still 0; otherwise the upper end is the one that
    // reaches the width.
    return isEnough(tooWeak) ? tooWeak : strong;
}

} // namespace vx
