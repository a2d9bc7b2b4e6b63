#include "ImageEditor/ImageReduction.h"

#include "ImageEditor/BitRow.h"
#include "ImageEditor/ImageConversion.h"

#include <algorithm>
#include <array>
#include <cstring>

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

} // namespace

int ReduceToGrey(ToolkitImage& destination, const ToolkitImage& bilevel, int width, int height)
{
    if (ImageBitCount(bilevel) != 1)
        return ImageNotSupported;
    const int sourceWidth = ImageWidth(bilevel), sourceHeight = ImageHeight(bilevel);
    ToolkitImage grey;
    if (const int result = CreateImage(grey, height, width, PixelType::Grey); result != ImageOk)
        return result;
    CopyImageResolution(grey, bilevel);
    if (width == sourceWidth / 2 && height == sourceHeight / 2) {
        Halve(grey, bilevel);
        destination = std::move(grey);
        return ImageOk;
    }

    // Where the part of each pixel starts; when the picture grows, neighbours share a source pixel.
    const auto startOf = [](int i, int source, int target) { return int(int64_t(i) * source / target); };
    std::vector<int> columns(width + 1), set(width);
    for (int x = 0; x <= width; ++x)
        columns[x] = startOf(x, sourceWidth, width);
    for (int y = 0; y < height; ++y) {
        const int top = startOf(y, sourceHeight, height);
        const int bottom = std::max(top + 1, startOf(y + 1, sourceHeight, height));
        std::fill(set.begin(), set.end(), 0);
        for (int row = top; row < bottom; ++row) {
            const uint8_t* from = ImageRow(bilevel, row);
            for (int x = 0; x < width; ++x)
                set[x] += CountBits(from, columns[x], std::max(columns[x] + 1, columns[x + 1]));
        }
        uint8_t* to = ImageRow(grey, y);
        for (int x = 0; x < width; ++x) {
            const int64_t area = int64_t(bottom - top) * std::max(1, columns[x + 1] - columns[x]);
            to[x] = uint8_t(255 - 255 * int64_t(set[x]) / area);
        }
    }
    destination = std::move(grey);
    return ImageOk;
}

ToolkitImage ReduceToBilevel(const ToolkitImage& bilevel, int width, int height, int threshold)
{
    ToolkitImage reduced;
    if (ReduceToGrey(reduced, bilevel, width, height) == ImageOk)
        ConvertToBilevel(reduced, threshold);
    return ImageBitCount(reduced) == 1 ? std::move(reduced) : ToolkitImage();
}

} // namespace vx
