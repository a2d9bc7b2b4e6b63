#pragma once

#include "Recognition/XYWHRect.h"

#include <memory>

struct Pix;

namespace vx {

struct OcrPageImages;

struct PixDeleter
{
    void operator()(Pix* pix) const;
};
/// Owns an image of the leptonica library, which is what tesseract reads.
using VXPix = std::unique_ptr<Pix, PixDeleter>;

/// A part of the page, in grey if the page has it, inside a white frame of that width. What lies off the page is white,
/// too. Null when nothing of the page is left.
VXPix CropWithMargin(const OcrPageImages& page, const XYWHRect& box, int frame);

} // namespace vx
