#include "Recognition/detection/GlyphFeatureExtractor.h"

#include "Recognition/detection/NormalizedPictureInterface.h"
#include "Recognition/detection/RoundFeature.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <numeric>

namespace vx {

namespace {

constexpr int Size = GlyphGridSize;
constexpr int Zones = 4, ZoneSize = Size / Zones; // in each direction
constexpr int ProjectionBand = 4, MarginBand = 8; // lines that make one feature

enum Direction // of a stroke
{
    Down,
    Right,
    Falling,
    Rising,
    Directions
};

/// A number for each cell of the grid, by columns, in a frame of zeros.
using CellNumbers = std::array<std::array<std::uint8_t, Size + 2>, Size + 2>;

/// The numbers of some cells below each other, which are worked out at once.
using Cells = std::uint8_t __attribute__((vector_size(ZoneSize)));
using WideCells = std::uint16_t __attribute__((vector_size(2 * ZoneSize)));

Cells Load(const std::uint8_t* numbers)
{
    Cells cells;
    std::memcpy(&cells, numbers, sizeof cells);
    return cells;
}

void Store(std::uint8_t* numbers, Cells cells) { std::memcpy(numbers, &cells, sizeof cells); }

Cells Larger(Cells a, Cells b) { return a > b ? a : b; }

/// Calls visit with the first of the cells that are worked out at once, for each column from the left.
template <class Visit>
void ForEachColumn(Visit visit)
{
    for (int x = 1; x <= Size; ++x)
        for (int y = 1; y <= Size; y += ZoneSize)
            visit(x, y);
}

/// Swaps the squares beside the diagonal, then those within each, down to single cells.
GlyphGrid RowsOf(GlyphGrid columns)
{
    std::uint64_t mask = ~std::uint64_t(0);
    for (int side = Size / 2; side > 0; side /= 2) {
        mask ^= mask << side;
        for (int i = 0; i < Size; ++i)
            if ((i & side) == 0) {
                const std::uint64_t changes = (columns[i] >> side ^ columns[i + side]) & mask;
                columns[i] ^= changes << side;
                columns[i + side] ^= changes;
            }
    }
    return columns;
}

class Measurement
{
public:
    Measurement(const GlyphGrid& columns, CVector& features)
        : columns(columns), rows(RowsOf(columns)), features(features)
    {
        FindUprightRuns();
        FindRuns(Right, 0);
        FindRuns(Falling, 1);
        FindRuns(Rising, -1);
        AddLongestRuns();
        AddZoneRuns();
        AddDirections();
        AddZoneDensities();
        AddStrokes(rows);
        AddStrokes(columns);
        for (const GlyphGrid* lines : {&columns, &rows}) {
            AddMargins(*lines, [](std::uint64_t ink) { return __builtin_ctzll(ink); });
            AddMargins(*lines, [](std::uint64_t ink) { return __builtin_clzll(ink); });
        }
        AddProjections(columns);
        AddProjections(rows);
    }

private:
    void Add(double value) { features.SetAt(next++, value); }

    void FindUprightRuns()
    {
        for (int x = 0; x < Size; ++x)
            for (std::uint64_t ink = columns[x]; ink != 0;) {
                const std::uint64_t others = ink & (ink + (ink & -ink)); // the sum carries through the lowest run
                const int length = __builtin_popcountll(ink ^ others);
                std::memset(&runs[Down][x + 1][__builtin_ctzll(ink) + 1], length, length);
                ink = others;
            }
    }

    /// Each column continues the runs of the one before it. The way back tells all cells of a run how long it became.
    void FindRuns(Direction way, int rowsDown)
    {
        CellNumbers& lengths = runs[way];
        const CellNumbers& upright = runs[Down]; // tell where ink is
        for (int x = 1; x <= Size; ++x)
            for (int y = 1; y <= Size; y += ZoneSize) {
                const Cells before = Load(&lengths[x - 1][y - rowsDown]);
                Store(&lengths[x][y], Load(&upright[x][y]) > 0 ? before + 1 : Cells{});
            }
        for (int x = Size; x >= 1; --x)
            for (int y = 1; y <= Size; y += ZoneSize) {
                const Cells length = Load(&lengths[x][y]), whole = Load(&lengths[x + 1][y + rowsDown]);
                Store(&lengths[x][y], length > 0 && whole > length ? whole : length);
            }
    }

    void AddLongestRuns()
    {
        for (const CellNumbers& lengths : runs) {
            Cells longest{};
            ForEachColumn([&](int x, int y) { longest = Larger(longest, Load(&lengths[x][y])); });
            int length = 0;
            for (int i = 0; i < ZoneSize; ++i)
                length = std::max<int>(length, longest[i]);
            Add(length);
        }
    }

    static int SumOfZone(const CellNumbers& numbers, int zoneX, int zoneY)
    {
        WideCells sums{};
        for (int x = 1; x <= ZoneSize; ++x)
            sums += __builtin_convertvector(Load(&numbers[zoneX * ZoneSize + x][zoneY * ZoneSize + 1]), WideCells);
        int sum = 0;
        for (int i = 0; i < ZoneSize; ++i)
            sum += sums[i];
        return sum;
    }

    void AddZoneRuns()
    {
        for (int zoneX = 0; zoneX < Zones; ++zoneX)
            for (int zoneY = 0; zoneY < Zones; ++zoneY)
                for (const CellNumbers& lengths : runs)
                    Add(RoundFeature(double(SumOfZone(lengths, zoneX, zoneY)) / (ZoneSize * ZoneSize)));
    }

    /// For each band of rows, then of columns: the per cents of its ink that belong to strokes of each direction.
    void AddDirections()
    {
        CellNumbers longest{}; // of the directions that are left
        for (const CellNumbers& lengths : runs)
            ForEachColumn(
                [&](int x, int y) { Store(&longest[x][y], Larger(Load(&longest[x][y]), Load(&lengths[x][y]))); });
        std::array<std::array<int, Directions>, Zones> inRows{}, inColumns{};
        for (int way = 0; way < Directions; ++way) {
            CellNumbers isOfWay{};
            ForEachColumn([&](int x, int y) {
                const Cells most = Load(&longest[x][y]), none{};
                const Cells found = most > 0 && Load(&runs[way][x][y]) == most ? none + 1 : none;
                Store(&isOfWay[x][y], found);
                Store(&longest[x][y], found > 0 ? none : most);
            });
            for (int zoneX = 0; zoneX < Zones; ++zoneX)
                for (int zoneY = 0; zoneY < Zones; ++zoneY) {
                    const int count = SumOfZone(isOfWay, zoneX, zoneY);
                    inRows[zoneY][way] += count;
                    inColumns[zoneX][way] += count;
                }
        }
        for (const auto& bands : {inRows, inColumns})
            for (const auto& counts : bands) {
                const int ink = std::accumulate(counts.begin(), counts.end(), 0);
                for (const int count : counts)
                    Add(ink > 0 ? RoundFeature(double(count) / ink * 100) : 0);
            }
    }

    void AddZoneDensities()
    {
        for (int zoneY = 0; zoneY < Zones; ++zoneY)
            for (int zoneX = 0; zoneX < Zones; ++zoneX) {
                int ink = 0;
                for (int x = 0; x < ZoneSize; ++x)
                    ink += __builtin_popcount(std::uint16_t(columns[zoneX * ZoneSize + x] >> zoneY * ZoneSize));
                Add(RoundFeature(double(ink) / (ZoneSize * ZoneSize) * 100));
            }
    }

    /// The number of runs of ink along all lines.
    void AddStrokes(const GlyphGrid& lines)
    {
        int strokes = 0;
        for (const std::uint64_t ink : lines)
            strokes += __builtin_popcountll(ink & ~(ink << 1));
        Add(strokes);
    }

    /// How far the white reaches in from one edge, at the least in each band.
    template <class CountWhite>
    void AddMargins(const GlyphGrid& lines, CountWhite countWhite)
    {
        for (int band = 0; band < Size; band += MarginBand) {
            int least = Size;
            for (int line = band; line < band + MarginBand; ++line)
                if (lines[line] != 0)
                    least = std::min(least, countWhite(lines[line]));
            Add(least);
        }
    }

    void AddProjections(const GlyphGrid& lines)
    {
        for (int band = 0; band < Size; band += ProjectionBand) {
            int ink = 0;
            for (int line = band; line < band + ProjectionBand; ++line)
                ink += __builtin_popcountll(lines[line]);
            Add(ink / ProjectionBand);
        }
    }

    const GlyphGrid &columns, rows;
    CVector& features;
    int next = 1;
    std::array<CellNumbers, Directions> runs{}; ///< how long the run of ink is that passes through a cell; 0 on white
};

} // namespace

void GlyphFeatureExtractor::Compute() { Measurement(picture->Grid(), measured); }

void GlyphFeatureExtractor::BuildFeatureVector(int limit, CVector& features, int& rawWidth, int& rawHeight) const
{
    // A picture of the old kind always answers with the size of its grid: its classifiers learned that.
    auto* switched = dynamic_cast<CNormalizedPictureInterface*>(picture);
    if (switched)
        switched->SetNormalized(false);
    rawWidth = picture->Width();
    rawHeight = picture->Height();
    if (switched)
        switched->SetNormalized(true);

    features.SetAt(0, std::min(99, 10 * rawHeight / rawWidth));
    for (int i = 1; i <= std::min(limit, FeatureCount - 1); ++i)
        features.SetAt(i, measured.GetAt(i));
}

} // namespace vx
