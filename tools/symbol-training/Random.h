#pragma once

#include <cstddef>
#include <cstdint>
#include <random>

namespace vx::training {

/// Chance with the words that painting needs. The same seed gives the same pictures.
class Random
{
public:
    explicit Random(std::uint32_t seed) : engine(seed) {}

    double Between(double low, double high) { return low + (high - low) * (engine() / 4294967296.0); }
    int Below(int count) { return int(std::uint64_t(engine()) * count >> 32); }
    int Whole(int low, int high) { return low + Below(high - low + 1); }
    bool Chance(double probability) { return Between(0, 1) < probability; }
    double Around(double value, double share) { return value * Between(1 - share, 1 + share); }
    template <class List>
    decltype(auto) Pick(const List& list)
    {
        return *(std::begin(list) + Below(int(std::size(list))));
    }

private:
    std::mt19937 engine;
};

} // namespace vx::training
