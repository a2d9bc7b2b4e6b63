#pragma once

#include "Recognition/neural/LearnedNet.h"

#include <cstdint>
#include <vector>

namespace vx::training {

/// Pictures as a network sees them, each with the class it shows; -1 for one that shows none of them.
struct SampleSet
{
    static constexpr int Pixels = trevakin::NetShape::Input * trevakin::NetShape::Input;
    std::vector<std::uint8_t> pixels; // row by row, one picture after the other
    std::vector<int> classes;

    std::size_t Count() const { return classes.size(); }
    const std::uint8_t* Picture(std::size_t i) const { return &pixels[i * Pixels]; }
    void Add(const std::uint8_t* picture, int classIndex)
    {
        pixels.insert(pixels.end(), picture, picture + Pixels);
        classes.push_back(classIndex);
    }
};

/// How many pictures of each class; the last entry is for those of no class.
std::vector<int> TrainingQuota(const trevakin::LearnedNet& net, trevakin::NetId id);

/// The same number of pictures of each class. Those of no class are only for AllNet.
std::vector<int> EvenQuota(trevakin::NetId id, int perClass);

/// Paints scenes until every class has its number of pictures. The same seed gives the same set, whatever the number
/// of threads.
SampleSet PaintSamples(trevakin::NetId id, const std::vector<int>& quota, bool heldBack, std::uint32_t seed,
                       int threads);

/// Adds what the program itself asks the network on so many scenes. Of these and of further suspects, the pictures that
/// a first training gets wrong or is unsure of count double, and of the others only a few are taken.
void AddHardSamples(SampleSet& samples, trevakin::NetId id, const std::vector<float>& firstTable, int scenes,
                    std::uint32_t seed, int threads);

} // namespace vx::training
