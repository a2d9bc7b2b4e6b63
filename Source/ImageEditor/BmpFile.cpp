/*
 * Reads and writes BMP files, which are a short file header followed by a device-independent
 * bitmap. ReadBmp sets its flags as it goes, so they tell how far it came when the image stays
 * empty.
 */
#include "ImageEditor/BmpFile.h"

#include "Framework/IO/File.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/ImageConversion.h"

#include <cstring>

namespace vx {
namespace {

/// What stands before the bitmap in a file.
#pragma pack(push, 1)
struct BmpFileHeader
{
    char type[2] = {'B', 'M'};
    uint32_t fileSize = 0;
    uint16_t reserved[2] = {};
    uint32_t bitsOffset = 0;
};
#pragma pack(pop)
// Without the packing, two bytes of padding after the type would make it 16.
static_assert(sizeof(BmpFileHeader) == 14);

constexpr int64_t MaxFileSize = int64_t(1) << 30;

} // namespace

BmpPicture ReadBmp(CFile& file)
{
    BmpPicture picture;
    BmpFileHeader header;
    file.Seek(0, CFile::Begin);
    const int64_t length = file.Length(), bitmapSize = length - int64_t(sizeof header);
    if (file.Read(&header, sizeof header) < sizeof header || std::memcmp(header.type, "BM", 2) != 0)
        return picture;
    picture.isBmp = true;
    // A file shorter than its header says is refused, a longer one accepted. The upper limit
    // bounds the allocation below.
    if (length < header.fileSize || header.bitsOffset < sizeof header || length > MaxFileSize)
        return picture;

    std::vector<uint8_t> bitmap(bitmapSize);
    if (file.Read(bitmap.data(), bitmap.size()) < bitmap.size())
        return picture;
    if (bitmap.size() >= sizeof(DibHeader))
        picture.isCompressed = reinterpret_cast<const DibHeader*>(bitmap.data())->compression != 0;
    // The header counts from the start of the file, the buffer begins behind the header: 54
    // becomes 40.
    picture.image = ImageFromDib(bitmap.data(), bitmap.size(), header.bitsOffset - sizeof header);
    return picture;
}

int WriteBmp(CFile& file, const ToolkitImage& image)
{
    if (image.IsEmpty())
        return ImageNotSupported;
    // 16 bits a pixel are colours in a BMP file.
    if (ImageType(image) == PixelType::GreyAndOne) {
        // The caller's image is const, so a copy is converted.
        ToolkitImage grey;
        if (CopyImage(grey, image) != ImageOk || ConvertToGrey(grey) != ImageOk)
            return ImageFailed;
        return WriteBmp(file, grey);
    }
    BmpFileHeader header;
    header.fileSize = uint32_t(sizeof header + image.dib.size());
    header.bitsOffset = uint32_t(sizeof header + image.bitsOffset);
    file.Write(&header, sizeof header);
    file.Write(image.dib.data(), image.dib.size());
    return ImageOk;
}

} // namespace vx
