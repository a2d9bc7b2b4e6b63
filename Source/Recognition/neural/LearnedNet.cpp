#include "Recognition/neural/LearnedNet.h"

#include "Recognition/neural/Exceptions.h"
#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/RecognitionEngineContext.h"
#include "Recognition/neural/TrainedTables.h"

#include <algorithm>
#include <cmath>

namespace vx::trevakin {

using namespace NetShape;

namespace {

struct NetDescription
{
    const char* name;
    std::vector<std::pair<int, int>> codes; // first and last of each range, in the order of the classes
};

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
        {"SingleDigitsNet", {{18, 22}, {171, 171}}},
        {"solidNoteheadsNet", {{169, 171}}},
        {"stemMiddlesNet", {{191, 191}, {171, 171}}},
        {"stemNotesLinesNet", {{169, 169}, {171, 171}}},
        {"stemNotesSpacesNet", {{169, 169}, {171, 171}}},
        {"pedalsNet", {{158, 159}, {171, 171}}},
        {"wholeNotesOnLinesNet", {{97, 97}, {171, 171}}},
        {"wholeNotesOnSpacesNet", {{97, 97}, {171, 171}}},
        {"wholeNotesNet", {{97, 97}, {171, 171}}},
    }};
    return nets[std::size_t(id)];
}

/// Steps over a layer that begins with exactly this header and has so many values after it.
template <std::size_t size>
const float* TakeLayer(const float*& position, const std::array<float, size>& header, int count)
{
    if (!std::equal(header.begin(), header.end(), position))
        throw FileReadException();
    const float* values = position + size;
    position = values + count;
    return values;
}

/// One layer of kernels. The sums of all places of an output map grow side by side, each in the order of its inputs:
/// quick, and to the last bit what a plain loop over a single neuron gives.
template <int inMaps, int inSize, int outMaps, int outSize>
void RunKernels(const float* weights, const float* input, float* output)
{
    constexpr int Places = outSize * outSize;
    constexpr int Padded = (Places + 3) / 4 * 4;
    constexpr int Inputs = inMaps * Kernel * Kernel;
    const float* biases = weights + outMaps * Inputs;

    alignas(16) float windows[Inputs][Padded] = {};
    int row = 0;
    for (int map = 0; map < inMaps; ++map)
        for (int x = 0; x < Kernel; ++x)
            for (int y = 0; y < Kernel; ++y, ++row)
                for (int place = 0; place < Places; ++place) {
                    const int column = place / outSize * Stride + x, line = place % outSize * Stride + y;
                    windows[row][place] = input[(map * inSize + column) * inSize + line];
                }

    for (int map = 0; map < outMaps; ++map) {
        alignas(16) float sums[Padded] = {};
        for (int i = 0; i < Inputs; ++i) {
            const float weight = weights[map * Inputs + i];
            for (int place = 0; place < Padded; ++place)
                sums[place] += weight * windows[i][place];
        }
        for (int place = 0; place < Places; ++place)
            output[map * Places + place] = std::tanh(sums[place] + biases[map]);
    }
}

/// One full layer; the sums of several outputs grow side by side.
void RunFullLayer(const float* weights, int inputs, int outputs, const float* input, float* output)
{
    constexpr int Together = 8;
    const int stride = inputs + 1;
    for (int first = 0; first < outputs; first += Together) {
        const int count = std::min(Together, outputs - first);
        const float* rows[Together];
        for (int k = 0; k < Together; ++k)
            rows[k] = weights + std::size_t(first + std::min(k, count - 1)) * stride;
        float sums[Together] = {};
        for (int i = 0; i < inputs; ++i)
            for (int k = 0; k < Together; ++k)
                sums[k] += rows[k][i] * input[i];
        for (int k = 0; k < count; ++k)
            output[first + k] = std::tanh(sums[k] + rows[k][inputs]);
    }
}

} // namespace

bool LearnedNet::Load()
{
    const TrainedTable table = FindTrainedTable(Name());
    return Load(static_cast<const float*>(table.values), table.size / sizeof(float));
}

bool LearnedNet::Load(const float* table, std::size_t count)
{
    layer1 = nullptr;
    if (count != WeightCount())
        throw FileReadException();
    const float* position = table;
    const float* first = TakeLayer(position, Header1, Weights1 + Maps1);
    layer2 = TakeLayer(position, Header2, Weights2 + Maps2);
    layer3 = TakeLayer(position, Header3, Outputs3 * (Outputs2 + 1));
    layer4 = TakeLayer(position, HeaderOfLastLayer(ClassCount()), ClassCount() * (Outputs3 + 1));
    layer1 = first;
    return true;
}

SymbolData LearnedNet::Classify(const Image& page, const XYWHRect& rect) const
{
    const std::vector<Score> scores = SortedScores(page, rect);
    if (scores.empty())
        return {};
    SymbolData answer{rect, scores[0].code, std::abs(scores[0].value - scores[1].value)};
    if (answer.margin >= 1.05F)
        answer.margin = 0.95F;
    return answer;
}

void LearnedNet::Rank(const Image& page, ComplexSymbolData& request) const
{
    if (request.ranking.size() > std::size_t(ClassCount()))
        request.ranking.resize(ClassCount());
    const std::vector<Score> scores = SortedScores(page, request);
    for (std::size_t i = 0; i < request.ranking.size(); ++i) {
        request.ranking[i].code = scores.empty() ? 0 : scores[i].code;
        request.ranking[i].probability = scores.empty() ? 0 : (scores[i].value + 1) * 0.5F;
    }
}

std::vector<LearnedNet::Score> LearnedNet::SortedScores(const Image& page, const XYWHRect& rect) const
{
    if (!IsLoaded() || rect.IsEmpty())
        return {};
    Image picture = CropImage(page, rect);
    if (picture.width != Input || picture.height != Input)
        picture = FitToCanvas(picture, Input, Input);

    float input[Input * Input]; // by columns, as the weights are
    for (int x = 0; x < Input; ++x)
        for (int y = 0; y < Input; ++y)
            input[x * Input + y] = 1 - float(picture.Row(y)[x]) / 128;
    float output1[Maps1 * Size1 * Size1], output2[Outputs2], output3[Outputs3];
    RunKernels<1, Input, Maps1, Size1>(layer1, input, output1);
    RunKernels<Maps1, Size1, Maps2, Size2>(layer2, output1, output2);
    RunFullLayer(layer3, Outputs2, Outputs3, output2, output3);
    std::vector<float> output4(ClassCount());
    RunFullLayer(layer4, Outputs3, ClassCount(), output3, output4.data());

    std::vector<Score> scores;
    for (int i = 0; i < ClassCount(); ++i)
        scores.push_back({SymbolCodeOf(i), output4[i]});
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
    return fixed + HeaderOfLastLayer(0).size() + ClassCount() * (Outputs3 + 1);
}

const char* LearnedNet::Name() const { return Describe(id).name; }

std::string LearnedNet::FileName() const { return EngineDataDirectory() + Name(); }

} // namespace vx::trevakin
