#pragma once

#include <array>
#include <vector>

namespace vx::training {

/// The features of a sample, each from 0 to 1, and a last one that is always 1: its weight is the bias.
constexpr int RowLength = 184;
using Row = std::array<float, RowLength>;
using Weights = std::array<double, RowLength>;

struct Example
{
    const Row* row;
    float side;   ///< 1 or -1
    float weight; ///< what a mistake on it costs
};
using Examples = std::vector<Example>;

double Score(const Weights& weights, const Row& row);

/// The linear support vector machine: the weights w that make |w|^2 / 2 + cost x the weighted sum of
/// max(0, 1 - side x score)^2 least. Where the search starts only decides how long it takes.
Weights TrainSvm(const Examples& examples, double cost, const Weights& start = {});

} // namespace vx::training
