#pragma once

#include "Recognition/XYWHRect.h"
#include "Recognition/neural/NetworkImage.h"

namespace vx::trevakin {

enum class ImageType
{
    Empty = 0,
    Grey = 2,
    Colour = 3
};

Image CreateImage(int width, int height, ImageType type);
Image CopyImage(const Image& source);
XYWHRect ImageExtent(const Image& image);

/// True when fewer pixels are light (128 or more) than dark: a page printed white on black.
bool IsPageMostlyDark(const Image& image);
void InvertGreyImage(Image& image);

/// Fills the part of the rectangle that lies in the image with a grey value or, in a colour image, with 0xRRGGBB.
void FillImageRect(Image& image, const XYWHRect& rect, std::uint32_t value);

/// The rectangle as an image of its own. What lies outside the source is 0, as dark as ink.
Image CropImage(const Image& source, const XYWHRect& rect);

/// A grey image in another size; with keepAspect the largest one of its own proportions that fits.
/// Every network was trained on exactly these pixels. Throws std::runtime_error for a colour image.
Image ScaleGreyImage(const Image& source, int width, int height, bool keepAspect);

/// The image scaled with its proportions kept and centred on white: what a network gets to see.
Image FitToCanvas(const Image& source, int width, int height);

} // namespace vx::trevakin
