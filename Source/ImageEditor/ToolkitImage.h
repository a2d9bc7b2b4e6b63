#pragma once

#include "Framework/GDI/DibHeader.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

/// How the image toolkit's functions end; those that make a new image leave the destination alone on failure.
enum ImageResult : int
{
    ImageOk = 0,
    ImageFailed = -1,         // out of memory, or the operation does not apply to the image
    ImageWriteFailed = -2,    // a file could not be written whole
    ImageNotSupported = -4,   // bad arguments, or a kind of image that the operation does not know
    ImageFileNotCreated = -5, // no file can be made at that path
};

/// What the pixels of an image are.
enum class PixelType
{
    Unknown = -1,
    Bilevel = 0,    // 1 bit, a set bit is ink
    Grey = 1,       // 8 bits, 0 black to 255 white
    Rgb = 2,        // 3 bytes: blue, green, red
    Palette = 3,    // 8 bits through a palette that is not the grey ramp
    Grey16 = 4,     // 4 bits, 0 black to 15 white
    Rgba = 6,       // 4 bytes: blue, green, red, alpha
    GreyAndOne = 7, // 2 bytes, the first is the grey value
};

/// One page or glyph picture in memory: a packed bitmap (see DibHeader) and the place where it was cut from.
/// It is moved, not copied by accident: CopyImage and CopySubImage copy. Without pixels it is "empty",
/// which is how functions that return an image say that they failed.
///
/// Two traps. The toolkit counts resolutions as dots per inch x 39, while images that came from a BMP file or a
/// QImage hold true pixels per metre: 300 dpi are 11700 in the one and 11811 in the other. And a set bit is ink
/// here and in files, but paper in the pages that CGear holds.
struct ToolkitImage
{
    ToolkitImage() = default;
    ToolkitImage(ToolkitImage&&) = default;
    ToolkitImage& operator=(ToolkitImage&&) = default;

    bool IsEmpty() const { return dib.empty(); }
    // Only for images that are not empty
    const DibHeader& Header() const { return *reinterpret_cast<const DibHeader*>(dib.data()); }
    DibHeader& Header() { return *reinterpret_cast<DibHeader*>(dib.data()); }

    std::vector<uint8_t> dib; // header, palette and rows in one block
    size_t bitsOffset = 0;    // where the rows start in it
    ptrdiff_t stride = 0;     // bytes per row, a multiple of 4

    // Where the top-left corner of the first image of this line of descent lies in this image's pixels,
    // and how far this one is turned against it, in radians.
    double originX = 0;
    double originY = 0;
    double angle = 0;
};

/// The pages of a file, in order.
using ImageList = std::vector<ToolkitImage>;

constexpr int MaxImageSide = 1 << 20; ///< no image is wider or higher
constexpr double MetersPerInch = 0.0254;

// Making images. The pixels of a new image are all zero.
int CreateImage(ToolkitImage& image, int height, int width, PixelType type);
ToolkitImage NewBilevelImage(int height, int width);
int CopyImage(ToolkitImage& destination, const ToolkitImage& source);

/// Copies a rectangle that must lie within the source.
int CopySubImageInto(ToolkitImage& destination, const ToolkitImage& source, int x, int y, int width, int height);
/// Copies the part of a rectangle that lies within the source's right and bottom edge; empty on failure.
ToolkitImage CopySubImage(const ToolkitImage& source, int x, int y, int width, int height);

// What an image is; 0 or Unknown for an empty one
PixelType ImageType(const ToolkitImage& image);
int ImageBitCount(const ToolkitImage& image);
int ImageWidth(const ToolkitImage& image);
int ImageHeight(const ToolkitImage& image);

// Pixels. Row 0 is the top one; the row below it lies one ImageRowStep further, which is a step back in memory.
inline uint8_t* ImageBits(ToolkitImage& image) { return image.dib.data() + image.bitsOffset; }
inline const uint8_t* ImageBits(const ToolkitImage& image) { return image.dib.data() + image.bitsOffset; }
inline ptrdiff_t ImageRowStep(const ToolkitImage& image) { return -image.stride; }
inline uint8_t* ImageRow(ToolkitImage& image, int y)
{
    return ImageBits(image) + (image.Header().height - 1 - y) * image.stride;
}
inline const uint8_t* ImageRow(const ToolkitImage& image, int y)
{
    return ImageBits(image) + (image.Header().height - 1 - y) * image.stride;
}
/// Sets or clears a rectangle of a bilevel image; what lies outside the image is left out.
int SetImageBits(ToolkitImage& image, int x, int y, int width, int height, bool value);

// Resolution in dots per inch
int GetImageResolutionX(const ToolkitImage& image);
int GetImageResolutionY(const ToolkitImage& image);
void SetImageResolutionX(ToolkitImage& image, int dpi);
void SetImageResolutionY(ToolkitImage& image, int dpi);
void CopyImageResolution(ToolkitImage& destination, const ToolkitImage& source);

// Resolution as a file gives it: a value that cannot be true, or is missing, becomes 200 dots per inch.
void SetImageResolutionFromFile(ToolkitImage& image, double dpiX, double dpiY);
void SetImagePelsPerMeter(ToolkitImage& image, int x, int y); ///< true pixels per metre, as BMP files have them

/// Carries the origin on to an image that was made from the source by turning it by theta and moving it by dx, dy.
void MoveImageOrigin(const ToolkitImage& source, ToolkitImage& destination, double dx, double dy, double theta);

} // namespace vx
