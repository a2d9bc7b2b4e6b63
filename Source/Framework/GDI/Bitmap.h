#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/DibHeader.h"
#include "Framework/GDI/GdiObject.h"
#include "Resources/ResourceTables.h"

#include <QImage>
#include <QPixmap>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace vx {

struct BitmapInfo
{
    int32_t type = 0;
    int32_t width = 0;
    int32_t height = 0;
    int32_t bytesPerLine = 0;
    uint16_t planes = 1;
    uint16_t bitsPerPixel = 0;
    const void* bits = nullptr; ///< always null: the pixels are not handed out
};

/// A picture to draw: from the program's resources, or made from a page's pixels.
///
/// Pixels are handed in as in a device-independent bitmap (lowest row first, rows filled up to 4 bytes, in 1-bit rows
/// the leftmost pixel in the highest bit) with the number of bytes there are. A creation that the bytes do not reach
/// for, or whose width or height is not above 0, answers false and leaves no picture.
class CBitmap : public CGdiObject
{
    VX_CLASS(CBitmap, CGdiObject)

public:
    CBitmap() = default;
    explicit CBitmap(uint32_t resourceId, ResourcePathTable table = ResourcePathTable::Images);

    // From the program's resources; false, with a line in the log, when there is no such picture
    bool LoadResource(uint32_t resourceId, ResourcePathTable table = ResourcePathTable::Images);

    // From pixels. Smaller targets average the pixels. A transparent bitmap is an ink mask: black, as opaque as the
    // source is dark, so that the background shows through.
    bool CreateFromBits1(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight, const uint8_t* bits,
                         size_t size, bool transparent, bool invert); ///< set bits are ink, unless inverted
    bool CreateFromGray8Scaled(int targetWidth, int targetHeight, int sourceWidth, int sourceHeight,
                               const uint8_t* gray, size_t size, bool transparent);
    bool CreateFromGray8(int width, int height, const uint8_t* gray,
                         size_t size); ///< top row first, rows not filled up

    // Bitmaps made from pixels switch between grey levels and ink mask
    void MakeInkMask();
    void MakeOpaque();
    bool IsInkMask() const { return inkMask; }

    // The picture
    bool HasPixmap() const { return pixmap != nullptr; }
    const QPixmap* GetPixmap() const { return pixmap.get(); } ///< null without a picture; the bitmap keeps it
    void SetPixmap(const QPixmap& newPixmap);
    CSize GetSize() const;
    bool GetInfo(BitmapInfo& info) const;

    /// The pixels of a bitmap made from pixels, null for any other. What is painted on them shows after
    /// UpdatePixmap, MakeInkMask or MakeOpaque.
    QImage* GetPixels() { return pixels.isNull() ? nullptr : &pixels; }
    void UpdatePixmap();

    // Out again, as rows of a device-independent bitmap

    /// The pixels with 1 or 24 bits each (header.bitCount). False for other depths, a bitmap not made from pixels, a
    /// header larger than the picture, or an output too small.
    bool CopyBits(const DibHeader& header, uint8_t* output, size_t size) const;
    /// A whole bitmap with 1 or 8 bits a pixel, with the head and colours of the template; empty when that fails.
    std::vector<uint8_t> ToPackedDib(const uint8_t* headerAndColors, size_t size) const;

private:
    bool Accept(QImage&& image, bool isInkMask);

    std::unique_ptr<QPixmap> pixmap; // never before the application object
    QImage pixels;                   // 32 bits a pixel, only of a bitmap made from pixels
    bool inkMask = false;
};

} // namespace vx
