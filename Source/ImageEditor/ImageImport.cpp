#include "ImageEditor/ImageImport.h"

#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <cmath>
#include <utility>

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
    ForEachPixel(image, pixelBytes, [&](const uint8_t* pixel) { usesAlpha |= pixel[colours] != 0; });
    if (!usesAlpha)
        return;
    ForEachPixel(image, pixelBytes, [=](uint8_t* pixel) {
        const int alpha = std::exchange(pixel[colours], Opaque);
        for (int i = 0; i < colours && alpha != Opaque; ++i) {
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
    if (how.transpose)
        std::swap(page.Header().xPixelsPerMeter, page.Header().yPixelsPerMeter);

    const int pixelBytes = ImageBitCount(stored) / 8;
    for (int y = 0; y < height; ++y) {
        uint8_t* to = ImageRow(page, y);
        for (int x = 0; x < width; ++x) {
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
    if (finer <= coarser * MostSquareRatio || finer > coarser * MostCredibleRatio)
        return ImageOk;

    const long long oldWidth = ImageWidth(page), oldHeight = ImageHeight(page);
    const int width = int(std::lround(oldWidth * finer / resolutionX));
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
            if (bits == 8)
                to[x] = from[fromX];
            else if (GetBit(from, fromX))
                to[x / 8] |= uint8_t(0x80 >> x % 8);
        }
    }
    page = std::move(stretched);
    return ImageOk;
}

} // namespace vx
