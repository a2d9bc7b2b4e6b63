#include "ImageEditor/ImageRotation.h"

#include "Framework/Platform/Log.h"
#include "Framework/Threads/SharedWork.h"
#include "ImageEditor/BitRow.h"
#include "ImageEditor/ImageConversion.h"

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

int RotateByQuarter(ToolkitImage& image, bool clockwise)
{
    const int width = ImageWidth(image), height = ImageHeight(image);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, width, height, ImageType(image)); result != ImageOk)
        return result;
    SetImageResolutionX(turned, GetImageResolutionY(image));
    SetImageResolutionY(turned, GetImageResolutionX(image));
    const QuarterTurn turn = {image, turned, clockwise};
    if (ImageBitCount(image) == 1)
        turn.TurnBits();
    else
        turn.TurnBytes();
    if (clockwise)
        MoveImageOrigin(image, turned, height, 0, -Pi / 2);
    else
        MoveImageOrigin(image, turned, 0, width, Pi / 2);
    image = std::move(turned);
    return ImageOk;
}

uint8_t MirrorBits(uint8_t byte)
{
    byte = uint8_t(byte >> 4 | byte << 4);
    byte = uint8_t((byte & 0xCC) >> 2 | (byte & 0x33) << 2);
    return uint8_t((byte & 0xAA) >> 1 | (byte & 0x55) << 1);
}

int RotateByHalf(ToolkitImage& image)
{
    const int width = ImageWidth(image), height = ImageHeight(image);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, height, width, ImageType(image)); result != ImageOk)
        return result;
    CopyImageResolution(turned, image);
    const int bytes = (width + 7) / 8;
    std::vector<uint8_t> mirrored(bytes);
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = ImageRow(image, height - 1 - y);
        uint8_t* to = ImageRow(turned, y);
        if (ImageBitCount(image) == 8) {
            std::reverse_copy(from, from + width, to);
        }
        else {
            // What filled up the last byte now stands first.
            std::transform(from, from + bytes, mirrored.rbegin(), MirrorBits);
            CopyBits(to, mirrored.data(), 8 * bytes - width, width);
        }
    }
    MoveImageOrigin(image, turned, width, height, Pi);
    image = std::move(turned);
    return ImageOk;
}

/// Every new pixel is looked up in the old image: moving the old ones instead would leave holes.
int RotateFreely(ToolkitImage& image, double radians)
{
    const double c = std::cos(radians), s = std::sin(radians);
    const int oldWidth = ImageWidth(image), oldHeight = ImageHeight(image);
    const int width = int(oldHeight * std::abs(s) + oldWidth * std::abs(c) + 0.5);
    const int height = int(oldHeight * std::abs(c) + oldWidth * std::abs(s) + 0.5);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, height, width, ImageType(image)); result != ImageOk)
        return result;
    CopyImageResolution(turned, image);

    constexpr int FractionBits = 32;
    const auto fixed = [](double value) { return int64_t(std::floor(std::ldexp(value, FractionBits))); };
    const int64_t stepX = fixed(c), stepY = fixed(s);
    const bool bilevel = ImageBitCount(image) == 1;
    const uint8_t* top = ImageRow(image, 0);
    const ptrdiff_t rowStep = ImageRowStep(image);
    for (int row = 0; row < height; ++row) {
        uint8_t* to = ImageRow(turned, row);
        // The middle of the row's first pixel, seen from the middle of the image
        const double left = 0.5 - width / 2.0, down = row + 0.5 - height / 2.0;
        int64_t x = fixed(left * c - down * s + oldWidth / 2.0);
        int64_t y = fixed(left * s + down * c + oldHeight / 2.0);
        for (int column = 0; column < width; ++column, x += stepX, y += stepY) {
            const int64_t fromX = x >> FractionBits, fromY = y >> FractionBits;
            const bool inside = uint64_t(fromX) < uint64_t(oldWidth) && uint64_t(fromY) < uint64_t(oldHeight);
            if (!bilevel)
                to[column] = inside ? top[fromY * rowStep + fromX] : 255;
            else if (inside && GetBit(top + fromY * rowStep, int(fromX)))
                to[column / 8] |= uint8_t(0x80 >> column % 8);
        }
    }
    MoveImageOrigin(image, turned, (width - oldWidth * c - oldHeight * s) / 2,
                    (height + oldWidth * s - oldHeight * c) / 2, radians);
    image = std::move(turned);
    return ImageOk;
}

/// Whether most pixels are set or, on a grey image, light.
bool IsMostlySet(const ToolkitImage& image)
{
    if (ImageBitCount(image) == 1)
        return BlackRatio(image) >= 0.5;
    const int width = ImageWidth(image), height = ImageHeight(image);
    int64_t light = 0;
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = ImageRow(image, y);
        light += std::count_if(row, row + width, [](uint8_t grey) { return grey > 127; });
    }
    return 2 * light >= int64_t(width) * height;
}

/// Fills a new image of the same size and kind with pieces of the rows of an old one, and with paper where none come.
class PixelMover
{
public:
    PixelMover(const ToolkitImage& source, ToolkitImage& destination)
        : source(source), destination(destination), isBilevel(ImageBitCount(source) == 1),
          paperIsSet(IsMostlySet(source))
    {
        if (!isBilevel && paperIsSet)
            std::fill(destination.dib.begin() + destination.bitsOffset, destination.dib.end(), 255);
    }

    /// Fills the columns from start to end - 1 of a row, as far as the old row reaches when it begins at a column.
    void MovePiece(int fromY, int toY, int start, int end, int left)
    {
        if (fromY < 0 || fromY >= ImageHeight(source))
            return;
        const uint8_t* from = ImageRow(source, fromY);
        uint8_t* to = ImageRow(destination, toY);
        const int first = std::max(start, left), last = std::min(end, left + ImageWidth(source));
        if (isBilevel)
            AddBits(to, first, from, first - left, last - first, paperIsSet);
        else if (first < last)
            std::copy(from + first - left, from + last - left, to + first);
    }

    void Finish()
    {
        if (isBilevel && paperIsSet)
            InvertImage(destination); // until now a set bit was ink
    }

private:
    const ToolkitImage& source;
    ToolkitImage& destination;
    const bool isBilevel, paperIsSet;
};

bool CanRotate(const ToolkitImage& image)
{
    const PixelType type = ImageType(image);
    if (type == PixelType::Bilevel || type == PixelType::Grey)
        return true;
    VX_LOG(Warning) << "Only black and white and grey images can be rotated";
    return false;
}

} // namespace

int RotateImageInPlace(ToolkitImage& image, double degrees)
{
    if (!CanRotate(image) || !std::isfinite(degrees))
        return ImageNotSupported;
    degrees = std::remainder(degrees, 360);
    if (degrees == 0)
        return ImageOk;
    if (std::abs(degrees) == 90)
        return RotateByQuarter(image, degrees < 0);
    if (std::abs(degrees) == 180)
        return RotateByHalf(image);
    return RotateFreely(image, degrees * Pi / 180);
}

int ShearRotate(ToolkitImage& image, double degrees)
{
    if (!CanRotate(image) || !(std::abs(degrees) <= 90))
        return ImageNotSupported;
    const int width = ImageWidth(image), height = ImageHeight(image);
    ToolkitImage turned;
    if (const int result = CreateImage(turned, height, width, ImageType(image)); result != ImageOk)
        return result;
    CopyImageResolution(turned, image);
    const double c = std::cos(degrees * Pi / 180), s = std::sin(degrees * Pi / 180);
    MoveImageOrigin(image, turned, (width - width * c + height * s) / 2, (height - width * s - height * c) / 2,
                    -degrees * Pi / 180);

    PixelMover mover(image, turned);

    // Three shears make a turn: rows move sideways, then columns up or down, then rows again.
    const double slant = std::tan(degrees * Pi / 360);
    // Both shears of the rows are rounded so that their steps take turns. An upright line then leans by a pixel at a
    // time, and a stem stays in one piece. Both roundings make up 1, so that nothing moves on the whole. Of such pairs
    // this one suits scanned pages best.
    const auto rowShift = [&](int y, double rounding) { return int(std::floor((height / 2 - y) * slant + rounding)); };
    const int margin = height / 2 + 1; // columns beside the image, where rows may be after the first shear
    std::vector<int> columnShift(width + 2 * margin);
    for (int x = -margin; x < width + margin; ++x)
        columnShift[x + margin] = int(std::lround((x - width / 2) * s));

    ShareWork(height, [&](int y) {
        const int shift = rowShift(y, 0.55);
        const int* down = columnShift.data() + margin - shift;
        for (int start = 0, end = 0; start < width; start = end) {
            // Going back the same way, neighbours whose columns moved alike come from one piece of one row.
            while (end < width && down[end] == down[start])
                ++end;
            const int fromY = y - down[start];
            mover.MovePiece(fromY, y, start, end, shift + rowShift(fromY, 0.45));
        }
    });
    mover.Finish();
    image = std::move(turned);
    return ImageOk;
}

int MoveWithinColumns(ToolkitImage& image, const std::function<void(int y, std::vector<int>& drops)>& dropsOfRow)
{
    if (!CanRotate(image))
        return ImageNotSupported;
    const int width = ImageWidth(image), height = ImageHeight(image);
    ToolkitImage moved;
    if (const int result = CreateImage(moved, height, width, ImageType(image)); result != ImageOk)
        return result;
    CopyImageResolution(moved, image);
    MoveImageOrigin(image, moved, 0, 0, 0);

    PixelMover mover(image, moved);
    ShareWork(height, [&](int y) {
        std::vector<int> drops(width);
        dropsOfRow(y, drops);
        for (int start = 0, end = 0; start < width; start = end) {
            while (end < width && drops[end] == drops[start])
                ++end;
            mover.MovePiece(y + drops[start], y, start, end, 0);
        }
    });
    mover.Finish();
    image = std::move(moved);
    return ImageOk;
}

} // namespace vx
