#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// Both work on bilevel and grey images, and leave the image as it was when they fail.

/// Turns the image counter-clockwise and makes it as large as it must be to hold all of it, white in the corners.
/// Quarter and half turns are exact.
int RotateImageInPlace(ToolkitImage& image, double degrees);

/// Straightens a page that lies askew: turns it clockwise within its size, with the colour of the paper in the corners,
/// whichever colour that is. No pixel is doubled or lost inside, so thin lines keep their thickness.
int ShearRotate(ToolkitImage& image, double degrees);

} // namespace vx
