/*
 * Changes page images pixel by pixel: lays transparent ones over white, turns or mirrors them,
 * evens out unequal resolutions and enlarges grey ones. The functions share no state and do not
 * call each other. Except for LayOverWhite, which works in place, they build a second image and
 * look up for each of its pixels where it comes from in the old one, so that no gaps arise.
 */
#include "ImageEditor/ImageImport.h"

#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace vx {
namespace {

constexpr int Opaque = 255;
constexpr int White = 255;

constexpr double MostSquareRatio = 1.02; // less is not worth the doubled rows
constexpr double MostCredibleRatio = 4;  // a coarse fax has 2; more is a damaged header

template <class Action>
void ForEachPixel(ToolkitImage& image, int pixelBytes, Action action)
{
    const int width = ImageWidth(image), height = ImageHeight(image);
    for (int y = 0; y < height; ++y)
        for (uint8_t *pixel = ImageRow(image, y), *end = pixel + width * pixelBytes; pixel != end; pixel += pixelBytes)
            action(pixel);
}

} // namespace

void LayOverWhite(ToolkitImage& image, bool isPremultiplied)
{
    if (ImageType(image) != PixelType::Rgba && ImageType(image) != PixelType::GreyAndOne)
        return;
    const int pixelBytes = ImageBitCount(image) / 8, colours = pixelBytes - 1;
    bool usesAlpha = false;
    // Alpha is the last byte of a pixel. If it is 0 in the whole image, the channel counts as
    // unused and nothing is changed; a single other value makes each 0 mean transparent.
    ForEachPixel(image, pixelBytes, [&](const uint8_t* pixel) { usesAlpha |= pixel[colours] != 0; });
    if (!usesAlpha)
        return;
    ForEachPixel(image, pixelBytes, [=](uint8_t* pixel) {
        const int alpha = std::exchange(pixel[colours], Opaque);
        for (int i = 0; i < colours && alpha != Opaque; ++i) {
            // With alpha 128 a colour of 100 gives 100 * 128 / 255 = 50, then 50 + 127 = 177;
            // premultiplied it gives 227. The limit is for premultiplied colours above their
            // alpha: 200 with alpha 100 would give 355.
            const int ink = isPremultiplied ? pixel[i] : pixel[i] * alpha / Opaque;
            pixel[i] = uint8_t(std::min(ink + Opaque - alpha, White));
        }
    });
}

ToolkitImage Reorient(const ToolkitImage& stored, Reorientation how)
{
    const int width = how.transpose ? ImageHeight(stored) : ImageWidth(stored);
    const int height = how.transpose ? ImageWidth(stored) : ImageHeight(stored);
    ToolkitImage page;
    if (CreateImage(page, height, width, ImageType(stored)) != ImageOk)
        return {};
    CopyImageResolution(page, stored);
    // The axes have changed places, and so must their resolutions.
    if (how.transpose)
        std::swap(page.Header().xPixelsPerMeter, page.Header().yPixelsPerMeter);

    const int pixelBytes = ImageBitCount(stored) / 8;
    for (int y = 0; y < height; ++y) {
        uint8_t* to = ImageRow(page, y);
        for (int x = 0; x < width; ++x) {
            // This goes from the page back to the stored image, so mirroring is undone before
            // transposing. With 3 x 2 stored pixels, transpose and mirrorAcross, page pixel (0, 0)
            // becomes column 1, row 0 and then column 0, row 1: the lower left one.
            int column = how.mirrorAcross ? width - 1 - x : x, row = how.mirrorDown ? height - 1 - y : y;
            if (how.transpose)
                std::swap(column, row);
            const uint8_t* from = ImageRow(stored, row);
            if (pixelBytes > 0)
                std::copy_n(from + column * pixelBytes, pixelBytes, to + x * pixelBytes);
            else if (GetBit(from, column))
                to[x / 8] |= 0x80 >> x % 8;
        }
    }
    return page;
}

int StretchToSquarePixels(ToolkitImage& page)
{
    const int bits = ImageBitCount(page);
    if (bits != 1 && bits != 8)
        return ImageNotSupported;
    const int resolutionX = page.Header().xPixelsPerMeter, resolutionY = page.Header().yPixelsPerMeter;
    const double finer = std::max(resolutionX, resolutionY), coarser = std::min(resolutionX, resolutionY);
    // A resolution of 0 also ends here, so the divisions below never meet it. 8000 by 4000 has the
    // ratio 2 and goes on.
    if (finer <= coarser * MostSquareRatio || finer > coarser * MostCredibleRatio)
        return ImageOk;

    const long long oldWidth = ImageWidth(page), oldHeight = ImageHeight(page);
    const int width = int(std::lround(oldWidth * finer / resolutionX));
    // At 8000 across and 4000 down, 1100 rows become 2200, and new rows 4 and 5 both come from old
    // row 2.
    const int height = int(std::lround(oldHeight * finer / resolutionY));
    ToolkitImage stretched;
    if (const int result = CreateImage(stretched, height, width, ImageType(page)); result != ImageOk)
        return result;
    stretched.Header().xPixelsPerMeter = stretched.Header().yPixelsPerMeter = int(finer);
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = ImageRow(page, int(y * oldHeight / height));
        uint8_t* to = ImageRow(stretched, y);
        for (int x = 0; x < width; ++x) {
            const int fromX = int(x * oldWidth / width);
            // Only set bits are written, so the new rows must start out clear.
            if (bits == 8)
                to[x] = from[fromX];
            else if (GetBit(from, fromX))
                to[x / 8] |= uint8_t(0x80 >> x % 8);
        }
    }
    page = std::move(stretched);
    return ImageOk;
}

int EnlargeGrey(ToolkitImage& page, double factor)
{
    if (ImageType(page) != PixelType::Grey)
        return ImageNotSupported;
    /// Each new pixel lies between two old ones; the second has this share of 256.
    struct Place
    {
        int first, second, share;
    };
    const auto findPlaces = [](int oldSize, int newSize) {
        std::vector<Place> places(newSize);
        for (int i = 0; i < newSize; ++i) {
            // Matches the middles of pixels and stays within the old ones. From 2 to 4 pixels the
            // places are 0, 0.25, 0.75 and 1; at 0.25 the share is 64, and at 1 both neighbours
            // are the last pixel.
            const double at = std::clamp((i + 0.5) * oldSize / newSize - 0.5, 0.0, oldSize - 1.0);
            const int first = int(at);
            places[i] = {first, std::min(first + 1, oldSize - 1), int((at - first) * 256)};
        }
        return places;
    };
    const int width = int(std::lround(ImageWidth(page) * factor)),
              height = int(std::lround(ImageHeight(page) * factor));
    ToolkitImage enlarged;
    if (const int result = CreateImage(enlarged, height, width, PixelType::Grey); result != ImageOk)
        return result;
    // The resolution grows with the pixels, so the page keeps its size on paper.
    SetImageResolutionX(enlarged, int(std::lround(GetImageResolutionX(page) * factor)));
    SetImageResolutionY(enlarged, int(std::lround(GetImageResolutionY(page) * factor)));

    const std::vector<Place> columns = findPlaces(ImageWidth(page), width),
                             rows = findPlaces(ImageHeight(page), height);
    std::vector<int> mixed(ImageWidth(page)); // the row between two old ones
    for (int y = 0; y < height; ++y) {
        const uint8_t *first = ImageRow(page, rows[y].first), *second = ImageRow(page, rows[y].second);
        for (size_t x = 0; x < mixed.size(); ++x)
            mixed[x] = first[x] * (256 - rows[y].share) + second[x] * rows[y].share;
        std::transform(columns.begin(), columns.end(), ImageRow(enlarged, y), [&](const Place& place) {
            // The row's share and the column's are both of 256, so 16 bits are taken off. The
            // largest sum, 255 * 65536, fits an int.
            return uint8_t((mixed[place.first] * (256 - place.share) + mixed[place.second] * place.share) >> 16);
        });
    }
    page = std::move(enlarged);
    return ImageOk;
}

} // namespace vx
