#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

/// Turns a bilevel or grey image into a new one that is large enough to hold all of it, white in the corners. Quarter
/// and half turns are exact.
///
/// Counter-clockwise for positive degrees, but a grey image turns clockwise, unless it is by a quarter or half turn.
int Rotate(ToolkitImage& destination, const ToolkitImage& source, double degrees);
int RotateImageInPlace(ToolkitImage& image, double degrees);

} // namespace vx
