/*
 * Trains a small network on made-up pictures and checks that the same samples and plan give the
 * same table of weights. That table is then loaded and tried on pictures from another seed, so
 * that learning is told from remembering.
 */
#include "symbol-training/Training.h"
#include "symbol-training/Random.h"

#include <gtest/gtest.h>

namespace vx::training {

/// A dark square on noise: in the upper half for the first class, in the lower half for the second.
static SampleSet Toy(std::uint32_t seed, int count)
{
    constexpr int Side = trevakin::NetShape::Input;
    Random random(seed);
    SampleSet samples;
    for (int i = 0; i < count; ++i) {
        std::vector<std::uint8_t> picture(SampleSet::Pixels);
        for (std::uint8_t& pixel : picture)
            pixel = std::uint8_t(random.Whole(150, 255));
        // The classes alternate, so both are equally frequent. The second starts 15 rows lower,
        // and the squares of the two never share a row.
        const int kind = i % 2, left = random.Below(Side - 6), top = random.Below(8) + kind * 15;
        for (int y = top; y < top + 6; ++y)
            std::fill_n(&picture[y * Side + left], 6, std::uint8_t(0));
        samples.Add(picture.data(), kind);
    }
    return samples;
}

TEST(Training, TeachesANetworkTheSameEachTime)
{
    const trevakin::NetId id = trevakin::NetId::DotNet;
    trevakin::LearnedNet net(id);
    TrainingPlan plan;
    plan.passes = 4;
    // Samples and targets are built anew for each run, so nothing carries over between them.
    const std::vector<float> table = TrainNet(Toy(1, 2000), TargetsOf(net, id), plan);
    EXPECT_EQ(table, TrainNet(Toy(1, 2000), TargetsOf(net, id), plan));

    net.Load(table.data(), table.size());
    const SampleSet unseen = Toy(2, 200);
    constexpr int Side = trevakin::NetShape::Input;
    int right = 0;
    for (std::size_t i = 0; i < unseen.Count(); ++i) {
        const trevakin::Image picture{Side, Side, 1, {unseen.Picture(i), unseen.Picture(i) + SampleSet::Pixels}};
        right += net.Classify(picture, {0, 0, Side, Side}).code == net.SymbolCodeOf(unseen.classes[i]);
    }
    // At least 95 percent of the 200 unseen pictures.
    EXPECT_GE(right, 190);
}

} // namespace vx::training
