/*
 * Runs small trained networks over rectangles of a page and turns their outputs into symbol codes.
 * Load checks a weight table and keeps pointers into it; until it has succeeded, questions get
 * empty answers. Classify and Rank both go through SortedScores, which crops the page, fits the
 * crop to the input size, runs the four layers and sorts the scores. The vector width is chosen by
 * the processor at each run. Loading must be over before several threads ask, as nothing guards
 * the pointers.
 */
#include "Recognition/neural/LearnedNet.h"

#include "Recognition/neural/Exceptions.h"
#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/RecognitionEngineContext.h"
#include "Recognition/neural/TrainedTables.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vx::trevakin {

using namespace NetShape;

namespace {

// The ranges fix both the number of classes and the code of each, so they must agree with the
// outputs in the weight table of that name.
struct NetDescription
{
    const char* name;
    std::vector<std::pair<int, int>> codes; // first and last of each range, in the order of the classes
};

// The id is the index, so the entries must stand in the order of NetId. The list is built once, at
// the first call.
const NetDescription& Describe(NetId id)
{
    static const std::array<NetDescription, NetCount> nets{{
        {"all", {{34, 59}, {66, 91}, {17, 26}, {2, 7}, {13, 13}, {9, 12}, {14, 16}, {27, 33}, {60, 65}, {92, 95}}},
        {"dotNet", {{15, 15}, {171, 171}}},
        {"flagNet", {{202, 206}, {171, 171}}},
        {"musicalSymbolsNet", {{96, 112}, {114, 166}}},
        {"noteheadsNet", {{169, 171}}},
        {"digitRecognitionNet", {{17, 26}}},
        {"timeSignNumbersNet", {{173, 180}, {183, 183}, {171, 171}}},
        {"TrillNet", {{201, 201}, {171, 171}}},
        {"restsNet", {{114, 117}, {194, 195}, {197, 200}, {171, 171}}},
        {"semicircleTimeSignNet", {{125, 126}, {171, 171}}},
        {"shortTieNet", {{207, 208}, {171, 171}}},
        {"SimileMarkNet", {{193, 193}, {171, 171}}},
        {"SingleDigitsNet", {{17, 22}, {171, 171}}},
        {"solidNoteheadsNet", {{169, 171}}},
        {"stemMiddlesNet", {{191, 191}, {171, 171}}},
        {"stemNotesLinesNet", {{169, 169}, {171, 171}}},
        {"stemNotesSpacesNet", {{169, 169}, {171, 171}}},
        {"pedalsNet", {{158, 159}, {171, 171}}},
        {"wholeNotesOnLinesNet", {{97, 97}, {171, 171}}},
        {"wholeNotesOnSpacesNet", {{97, 97}, {171, 171}}},
        {"wholeNotesNet", {{97, 97}, {171, 171}}},
        {"accidentalsNet", {{120, 122}, {124, 124}, {171, 171}}},
        {"dynamicsNet", {{71, 71}, {78, 78}, {81, 81}, {84, 84}, {91, 91}, {171, 171}}},
    }};
    return nets[std::size_t(id)];
}

/// Steps over a layer that begins with exactly this header and has so many values after it.
template <std::size_t size>
const float* TakeLayer(const float*& position, const std::array<float, size>& header, int count)
{
    // This reads without looking for the end of the table, so the caller must have checked its
    // length. Headers hold small whole numbers, which floats compare exactly.
    if (!std::equal(header.begin(), header.end(), position))
        throw FileReadException();
    const float* values = position + size;
    position = values + count;
    return values;
}

// The layers work on as many numbers at once as the processor can. Every sum has its fixed order, and no product is
// fused with a sum, so all processors give the same answers to the last bit.

template <int count>
struct Vector
{
    using Floats __attribute__((vector_size(count * sizeof(float)))) = float;
};

// Every vector width keeps these 32 sums, as 2, 4 or 8 vectors, and so adds in the same order.
// Another value would change the rounding, and SumInputs relies on exactly four groups of lanes.
constexpr int Block = 32; ///< numbers whose sums grow side by side
constexpr int Lanes = 8;  ///< sums of a neuron, in the end

template <class Floats>
constexpr int CountOf = sizeof(Floats) / sizeof(float);

template <class Floats>
[[gnu::always_inline]] inline void Load(Floats& floats, const float* values)
{
    // Copying the bytes allows any address, while a vector read through a pointer would have to be
    // aligned.
    std::memcpy(&floats, values, sizeof floats);
}

/// The hyperbolic tangent as a continued fraction, which is right to the fifth decimal.
template <class Floats>
[[gnu::always_inline]] inline void Squash(Floats& x)
{
    // The numerator has one power of x more than the denominator, so without this limit the result
    // would climb past 1 and keep growing.
    constexpr float Saturated = 6.29F;
    const Floats most = Floats{} + Saturated;
    x = x > most ? most : x;
    x = x < -most ? -most : x;
    const Floats q = x * x;
    x = x * (34459425.0F + q * (4729725.0F + q * (135135.0F + q * (990.0F + q)))) /
        (34459425.0F + q * (16216200.0F + q * (945945.0F + q * (13860.0F + q * 45.0F))));
}

/// The same to the last decimal but one: that of half the number is exact enough where it is not close to 1, and there
/// its error vanishes.
template <class Floats>
[[gnu::always_inline]] inline void SquashExactly(Floats& x)
{
    // Uses tanh(2a) = 2t / (1 + t * t) with t = tanh(a). For 2, the half gives 0.7616 and the
    // result is 0.9640.
    x *= 0.5F;
    Squash(x);
    x = (x + x) / (1 + x * x);
}

/// One layer of kernels. The sums of all places of two output maps grow side by side.
template <class Floats, int inMaps, int inSize, int outMaps, int outSize>
[[gnu::always_inline]] inline void RunKernels(const float* weights, const float* input, float* output)
{
    constexpr int Places = outSize * outSize, Inputs = inMaps * Kernel * Kernel;
    // The places are rounded up to whole blocks: 13 x 13 = 169 become 192 in the first layer, 5 x
    // 5 = 25 become 32 in the second.
    constexpr int Padded = (Places + Block - 1) / Block * Block, Vectors = Block / CountOf<Floats>;
    constexpr int MapsTogether = 2;
    static_assert(outMaps % MapsTogether == 0);
    const float* biases = weights + outMaps * Inputs;

    // A window steps over every other line, so those that it meets one after the other are brought together.
    float lines[inMaps * inSize][Stride][(inSize + Stride - 1) / Stride];
    for (int column = 0; column < inMaps * inSize; ++column)
        for (int line = 0; line < inSize; ++line)
            lines[column][line % Stride][line / Stride] = input[column * inSize + line];

    // One row for each weight of a kernel, one column for each place, so that a single weight
    // multiplies a whole vector of places. The rows must follow the order of the weights: map,
    // column, line.
    alignas(Floats) float windows[Inputs][Padded];
    int row = 0;
    for (int map = 0; map < inMaps; ++map)
        for (int x = 0; x < Kernel; ++x)
            for (int y = 0; y < Kernel; ++y, ++row) {
                // Kernel line y meets the input lines y, y + 2, y + 4 and so on, which now lie
                // side by side. For y = 3 they begin at [1][1], so one copy serves a whole output
                // column.
                for (int column = 0; column < outSize; ++column)
                    std::memcpy(&windows[row][column * outSize],
                                &lines[map * inSize + column * Stride + x][y % Stride][y / Stride],
                                outSize * sizeof(float));
                // The last block is computed in full, so its surplus places need defined values.
                std::memset(&windows[row][Places], 0, (Padded - Places) * sizeof(float));
            }

    for (int map = 0; map < outMaps; map += MapsTogether)
        for (int first = 0; first < Places; first += Block) {
            Floats sums[MapsTogether][Vectors] = {};
            for (int i = 0; i < Inputs; ++i) {
#pragma GCC unroll 4
                for (int k = 0; k < Vectors; ++k) {
                    Floats values;
                    Load(values, &windows[i][first + k * CountOf<Floats>]);
#pragma GCC unroll 2
                    for (int m = 0; m < MapsTogether; ++m)
                        sums[m][k] += weights[(map + m) * Inputs + i] * values;
                }
            }
            for (int m = 0; m < MapsTogether; ++m) {
                // The bias joins only after all the products; adding it earlier could change the
                // last bits.
                for (Floats& sum : sums[m])
                    Squash(sum += biases[map + m]);
                // Leaves out the padding: of the block that begins at place 160 only 9 sums are
                // stored. The others would run into the next map or past the end of the output.
                std::memcpy(output + (map + m) * Places + first, sums[m],
                            std::min(Block, Places - first) * sizeof(float));
            }
        }
}

/// Adds up the inputs of some neurons that follow each other.
template <class Floats, int neurons>
[[gnu::always_inline]] inline void SumInputs(const float* weights, int inputs, const float* input, float* results)
{
    constexpr int Vectors = Block / CountOf<Floats>;
    Floats sums[neurons][Vectors] = {};
    int i = 0;
    // Whole blocks only: of 1250 inputs 1248 are summed here, and the last two are added one by
    // one below.
    for (; i + Block <= inputs; i += Block) {
#pragma GCC unroll 4
        for (int k = 0; k < Vectors; ++k) {
            Floats values, factors;
            Load(values, input + i + k * CountOf<Floats>);
#pragma GCC unroll 2
            for (int n = 0; n < neurons; ++n) {
                // The weights of a neuron are followed by its bias, so the next neuron begins
                // inputs + 1 floats later.
                Load(factors, weights + n * (inputs + 1) + i + k * CountOf<Floats>);
                sums[n][k] += factors * values;
            }
        }
    }
    for (int n = 0; n < neurons; ++n, weights += inputs + 1) {
        // The sums are regrouped into vectors of eight whatever the width was, so that the final
        // additions have one order on all processors.
        Vector<Lanes>::Floats parts[Block / Lanes];
        std::memcpy(parts, sums[n], sizeof parts);
        parts[0] = (parts[0] + parts[1]) + (parts[2] + parts[3]);
        results[n] = weights[inputs];
        for (int lane = 0; lane < Lanes; ++lane)
            results[n] += parts[0][lane];
        for (int rest = i; rest < inputs; ++rest)
            results[n] += weights[rest] * input[rest];
    }
}

template <class Floats>
[[gnu::always_inline]] inline void RunFullLayer(const float* weights, int inputs, int outputs, const float* input,
                                                float* output)
{
    int neuron = 0;
    // Neurons go in pairs, which share each load of the input. With an odd number of outputs, the
    // last one runs alone.
    for (; neuron + 2 <= outputs; neuron += 2)
        SumInputs<Floats, 2>(weights + neuron * (inputs + 1), inputs, input, output + neuron);
    if (neuron < outputs)
        SumInputs<Floats, 1>(weights + neuron * (inputs + 1), inputs, input, output + neuron);
    for (int first = 0; first < outputs; first += CountOf<Floats>) {
        const std::size_t size = std::min(CountOf<Floats>, outputs - first) * sizeof(float);
        // The last vector may be only partly filled; its other numbers stay zero and are not
        // written back.
        Floats sums{};
        std::memcpy(&sums, output + first, size);
        SquashExactly(sums);
        std::memcpy(output + first, &sums, size);
    }
}

using Layers = std::array<const float*, 4>;

// Being inlined, the layers are compiled anew for the instructions of each caller. The sizes run
// from 29 x 29 inputs to 6 maps of 13 x 13, 50 maps of 5 x 5, 100 outputs and finally the classes.
template <int count>
[[gnu::always_inline]] inline void RunLayers(const Layers& layers, const float* input, int classes, float* scores)
{
    using Floats = typename Vector<count>::Floats;
    float output1[Maps1 * Size1 * Size1], output2[Outputs2], output3[Outputs3];
    RunKernels<Floats, 1, Input, Maps1, Size1>(layers[0], input, output1);
    RunKernels<Floats, Maps1, Size1, Maps2, Size2>(layers[1], output1, output2);
    RunFullLayer<Floats>(layers[2], Outputs2, Outputs3, output2, output3);
    RunFullLayer<Floats>(layers[3], Outputs3, classes, output3, scores);
}

#if defined(__x86_64__)
// With these vectors come instructions that fuse products and sums.
[[gnu::target("avx512f"), gnu::optimize("fp-contract=off")]] void
RunLayersWidest(const Layers& layers, const float* input, int classes, float* scores)
{
    RunLayers<16>(layers, input, classes, scores);
}

// AVX2 by itself brings no fusing instructions, so this one needs no option against them.
[[gnu::target("avx2")]] void RunLayersWide(const Layers& layers, const float* input, int classes, float* scores)
{
    RunLayers<8>(layers, input, classes, scores);
}
#endif

void RunOnThisProcessor(const Layers& layers, const float* input, int classes, float* scores)
{
#if defined(__x86_64__)
    // The widest comes first, because processors with AVX-512 have AVX2 as well.
    if (__builtin_cpu_supports("avx512f"))
        return RunLayersWidest(layers, input, classes, scores);
    if (__builtin_cpu_supports("avx2"))
        return RunLayersWide(layers, input, classes, scores);
#endif
    RunLayers<4>(layers, input, classes, scores);
}

} // namespace

bool LearnedNet::Load()
{
    const TrainedTable table = FindTrainedTable(Name());
    // The size of the table is in bytes, while the other Load counts floats and makes all the
    // checks.
    return Load(static_cast<const float*>(table.values), table.size / sizeof(float));
}

bool LearnedNet::Load(const float* table, std::size_t count)
{
    // A failed load leaves the network unloaded even if it had weights before, since IsLoaded
    // looks at this pointer alone.
    layer1 = nullptr;
    // Must come before the layers are taken, which read without a limit. For the 10 classes of
    // digitRecognitionNet the count is 133840.
    if (count != WeightCount())
        throw FileReadException();
    const float* position = table;
    const float* first = TakeLayer(position, Header1, Weights1 + Maps1);
    layer2 = TakeLayer(position, Header2, Weights2 + Maps2);
    layer3 = TakeLayer(position, Header3, Outputs3 * (Outputs2 + 1));
    layer4 = TakeLayer(position, HeaderOfLastLayer(ClassCount()), ClassCount() * (Outputs3 + 1));
    // Set last, when all four headers have matched.
    layer1 = first;
    return true;
}

SymbolData LearnedNet::Classify(const Image& page, const XYWHRect& rect) const
{
    const std::vector<Score> scores = SortedScores(page, rect);
    if (scores.empty())
        return {};
    // The margin is the lead over the second best class, which exists because every network listed
    // has at least two. Scores of 0.9 and 0.1 give 0.8; 0.9 and -0.8 give 1.7, which is then
    // capped.
    SymbolData answer{rect, scores[0].code, std::abs(scores[0].value - scores[1].value)};
    if (answer.margin >= 1.05F)
        answer.margin = 0.95F;
    return answer;
}

void LearnedNet::Rank(const Image& page, ComplexSymbolData& request) const
{
    // The caller sets the length beforehand to say how many classes it wants.
    if (request.ranking.size() > std::size_t(ClassCount()))
        request.ranking.resize(ClassCount());
    const std::vector<Score> scores = SortedScores(page, request);
    for (std::size_t i = 0; i < request.ranking.size(); ++i) {
        request.ranking[i].code = scores.empty() ? 0 : scores[i].code;
        // Brings -1 to 1 onto 0 to 1, so 0.5 becomes 0.75. Each class is scaled by itself, and the
        // values need not add up to 1. Without scores, codes and probabilities are 0.
        request.ranking[i].probability = scores.empty() ? 0 : (scores[i].value + 1) * 0.5F;
    }
}

std::vector<LearnedNet::Score> LearnedNet::SortedScores(const Image& page, const XYWHRect& rect) const
{
    if (!IsLoaded() || rect.IsEmpty())
        return {};
    Image picture = CropImage(page, rect);
    // The page must be grey, as the scaling throws for a colour image. A crop that already has the
    // right size goes in as it is.
    if (picture.width != Input || picture.height != Input)
        picture = FitToCanvas(picture, Input, Input);

    float input[Input * Input]; // by columns, as the weights are
    for (int x = 0; x < Input; ++x)
        for (int y = 0; y < Input; ++y)
            input[x * Input + y] = 1 - float(picture.Row(y)[x]) / 128;
    std::vector<float> output4(ClassCount());
    RunOnThisProcessor({layer1, layer2, layer3, layer4}, input, ClassCount(), output4.data());

    std::vector<Score> scores;
    for (int i = 0; i < ClassCount(); ++i)
        scores.push_back({SymbolCodeOf(i), output4[i]});
    // Equal scores keep the order of the classes, so the answer is always the same.
    std::stable_sort(scores.begin(), scores.end(), [](const Score& a, const Score& b) { return a.value > b.value; });
    return scores;
}

int LearnedNet::ClassCount() const
{
    int count = 0;
    for (const auto& [first, last] : Describe(id).codes)
        count += last - first + 1;
    return count;
}

int LearnedNet::SymbolCodeOf(int classIndex) const
{
    // Walks through the ranges, taking off the length of each one passed. Class 30 of the first
    // network is beyond its 26 codes from 34, so 4 is left and gives 66 + 4 = 70. An index past
    // the last class gives 0.
    for (const auto& [first, last] : Describe(id).codes) {
        if (classIndex <= last - first)
            return first + classIndex;
        classIndex -= last - first + 1;
    }
    return 0;
}

std::size_t LearnedNet::WeightCount() const
{
    const std::size_t fixed = Header1.size() + Weights1 + Maps1 + Header2.size() + Weights2 + Maps2 + Header3.size() +
                              Outputs3 * (Outputs2 + 1);
    // The header is made only for its length, which does not depend on the classes.
    return fixed + HeaderOfLastLayer(0).size() + ClassCount() * (Outputs3 + 1);
}

const char* LearnedNet::Name() const { return Describe(id).name; }

} // namespace vx::trevakin
