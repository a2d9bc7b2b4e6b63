#include "Recognition/detection/GlyphFeatureExtractor.h"

#include "Recognition/detection/NormalizedPictureInterface.h"
#include "Recognition/detection/RoundFeature.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int Size = GlyphGridSize;
constexpr int Zones = 4, ZoneSize = Size / Zones; // in each direction
constexpr int Directions = 4;                     // vertical, horizontal and the two diagonals
constexpr int ProjectionBand = 4, MarginBand = 8; // lines that make one feature

using RunLengths = std::array<int, Directions>;
/// How long the run of ink is that passes through a cell, in each direction; 0 on white.
using RunMap = std::array<std::array<std::array<std::uint8_t, Directions>, Size>, Size>;

/// A picture's grid in a frame of places without a pixel. It is read once, since all that follows asks it many times.
class Cells
{
public:
    explicit Cells(const CPictureInterface& picture)
    {
        for (int x = -1; x <= Size; ++x)
            for (int y = -1; y <= Size; ++y)
                cells[x + 1][y + 1] = std::int8_t(picture.GetPixel(x, y));
    }

    int PixelAt(CPoint point) const { return cells[point.x + 1][point.y + 1]; }

private:
    std::array<std::array<std::int8_t, Size + 2>, Size + 2> cells;
};

constexpr CSize Down{0, 1}, Right{1, 0};

class Measurement
{
public:
    Measurement(const CPictureInterface& picture, CVector& features) : cells(picture), features(features)
    {
        FindRuns();
        AddLongestRuns();
        AddZoneRuns();
        AddDirections([](int band, int line, int along) { return CPoint(along, band * ZoneSize + line); });
        AddDirections([](int band, int line, int along) { return CPoint(band * ZoneSize + line, along); });
        AddZoneDensities();
        AddStrokes(Down, Right);
        AddStrokes(Right, Down);
        AddMargins({0, 0}, Right, Down);
        AddMargins({0, Size - 1}, Right, Down);
        AddMargins({0, 0}, Down, Right);
        AddMargins({Size - 1, 0}, Down, Right);
        AddProjections([](int line, int along) { return CPoint(line, along); });
        AddProjections([](int line, int along) { return CPoint(along, line); });
    }

private:
    void Add(double value) { features.SetAt(next++, value); }
    bool IsInk(CPoint point) const { return cells.PixelAt(point) == 1; }

    void FindRuns()
    {
        static constexpr CSize Steps[] = {Down, Right, {1, 1}, {1, -1}};
        for (int way = 0; way < Directions; ++way)
            for (int x = 0; x < Size; ++x)
                for (int y = 0; y < Size; ++y) {
                    if (runs[x][y][way] > 0 || !IsInk({x, y}))
                        continue;
                    const PixelRun run = RunThrough(cells, {x, y}, Steps[way]);
                    for (CPoint point = run.first; point != run.end; point += Steps[way])
                        runs[point.x][point.y][way] = std::uint8_t(run.length);
                }
    }

    void AddLongestRuns()
    {
        RunLengths longest{};
        for (const auto& column : runs)
            for (const auto& cell : column)
                for (int way = 0; way < Directions; ++way)
                    longest[way] = std::max<int>(longest[way], cell[way]);
        for (int length : longest)
            Add(length);
    }

    void AddZoneRuns()
    {
        for (int zoneX = 0; zoneX < Zones; ++zoneX)
            for (int zoneY = 0; zoneY < Zones; ++zoneY) {
                RunLengths sums{};
                for (int x = 0; x < ZoneSize; ++x)
                    for (int y = 0; y < ZoneSize; ++y)
                        for (int way = 0; way < Directions; ++way)
                            sums[way] += runs[zoneX * ZoneSize + x][zoneY * ZoneSize + y][way];
                for (int sum : sums)
                    Add(RoundFeature(double(sum) / (ZoneSize * ZoneSize)));
            }
    }

    /// For each band of lines, which share of its ink belongs to strokes of each direction, in per cent.
    template <class Place>
    void AddDirections(Place placeOf)
    {
        for (int band = 0; band < Zones; ++band) {
            RunLengths counts{};
            int ink = 0;
            for (int line = 0; line < ZoneSize; ++line)
                for (int along = 0; along < Size; ++along) {
                    const CPoint point = placeOf(band, line, along);
                    if (!IsInk(point))
                        continue;
                    const auto& cell = runs[point.x][point.y];
                    ++counts[std::max_element(cell.begin(), cell.end()) - cell.begin()];
                    ++ink;
                }
            for (int count : counts)
                Add(ink > 0 ? RoundFeature(double(count) / ink * 100) : 0);
        }
    }

    void AddZoneDensities()
    {
        for (int zoneY = 0; zoneY < Zones; ++zoneY)
            for (int zoneX = 0; zoneX < Zones; ++zoneX) {
                int ink = 0;
                for (int x = 0; x < ZoneSize; ++x)
                    for (int y = 0; y < ZoneSize; ++y)
                        ink += IsInk({zoneX * ZoneSize + x, zoneY * ZoneSize + y});
                Add(RoundFeature(double(ink) / (ZoneSize * ZoneSize) * 100));
            }
    }

    /// The number of runs of ink along all lines; the lines begin one step from each other.
    void AddStrokes(CSize step, CSize along)
    {
        int strokes = 0;
        CPoint start;
        for (int line = 0; line < Size; ++line, start += step)
            for (CPoint point = start; cells.PixelAt(point) != -1;) {
                const PixelRun run = RunThrough(cells, point, along);
                strokes += run.value == 1;
                point = run.end;
            }
        Add(strokes);
    }

    /// How far the white reaches in from one edge, at the least in each band.
    void AddMargins(CPoint start, CSize step, CSize along)
    {
        for (int band = 0; band < Size / MarginBand; ++band) {
            int least = Size;
            for (int line = 0; line < MarginBand; ++line, start += step) {
                const PixelRun run = RunThrough(cells, start, along);
                least = std::min(least, run.value == 0 ? run.length : 0);
            }
            Add(least);
        }
    }

    template <class Place>
    void AddProjections(Place placeOf)
    {
        for (int band = 0; band < Size / ProjectionBand; ++band) {
            int ink = 0;
            for (int line = 0; line < ProjectionBand; ++line)
                for (int along = 0; along < Size; ++along)
                    ink += IsInk(placeOf(band * ProjectionBand + line, along));
            Add(ink / ProjectionBand);
        }
    }

    const Cells cells;
    CVector& features;
    int next = 1;
    RunMap runs{};
};

} // namespace

void GlyphFeatureExtractor::Compute() { Measurement(*picture, measured); }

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
