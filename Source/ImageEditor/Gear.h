#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"
#include "ImageEditor/ToolkitImage.h"

#include <functional>

namespace vx {

class ImageFile;

/// Holds the page image that is being scanned, shown or recognised, and where it is shown.
///
/// In its bilevel pages a set bit is paper and a clear bit is ink: the opposite of the image toolkit and of files, and
/// what the recogniser counts on. A grey image made of such a page is therefore a negative until it is inverted.
class CGear
{
public:
    // The page. A failure leaves the holder empty; the results are 0 or, from files, an ImageFileError.

    /// Loads a page of a file, counted from 1, always as a bilevel one. For a page in grey or colour the question, when
    /// there is one, gets the automatic threshold and answers the one to take.
    int LoadPage(const CString& path, int pageNumber, const std::function<int(int)>& askThreshold = {});
    int LoadPage(ImageFile& file, int pageNumber, const std::function<int(int)>& askThreshold = {});
    int CopyFrom(const CGear& other); ///< with the place where it is shown
    int SetPageImage(const ToolkitImage& image);
    void ReleaseImages() { page = {}; }

    bool HasPixelData() const { return !page.IsEmpty(); }
    ToolkitImage& GetPage() { return page; } ///< whoever gives it another size calls UpdateRects
    const ToolkitImage& GetPage() const { return page; }
    /// The page as a packed bitmap: two colours and the rows follow the header. Null without a page.
    const DibHeader* GetDib() const { return page.IsEmpty() ? nullptr : &page.Header(); }
    CSize GetImageSize() const { return {ImageWidth(page), ImageHeight(page)}; }
    int GetBitsPerPixel() const { return ImageBitCount(page); }
    double GetResolution() const; ///< in dots per inch, from true pixels per metre

    // Changes
    /// Clockwise, within its size; an exact turn makes the page as large as it must be to hold all of it.
    int RotatePage(double degrees, bool exact = false);
    /// For a page that is to be looked at: the pixels of a fax are wider than high.
    void MakePixelsSquare();
    static int MakeBilevel(ToolkitImage& image, int threshold);

    /// Writes the page as a TIFF file, or adds it to the one that is there. The type is an ImageFileFormat or one of
    /// the saving dialogs' numbers.
    int SaveToFile(const CString& path, int type, bool append) const;

    // Showing it: zoomed by percent into destRect
    void UpdateRects();
    /// Zooms the page so that it fits into the middle of an area of this size; false without a page or area.
    bool FitToWindow(CSize area);
    int GetZoom() const { return zoom; }
    const CRect& GetDestRect() const { return destRect; }
    ToolkitImage GetDisplayImage() const; ///< in the size of destRect; a set bit is ink

private:
    ToolkitImage page;
    int zoom = 100;
    CRect destRect;
};

/// Makes the more frequent colour of a bilevel image, the paper, its set bits.
void NormalizeBilevelPalette(ToolkitImage& image);

/// For headers that must hold true pixels per metre.
constexpr int DpiToPelsPerMeter(int dpi) { return int(dpi / MetersPerInch); }

} // namespace vx
