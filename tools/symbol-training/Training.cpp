#include "Training.h"

#include "Random.h"

#include "Recognition/neural/SymbolCodes.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <string>

namespace vx::training {

using namespace trevakin::NetShape;

namespace {

/// Sixteen pictures go through the network side by side, one in each lane.
constexpr int kLanes = 16;
constexpr int kGroups = 4; // of so many a step is made
using Lanes = float __attribute__((vector_size(kLanes * sizeof(float))));

Lanes All(float value) { return value - Lanes{}; }

float Sum(const Lanes& lanes)
{
    float sum = 0;
    for (int i = 0; i < kLanes; ++i)
        sum += lanes[i];
    return sum;
}

/// tanh as a fraction of two polynomials, good to a few units in the last place.
Lanes Tanh(Lanes x)
{
    const Lanes limit = All(7.9F);
    x = x > limit ? limit : x;
    x = x < -limit ? -limit : x;
    const Lanes q = x * x;
    const Lanes top = x * (((((((-2.76076847742355e-16F * q + 2.00018790482477e-13F) * q - 8.60467152213735e-11F) * q +
                               5.12229709037114e-08F) *
                                  q +
                              1.48572235717979e-05F) *
                                 q +
                             6.37261928875436e-04F) *
                                q +
                            4.89352455891786e-03F));
    const Lanes bottom =
        ((1.19825839466702e-06F * q + 1.18534705686654e-04F) * q + 2.26843463243900e-03F) * q + 4.89352518554385e-03F;
    return top / bottom;
}

// The weights without the headers, layer after layer
constexpr int kBiases1 = kWeights1, kStart2 = kBiases1 + kMaps1;
constexpr int kBiases2 = kStart2 + kWeights2, kStart3 = kBiases2 + kMaps2;
constexpr int kStart4 = kStart3 + kOutputs3 * (kOutputs2 + 1);
constexpr int kPlaces1 = kSize1 * kSize1, kPlaces2 = kSize2 * kSize2, kWindow = kKernel * kKernel;
constexpr int kInputs2 = kMaps1 * kWindow;

/// Where the kernel's value k lies in the input of the layer, for the output at this place.
constexpr int Reach(int place, int outSize, int k, int inSize)
{
    return (place / outSize * kStep + k / kKernel) * inSize + place % outSize * kStep + k % kKernel;
}
constexpr int Reach2(int place, int k) { return k / kWindow * kPlaces1 + Reach(place, kSize2, k % kWindow, kSize1); }

class Net
{
public:
    explicit Net(int classes, Random& random)
        : classes(classes), weights(kStart4 + classes * (kOutputs3 + 1)), gradient(weights.size()),
          mean(weights.size()), spread(weights.size()), picture(kInput * kInput), out1(kMaps1 * kPlaces1),
          out2(kOutputs2), out3(kOutputs3), out4(classes), error1(out1.size()), error2(kOutputs2), error3(kOutputs3),
          error4(classes), sums1(kWeights1), sums2(kWeights2), sums4(classes * kOutputs3), turned2(kWeights2),
          allOut2(kGroups * kLanes * kOutputs2), allError3(kOutputs3 * kGroups * kLanes)
    {
        auto fill = [&](int start, int count, int inputs) {
            const double reach = std::sqrt(3.0 / inputs);
            for (int i = start; i < start + count; ++i)
                weights[i] = float(random.Between(-reach, reach));
        };
        fill(0, kWeights1, kWindow);
        fill(kStart2, kWeights2, kInputs2);
        for (int j = 0; j < kOutputs3; ++j)
            fill(kStart3 + j * (kOutputs2 + 1), kOutputs2, kOutputs2);
        for (int j = 0; j < classes; ++j)
            fill(kStart4 + j * (kOutputs3 + 1), kOutputs3, kOutputs3);
    }

    /// One step on kGroups * kLanes pictures; answers their error.
    double Step(const SampleSet& samples, const int* chosen, const Targets& targets, float rate)
    {
        std::fill(gradient.begin(), gradient.end(), 0.0F);
        std::fill(sums1.begin(), sums1.end(), Lanes{});
        std::fill(sums2.begin(), sums2.end(), Lanes{});
        std::fill(sums4.begin(), sums4.end(), Lanes{});
        for (int m = 0; m < kMaps2; ++m)
            for (int k = 0; k < kInputs2; ++k)
                turned2[k * kMaps2 + m] = weights[kStart2 + m * kInputs2 + k];
        double error = 0;
        for (int group = 0; group < kGroups; ++group) {
            const int* own = chosen + group * kLanes;
            for (int x = 0; x < kInput; ++x)
                for (int y = 0; y < kInput; ++y)
                    for (int lane = 0; lane < kLanes; ++lane)
                        picture[x * kInput + y][lane] = 1 - samples.Picture(own[lane])[y * kInput + x] / 128.0F;
            Forward();
            for (int j = 0; j < classes; ++j) {
                Lanes target;
                for (int lane = 0; lane < kLanes; ++lane) {
                    const int kind = samples.classes[own[lane]];
                    target[lane] = targets[kind < 0 ? classes : kind][j];
                }
                const Lanes miss = out4[j] - target;
                error += Sum(miss * miss);
                error4[j] = miss * (1 - out4[j] * out4[j]);
            }
            Backward(group);
        }
        FinishGradient();
        Adapt(rate);
        return error / (kGroups * kLanes);
    }

    /// The weight table as the program reads it, each value cut to 12 bits after the leading one.
    std::vector<float> Table() const
    {
        std::vector<float> table;
        auto add = [&](const auto& header, int start, int end) {
            table.insert(table.end(), header.begin(), header.end());
            for (int i = start; i < end; ++i) {
                std::uint32_t bits;
                std::memcpy(&bits, &weights[i], 4);
                bits = (bits + (1U << 10)) & ~((1U << 11) - 1);
                float value;
                std::memcpy(&value, &bits, 4);
                table.push_back(value);
            }
        };
        add(kHeader1, 0, kStart2);
        add(kHeader2, kStart2, kStart3);
        add(kHeader3, kStart3, kStart4);
        add(HeaderOfLastLayer(classes), kStart4, int(weights.size()));
        return table;
    }

private:
    void Forward()
    {
        for (int place = 0; place < kPlaces1; ++place) {
            Lanes sums[kMaps1] = {};
            for (int k = 0; k < kWindow; ++k) {
                const Lanes value = picture[Reach(place, kSize1, k, kInput)];
                for (int m = 0; m < kMaps1; ++m)
                    sums[m] += value * weights[m * kWindow + k];
            }
            for (int m = 0; m < kMaps1; ++m)
                out1[m * kPlaces1 + place] = Tanh(sums[m] + weights[kBiases1 + m]);
        }
        constexpr int block2 = 10;
        for (int place = 0; place < kPlaces2; ++place)
            for (int m = 0; m < kMaps2; m += block2) {
                Lanes sums[block2] = {};
                for (int k = 0; k < kInputs2; ++k) {
                    const Lanes value = out1[Reach2(place, k)];
                    for (int n = 0; n < block2; ++n)
                        sums[n] += value * turned2[k * kMaps2 + m + n];
                }
                for (int n = 0; n < block2; ++n)
                    out2[(m + n) * kPlaces2 + place] = Tanh(sums[n] + weights[kBiases2 + m + n]);
            }
        constexpr int block3 = 10;
        for (int j = 0; j < kOutputs3; j += block3) {
            Lanes sums[block3] = {};
            const float* rows = &weights[kStart3 + j * (kOutputs2 + 1)];
            for (int k = 0; k < kOutputs2; ++k)
                for (int n = 0; n < block3; ++n)
                    sums[n] += out2[k] * rows[n * (kOutputs2 + 1) + k];
            for (int n = 0; n < block3; ++n)
                out3[j + n] = Tanh(sums[n] + rows[n * (kOutputs2 + 1) + kOutputs2]);
        }
        for (int j = 0; j < classes; ++j) {
            Lanes sum = {};
            const float* row = &weights[kStart4 + j * (kOutputs3 + 1)];
            for (int k = 0; k < kOutputs3; ++k)
                sum += out3[k] * row[k];
            out4[j] = Tanh(sum + row[kOutputs3]);
        }
    }

    void Backward(int group)
    {
        std::fill(error3.begin(), error3.end(), Lanes{});
        for (int j = 0; j < classes; ++j) {
            const float* row = &weights[kStart4 + j * (kOutputs3 + 1)];
            for (int k = 0; k < kOutputs3; ++k) {
                error3[k] += error4[j] * row[k];
                sums4[j * kOutputs3 + k] += error4[j] * out3[k];
            }
            gradient[kStart4 + j * (kOutputs3 + 1) + kOutputs3] += Sum(error4[j]);
        }
        for (int j = 0; j < kOutputs3; ++j) {
            error3[j] *= 1 - out3[j] * out3[j];
            gradient[kStart3 + j * (kOutputs2 + 1) + kOutputs2] += Sum(error3[j]);
            for (int lane = 0; lane < kLanes; ++lane)
                allError3[(j * kGroups + group) * kLanes + lane] = error3[j][lane];
        }

        constexpr int block = 10;
        for (int k = 0; k < kOutputs2; k += block) {
            Lanes sums[block] = {};
            for (int j = 0; j < kOutputs3; ++j) {
                const float* row = &weights[kStart3 + j * (kOutputs2 + 1) + k];
                for (int n = 0; n < block; ++n)
                    sums[n] += error3[j] * row[n];
            }
            for (int n = 0; n < block; ++n) {
                error2[k + n] = sums[n] * (1 - out2[k + n] * out2[k + n]);
                for (int lane = 0; lane < kLanes; ++lane)
                    allOut2[(group * kLanes + lane) * kOutputs2 + k + n] = out2[k + n][lane];
            }
        }

        std::fill(error1.begin(), error1.end(), Lanes{});
        for (int place = 0; place < kPlaces2; ++place)
            for (int k = 0; k < kInputs2; k += block) {
                Lanes sums[block] = {};
                for (int m = 0; m < kMaps2; ++m)
                    for (int n = 0; n < block; ++n)
                        sums[n] += error2[m * kPlaces2 + place] * weights[kStart2 + m * kInputs2 + k + n];
                for (int n = 0; n < block; ++n)
                    error1[Reach2(place, k + n)] += sums[n];
            }
        for (int m = 0; m < kMaps2; ++m) {
            const Lanes* errors = &error2[m * kPlaces2];
            Lanes all = {};
            for (int place = 0; place < kPlaces2; ++place)
                all += errors[place];
            gradient[kBiases2 + m] += Sum(all);
            for (int k = 0; k < kInputs2; k += kKernel) {
                Lanes sums[kKernel] = {};
                for (int place = 0; place < kPlaces2; ++place)
                    for (int n = 0; n < kKernel; ++n)
                        sums[n] += errors[place] * out1[Reach2(place, k) + n];
                for (int n = 0; n < kKernel; ++n)
                    sums2[m * kInputs2 + k + n] += sums[n];
            }
        }

        for (int m = 0; m < kMaps1; ++m) {
            Lanes all = {};
            for (int place = 0; place < kPlaces1; ++place) {
                const Lanes out = out1[m * kPlaces1 + place];
                const Lanes error = error1[m * kPlaces1 + place] * (1 - out * out);
                all += error;
                for (int k = 0; k < kWindow; ++k)
                    sums1[m * kWindow + k] += error * picture[Reach(place, kSize1, k, kInput)];
            }
            gradient[kBiases1 + m] += Sum(all);
        }
    }

    /// The large layer's gradient, over all pictures of the step at once; then what was kept lane by lane.
    void FinishGradient()
    {
        constexpr int pictures = kGroups * kLanes, rows = 4, columns = 4 * kLanes;
        int k = 0;
        for (; k + columns <= kOutputs2; k += columns)
            for (int j = 0; j < kOutputs3; j += rows) {
                Lanes sums[rows][4] = {};
                for (int i = 0; i < pictures; ++i) {
                    Lanes values[4];
                    std::memcpy(values, &allOut2[i * kOutputs2 + k], sizeof values);
                    for (int row = 0; row < rows; ++row)
                        for (int n = 0; n < 4; ++n)
                            sums[row][n] += values[n] * allError3[(j + row) * pictures + i];
                }
                for (int row = 0; row < rows; ++row)
                    std::memcpy(&gradient[kStart3 + (j + row) * (kOutputs2 + 1) + k], sums[row], sizeof sums[row]);
            }
        for (; k < kOutputs2; ++k)
            for (int j = 0; j < kOutputs3; ++j) {
                float sum = 0;
                for (int i = 0; i < pictures; ++i)
                    sum += allOut2[i * kOutputs2 + k] * allError3[j * pictures + i];
                gradient[kStart3 + j * (kOutputs2 + 1) + k] = sum;
            }
        for (int i = 0; i < kWeights1; ++i)
            gradient[i] = Sum(sums1[i]);
        for (int i = 0; i < kWeights2; ++i)
            gradient[kStart2 + i] = Sum(sums2[i]);
        for (int j = 0; j < classes; ++j)
            for (int i = 0; i < kOutputs3; ++i)
                gradient[kStart4 + j * (kOutputs3 + 1) + i] = Sum(sums4[j * kOutputs3 + i]);
    }

    /// Adam: every weight moves by its gradient's mean, measured by how much that gradient varies.
    void Adapt(float rate)
    {
        constexpr float keepMean = 0.9F, keepSpread = 0.999F;
        ++steps;
        const float share = 1.0F / (kGroups * kLanes);
        const float fullMean = 1 / (1 - std::pow(keepMean, float(steps)));
        const float fullSpread = 1 / (1 - std::pow(keepSpread, float(steps)));
        for (std::size_t i = 0; i < weights.size(); ++i) {
            const float slope = gradient[i] * share;
            mean[i] = keepMean * mean[i] + (1 - keepMean) * slope;
            spread[i] = keepSpread * spread[i] + (1 - keepSpread) * slope * slope;
            weights[i] -= rate * (mean[i] * fullMean) / (std::sqrt(spread[i] * fullSpread) + 1e-8F);
        }
    }

    const int classes;
    std::vector<float> weights, gradient, mean, spread;
    std::vector<Lanes> picture, out1, out2, out3, out4, error1, error2, error3, error4, sums1, sums2, sums4;
    std::vector<float> turned2, allOut2, allError3;
    int steps = 0;
};

} // namespace

Targets TargetsOf(const trevakin::LearnedNet& net, trevakin::NetId id)
{
    const int classes = net.ClassCount();
    Targets targets(classes + 1, std::vector<float>(classes, -1.0F));
    for (int i = 0; i < classes; ++i)
        targets[i][i] = 1;
    if (id != trevakin::NetId::AllNet)
        return targets;
    // Alone on the canvas these are one shape. The first of each group is to be sure of itself, the others follow it.
    auto classOf = [&](char character) {
        int i = 0;
        while (net.SymbolCodeOf(i) != trevakin::CodeOfCharacter(character))
            ++i;
        return i;
    };
    for (const std::string group : {"oO", "sS", "cC", "vV", "wW", "xX", "zZ", "lI|", "-_"})
        for (std::size_t i = 0; i < group.size(); ++i)
            for (std::size_t j = 0; j < group.size(); ++j)
                if (i != j)
                    targets[classOf(group[i])][classOf(group[j])] = j < i ? 0.9F : 0.7F;
    return targets;
}

std::vector<float> TrainNet(const SampleSet& samples, const Targets& targets, const TrainingPlan& plan)
{
    Random random(plan.seed);
    Net net(int(targets.size()) - 1, random);
    std::vector<int> order(samples.Count());
    std::iota(order.begin(), order.end(), 0);
    constexpr int batch = kGroups * kLanes;
    const int steps = int(samples.Count()) / batch;
    for (int pass = 0; pass < plan.passes; ++pass) {
        for (std::size_t i = order.size() - 1; i > 0; --i)
            std::swap(order[i], order[random.Below(int(i) + 1)]);
        for (int step = 0; step < steps; ++step) {
            const double done = (pass + double(step) / steps) / plan.passes;
            net.Step(samples, &order[step * batch], targets,
                     plan.rate * float(0.5 * (1 + std::cos(M_PI * done)) + 0.005));
        }
    }
    return net.Table();
}

} // namespace vx::training
