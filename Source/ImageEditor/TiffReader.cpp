/*
 * Turns the current page of a TIFF file into a ToolkitImage in which ink is a set bit or a dark
 * level, whatever the file says about black and white. FindLayout decides from the tags whether
 * the page can be read and how its rows lie; ReadPage makes an image to that layout, has ReadRows
 * fill it, then lays it over white and turns it upright. The work is done on the page libtiff
 * holds as current, so GoToPage or GoToNextPage comes before reading another one. ReadRows also
 * sets doubtfulRows, which ReadPage weighs before it calls onRowsLost.
 */
#include "ImageEditor/TiffReader.h"

#include "Framework/Platform/Log.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageImport.h"

#include <algorithm>
#include <array>

namespace vx {
namespace {

// T must be the type libtiff keeps for the tag, such as uint16_t for the compression or float for
// a resolution: TIFFGetField writes through an untyped pointer, and a wrong size would spoil the
// value or the stack.
template <class T>
T GetTag(TIFF* tiff, uint32_t tag, T otherwise)
{
    T value = otherwise;
    return TIFFGetField(tiff, tag, &value) == 1 ? value : otherwise;
}

/// By the sides of the page that the first stored row and the first stored column lie at.
constexpr std::pair<int, Reorientation> Orientations[] = {
    {ORIENTATION_TOPRIGHT, {false, true, false}}, {ORIENTATION_BOTRIGHT, {false, true, true}},
    {ORIENTATION_BOTLEFT, {false, false, true}},  {ORIENTATION_LEFTTOP, {true, false, false}},
    {ORIENTATION_RIGHTTOP, {true, true, false}},  {ORIENTATION_RIGHTBOT, {true, true, true}},
    {ORIENTATION_LEFTBOT, {true, false, true}},
};

// Looks at the first extra sample alone. The array belongs to libtiff and must not be freed.
bool HasPremultipliedAlpha(TIFF* tiff)
{
    uint16_t count = 0;
    uint16_t* kinds = nullptr;
    return TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds) == 1 && count > 0 &&
           kinds[0] == EXTRASAMPLE_ASSOCALPHA;
}

/// What the first sample of a pixel means as a grey level.
std::array<uint8_t, 256> GreyLevels(TIFF* tiff, int photometric, int paletteSize)
{
    std::array<uint8_t, 256> levels;
    for (int i = 0; i < 256; ++i)
        levels[i] = uint8_t(photometric == PHOTOMETRIC_MINISWHITE ? 255 - i : i);
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (photometric == PHOTOMETRIC_PALETTE && TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue) == 1) {
        // Colours have 16 bits, but some programs write them with 8.
        int brightest = 0;
        // The colour map has as many entries as the sample has values, so a bilevel page must pass
        // 2 here; reading 256 would run past its end.
        for (int i = 0; i < paletteSize; ++i)
            brightest = std::max({brightest, int(red[i]), int(green[i]), int(blue[i])});
        // With 16 bits, white is 65535 * 3 / 3 / 257 = 255; with 8 bits the mean is already a
        // level and is divided by 1.
        for (int i = 0; i < paletteSize; ++i)
            levels[i] = uint8_t((red[i] + green[i] + blue[i]) / 3 / (brightest < 256 ? 1 : 257));
    }
    return levels;
}

void ReadResolution(TIFF* tiff, ToolkitImage& image)
{
    double x = GetTag(tiff, TIFFTAG_XRESOLUTION, 0.0f), y = GetTag(tiff, TIFFTAG_YRESOLUTION, 0.0f);
    const int unit = GetTag<uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    if (unit == RESUNIT_CENTIMETER) {
        // 100 dots per centimetre are 254 dots per inch.
        x *= 2.54;
        y *= 2.54;
    }
    else if (unit == RESUNIT_NONE && x > 0 && y > 0) {
        // Only the proportion is known: take the page for four inches wide.
        const int dpi = ImageWidth(image) / 4;
        // x needs the file's own y, so it is set first. For a width of 1600, x = 2 and y = 1
        // become 800 and 400 dpi.
        x = dpi * x / y;
        y = dpi;
    }
    SetImageResolutionFromFile(image, x, y);
}

/// Some programs write a few odd rows. Damaged ones spoil those behind them.
constexpr int HealthyRowsToOneDoubtful = 100;

} // namespace

// A negative index is refused before the cast, which would turn it into a large page number.
bool TiffReader::GoToPage(int index) { return index >= 0 && TIFFSetDirectory(stream.Get(), tdir_t(index)) == 1; }

// False means either that this was the last page or that the next one is damaged; only the second
// case is logged and passed to onPagesLost.
bool TiffReader::GoToNextPage()
{
    if (TIFFLastDirectory(stream.Get()) != 0)
        return false;
    if (TIFFReadDirectory(stream.Get()) == 1)
        return true;
    VX_LOG(Warning) << PageName() << ": the pages behind it cannot be found";
    if (onPagesLost)
        onPagesLost(file.FullPath(), int(TIFFCurrentDirectory(stream.Get())));
    return false;
}

int TiffReader::GetCompression() const { return GetTag<uint16_t>(stream.Get(), TIFFTAG_COMPRESSION, COMPRESSION_NONE); }

std::string TiffReader::PageName() const
{
    // libtiff counts pages from 0, the log from 1.
    return file.FullPath().ToStdString() + ", page " + std::to_string(TIFFCurrentDirectory(stream.Get()) + 1);
}

std::optional<TiffReader::Layout> TiffReader::FindLayout() const
{
    TIFF* tiff = stream.Get();
    const auto refuse = [this](const char* reason) {
        VX_LOG(Warning) << PageName() << " cannot be read: " << reason;
        return std::nullopt;
    };
    if (TIFFIsTiled(tiff))
        return refuse("it is stored in tiles");

    Layout layout;
    const int bits = GetTag<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    layout.samples = GetTag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    constexpr PixelType Types[] = {PixelType::Grey, PixelType::GreyAndOne, PixelType::Rgb, PixelType::Rgba};
    if (bits == 1 && layout.samples == 1)
        layout.type = PixelType::Bilevel;
    else if (bits == 8 && layout.samples >= 1 && layout.samples <= 4)
        layout.type = Types[layout.samples - 1];
    else
        return refuse("it has neither 1 bit per pixel nor up to 4 samples of 8 bits");

    layout.photometric = GetTag<uint16_t>(tiff, TIFFTAG_PHOTOMETRIC,
                                          layout.IsBilevel() ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK);
    if (layout.photometric == PHOTOMETRIC_YCBCR && GetCompression() == COMPRESSION_JPEG) {
        // Makes libtiff convert the colours while it decodes. This must come before the row size
        // is compared below, since subsampled colours would give rows of another length. It
        // changes the state of the stream although the method is const, and ReadRows relies on it.
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        layout.photometric = PHOTOMETRIC_RGB;
    }
    // The kinds up to the palette are numbered 0 to 3: white is zero, black is zero, RGB and
    // palette.
    if (layout.photometric > PHOTOMETRIC_PALETTE)
        return refuse("its colours are neither grey levels nor a palette nor red, green and blue");

    const auto width = GetTag<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH, 0);
    const auto height = GetTag<uint32_t>(tiff, TIFFTAG_IMAGELENGTH, 0);
    // Compared while still unsigned, as a huge value could turn negative in an int.
    if (width > MaxImageSide || height > MaxImageSide)
        return refuse("it is too large");
    layout.width = int(width);
    layout.height = int(height);
    if (GetTag<uint16_t>(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) == PLANARCONFIG_SEPARATE)
        layout.planes = layout.samples;
    // ReadRows gives libtiff a buffer of LineSize() bytes, so a longer row would be written past
    // its end. A bilevel row of 10 pixels takes 2 bytes.
    if (TIFFScanlineSize(tiff) != layout.LineSize())
        return refuse("its rows are not as long as its width asks for");
    return layout;
}

// The image has the stored orientation until the very end, so the resolution and the rows are set
// in terms of the file's own rows and columns.
ToolkitImage TiffReader::ReadPage()
{
    const auto layout = FindLayout();
    ToolkitImage image;
    if (!layout || CreateImage(image, layout->height, layout->width, layout->type) != ImageOk)
        return {};
    ReadResolution(stream.Get(), image);
    const int goodRows = ReadRows(*layout, image);
    if (goodRows < layout->height)
        VX_LOG(Warning) << PageName() << ": only " << goodRows << " of " << layout->height << " rows can be read";
    // Of 100 rows, 50 good ones are enough and 49 are not.
    if (2 * goodRows < layout->height)
        return {};
    // A page that is kept can still be reported: with 3000 rows, one lost row is enough, or 31
    // doubtful ones.
    if (onRowsLost && (goodRows < layout->height || doubtfulRows > layout->height / HealthyRowsToOneDoubtful))
        onRowsLost(file.FullPath(), int(TIFFCurrentDirectory(stream.Get())));
    LayOverWhite(image, HasPremultipliedAlpha(stream.Get()));
    const int orientation = GetTag<uint16_t>(stream.Get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    // The usual top-left orientation is not in the table, so such a page, or one with an unknown
    // number, is returned as it is.
    for (const auto& [number, how] : Orientations)
        if (number == orientation)
            return Reorient(image, how);
    return image;
}

int TiffReader::ReadRows(const Layout& layout, ToolkitImage& image)
{
    TIFF* tiff = stream.Get();
    const auto levels = GreyLevels(tiff, layout.photometric, layout.IsBilevel() ? 2 : 256);
    // When white is zero, levels begins 255, 254 and the bits stay; when black is zero, it begins
    // 0, 1 and they are inverted.
    const uint8_t bilevelMask = levels[0] < levels[1] ? 0xFF : 0; // so that a set bit is ink
    const bool isColour = layout.samples > 2;
    constexpr int ColourPlaces[] = {2, 1, 0, 3}; // files begin with red, images with blue
    const int samples = layout.samples, lineSamples = samples / layout.planes;
    std::vector<uint8_t> line(layout.LineSize());
    // Kept by row and not by plane: a row that fails in one plane is lost as a whole.
    std::vector<bool> isDamaged(layout.height);
    doubtfulRows = 0;
    for (int plane = 0; plane < layout.planes; ++plane)
        for (int y = 0; y < layout.height; ++y) {
            // A row that libtiff delivers, but with new errors or warnings, counts as doubtful.
            // One that fails is counted as damaged instead.
            const int complaints = stream.CountComplaints();
            if (TIFFReadScanline(tiff, line.data(), uint32_t(y), uint16_t(plane)) != 1) {
                isDamaged[y] = true;
                continue;
            }
            doubtfulRows += stream.CountComplaints() != complaints ? 1 : 0;
            uint8_t* to = ImageRow(image, y);
            if (layout.IsBilevel()) {
                std::transform(line.begin(), line.end(), to, [=](uint8_t byte) { return byte ^ bilevelMask; });
                continue;
            }
            for (int i = 0; i < lineSamples; ++i) {
                // With all samples in one row, plane is 0 and i runs through them; with separate
                // planes, i stays 0 and plane names the sample. Red of pixel 2 in an RGB row goes
                // from line[6] to place 2 * 3 + 2 = 8.
                const int sample = plane + i, place = isColour ? ColourPlaces[sample] : sample;
                const bool isLevel = !isColour && sample == 0;
                for (int x = 0; x < layout.width; ++x) {
                    const uint8_t value = line[x * lineSamples + i];
                    to[x * samples + place] = isLevel ? levels[value] : value;
                }
            }
        }

    // Done after all planes, because a later plane would write into a row that an earlier one had
    // lost. White is 0 in a bilevel image, where a set bit is ink, and 255 otherwise.
    for (int y = 0; y < layout.height; ++y)
        if (isDamaged[y])
            std::fill_n(ImageRow(image, y), image.stride, layout.IsBilevel() ? 0 : 255);
    return int(std::count(isDamaged.begin(), isDamaged.end(), false));
}

} // namespace vx
