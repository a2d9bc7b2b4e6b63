#include "ImageEditor/PageLight.h"

#include <algorithm>
#include <array>
#include <vector>

namespace vx {

namespace {

// The page is measured in square cells: wider than beams are thick, and much narrower than a shadow.
constexpr int CellsInShorterSide = 80; // also of an open book, whose gutter is as narrow as that of one page
constexpr int LeastCell = 8;           // pixels

// Percent of the light of the page
constexpr int Even = 90;    // nobody sees less as a shadow
constexpr int Darkest = 20; // less is no paper, but the room around it

/// The level of the paper in a cell. A quarter of it is free, however much is printed there. Every other row is enough.
uint8_t LevelOfPaper(const ToolkitImage& grey, int left, int top, int cell)
{
    const int right = std::min(left + cell, ImageWidth(grey)), bottom = std::min(top + cell, ImageHeight(grey));
    std::array<int, 256> counts{};
    int lighter = 0;
    for (int y = top; y < bottom; y += 2, lighter += right - left)
        std::for_each(ImageRow(grey, y) + left, ImageRow(grey, y) + right, [&](uint8_t level) { ++counts[level]; });
    int level = 255;
    for (lighter /= 4; (lighter -= counts[level]) >= 0 && level > 0;)
        --level;
    return uint8_t(level);
}

/// What is printed so thickly that it hides the paper leaves holes, one or two cells wide or high. They get the level
/// of the darker side; what only becomes darker towards one side stays.
void FillHoles(std::vector<uint8_t>& levels, int columns)
{
    const int rows = int(levels.size()) / columns;
    for (const bool across : {true, false}) {
        const std::vector<uint8_t> old = levels;
        const int step = across ? 1 : columns, length = across ? columns : rows;
        for (int i = 0; i < int(levels.size()); ++i) {
            const int place = across ? i % columns : i / columns;
            int darkest = 255;
            for (const int first : {-2, -1, 0}) { // of the three cells that a hole would have to leave free
                int lightest = 0;
                for (int near = first; near < first + 3; ++near)
                    if (place + near >= 0 && place + near < length)
                        lightest = std::max<int>(lightest, old[i + near * step]);
                darkest = std::min(darkest, lightest);
            }
            levels[i] = uint8_t(darkest);
        }
    }
}

/// Finds the two cells between whose middles a pixel lies, and how near it is to the second, 0 to 1.
struct BetweenCells
{
    BetweenCells(int pixel, int cell, int cells)
    {
        const double position = std::clamp((pixel + 0.5) / cell - 0.5, 0.0, cells - 1.0);
        first = int(position);
        second = std::min(first + 1, cells - 1);
        nearness = float(position - first);
    }

    float Mix(float atFirst, float atSecond) const { return atFirst + (atSecond - atFirst) * nearness; }

    int first, second;
    float nearness;
};

} // namespace

void TakeShadowsFromPage(ToolkitImage& grey)
{
    if (ImageType(grey) != PixelType::Grey)
        return;
    const int width = ImageWidth(grey), height = ImageHeight(grey),
              cell = std::max(LeastCell, std::min(width, height) / CellsInShorterSide);
    const int columns = (width + cell - 1) / cell, rows = (height + cell - 1) / cell;
    std::vector<uint8_t> levels;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            levels.push_back(LevelOfPaper(grey, column * cell, row * cell, cell));
    FillHoles(levels, columns);

    std::vector<uint8_t> sorted = levels;
    const auto lightest = sorted.end() - 1 - ptrdiff_t(sorted.size() / 10);
    std::nth_element(sorted.begin(), lightest, sorted.end());
    const float page = *lightest, darkest = page * Darkest / 100;
    std::replace_if(
        levels.begin(), levels.end(), [=](uint8_t level) { return level < darkest; }, uint8_t(page));
    if (*std::min_element(levels.begin(), levels.end()) >= page * Even / 100)
        return;

    std::vector<BetweenCells> across;
    for (int x = 0; x < width; ++x)
        across.emplace_back(x, cell, columns);
    std::vector<float> light(columns);
    for (int y = 0; y < height; ++y) {
        const BetweenCells down(y, cell, rows);
        for (int column = 0; column < columns; ++column)
            light[column] = down.Mix(levels[down.first * columns + column], levels[down.second * columns + column]);
        uint8_t* row = ImageRow(grey, y);
        for (int x = 0; x < width; ++x) {
            const float there = across[x].Mix(light[across[x].first], light[across[x].second]);
            row[x] = uint8_t(std::min(255.0f, row[x] * page / there));
        }
    }
}

} // namespace vx
