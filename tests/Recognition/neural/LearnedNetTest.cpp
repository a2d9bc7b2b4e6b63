/*
 * Checks the network against a slow second implementation and against tables that are wrong on
 * purpose. RandomTable lays out headers, weights and biases in the order Load expects, and
 * PlainScores walks the same table to get the scores that Rank must reproduce. Other tests
 * overwrite the end of such a table to dictate the scores, or spoil one header value to see the
 * load fail. The last test asks the engine without any networks.
 */
#include "Recognition/neural/LearnedNet.h"
#include "Recognition/neural/Exceptions.h"
#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/Trevakin.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace vx::trevakin {

using namespace NetShape;

/// A well-formed table of small random weights.
static std::vector<float> RandomTable(const LearnedNet& net)
{
    std::mt19937 random(7);
    std::vector<float> table;
    // Appends one layer: its header as it stands, then count random values for weights and biases
    // together. The fixed seed gives the same table on each run with the same library.
    auto add = [&](const auto& header, int count, float range) {
        table.insert(table.end(), header.begin(), header.end());
        std::uniform_real_distribution<float> weight(-range, range);
        std::generate_n(std::back_inserter(table), count, [&] { return weight(random); });
    };
    add(Header1, Weights1 + Maps1, 0.3F);
    add(Header2, Weights2 + Maps2, 0.15F);
    add(Header3, Outputs3 * (Outputs2 + 1), 0.05F);
    add(HeaderOfLastLayer(net.ClassCount()), net.ClassCount() * (Outputs3 + 1), 0.2F);
    return table;
}

/// The network neuron by neuron, straight from the description of its table.
static std::vector<float> PlainScores(const std::vector<float>& table, int classes, const Image& picture)
{
    const float* next = table.data();
    // A layer of 5 x 5 kernels that move two pixels at a time, so 29 inputs a side give (29 - 5) /
    // 2 + 1 = 13 outputs, and 13 give 5. The biases of all maps stand together behind the weights.
    // Pictures are stored column by column, hence x as the slower index.
    auto kernels = [&next](const std::vector<float>& input, int inMaps, int inSize, int outMaps, int outSize) {
        next += 9;
        const float* biases = next + outMaps * inMaps * 25;
        std::vector<float> output;
        for (int map = 0; map < outMaps; ++map)
            for (int ox = 0; ox < outSize; ++ox)
                for (int oy = 0; oy < outSize; ++oy) {
                    float sum = 0;
                    for (int i = 0; i < inMaps; ++i)
                        for (int x = 0; x < 5; ++x)
                            for (int y = 0; y < 5; ++y)
                                sum += next[((map * inMaps + i) * 5 + x) * 5 + y] *
                                       input[(i * inSize + 2 * ox + x) * inSize + 2 * oy + y];
                    output.push_back(std::tanh(sum + biases[map]));
                }
        next = biases + outMaps;
        return output;
    };
    auto full = [&next](const std::vector<float>& input, int outputs) {
        next += 3;
        std::vector<float> output;
        // Here each neuron's bias follows its own weights, so next stands on the bias after the
        // inner loop and the outer loop steps over it.
        for (int j = 0; j < outputs; ++j, ++next) {
            float sum = 0;
            for (float value : input)
                sum += *next++ * value;
            output.push_back(std::tanh(sum + *next));
        }
        return output;
    };
    std::vector<float> input;
    for (int x = 0; x < 29; ++x)
        for (int y = 0; y < 29; ++y)
            input.push_back(1 - picture.Row(y)[x] / 128.0F);
    // The innermost call runs first, and each call leaves next at the header of the following
    // layer. The nesting therefore has to match the order of the table.
    return full(full(kernels(kernels(input, 1, 29, 6, 13), 6, 13, 50, 5), 100), classes);
}

TEST(LearnedNet, GivesTheScoresOfAPlainEvaluation)
{
    LearnedNet net(NetId::AllNet);
    const std::vector<float> table = RandomTable(net);
    // The layers take 165, 7559, 125103 and 9396 values, headers included; the last is 3 + 93 *
    // 101.
    ASSERT_EQ(table.size(), 142223U);
    net.Load(table.data(), table.size());

    Image page = CreateImage(60, 60, ImageType::Grey);
    std::mt19937 random(3);
    for (std::uint8_t& pixel : page.pixels)
        pixel = std::uint8_t(random());
    const std::vector<float> expected = PlainScores(table, 93, CropImage(page, {20, 10, 29, 29}));

    ComplexSymbolData request{{20, 10, 29, 29}, std::vector<RankedSymbol>(200)};
    net.Rank(page, request);
    ASSERT_EQ(request.ranking.size(), 93U) << "cut to the number of classes";
    for (int i = 0; i < 93; ++i) {
        // The ranking is sorted by probability, so a class has to be looked up by its code. Its
        // score between -1 and 1 is compared as a probability between 0 and 1.
        auto entry = std::find_if(request.ranking.begin(), request.ranking.end(),
                                  [&](const RankedSymbol& symbol) { return symbol.code == net.SymbolCodeOf(i); });
        ASSERT_NE(entry, request.ranking.end());
        EXPECT_NEAR(entry->probability, (expected[i] + 1) * 0.5F, 1e-4);
    }
    EXPECT_TRUE(
        std::is_sorted(request.ranking.begin(), request.ranking.end(),
                       [](const RankedSymbol& a, const RankedSymbol& b) { return a.probability > b.probability; }));
}

TEST(LearnedNet, MarginIsCappedOnlyFromTheLimitOn)
{
    struct Case
    {
        float dot, other;
        int code;
        float margin;
    };
    for (const Case& c : {Case{0.9F, -0.9F, 15, 0.95F}, Case{-0.7F, 0.3F, 171, 1.0F}}) {
        LearnedNet net(NetId::DotNet);
        std::vector<float> table = RandomTable(net);
        // Without weights in the last layer the picture has no influence, and each score is the
        // tanh of its bias. The two neurons take 101 values each, which puts the first bias 102
        // places from the end and the second at the very end.
        std::fill(table.end() - 2 * 101, table.end(), 0.0F);
        table[table.size() - 102] = std::atanh(c.dot);
        table.back() = std::atanh(c.other);
        net.Load(table.data(), table.size());
        const SymbolData answer = net.Classify(CreateImage(9, 9, ImageType::Grey), {1, 2, 3, 4});
        EXPECT_EQ(answer.code, c.code);
        EXPECT_NEAR(answer.margin, c.margin, 1e-6);
        EXPECT_EQ(answer, (XYWHRect{1, 2, 3, 4}));
    }
}

TEST(LearnedNet, MalformedTablesLeaveItNotLoaded)
{
    LearnedNet net(NetId::FlagNet);
    const std::vector<float> good = RandomTable(net);
    // The places lie in the headers of the four layers in turn, which begin at 0, 165, 7724 and
    // 132827.
    const std::size_t headers[] = {0, 5, 8, 165, 165 + 8, 165 + 7559 + 1, 165 + 7559 + 125103};
    for (std::size_t place : headers) {
        std::vector<float> bad = good;
        bad[place] += 1;
        // A good table goes in before each bad one, so the check below shows that a failed load
        // also drops the network loaded earlier.
        ASSERT_TRUE(net.Load(good.data(), good.size()));
        EXPECT_THROW(net.Load(bad.data(), bad.size()), FileReadException) << place;
        EXPECT_FALSE(net.IsLoaded());
    }
    EXPECT_THROW(net.Load(good.data(), good.size() - 1), FileReadException);
    EXPECT_THROW(net.Load(nullptr, 0), FileReadException);
}

TEST(Trevakin, WithoutNetworksOrPageThereIsNoAnswer)
{
    Trevakin engine;
    EXPECT_EQ(engine.RecognizeDot({1, 2, 3, 4}).code, 0);
    engine.SetPageImage(std::make_shared<Image>(CreateImage(20, 20, ImageType::Grey)));
    EXPECT_EQ(engine.RecognizeDot({1, 2, 3, 4}).width, 0);
    EXPECT_EQ(engine.RecognizeCharacter({1, 2, 3, 4})->code, 0);
}

} // namespace vx::trevakin
