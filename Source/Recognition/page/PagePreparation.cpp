#include "Recognition/page/PagePreparation.h"

#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr int UsualDpi = 300;
constexpr int ToolkitFieldPerDpi = 39;
constexpr double MostSquareRatio = 1.02; // less is not worth the doubled rows
constexpr double MostCredibleRatio = 4;  // a coarse fax has 2; more is a damaged header

} // namespace

int ResolutionOfPage(const DibHeader& dib)
{
    // No usual resolution in true pixels per metre divides by the toolkit's factor.
    const long long field = (static_cast<long long>(dib.xPixelsPerMeter) + dib.yPixelsPerMeter) / 2;
    const int dpi =
        int(field % ToolkitFieldPerDpi == 0 ? field / ToolkitFieldPerDpi : std::lround(field * MetersPerInch));
    return dpi > 0 ? dpi : UsualDpi;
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

double DeskewAngle(int skew) { return skew == 0 ? 0 : -std::atan(1.0 / skew) * 180 / M_PI; }

} // namespace vx
