/*
 * Trains a network of four layers on batches of 64 pictures. TrainNet shuffles the samples in each
 * pass and gives them to Net::Step, which runs Forward and Backward for four groups of 16
 * pictures, then FinishGradient and Adapt once. The groups share the same weights and only
 * collect: the small layers add up their gradients lane by lane, while the third keeps its inputs
 * and errors until all groups are done. The weights lie in one vector without headers, and Table
 * puts the headers in at the end.
 */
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
constexpr int LaneCount = 16;
constexpr int Groups = 4; // of so many a step is made
using Lanes = float __attribute__((vector_size(LaneCount * sizeof(float))));

// A plain number does not convert to a vector by itself, but in a calculation with one it is
// spread over all lanes.
Lanes All(float value) { return value - Lanes{}; }

float Sum(const Lanes& lanes)
{
    // Float sums depend on their order, so the lanes are added from first to last to give the same
    // bits in each run.
    float sum = 0;
    for (int i = 0; i < LaneCount; ++i)
        sum += lanes[i];
    return sum;
}

/// tanh as a fraction of two polynomials, good to a few units in the last place.
Lanes Tanh(Lanes x)
{
    // Beyond this limit the fraction would run away, as its top has degree 13 and its bottom 6.
    // Tanh of 7.9 is already within about 3e-7 of 1.
    const Lanes limit = All(7.9F);
    x = x > limit ? limit : x;
    x = x < -limit ? -limit : x;
    // The top has only odd powers of x and the bottom only even ones, so the result for -x is
    // exactly the negative of that for x.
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
constexpr int Biases1 = Weights1, Start2 = Biases1 + Maps1;
constexpr int Biases2 = Start2 + Weights2, Start3 = Biases2 + Maps2;
// Layers 3 and 4 keep each output's weights in a row with its bias at the end, hence the + 1.
// Layers 1 and 2 keep all their biases together after the weights.
constexpr int Start4 = Start3 + Outputs3 * (Outputs2 + 1);
constexpr int Places1 = Size1 * Size1, Places2 = Size2 * Size2, Window = Kernel * Kernel;
constexpr int Inputs2 = Maps1 * Window;

/// Where the kernel's value k lies in the input of the layer, for the output at this place.
constexpr int Reach(int place, int outSize, int k, int inSize)
{
    // Place and k both count row by row. Place outSize + 2 with k = Kernel + 1 is row Stride + 1,
    // column 2 * Stride + 1 of the input.
    return (place / outSize * Stride + k / Kernel) * inSize + place % outSize * Stride + k % Kernel;
}
// Here k runs through the window of one map after another, and each map takes Places1 values.
constexpr int Reach2(int place, int k) { return k / Window * Places1 + Reach(place, Size2, k % Window, Size1); }

// Holds the weights, Adam's memory and all working space, which each step uses again; so one Net
// can do only one Step at a time.
class Net
{
public:
    explicit Net(int classes, Random& random)
        : classes(classes), weights(Start4 + classes * (Outputs3 + 1)), gradient(weights.size()), mean(weights.size()),
          spread(weights.size()), picture(Input * Input), out1(Maps1 * Places1), out2(Outputs2), out3(Outputs3),
          out4(classes), error1(out1.size()), error2(Outputs2), error3(Outputs3), error4(classes), sums1(Weights1),
          sums2(Weights2), sums4(classes * Outputs3), turned2(Weights2), allOut2(Groups * LaneCount * Outputs2),
          allError3(Outputs3 * Groups * LaneCount)
    {
        auto fill = [&](int start, int count, int inputs) {
            // Even values within this reach have a variance of 1 / inputs, so a sum over inputs of
            // about unit size also stays near unit size, where Tanh is not yet flat. With 25
            // inputs the reach is about 0.35. Biases are not filled and start at 0.
            const double reach = std::sqrt(3.0 / inputs);
            for (int i = start; i < start + count; ++i)
                weights[i] = float(random.Between(-reach, reach));
        };
        fill(0, Weights1, Window);
        fill(Start2, Weights2, Inputs2);
        for (int j = 0; j < Outputs3; ++j)
            fill(Start3 + j * (Outputs2 + 1), Outputs2, Outputs2);
        for (int j = 0; j < classes; ++j)
            fill(Start4 + j * (Outputs3 + 1), Outputs3, Outputs3);
    }

    /// One step on Groups * LaneCount pictures; answers their error.
    double Step(const SampleSet& samples, const int* chosen, const Targets& targets, float rate)
    {
        // Backward adds to the bias gradients and to these sums, so what the last step left must
        // go first.
        std::fill(gradient.begin(), gradient.end(), 0.0F);
        std::fill(sums1.begin(), sums1.end(), Lanes{});
        std::fill(sums2.begin(), sums2.end(), Lanes{});
        std::fill(sums4.begin(), sums4.end(), Lanes{});
        // The same weights with those of all maps for one input side by side, as Forward reads
        // them. Adapt changes the weights, so the copy is made anew in each step.
        for (int m = 0; m < Maps2; ++m)
            for (int k = 0; k < Inputs2; ++k)
                turned2[k * Maps2 + m] = weights[Start2 + m * Inputs2 + k];
        double error = 0;
        for (int group = 0; group < Groups; ++group) {
            // The network's picture is stored column by column, the sample row by row. A sample
            // value of 0 becomes 1, 128 becomes 0 and 255 about -0.99.
            const int* own = chosen + group * LaneCount;
            for (int x = 0; x < Input; ++x)
                for (int y = 0; y < Input; ++y)
                    for (int lane = 0; lane < LaneCount; ++lane)
                        picture[x * Input + y][lane] = 1 - samples.Picture(own[lane])[y * Input + x] / 128.0F;
            Forward();
            for (int j = 0; j < classes; ++j) {
                Lanes target;
                for (int lane = 0; lane < LaneCount; ++lane) {
                    // A negative class marks a picture of no class, which takes the extra last row
                    // of the targets.
                    const int kind = samples.classes[own[lane]];
                    target[lane] = targets[kind < 0 ? classes : kind][j];
                }
                // The slope of tanh is 1 - out * out: an output of 0.5 with target 1 misses by
                // -0.5 and gives an error of -0.375. The factor 2 of the squared miss is left out,
                // as Adam hardly notices the scale of a gradient.
                const Lanes miss = out4[j] - target;
                error += Sum(miss * miss);
                error4[j] = miss * (1 - out4[j] * out4[j]);
            }
            Backward(group);
        }
        // Needs the outputs and errors of all groups, and Adapt needs the whole gradient, so
        // neither can move into the loop.
        FinishGradient();
        Adapt(rate);
        return error / (Groups * LaneCount);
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
                // Adds half of the last place kept, then clears the 11 low bits of the 23 after
                // the leading one. Between 1 and 2 the values left are 1/4096 apart, so 1.0002
                // becomes about 1.000244. A carry into the exponent is right too: it gives the
                // next power of two.
                bits = (bits + (1U << 10)) & ~((1U << 11) - 1);
                float value;
                std::memcpy(&value, &bits, 4);
                table.push_back(value);
            }
        };
        add(Header1, 0, Start2);
        add(Header2, Start2, Start3);
        add(Header3, Start3, Start4);
        add(HeaderOfLastLayer(classes), Start4, int(weights.size()));
        return table;
    }

private:
    void Forward()
    {
        for (int place = 0; place < Places1; ++place) {
            Lanes sums[Maps1] = {};
            for (int k = 0; k < Window; ++k) {
                const Lanes value = picture[Reach(place, Size1, k, Input)];
                for (int m = 0; m < Maps1; ++m)
                    sums[m] += value * weights[m * Window + k];
            }
            for (int m = 0; m < Maps1; ++m)
                out1[m * Places1 + place] = Tanh(sums[m] + weights[Biases1 + m]);
        }
        // Ten maps are summed at once, so Maps2 has to be a multiple of 10, or the last block
        // would reach past the end.
        constexpr int Block2 = 10;
        for (int place = 0; place < Places2; ++place)
            for (int m = 0; m < Maps2; m += Block2) {
                Lanes sums[Block2] = {};
                for (int k = 0; k < Inputs2; ++k) {
                    const Lanes value = out1[Reach2(place, k)];
                    for (int n = 0; n < Block2; ++n)
                        sums[n] += value * turned2[k * Maps2 + m + n];
                }
                for (int n = 0; n < Block2; ++n)
                    out2[(m + n) * Places2 + place] = Tanh(sums[n] + weights[Biases2 + m + n]);
            }
        // Outputs3 has to be a multiple of this block too, and of the Rows in FinishGradient.
        constexpr int Block3 = 10;
        for (int j = 0; j < Outputs3; j += Block3) {
            Lanes sums[Block3] = {};
            const float* rows = &weights[Start3 + j * (Outputs2 + 1)];
            for (int k = 0; k < Outputs2; ++k)
                for (int n = 0; n < Block3; ++n)
                    sums[n] += out2[k] * rows[n * (Outputs2 + 1) + k];
            for (int n = 0; n < Block3; ++n)
                out3[j + n] = Tanh(sums[n] + rows[n * (Outputs2 + 1) + Outputs2]);
        }
        for (int j = 0; j < classes; ++j) {
            Lanes sum = {};
            const float* row = &weights[Start4 + j * (Outputs3 + 1)];
            for (int k = 0; k < Outputs3; ++k)
                sum += out3[k] * row[k];
            out4[j] = Tanh(sum + row[Outputs3]);
        }
    }

    // Goes from the last layer to the first and reads the outputs and the picture that Forward
    // left, so it has to follow the Forward of the same group, with error4 already set. Each error
    // is the slope with respect to the sum before Tanh.
    void Backward(int group)
    {
        std::fill(error3.begin(), error3.end(), Lanes{});
        for (int j = 0; j < classes; ++j) {
            const float* row = &weights[Start4 + j * (Outputs3 + 1)];
            for (int k = 0; k < Outputs3; ++k) {
                error3[k] += error4[j] * row[k];
                sums4[j * Outputs3 + k] += error4[j] * out3[k];
            }
            gradient[Start4 + j * (Outputs3 + 1) + Outputs3] += Sum(error4[j]);
        }
        for (int j = 0; j < Outputs3; ++j) {
            // Only now, with the shares of all classes added, is the slope of this layer's own
            // Tanh applied.
            error3[j] *= 1 - out3[j] * out3[j];
            gradient[Start3 + j * (Outputs2 + 1) + Outputs2] += Sum(error3[j]);
            // Laid out output by output, the 64 pictures side by side: output 1, group 2, lane 3
            // goes to (4 + 2) * 16 + 3 = 99. The outputs of layer 2 below are kept picture by
            // picture instead, so FinishGradient can read many of them in one piece.
            for (int lane = 0; lane < LaneCount; ++lane)
                allError3[(j * Groups + group) * LaneCount + lane] = error3[j][lane];
        }

        // Outputs2 and Inputs2 both have to be multiples of this.
        constexpr int Block = 10;
        for (int k = 0; k < Outputs2; k += Block) {
            Lanes sums[Block] = {};
            for (int j = 0; j < Outputs3; ++j) {
                const float* row = &weights[Start3 + j * (Outputs2 + 1) + k];
                for (int n = 0; n < Block; ++n)
                    sums[n] += error3[j] * row[n];
            }
            for (int n = 0; n < Block; ++n) {
                error2[k + n] = sums[n] * (1 - out2[k + n] * out2[k + n]);
                for (int lane = 0; lane < LaneCount; ++lane)
                    allOut2[(group * LaneCount + lane) * Outputs2 + k + n] = out2[k + n][lane];
            }
        }

        // One output of layer 1 can lie in several windows of layer 2, so its error is gathered
        // over all places. The slope of its Tanh is applied once, further down.
        std::fill(error1.begin(), error1.end(), Lanes{});
        for (int place = 0; place < Places2; ++place)
            for (int k = 0; k < Inputs2; k += Block) {
                Lanes sums[Block] = {};
                for (int m = 0; m < Maps2; ++m)
                    for (int n = 0; n < Block; ++n)
                        sums[n] += error2[m * Places2 + place] * weights[Start2 + m * Inputs2 + k + n];
                for (int n = 0; n < Block; ++n)
                    error1[Reach2(place, k + n)] += sums[n];
            }
        // A map uses the same weights at all places, so their gradient is the sum over the places.
        for (int m = 0; m < Maps2; ++m) {
            const Lanes* errors = &error2[m * Places2];
            Lanes all = {};
            for (int place = 0; place < Places2; ++place)
                all += errors[place];
            gradient[Biases2 + m] += Sum(all);
            // From a k at the start of a kernel row, the next Kernel inputs lie side by side in
            // out1, so one Reach2 serves them all.
            for (int k = 0; k < Inputs2; k += Kernel) {
                Lanes sums[Kernel] = {};
                for (int place = 0; place < Places2; ++place)
                    for (int n = 0; n < Kernel; ++n)
                        sums[n] += errors[place] * out1[Reach2(place, k) + n];
                for (int n = 0; n < Kernel; ++n)
                    sums2[m * Inputs2 + k + n] += sums[n];
            }
        }

        for (int m = 0; m < Maps1; ++m) {
            Lanes all = {};
            for (int place = 0; place < Places1; ++place) {
                const Lanes out = out1[m * Places1 + place];
                const Lanes error = error1[m * Places1 + place] * (1 - out * out);
                all += error;
                for (int k = 0; k < Window; ++k)
                    sums1[m * Window + k] += error * picture[Reach(place, Size1, k, Input)];
            }
            gradient[Biases1 + m] += Sum(all);
        }
    }

    /// The large layer's gradient, over all pictures of the step at once; then what was kept lane by lane.
    void FinishGradient()
    {
        // Works on tiles of 4 outputs by 64 inputs, whose sums stay in local variables until all
        // 64 pictures are added.
        constexpr int Pictures = Groups * LaneCount, Rows = 4, Columns = 4 * LaneCount;
        int k = 0;
        for (; k + Columns <= Outputs2; k += Columns)
            for (int j = 0; j < Outputs3; j += Rows) {
                Lanes sums[Rows][4] = {};
                for (int i = 0; i < Pictures; ++i) {
                    Lanes values[4];
                    std::memcpy(values, &allOut2[i * Outputs2 + k], sizeof values);
                    for (int row = 0; row < Rows; ++row)
                        for (int n = 0; n < 4; ++n)
                            sums[row][n] += values[n] * allError3[(j + row) * Pictures + i];
                }
                // This replaces the weights' gradients and stops short of the bias at the end of
                // each row, which Backward has already summed.
                for (int row = 0; row < Rows; ++row)
                    std::memcpy(&gradient[Start3 + (j + row) * (Outputs2 + 1) + k], sums[row], sizeof sums[row]);
            }
        // The inputs left over when Outputs2 is not a multiple of 64, one by one; 100 inputs would
        // leave 36.
        for (; k < Outputs2; ++k)
            for (int j = 0; j < Outputs3; ++j) {
                float sum = 0;
                for (int i = 0; i < Pictures; ++i)
                    sum += allOut2[i * Outputs2 + k] * allError3[j * Pictures + i];
                gradient[Start3 + j * (Outputs2 + 1) + k] = sum;
            }
        for (int i = 0; i < Weights1; ++i)
            gradient[i] = Sum(sums1[i]);
        for (int i = 0; i < Weights2; ++i)
            gradient[Start2 + i] = Sum(sums2[i]);
        for (int j = 0; j < classes; ++j)
            for (int i = 0; i < Outputs3; ++i)
                gradient[Start4 + j * (Outputs3 + 1) + i] = Sum(sums4[j * Outputs3 + i]);
    }

    /// Adam: every weight moves by its gradient's mean, measured by how much that gradient varies.
    void Adapt(float rate)
    {
        constexpr float KeepMean = 0.9F, KeepSpread = 0.999F;
        ++steps;
        const float share = 1.0F / (Groups * LaneCount);
        // Both averages start at 0 and are too small at first. After step 1 the mean is 0.1 of the
        // slope and the spread 0.001 of its square; the factors 10 and 1000 make up for it, so the
        // first move is about the rate, whatever the slope.
        const float fullMean = 1 / (1 - std::pow(KeepMean, float(steps)));
        const float fullSpread = 1 / (1 - std::pow(KeepSpread, float(steps)));
        for (std::size_t i = 0; i < weights.size(); ++i) {
            const float slope = gradient[i] * share;
            mean[i] = KeepMean * mean[i] + (1 - KeepMean) * slope;
            spread[i] = KeepSpread * spread[i] + (1 - KeepSpread) * slope * slope;
            // The small term keeps a weight whose gradient has been 0 throughout from being
            // divided by zero; it stays where it is.
            weights[i] -= rate * (mean[i] * fullMean) / (std::sqrt(spread[i] * fullSpread) + 1e-8F);
        }
    }

    // Members are set up in this order: weights needs classes, and other buffers take their sizes
    // from weights and out1, so these must stay in front.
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
    // One row more than there are classes: the last stays at -1 throughout, so a picture of no
    // class should raise no output.
    Targets targets(classes + 1, std::vector<float>(classes, -1.0F));
    for (int i = 0; i < classes; ++i)
        targets[i][i] = 1;
    if (id != trevakin::NetId::AllNet)
        return targets;
    // Alone on the canvas these are one shape. The first of each group is to be sure of itself, the others follow it.
    auto classOf = [&](char character) {
        // The search ends only at a match, so the net must have a class for each character in the
        // groups below.
        int i = 0;
        while (net.SymbolCodeOf(i) != trevakin::CodeOfCharacter(character))
            ++i;
        return i;
    };
    // For "oO" a picture of o asks for o 1 and O 0.7, and one of O asks for o 0.9 and O 1. If the
    // same shape comes equally often as both, the outputs tend to 0.95 and 0.85, and o wins.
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
    constexpr int Batch = Groups * LaneCount;
    // Samples that do not fill a batch are left out of this pass, and the next shuffle decides
    // anew which. With fewer than 64 samples no step is made and the table holds the starting
    // weights.
    const int steps = int(samples.Count()) / Batch;
    for (int pass = 0; pass < plan.passes; ++pass) {
        for (std::size_t i = order.size() - 1; i > 0; --i)
            std::swap(order[i], order[random.Below(int(i) + 1)]);
        for (int step = 0; step < steps; ++step) {
            // Goes from 0 to just under 1 over the whole run. The factor on the rate falls along a
            // cosine from 1.005 through 0.505 halfway to about 0.005.
            const double done = (pass + double(step) / steps) / plan.passes;
            net.Step(samples, &order[step * Batch], targets,
                     plan.rate * float(0.5 * (1 + std::cos(M_PI * done)) + 0.005));
        }
    }
    return net.Table();
}

} // namespace vx::training
