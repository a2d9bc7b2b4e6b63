/*
 * Makes, copies and cuts images that are held as a device-independent bitmap: header, palette and
 * rows follow each other in one buffer, with bitsOffset telling where the rows begin. CreateImage
 * lays out that buffer, and CopySubImageInto builds on it. Functions that replace an image fill a
 * local one first and move it over at the end, so a failure leaves the destination as it was.
 * Resolution lives in the header, while the origin and angle lie beside the buffer and are carried
 * from image to image by MoveImageOrigin.
 */
#include "ImageEditor/ToolkitImage.h"

#include "Framework/Platform/Log.h"
#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

namespace vx {
namespace {

// A grey page of A0 size at 600 dpi takes half of this; whatever asks for more is a damaged file.
constexpr int64_t MaxImageBytes = int64_t(1) << 30;

constexpr int DefaultDpi = 200;
// A whole factor brings a resolution back unchanged: 200 dpi are stored as 7800, and 7800 / 39 is
// 200.
constexpr int FieldPerDpi = 39;

// Both ends belong to the range. The 0 of a missing tag, infinity and NaN fail, so callers fall
// back on DefaultDpi.
bool IsPlausible(double dpi) { return dpi >= 20 && dpi <= 20000; }

// The palette size counts entries of 4 bytes. Grey and Palette have the same layout, and ImageType
// tells them apart by the palette's contents.
struct PixelFormat
{
    PixelType type;
    int bitCount;
    int paletteSize;
};

constexpr PixelFormat PixelFormats[] = {
    {PixelType::Bilevel, 1, 2},       {PixelType::Grey, 8, 256},  {PixelType::Rgb, 24, 0},
    {PixelType::Palette, 8, 256},     {PixelType::Grey16, 4, 16}, {PixelType::Rgba, 32, 0},
    {PixelType::GreyAndOne, 16, 256},
};

/// Black to white in even steps; a bilevel image has its white first, because a set bit is ink.
void WriteGreyRamp(uint8_t* palette, int size)
{
    for (int i = 0; i < size; ++i) {
        // For 16 entries the step is 255 / 15 = 17. With no palette the loop does not run, so size
        // - 1 never divides as -1.
        const int grey = size == 2 ? 255 * (1 - i) : 255 * i / (size - 1);
        std::fill_n(palette + 4 * i, 3, uint8_t(grey));
    }
}

// Reads 256 entries, so it may be called for 8-bit images alone. A single entry off the ramp makes
// the image a Palette one.
bool IsGreyRamp(const uint8_t* palette)
{
    for (int i = 0; i < 256; ++i)
        if (palette[4 * i] != i || palette[4 * i + 1] != i || palette[4 * i + 2] != i)
            return false;
    return true;
}

} // namespace

// An image asked for as Palette starts with a grey ramp too, so ImageType calls it Grey until its
// palette is changed.
int CreateImage(ToolkitImage& image, int height, int width, PixelType type)
{
    const auto* format = std::find_if(std::begin(PixelFormats), std::end(PixelFormats),
                                      [type](const PixelFormat& candidate) { return candidate.type == type; });
    if (format == std::end(PixelFormats) || width <= 0 || height <= 0)
        return ImageNotSupported;
    // Rows are padded to 4 bytes: 33 bilevel pixels give (33 + 31) / 32 * 4 = 8 bytes, and 10 RGB
    // pixels give (240 + 31) / 32 * 4 = 32. The width is widened first, as the product could
    // overflow an int.
    const int64_t stride = (int64_t(width) * format->bitCount + 31) / 32 * 4;
    // The sides are tested first, so the product is formed from bounded numbers.
    if (width > MaxImageSide || height > MaxImageSide || stride * height > MaxImageBytes) {
        VX_LOG(Warning) << "An image of " << width << " x " << height << " pixels is too large";
        return ImageNotSupported;
    }

    ToolkitImage created;
    created.stride = stride;
    created.bitsOffset = sizeof(DibHeader) + 4 * size_t(format->paletteSize);
    try {
        created.dib.resize(created.bitsOffset + size_t(stride * height));
    }
    catch (const std::bad_alloc&) {
        VX_LOG(Error) << "Out of memory for an image of " << width << " x " << height << " pixels";
        return ImageFailed;
    }
    DibHeader& header = created.Header();
    header = DibHeader();
    header.width = width;
    header.height = height;
    header.bitCount = uint16_t(format->bitCount);
    header.imageSize = uint32_t(stride * height);
    header.xPixelsPerMeter = header.yPixelsPerMeter = DefaultDpi * FieldPerDpi;
    header.colorsUsed = header.colorsImportant = uint32_t(format->paletteSize);
    WriteGreyRamp(created.dib.data() + sizeof(DibHeader), format->paletteSize);
    image = std::move(created);
    return ImageOk;
}

// The result code is dropped: on failure the image comes back empty, and callers have to look for
// that.
ToolkitImage NewBilevelImage(int height, int width)
{
    ToolkitImage image;
    CreateImage(image, height, width, PixelType::Bilevel);
    return image;
}

int CopyImage(ToolkitImage& destination, const ToolkitImage& source)
{
    if (source.IsEmpty())
        return ImageNotSupported;
    ToolkitImage copy;
    try {
        copy.dib = source.dib;
    }
    catch (const std::bad_alloc&) {
        return ImageFailed;
    }
    copy.bitsOffset = source.bitsOffset;
    copy.stride = source.stride;
    CopyImageResolution(copy, source);
    // With no shift and no turn this just carries over the origin and the angle.
    MoveImageOrigin(source, copy, 0, 0, 0);
    destination = std::move(copy);
    return ImageOk;
}

int CopySubImageInto(ToolkitImage& destination, const ToolkitImage& source, int x, int y, int width, int height)
{
    // The width is compared with what is left to the right of x, because x + width could overflow.
    if (x < 0 || y < 0 || width <= 0 || height <= 0 || width > ImageWidth(source) - x ||
        height > ImageHeight(source) - y)
        return ImageNotSupported;
    const PixelType type = ImageType(source);
    // The copy would get a grey ramp in place of the source's palette, and 4-bit pixels do not
    // fill whole bytes, as the copying below needs.
    if (type == PixelType::Palette || type == PixelType::Grey16)
        return ImageNotSupported;
    ToolkitImage copy;
    if (const int result = CreateImage(copy, height, width, type); result != ImageOk)
        return result;

    const int pixelBytes = ImageBitCount(source) / 8;
    for (int row = 0; row < height; ++row) {
        if (type == PixelType::Bilevel)
            CopyBits(ImageRow(copy, row), ImageRow(source, y + row), x, width);
        else
            std::memcpy(ImageRow(copy, row), ImageRow(source, y + row) + size_t(x) * pixelBytes,
                        size_t(width) * pixelBytes);
    }
    CopyImageResolution(copy, source);
    // The origin is kept relative to the copy's corner: 100 becomes 70 when the cut starts at x =
    // 30.
    MoveImageOrigin(source, copy, -x, -y, 0);
    destination = std::move(copy);
    return ImageOk;
}

// Clips at the right and bottom only: at x = 80 in an image 100 wide, a width of 50 becomes 20. A
// negative x or y, or a corner beyond the image, gives an empty image.
ToolkitImage CopySubImage(const ToolkitImage& source, int x, int y, int width, int height)
{
    ToolkitImage copy;
    CopySubImageInto(copy, source, x, y, std::min(width, ImageWidth(source) - x),
                     std::min(height, ImageHeight(source) - y));
    return copy;
}

// An empty image has a bit count of 0 and so the type Unknown. For 8 bits the palette is compared
// at each call, so keep the result rather than ask for every pixel.
PixelType ImageType(const ToolkitImage& image)
{
    switch (ImageBitCount(image)) {
    case 1:
        return PixelType::Bilevel;
    case 4:
        return PixelType::Grey16;
    case 8:
        return IsGreyRamp(image.dib.data() + sizeof(DibHeader)) ? PixelType::Grey : PixelType::Palette;
    case 16:
        return PixelType::GreyAndOne;
    case 24:
        return PixelType::Rgb;
    case 32:
        return PixelType::Rgba;
    default:
        return PixelType::Unknown;
    }
}

int ImageBitCount(const ToolkitImage& image) { return image.IsEmpty() ? 0 : image.Header().bitCount; }
int ImageWidth(const ToolkitImage& image) { return image.IsEmpty() ? 0 : image.Header().width; }
int ImageHeight(const ToolkitImage& image) { return image.IsEmpty() ? 0 : image.Header().height; }

int SetImageBits(ToolkitImage& image, int x, int y, int width, int height, bool value)
{
    if (ImageBitCount(image) != 1)
        return ImageFailed;
    // The end is exclusive and is found before x is raised to 0; otherwise x = -5 with a width of
    // 10 would set 10 columns and not 5. The sum has 64 bits so that it cannot overflow.
    const int right = int(std::min<int64_t>(int64_t(x) + width, ImageWidth(image)));
    const int bottom = int(std::min<int64_t>(int64_t(y) + height, ImageHeight(image)));
    x = std::max(x, 0);
    // A rectangle wholly outside the image is no error. The masks below need at least one column.
    if (x >= right)
        return ImageOk;
    const int firstByte = x / 8, lastByte = (right - 1) / 8;
    // The leftmost pixel is the highest bit. For columns 3 to 12 the first mask is 0x1F and the
    // last is 0xF8.
    const uint8_t firstMask = uint8_t(0xFF >> x % 8);
    const uint8_t lastMask = uint8_t(0xFF << (7 - (right - 1) % 8));
    for (int row = std::max(y, 0); row < bottom; ++row) {
        uint8_t* bits = ImageRow(image, row);
        for (int i = firstByte; i <= lastByte; ++i) {
            // When the rectangle lies within one byte both masks apply: columns 2 to 4 give 0x3F &
            // 0xF8 = 0x38.
            const uint8_t mask = (i == firstByte ? firstMask : 0xFF) & (i == lastByte ? lastMask : 0xFF);
            bits[i] = value ? bits[i] | mask : bits[i] & ~mask;
        }
    }
    return ImageOk;
}

int GetImageResolutionX(const ToolkitImage& image)
{
    return image.IsEmpty() ? 0 : image.Header().xPixelsPerMeter / FieldPerDpi;
}

int GetImageResolutionY(const ToolkitImage& image)
{
    return image.IsEmpty() ? 0 : image.Header().yPixelsPerMeter / FieldPerDpi;
}

// Unlike the getters, the setters go straight to the header, so the image must not be empty.
void SetImageResolutionX(ToolkitImage& image, int dpi) { image.Header().xPixelsPerMeter = dpi * FieldPerDpi; }
void SetImageResolutionY(ToolkitImage& image, int dpi) { image.Header().yPixelsPerMeter = dpi * FieldPerDpi; }

void CopyImageResolution(ToolkitImage& destination, const ToolkitImage& source)
{
    SetImageResolutionX(destination, GetImageResolutionX(source));
    SetImageResolutionY(destination, GetImageResolutionY(source));
}

// Each axis is judged by itself, so one bad value does not cost the other. 299.7 is rounded to
// 300.
void SetImageResolutionFromFile(ToolkitImage& image, double dpiX, double dpiY)
{
    SetImageResolutionX(image, IsPlausible(dpiX) ? int(std::lround(dpiX)) : DefaultDpi);
    SetImageResolutionY(image, IsPlausible(dpiY) ? int(std::lround(dpiY)) : DefaultDpi);
}

void SetImagePelsPerMeter(ToolkitImage& image, int x, int y)
{
    // The value is turned into dpi for the test alone and stored as given.
    image.Header().xPixelsPerMeter = IsPlausible(x * MetersPerInch) ? x : DefaultDpi * FieldPerDpi;
    image.Header().yPixelsPerMeter = IsPlausible(y * MetersPerInch) ? y : DefaultDpi * FieldPerDpi;
}

// Turns the origin by theta, in radians, and then shifts it; a quarter turn takes (10, 0) to (0,
// -10) before the shift. The angle adds up over successive steps.
void MoveImageOrigin(const ToolkitImage& source, ToolkitImage& destination, double dx, double dy, double theta)
{
    const double c = std::cos(theta), s = std::sin(theta);
    // Read before anything is written, so source and destination may be the same image.
    const double x = source.originX, y = source.originY;
    destination.originX = c * x + s * y + dx;
    destination.originY = c * y - s * x + dy;
    destination.angle = source.angle + theta;
}

} // namespace vx
