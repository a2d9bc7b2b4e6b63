#pragma once

#include "Samples.h"

#include <vector>

namespace vx::training {

struct TrainingPlan
{
    int passes = 10;
    float rate = 0.001F; // falls to nothing during the run
    std::uint32_t seed = 1;
};

/// What each class should answer: targets[class][output], from -1 to 1. The last row is for pictures of no class.
using Targets = std::vector<std::vector<float>>;
Targets TargetsOf(const trevakin::LearnedNet& net, trevakin::NetId id);

/// Trains a network from nothing and answers its weight table. One thread, and every sum in a fixed order: the same
/// machine gives the same table.
std::vector<float> TrainNet(const SampleSet& samples, const Targets& targets, const TrainingPlan& plan);

} // namespace vx::training
