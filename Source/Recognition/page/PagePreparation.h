#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// What is done to the image of a page before its staves are looked for.

/// The resolution that a page states, in dots per inch; 300 when it states none.
int ResolutionOfPage(const DibHeader& dib);

/// The clockwise turn, in degrees, that straightens a page whose staves drop by a pixel in so many columns.
double DeskewAngle(int skew);

} // namespace vx
