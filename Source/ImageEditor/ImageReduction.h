#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

/// Makes a smaller grey picture of a bilevel or grey image: each pixel is as dark as its part of the image is.
int ReduceToGrey(ToolkitImage& destination, const ToolkitImage& source, int width, int height);

/// The same in black and white: a pixel is set where the grey one is darker than the threshold. Empty on failure.
ToolkitImage ReduceToBilevel(const ToolkitImage& bilevel, int width, int height, int threshold);

} // namespace vx
