#pragma once

#include "Recognition/neural/NetworkImage.h"
#include "Recognition/neural/SymbolData.h"

#include <array>
#include <cstddef>
#include <string>
#include <vector>

namespace vx::trevakin {

/// The trained networks, each for its own question.
enum class NetId
{
    AllNet,
    DotNet,
    FlagNet,
    MusicalSymbolsNet,
    NoteheadsNet,
    NetDigits,
    TimeSignNumbersNet,
    TrillNet,
    RestsNet,
    SemicircleTimeSignNet,
    ShortTieNet,
    SimileMarkNet,
    SingleDigitsNet,
    SolidNoteheadsNet,
    StemMiddlesNet,
    StemNotesLinesNet,
    StemNotesSpacesNet,
    PedalsNet,
    WholeNotesOnLineNet,
    WholeNotesOnSpaceNet,
    WholeNotesNet,
    AccidentalsNet,
    DynamicsNet,
};
constexpr int NetCount = 23;

/// The one shape that all networks have: two layers of 5 x 5 kernels that move by two pixels, then two full layers.
namespace NetShape {
constexpr int Input = 29; // width and height of the picture a network sees
constexpr int Kernel = 5;
constexpr int Stride = 2;
constexpr int Maps1 = 6, Size1 = 13;
constexpr int Maps2 = 50, Size2 = 5;
constexpr int Outputs2 = Maps2 * Size2 * Size2;
constexpr int Outputs3 = 100;

/// What stands before the values of each layer, as floats. Every header ends with a zero.
constexpr std::array<float, 9> Header1{Maps1, Size1, Size1, Kernel, Kernel, 1, Input, Input, 0};
constexpr std::array<float, 9> Header2{Maps2, Size2, Size2, Kernel, Kernel, Maps1, Size1, Size1, 0};
constexpr std::array<float, 3> Header3{Outputs3, Outputs2, 0};
constexpr std::array<float, 3> HeaderOfLastLayer(int classes) { return {float(classes), Outputs3, 0}; }

constexpr int Weights1 = Maps1 * Kernel * Kernel;
constexpr int Weights2 = Maps2 * Maps1 * Kernel * Kernel;
} // namespace NetShape

/// A trained network: a picture of 29 x 29 pixels in, a score for each of its classes out.
/// It only points at its weights, which all networks of the same kind share; asking it changes nothing, so that one
/// network may serve several threads.
///
/// The weight table holds little-endian 32-bit floats. Both kernel layers: header, weights (by output map, input map,
/// column, row), then a bias for each map. Both full layers: header, then for each output its weights and its bias.
class LearnedNet
{
public:
    explicit LearnedNet(NetId id) : id(id) {}

    /// Takes the weights that are built into the program. Throws FileReadException and stays as it was not loaded when
    /// they are missing or malformed.
    bool Load();
    /// The same with a table of the caller, who keeps it alive.
    bool Load(const float* table, std::size_t count);
    bool IsLoaded() const { return layer1 != nullptr; }

    /// The best class of what the rectangle of the page shows. A margin of 1.05 or more is given as 0.95.
    SymbolData Classify(const Image& page, const XYWHRect& rect) const;
    /// Fills the ranking of the request, best class first; one longer than the number of classes is cut.
    void Rank(const Image& page, ComplexSymbolData& request) const;

    int ClassCount() const;
    int SymbolCodeOf(int classIndex) const;
    std::size_t WeightCount() const; // floats in the weight table
    const char* Name() const;        // also the name of its table

private:
    struct Score
    {
        int code;
        float value; // -1 to 1
    };
    std::vector<Score> SortedScores(const Image& page, const XYWHRect& rect) const;

    NetId id;
    const float* layer1 = nullptr; // each after its header
    const float* layer2 = nullptr;
    const float* layer3 = nullptr;
    const float* layer4 = nullptr;
};

} // namespace vx::trevakin
