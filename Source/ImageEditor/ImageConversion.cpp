/*
 * Converts images between depths, and finds the level that parts ink from paper. Colour goes to
 * grey through MakeGrey and from there to bilevel through ThresholdImage, where set bits stand for
 * levels below the threshold. FindAutoThreshold and DarkenPaleInk share the same count of levels
 * and the same split of it. Conversions build their result in a new image and move it in at the
 * end, so source and destination may be one image, and a failure leaves the destination unchanged.
 */
#include "ImageEditor/ImageConversion.h"

#include "Framework/Platform/Log.h"
#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace vx {
namespace {

/// What the auto threshold is raised by above the darkest level that parts the page best: thin strokes keep their
/// blurred edges.
constexpr int ThresholdMargin = 20;

// A plain mean, rounded down, so the order of the three colours doesn't matter.
int MeanOf(const uint8_t* blueGreenRed) { return (blueGreenRed[0] + blueGreenRed[1] + blueGreenRed[2]) / 3; }

/// The eight grey pixels of each byte of a bilevel row.
std::array<std::array<uint8_t, 8>, 256> MakeExpandedBytes()
{
    std::array<std::array<uint8_t, 8>, 256> table;
    // The highest bit is the leftmost pixel, and a set bit is black: 0xA0 gives 0, 255, 0 and then
    // five times 255.
    for (int byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            table[byte][bit] = byte & 0x80 >> bit ? 0 : 255;
    return table;
}

void ExpandBilevelRow(uint8_t* grey, const uint8_t* bits, int width)
{
    static const auto expanded = MakeExpandedBytes();
    // The last copy stops at the width, so a row of 20 pixels takes 8, 8 and 4.
    for (int x = 0; x < width; x += 8)
        std::memcpy(grey + x, expanded[bits[x / 8]].data(), std::min(8, width - x));
}

/// The grey level of each entry of an image's palette.
std::array<uint8_t, 256> GreyOfPalette(const ToolkitImage& image)
{
    // Levels beyond the used colours stay 0. An image without a palette leaves the loop at once.
    std::array<uint8_t, 256> levels = {};
    const uint8_t* palette = image.dib.data() + sizeof(DibHeader);
    for (uint32_t i = 0; i < image.Header().colorsUsed; ++i)
        levels[i] = uint8_t(MeanOf(palette + 4 * i));
    return levels;
}

int MakeGrey(ToolkitImage& destination, const ToolkitImage& source)
{
    const PixelType type = ImageType(source);
    if (type == PixelType::Unknown)
        return ImageFailed;
    const int width = ImageWidth(source);
    ToolkitImage grey;
    if (const int result = CreateImage(grey, ImageHeight(source), width, PixelType::Grey); result != ImageOk)
        return result;
    CopyImageResolution(grey, source);

    const int pixelBytes = ImageBitCount(source) / 8;
    const auto levels = GreyOfPalette(source);
    for (int y = 0; y < ImageHeight(source); ++y) {
        const uint8_t* from = ImageRow(source, y);
        uint8_t* to = ImageRow(grey, y);
        switch (type) {
        case PixelType::Bilevel:
            ExpandBilevelRow(to, from, width);
            break;
        case PixelType::Grey:
        case PixelType::Palette:
            std::transform(from, from + width, to, [&](uint8_t i) { return levels[i]; });
            break;
        // Two pixels share a byte, the left one in its upper half: pixel 5 is the lower half of
        // byte 2.
        case PixelType::Grey16:
            for (int x = 0; x < width; ++x)
                to[x] = levels[x % 2 == 0 ? from[x / 2] >> 4 : from[x / 2] & 15];
            break;
        // Two bytes for a pixel, of which the first is its grey level.
        case PixelType::GreyAndOne:
            for (int x = 0; x < width; ++x)
                to[x] = from[2 * x];
            break;
        // The step is the pixel's full size, so a fourth byte is passed over.
        default:
            for (int x = 0; x < width; ++x, from += pixelBytes)
                to[x] = uint8_t(MeanOf(from));
        }
    }
    destination = std::move(grey);
    return ImageOk;
}

/// How many pixels of a grey image have each level
using LevelCounts = std::array<double, 256>;

LevelCounts CountLevels(const ToolkitImage& grey)
{
    // Neighbours are often alike: four counters in turn don't wait for each other.
    uint32_t counts[4][256] = {};
    const int width = ImageWidth(grey);
    for (int y = 0; y < ImageHeight(grey); ++y) {
        const uint8_t* row = ImageRow(grey, y);
        int x = 0;
        for (; x + 4 <= width; x += 4)
            for (int i = 0; i < 4; ++i)
                ++counts[i][row[x + i]];
        // The last one to three pixels of a row go to the first counter.
        for (; x < width; ++x)
            ++counts[0][row[x]];
    }
    LevelCounts pixels;
    // Added as doubles, so the sum of the four counters can't overflow 32 bits.
    for (int level = 0; level < 256; ++level)
        pixels[level] = double(counts[0][level]) + counts[1][level] + counts[2][level] + counts[3][level];
    return pixels;
}

/// The level that parts the page into a dark and a light side whose means lie as far apart as they can.
int LastLevelOfInk(const LevelCounts& pixels)
{
    // Sums over the levels from an index upwards. Entry 256 stays 0, so that the light side is
    // empty when level 255 is dark.
    double lightPixels[257] = {}, lightLevels[257] = {};
    for (int level = 255; level >= 0; --level) {
        lightPixels[level] = lightPixels[level + 1] + pixels[level];
        lightLevels[level] = lightLevels[level + 1] + level * pixels[level];
    }
    // A side's sum squared over its count. The total of both sides is largest where their means
    // differ most, weighted by their sizes. Ten pixels at 50 and ninety at 250 give 5,290,000
    // undivided, but 25,000 + 5,625,000 when parted at 50.
    const auto spread = [](double sum, double count) { return count > 0 ? sum * sum / count : 0; };
    double darkPixels = 0, darkLevels = 0, widest = 0;
    int best = 0;
    for (int level = 0; level < 256; ++level) {
        darkPixels += pixels[level];
        darkLevels += level * pixels[level];
        const double apart = spread(darkLevels, darkPixels) + spread(lightLevels[level + 1], lightPixels[level + 1]);
        // Levels 50 to 249 of that example tie. The strict comparison keeps the first, which is
        // the darkest, and ThresholdMargin is added to that.
        if (apart > widest) {
            widest = apart;
            best = level;
        }
    }
    return best;
}

int MedianLevel(const LevelCounts& pixels, int first, int last)
{
    // Takes counts off half the total until it is used up. With 3, 4 and 3 pixels at levels 10, 20
    // and 30, the half is 5 and the result 20. A range without pixels gives its first level.
    double half = std::accumulate(pixels.begin() + first, pixels.begin() + last + 1, 0.0) / 2;
    while (first < last && (half -= pixels[first]) > 0)
        ++first;
    return first;
}

} // namespace

int ConvertToGrey(ToolkitImage& image)
{
    return ImageType(image) == PixelType::Grey ? ImageOk : MakeGrey(image, image);
}

int FindAutoThreshold(const ToolkitImage& grey)
{
    // A split at 50 gives 70, so levels 0 to 69 become ink. The cap keeps 254 and 255 paper in any
    // case. An image that isn't 8 bits deep isn't counted and gets the bare margin.
    return ImageBitCount(grey) != 8 ? ThresholdMargin
                                    : std::min(LastLevelOfInk(CountLevels(grey)) + ThresholdMargin, 254);
}

void DarkenPaleInk(ToolkitImage& grey)
{
    constexpr int Pale = 128, LeastContrast = 40; // a page with less has no ink
    if (ImageType(grey) != PixelType::Grey)
        return;
    const LevelCounts counts = CountLevels(grey);
    const int last = LastLevelOfInk(counts);
    const int ink = MedianLevel(counts, 0, last), paper = MedianLevel(counts, last + 1, 255);
    // Leaves a page alone whose typical ink is dark enough. The contrast test also keeps the
    // divisor below from being 0.
    if (ink <= Pale || paper - ink < LeastContrast)
        return;
    uint8_t darker[256];
    // Stretches the levels so that typical ink becomes 0 and typical paper 255. With ink at 150
    // and paper at 230, level 190 becomes 127; what lies beyond the two is clamped.
    for (int level = 0; level < 256; ++level)
        darker[level] = uint8_t(std::clamp((level - ink) * 255 / (paper - ink), 0, 255));
    for (int y = 0; y < ImageHeight(grey); ++y) {
        uint8_t* row = ImageRow(grey, y);
        std::transform(row, row + ImageWidth(grey), row, [&](uint8_t level) { return darker[level]; });
    }
}

int ThresholdImage(ToolkitImage& destination, const ToolkitImage& grey, int threshold)
{
    // Colours have to be made grey first, as ConvertToBilevel does.
    if (ImageBitCount(grey) != 8)
        return ImageNotSupported;
    const int width = ImageWidth(grey);
    ToolkitImage bilevel;
    if (const int result = CreateImage(bilevel, ImageHeight(grey), width, PixelType::Bilevel); result != ImageOk)
        return result;
    CopyImageResolution(bilevel, grey);
    for (int y = 0; y < ImageHeight(grey); ++y) {
        const uint8_t* from = ImageRow(grey, y);
        uint8_t* to = ImageRow(bilevel, y);
        int x = 0;
        // Whole bytes are put together before they are stored. The remaining pixels are added bit
        // by bit, which counts on the new image being clear.
        for (; x + 8 <= width; x += 8) {
            int bits = 0;
            for (int i = 0; i < 8; ++i)
                bits |= (from[x + i] < threshold) << (7 - i);
            to[x / 8] = uint8_t(bits);
        }
        for (; x < width; ++x)
            to[x / 8] |= uint8_t((from[x] < threshold) << (7 - x % 8));
    }
    destination = std::move(bilevel);
    return ImageOk;
}

int ConvertToBilevel(ToolkitImage& image, int threshold)
{
    // A bilevel image is left alone whatever the threshold, and a grey one needs no detour through
    // MakeGrey.
    switch (ImageType(image)) {
    case PixelType::Bilevel:
        return ImageOk;
    case PixelType::Grey:
        return ThresholdImage(image, image, threshold);
    default:
        ToolkitImage grey;
        const int result = MakeGrey(grey, image);
        return result == ImageOk ? ThresholdImage(image, grey, threshold) : result;
    }
}

double BlackRatio(const ToolkitImage& bilevel)
{
    if (ImageBitCount(bilevel) != 1)
        return 0;
    const int width = ImageWidth(bilevel), height = ImageHeight(bilevel);
    int64_t black = 0;
    // Counts set bits, and just up to the width, so that padding at the end of a row doesn't
    // matter. In a page of CGear the set bits are the paper.
    for (int y = 0; y < height; ++y)
        black += CountBits(ImageRow(bilevel, y), 0, width);
    return double(black) / (double(width) * height);
}

int InvertImage(ToolkitImage& image)
{
    const PixelType type = ImageType(image);
    if (type != PixelType::Bilevel && type != PixelType::Grey) {
        VX_LOG(Warning) << "Only black and white and grey images can be inverted";
        return ImageNotSupported;
    }
    // Starts behind the header and palette, which stay as they are. Padding is flipped along with
    // the pixels, and a second call restores the image.
    std::transform(image.dib.begin() + image.bitsOffset, image.dib.end(), image.dib.begin() + image.bitsOffset,
                   [](uint8_t byte) { return uint8_t(~byte); });
    return ImageOk;
}

} // namespace vx
