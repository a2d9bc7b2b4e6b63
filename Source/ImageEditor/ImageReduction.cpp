#include "ImageEditor/ImageReduction.h"

#include "ImageEditor/ImageConversion.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace vx {
namespace {

/// How many bits are set in each of a byte's four pairs: a byte for each, the leftmost pair in the lowest.
std::array<uint32_t, 256> MakePairCounts()
{
    std::array<uint32_t, 256> counts = {};
    for (int byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            counts[byte] += (byte >> (7 - bit) & 1u) << (8 * (bit / 2));
    return counts;
}

void Halve(ToolkitImage& grey, const ToolkitImage& bilevel)
{
    static const auto pairs = MakePairCounts();
    const int width = ImageWidth(grey);
    for (int y = 0; y < ImageHeight(grey); ++y) {
        const uint8_t* upper = ImageRow(bilevel, 2 * y);
        const uint8_t* lower = ImageRow(bilevel, 2 * y + 1);
        uint8_t* to = ImageRow(grey, y);
        for (int x = 0; x < width; x += 4) {
            // Four pixels at once: with 0 to 4 set bits they become 255, 191, 127, 63 and 0.
            const uint32_t set = pairs[upper[x / 4]] + pairs[lower[x / 4]];
            const uint32_t four = 0xFFFFFFFF - 64 * set + (set >> 2 & 0x01010101);
            std::memcpy(to + x, &four, std::min(4, width - x));
        }
    }
}

/// Adds how dark each pixel of a row is, from 0 to 255, to the sum of its column.
void AddDarkness(std::vector<uint32_t>& sums, const ToolkitImage& image, int y)
{
    const uint8_t* row = ImageRow(image, y);
    const int width = ImageWidth(image);
    if (ImageBitCount(image) == 8) {
        std::transform(row, row + width, sums.begin(), sums.begin(),
                       [](uint8_t grey, uint32_t sum) { return sum + 255 - grey; });
        return;
    }
    for (int first = 0; first < width; first += 8)
        if (const int byte = row[first / 8]; byte != 0) // most are paper
            for (int bit = 0; bit < 8; ++bit)
                sums[first + bit] += 255 * (byte >> (7 - bit) & 1);
}

void Average(ToolkitImage& grey, const ToolkitImage& source)
{
    const int width = ImageWidth(grey), height = ImageHeight(grey);
    // Where the part of each pixel starts; when the picture grows, neighbours share a source pixel.
    const auto startOf = [](int i, int from, int to) { return int(int64_t(i) * from / to); };
    std::vector<int> columns(width + 1);
    for (int x = 0; x <= width; ++x)
        columns[x] = startOf(x, ImageWidth(source), width);
    std::vector<uint32_t> sums(ImageWidth(source) + 7); // with the bits that fill up a bilevel row
    for (int y = 0; y < height; ++y) {
        const int top = startOf(y, ImageHeight(source), height);
        const int bottom = std::max(top + 1, startOf(y + 1, ImageHeight(source), height));
        std::fill(sums.begin(), sums.end(), 0);
        for (int row = top; row < bottom; ++row)
            AddDarkness(sums, source, row);
        uint8_t* to = ImageRow(grey, y);
        for (int x = 0; x < width; ++x) {
            const int left = columns[x], right = std::max(left + 1, columns[x + 1]);
            const uint64_t darkness = std::accumulate(&sums[left], &sums[right], uint64_t(0));
            to[x] =
                darkness == 0 ? 255 : uint8_t(255 - int(double(darkness) / (double(bottom - top) * (right - left))));
        }
    }
}

} // namespace

int ReduceToGrey(ToolkitImage& destination, const ToolkitImage& source, int width, int height)
{
    const PixelType type = ImageType(source);
    if (type != PixelType::Bilevel && type != PixelType::Grey)
        return ImageNotSupported;
    ToolkitImage grey;
    if (const int result = CreateImage(grey, height, width, PixelType::Grey); result != ImageOk)
        return result;
    CopyImageResolution(grey, source);
    if (type == PixelType::Bilevel && width == ImageWidth(source) / 2 && height == ImageHeight(source) / 2)
        Halve(grey, source);
    else
        Average(grey, source);
    destination = std::move(grey);
    return ImageOk;
}

ToolkitImage ReduceToBilevel(const ToolkitImage& bilevel, int width, int height, int threshold)
{
    ToolkitImage reduced;
    if (ImageBitCount(bilevel) == 1 && ReduceToGrey(reduced, bilevel, width, height) == ImageOk)
        ConvertToBilevel(reduced, threshold);
    return ImageBitCount(reduced) == 1 ? std::move(reduced) : ToolkitImage();
}

} // namespace vx
