/*
 * Writes images as pages of a TIFF file, one after the other through a single stream.
 * WriteTiffPages chooses between beginning and appending, and WritePage sets the tags, then the
 * rows, then closes the page's directory; the tags must come first because libtiff encodes the
 * rows by them. The first page that fails ends the work with its error code, and the pages before
 * it are not taken back.
 */
#include "ImageEditor/TiffWriter.h"

#include "Framework/Platform/Log.h"
#include "ImageEditor/TiffStream.h"

#include <ctime>

namespace vx {
namespace {

constexpr char SoftwareName[] = "KOBEL";

int WritePage(TIFF* tiff, const ToolkitImage& page, int compression)
{
    const PixelType type = ImageType(page);
    const bool isBilevel = type == PixelType::Bilevel;
    // Grey pages are refused for Group 4, which codes bilevel rows only. An 8-bit image whose
    // palette is no grey ramp has the type Palette and is refused as well.
    if (!isBilevel && (type != PixelType::Grey || compression == COMPRESSION_CCITTFAX4)) {
        VX_LOG(Warning) << "This kind of image cannot be written to a TIFF file with compression " << compression;
        return ImageNotSupported;
    }
    const int width = ImageWidth(page), height = ImageHeight(page);
    // A TIFF date has 19 characters, and the closing null makes 20.
    char now[20];
    const time_t seconds = std::time(nullptr);
    std::tm local = {};
    localtime_r(&seconds, &local);
    std::strftime(now, sizeof now, "%Y:%m:%d %H:%M:%S", &local);

    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, isBilevel ? 1 : 8);
    // Matches the images in memory: a set bit is ink, while a grey level of 0 is black.
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, isBilevel ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK);
    // The whole page becomes a single strip.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height);
    TIFFSetField(tiff, TIFFTAG_DATETIME, now);
    TIFFSetField(tiff, TIFFTAG_SOFTWARE, SoftwareName);
    if (GetImageResolutionX(page) != 0 && GetImageResolutionY(page) != 0) {
        // libtiff takes these as double, as an int in a variable argument list would be misread.
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(GetImageResolutionX(page)));
        TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(GetImageResolutionY(page)));
    }
    for (int y = 0; y < height; ++y)
        if (TIFFWriteScanline(tiff, const_cast<uint8_t*>(ImageRow(page, y)), uint32_t(y), 0) != 1)
            return ImageWriteFailed;
    // Also clears the tags, so the next page starts from an empty directory.
    return TIFFWriteDirectory(tiff) == 1 ? ImageOk : ImageWriteFailed;
}

} // namespace

int WriteTiffPages(CFile& file, const ToolkitImage* pages, size_t count, int compression)
{
    const TiffStream stream(file, file.Length() > 0 ? "a" : "w");
    if (!stream.IsOpen())
        return ImageWriteFailed;
    for (size_t i = 0; i < count; ++i)
        if (const int result = WritePage(stream.Get(), pages[i], compression); result != ImageOk)
            return result;
    return ImageOk;
}

} // namespace vx
