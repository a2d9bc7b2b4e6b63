/*
 * Loads, turns, saves and fits one page, in which set bits are paper once it is bilevel. The
 * toolkit's conversions and the files set the bits for ink, so the page is inverted on the way in
 * and out. The zoom and destRect follow the page's size through UpdateRects, which has to run
 * after a change of size.
 */
#include "ImageEditor/Gear.h"

#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageImport.h"
#include "ImageEditor/ImageReduction.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/PageLight.h"

#include <algorithm>
#include <cmath>

namespace vx {

int CGear::LoadPage(const CString& path, int pageNumber, const std::function<int(int)>& askThreshold)
{
    ImageFile file(path);
    return LoadPage(file, pageNumber, askThreshold);
}

int CGear::LoadPage(ImageFile& file, int pageNumber, const std::function<int(int)>& askThreshold)
{
    if (const int result = file.ReadPage(pageNumber - 1, page); result != 0)
        return result;
    if (GetBitsPerPixel() > 1) {
        int result = ConvertToGrey(page);
        if (result == ImageOk) {
            // Shadows go first, because the threshold is found from the levels of the whole page.
            TakeShadowsFromPage(page);
            const int threshold = FindAutoThreshold(page);
            result = ThresholdImage(page, page, askThreshold ? askThreshold(threshold) : threshold);
        }
        if (result != ImageOk) {
            ReleaseImages();
            return ImageFileNotReadable;
        }
    }
    // Thresholding has set the bits for ink; this makes the more frequent colour the set one.
    NormalizeBilevelPalette(page);
    UpdateRects();
    return 0;
}

int CGear::CopyFrom(const CGear& other)
{
    zoom = other.zoom;
    destRect = other.destRect;
    return SetPageImage(other.page);
}

int CGear::SetPageImage(const ToolkitImage& image)
{
    ToolkitImage copy;
    const int result = CopyImage(copy, image);
    // Moved in even after a failure, so that the former page doesn't stay behind.
    page = std::move(copy);
    return result;
}

double CGear::GetResolution() const
{
    // The half rounds to the nearest dpi: 11811 pixels per metre are 299.9994 dpi, which would be
    // cut to 299.
    return page.IsEmpty() ? 0 : int(page.Header().xPixelsPerMeter * MetersPerInch + 0.5);
}

int CGear::RotatePage(double degrees, bool exact)
{
    if (!exact)
        return ShearRotate(page, degrees);
    const bool paperIsSet = GetBitsPerPixel() == 1; // the toolkit puts clear bits into the corners
    // Inverted, the page has clear bits for paper, so the clear corners match it. The second
    // inversion also runs after a failed turn, to restore the meaning of the bits.
    if (paperIsSet)
        InvertImage(page);
    // The toolkit turns counter-clockwise, this method clockwise.
    const int result = RotateImageInPlace(page, -degrees);
    if (paperIsSet)
        InvertImage(page);
    UpdateRects();
    return result;
}

void CGear::MakePixelsSquare()
{
    if (StretchToSquarePixels(page) == ImageOk)
        UpdateRects();
}

int CGear::MakeBilevel(ToolkitImage& image, int threshold)
{
    if (ImageBitCount(image) == 1)
        return ImageOk;
    const int result = ConvertToBilevel(image, threshold);
    if (result == ImageOk)
        NormalizeBilevelPalette(image);
    return result;
}

int CGear::SaveToFile(const CString& path, int type, bool append) const
{
    if (type == 0)
        type = TiffGroup4; // a dialog that was left without a choice
    if (GetBitsPerPixel() != 1)
        return WriteTiffImage(path, page, type, append);
    // The file wants set bits for ink. A copy is inverted, so the page itself stays as it is.
    ToolkitImage inkIsSet;
    if (CopyImage(inkIsSet, page) != ImageOk || InvertImage(inkIsSet) != ImageOk)
        return ImageFailed;
    return WriteTiffImage(path, inkIsSet, type, append);
}

void CGear::UpdateRects()
{
    const CSize size = GetImageSize();
    destRect = CRect(destRect.TopLeft(), CSize(zoom * size.cx / 100, zoom * size.cy / 100));
}

bool CGear::FitToWindow(CSize area)
{
    const CSize size = GetImageSize();
    if (!HasPixelData() || area.cx <= 0 || area.cy <= 0)
        return false;
    // The tighter side decides: 2000 by 3000 pixels in an area of 500 by 600 give 0.2, so 400 by
    // 600 are shown, 50 from the left.
    const double scale = std::min(double(area.cx) / size.cx, double(area.cy) / size.cy);
    const CSize shown(int(size.cx * scale), int(size.cy * scale));
    destRect = CRect(CPoint((area.cx - shown.cx) / 2, (area.cy - shown.cy) / 2), shown);
    // A whole percent, so a later UpdateRects may give a slightly different size.
    zoom = int(std::lround(100 * scale));
    return true;
}

ToolkitImage CGear::GetDisplayImage() const
{
    // A pixel is paper only where its part of the page is nearly free of ink: thin lines stay.
    constexpr int NearlyFree = 20;
    ToolkitImage image = ReduceToBilevel(page, destRect.Width(), destRect.Height(), NearlyFree);
    InvertImage(image);
    return image;
}

void NormalizeBilevelPalette(ToolkitImage& image)
{
    if (ImageBitCount(image) == 1 && BlackRatio(image) < 0.5)
        InvertImage(image);
}

} // namespace vx
