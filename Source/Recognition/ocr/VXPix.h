#pragma once

#include "Framework/Core/Geometry.h"
#include "Recognition/XYWHRect.h"

#include <memory>
#include <vector>

struct Pix;

namespace vx {

class CImage;
struct OcrPageImages;
struct StaffTable;

struct PixDeleter
{
    void operator()(Pix* pix) const;
};
/// Owns an image of the leptonica library, which is what tesseract reads.
using VXPix = std::unique_ptr<Pix, PixDeleter>;

/// A part of the page, in grey if the page has it, inside a white frame of that width. What lies off the page is white,
/// too, and so is what a mask hides. Null when nothing of the page is left.
VXPix CropWithMargin(const OcrPageImages& page, const XYWHRect& box, int frame, Pix* hidden = nullptr);

/// A copy with more white rows above and below.
VXPix WithBlankRows(Pix& image, int above, int below);

/// A mask as large as the page, of the ink that cannot be text: all that hangs on the staves, and the slurs, beams and
/// brackets beside them. Null without a page.
VXPix MaskOfMusic(const OcrPageImages& page, const StaffTable& staves);

/// A mask as large as the page, of its ink in those boxes that has been taken out of an image of the page. Null without
/// boxes.
VXPix MaskOfErased(const OcrPageImages& page, const CImage& remaining, const std::vector<CRect>& boxes);

} // namespace vx
