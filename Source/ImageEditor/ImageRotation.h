#pragma once

#include "ImageEditor/ToolkitImage.h"

#include <functional>

namespace vx {

// All work on bilevel and grey images, and leave the image as it was when they fail.

/// Turns the image counter-clockwise and makes it as large as it must be to hold all of it, white in the corners.
/// Quarter and half turns are exact.
int RotateImageInPlace(ToolkitImage& image, double degrees);

/// Straightens a page that lies askew: turns it clockwise within its size, with the colour of the paper in the corners,
/// whichever colour that is. No pixel is doubled or lost inside, so thin lines keep their thickness.
int ShearRotate(ToolkitImage& image, double degrees);

/// Moves pixels up and down within their columns. For each row, the function fills in how many rows below it the pixel
/// of each column comes from; from beyond the image comes paper.
int MoveWithinColumns(ToolkitImage& image, const std::function<void(int y, std::vector<int>& drops)>& dropsOfRow);

} // namespace vx
