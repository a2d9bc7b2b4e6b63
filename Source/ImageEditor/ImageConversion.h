#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// Changes of what the pixels say: grey levels, black and white, negative. Those that work in place leave the image as
// it was when they fail.

/// Turns an image of any kind into 8-bit grey. Colours become the mean of blue, green and red.
int ConvertToGrey(ToolkitImage& image);

/// The grey level, 20 to 254, that tells ink from paper on a grey page: darker pixels are ink.
int FindAutoThreshold(const ToolkitImage& grey);

/// Gives a grey page on which all print is pale, as of a copy with hardly any toner left, the contrast of other pages.
void DarkenPaleInk(ToolkitImage& grey);

/// Makes a bilevel image of a grey one: what is darker than the threshold becomes ink.
int ThresholdImage(ToolkitImage& destination, const ToolkitImage& grey, int threshold);
/// The same in place, for an image of any kind; one that is bilevel already stays.
int ConvertToBilevel(ToolkitImage& image, int threshold);

/// The share of set bits in a bilevel image, 0 to 1.
double BlackRatio(const ToolkitImage& bilevel);

/// Swaps black and white of a bilevel or grey image.
int InvertImage(ToolkitImage& image);

} // namespace vx
