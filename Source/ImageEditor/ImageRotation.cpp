#include "ImageEditor/ImageRotation.h"

#include "Framework/Platform/Log.h"
#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <cmath>

namespace vx {
namespace {

constexpr double Pi = 3.14159265358979323846;

/// Swaps rows and columns of 8 x 8 bits, one row in each byte.
uint64_t TransposeBits(uint64_t rows)
{
    uint64_t swapped = (rows ^ rows >> 7) & 0x00AA00AA00AA00AA;
    rows ^= swapped ^ swapped << 7;
    swapped = (rows ^ rows >> 14) & 0x0000CCCC0000CCCC;
    rows ^= swapped ^ swapped << 14;
    swapped = (rows ^ rows >> 28) & 0x00000000F0F0F0F0;
    return rows ^ swapped ^ swapped << 28;
}

/// A quarter turn swaps rows and columns, and then one of the two runs backwards: the columns of the new image when it
/// turns clockwise, else its rows.
struct QuarterTurn
{
    const ToolkitImage& source;
    ToolkitImage& destination;
    bool clockwise;

    const uint8_t* SourceOfColumn(int column) const
    {
        return ImageRow(source, clockwise ? ImageHeight(source) - 1 - column : column);
    }
    uint8_t* DestinationOfColumn(int column) const
    {
        return ImageRow(destination, clockwise ? column : ImageWidth(source) - 1 - column);
    }

    void TurnBits() const
    {
        const int width = ImageWidth(source), height = ImageHeight(source);
        for (int y = 0; y < height; y += 8) {
            const int rows = std::min(8, height - y);
            const uint8_t* from[8];
            for (int i = 0; i < rows; ++i)
                from[i] = SourceOfColumn(y + i);
            for (int x = 0; x < width; x += 8) {
                uint64_t block = 0;
                for (int i = 0; i < rows; ++i)
                    block |= uint64_t(from[i][x / 8]) << (56 - 8 * i);
                if (block == 0)
                    continue;
                block = TransposeBits(block);
                for (int i = 0; i < std::min(8, width - x); ++i)
                    DestinationOfColumn(x + i)[y / 8] = uint8_t(block >> (56 - 8 * i));
            }
        }
    }

    void TurnBytes() const
    {
        // In squares, so that the bytes that lie far apart stay in the processor's cache.
        constexpr int Side = 32;
        const int width = ImageWidth(source), height = ImageHeight(source);
        for (int top = 0; top < height; top += Side)
            for (int left = 0; left < width; left += Side)
                for (int x = left; x < std::min(left + Side, width); ++x) {
                    uint8_t* to = DestinationOfColumn(x);
                    for (int y = top; y < std::min(top + Side, height); ++y)
                        to[y] = SourceOfColumn(y)[x];
                }
    }
};

int RotateByQuarter(ToolkitImage& destination, const ToolkitImage& source, bool clockwise)
{
    const int width = ImageWidth(source), height = ImageHeight(source);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, width, height, ImageType(source)); result != ImageOk)
        return result;
    SetImageResolutionX(turned, GetImageResolutionY(source));
    SetImageResolutionY(turned, GetImageResolutionX(source));
    const QuarterTurn turn = {source, turned, clockwise};
    if (ImageBitCount(source) == 1)
        turn.TurnBits();
    else
        turn.TurnBytes();
    if (clockwise)
        MoveImageOrigin(source, turned, height, 0, -Pi / 2);
    else
        MoveImageOrigin(source, turned, 0, width, Pi / 2);
    destination = std::move(turned);
    return ImageOk;
}

uint8_t MirrorBits(uint8_t byte)
{
    byte = uint8_t(byte >> 4 | byte << 4);
    byte = uint8_t((byte & 0xCC) >> 2 | (byte & 0x33) << 2);
    return uint8_t((byte & 0xAA) >> 1 | (byte & 0x55) << 1);
}

int RotateByHalf(ToolkitImage& destination, const ToolkitImage& source)
{
    const int width = ImageWidth(source), height = ImageHeight(source);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, height, width, ImageType(source)); result != ImageOk)
        return result;
    CopyImageResolution(turned, source);
    const int bytes = (width + 7) / 8;
    std::vector<uint8_t> mirrored(bytes);
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = ImageRow(source, height - 1 - y);
        uint8_t* to = ImageRow(turned, y);
        if (ImageBitCount(source) == 8) {
            std::reverse_copy(from, from + width, to);
        }
        else {
            // What filled up the last byte now stands first.
            std::transform(from, from + bytes, mirrored.rbegin(), MirrorBits);
            CopyBits(to, mirrored.data(), 8 * bytes - width, width);
        }
    }
    MoveImageOrigin(source, turned, width, height, Pi);
    destination = std::move(turned);
    return ImageOk;
}

/// Counter-clockwise. Every new pixel is looked up in the source: moving the old ones instead would leave holes.
int RotateFreely(ToolkitImage& destination, const ToolkitImage& source, double radians)
{
    const double c = std::cos(radians), s = std::sin(radians);
    const int sourceWidth = ImageWidth(source), sourceHeight = ImageHeight(source);
    const int width = int(sourceHeight * std::abs(s) + sourceWidth * std::abs(c) + 0.5);
    const int height = int(sourceHeight * std::abs(c) + sourceWidth * std::abs(s) + 0.5);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, height, width, ImageType(source)); result != ImageOk)
        return result;
    CopyImageResolution(turned, source);

    constexpr int FractionBits = 32;
    const auto fixed = [](double value) { return int64_t(std::floor(std::ldexp(value, FractionBits))); };
    const int64_t stepX = fixed(c), stepY = fixed(s);
    const bool bilevel = ImageBitCount(source) == 1;
    const uint8_t* top = ImageRow(source, 0);
    const ptrdiff_t rowStep = ImageRowStep(source);
    for (int row = 0; row < height; ++row) {
        uint8_t* to = ImageRow(turned, row);
        // The middle of the row's first pixel, seen from the middle of the image
        const double left = 0.5 - width / 2.0, down = row + 0.5 - height / 2.0;
        int64_t x = fixed(left * c - down * s + sourceWidth / 2.0);
        int64_t y = fixed(left * s + down * c + sourceHeight / 2.0);
        for (int column = 0; column < width; ++column, x += stepX, y += stepY) {
            const int64_t fromX = x >> FractionBits, fromY = y >> FractionBits;
            const bool inside = uint64_t(fromX) < uint64_t(sourceWidth) && uint64_t(fromY) < uint64_t(sourceHeight);
            if (!bilevel)
                to[column] = inside ? top[fromY * rowStep + fromX] : 255;
            else if (inside && top[fromY * rowStep + fromX / 8] & 0x80 >> fromX % 8)
                to[column / 8] |= uint8_t(0x80 >> column % 8);
        }
    }
    MoveImageOrigin(source, turned, (width - sourceWidth * c - sourceHeight * s) / 2,
                    (height + sourceWidth * s - sourceHeight * c) / 2, radians);
    destination = std::move(turned);
    return ImageOk;
}

} // namespace

int Rotate(ToolkitImage& destination, const ToolkitImage& source, double degrees)
{
    const PixelType type = ImageType(source);
    if (type != PixelType::Bilevel && type != PixelType::Grey) {
        VX_LOG(Warning) << "Only black and white and grey images can be rotated";
        return ImageNotSupported;
    }
    degrees = std::remainder(degrees, 360);
    if (degrees == 0)
        return CopyImage(destination, source);
    if (std::abs(degrees) == 90)
        return RotateByQuarter(destination, source, degrees < 0);
    if (std::abs(degrees) == 180)
        return RotateByHalf(destination, source);
    return RotateFreely(destination, source, (type == PixelType::Bilevel ? degrees : -degrees) * Pi / 180);
}

int RotateImageInPlace(ToolkitImage& image, double degrees) { return Rotate(image, image, degrees); }

} // namespace vx
