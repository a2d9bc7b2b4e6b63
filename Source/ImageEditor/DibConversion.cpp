/*
 * Turns packed bitmaps and Qt images into the editor's own images, in which the set bits of a
 * bilevel page are the darker ones. For bitmaps from outside, ImageFromDib checks header and
 * bounds, copies the pixels, and only then applies the palette, by inverting or by converting to
 * grey. ImageFromDibBlock works out where the pixels begin and hands on to it. NewImageFromQImage
 * goes by way of a Qt format with a matching pixel layout, while DibToImage copies the bytes
 * without interpreting them.
 */
#include "ImageEditor/DibConversion.h"

#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageImport.h"

#include <QImage>

#include <algorithm>
#include <cstring>

namespace vx {
namespace {

PixelType TypeOfBitCount(int bitCount)
{
    switch (bitCount) {
    case 1:
        return PixelType::Bilevel;
    case 4:
        return PixelType::Grey16;
    case 8:
        return PixelType::Palette;
    case 16:
    case 24:
        return PixelType::Rgb;
    case 32:
        return PixelType::Rgba;
    default:
        return PixelType::Unknown;
    }
}

// Counts entries, not bytes. Zero in colorsUsed means a full palette, so 4 bits give 16 entries; a
// claim of 300 entries at 8 bits is cut to 256.
size_t PaletteSize(const DibHeader& header)
{
    if (header.bitCount > 8)
        return 0;
    const size_t most = size_t(1) << header.bitCount;
    return header.colorsUsed == 0 ? most : std::min<size_t>(header.colorsUsed, most);
}

/// Five bits each of blue, green and red.
void ExpandColours(uint8_t* to, const uint8_t* from, int width)
{
    for (int x = 0; x < width; ++x, to += 3) {
        const int colour = from[2 * x] | from[2 * x + 1] << 8;
        // Scales 0..31 to 0..255 so that both ends are met: 31 becomes 255, and 16 becomes 131.
        for (int i = 0; i < 3; ++i)
            to[i] = uint8_t((colour >> 5 * i & 31) * 255 / 31);
    }
}

} // namespace

ToolkitImage ImageFromDib(const uint8_t* dib, size_t size, size_t bitsOffset)
{
    DibHeader header;
    if (size < sizeof header)
        return {};
    std::memcpy(&header, dib, sizeof header);
    ToolkitImage image;
    if (header.headerSize < sizeof header || header.headerSize > size || header.compression != 0 ||
        CreateImage(image, header.height, header.width, TypeOfBitCount(header.bitCount)) != ImageOk)
        return {};
    // Rows are padded to whole 32-bit words: 5 pixels of 24 bits are 120 bits, which take 4 words
    // or 16 bytes.
    const size_t stride = (size_t(header.width) * header.bitCount + 31) / 32 * 4;
    if (bitsOffset < header.headerSize || bitsOffset > size || size - bitsOffset < stride * header.height)
        return {};
    SetImagePelsPerMeter(image, header.xPixelsPerMeter, header.yPixelsPerMeter);

    const uint8_t* from = dib + bitsOffset;
    // Widened rows are longer than their source, so they go one at a time, beginning with the
    // bottom row, which comes first in the bitmap. The other depths keep their layout and are
    // copied whole.
    if (header.bitCount == 16)
        for (int y = header.height - 1; y >= 0; --y, from += stride)
            ExpandColours(ImageRow(image, y), from, header.width);
    else
        std::memcpy(ImageBits(image), from, stride * header.height);

    // The gap between header and pixels limits the count, so that a palette cut short is not read
    // on into the pixels.
    const size_t colours = std::min(PaletteSize(header), (bitsOffset - header.headerSize) / 4);
    const uint8_t* palette = dib + header.headerSize;
    if (header.bitCount == 1 && colours == 2) {
        const auto light = [&](int entry) {
            return palette[4 * entry] + palette[4 * entry + 1] + palette[4 * entry + 2];
        };
        // With entry 0 darker than entry 1 the cleared bits are the ink, which is the reverse of
        // what the editor keeps.
        if (light(0) < light(1))
            InvertImage(image);
    }
    else if (header.bitCount == 4 || header.bitCount == 8) {
        std::memcpy(image.dib.data() + sizeof header, palette, 4 * colours);
        if (ConvertToGrey(image) != ImageOk)
            return {};
    }
    LayOverWhite(image);
    return image;
}

ToolkitImage ImageFromDibBlock(const uint8_t* dib, size_t size)
{
    DibHeader header;
    if (size < sizeof header)
        return {};
    std::memcpy(&header, dib, sizeof header);
    ToolkitImage image = ImageFromDib(dib, size, header.headerSize + 4 * PaletteSize(header));
    if (!image.IsEmpty())
        SetImageResolutionFromFile(image, header.xPixelsPerMeter * MetersPerInch,
                                   header.yPixelsPerMeter * MetersPerInch);
    return image;
}

ToolkitImage DibToImage(const DibHeader& dib)
{
    ToolkitImage image;
    image.bitsOffset = dib.headerSize + 4 * size_t(dib.colorsUsed);
    image.stride = ptrdiff_t(dib.imageSize) / dib.height;
    const auto* bytes = reinterpret_cast<const uint8_t*>(&dib);
    image.dib.assign(bytes, bytes + image.bitsOffset + dib.imageSize);
    return image;
}

ToolkitImage NewImageFromQImage(const QImage& image)
{
    const struct
    {
        int depth;
        QImage::Format format;
        PixelType type;
    } kinds[] = {
        {1, QImage::Format_Mono, PixelType::Bilevel},
        {8, QImage::Format_Grayscale8, PixelType::Grey},
        {24, QImage::Format_BGR888, PixelType::Rgb},
        {64, QImage::Format_ARGB32, PixelType::Rgba},
    };
    // Takes the first kind that is deep enough: 16 bits go to BGR888, 32 bits to ARGB32. A null
    // image has depth 0, so it still finds a kind before it is turned away below.
    const auto* kind = std::find_if(std::begin(kinds), std::end(kinds),
                                    [&](const auto& candidate) { return image.depth() <= candidate.depth; });
    ToolkitImage result;
    if (image.isNull() || CreateImage(result, image.height(), image.width(), kind->type) != ImageOk)
        return {};
    const QImage pixels = image.convertToFormat(kind->format);
    if (pixels.isNull())
        return {};
    const size_t rowSize = (size_t(image.width()) * ImageBitCount(result) + 7) / 8;
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(ImageRow(result, y), pixels.constScanLine(y), rowSize);
    SetImagePelsPerMeter(result, image.dotsPerMeterX(), image.dotsPerMeterY());
    if (kind->type == PixelType::Bilevel && pixels.colorCount() >= 2 && qGray(pixels.color(0)) < qGray(pixels.color(1)))
        InvertImage(result);
    LayOverWhite(result);
    return result;
}

} // namespace vx
