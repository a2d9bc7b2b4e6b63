#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// What is done to the image of a page before its staves are looked for.

/// The resolution that a page states, in dots per inch; 300 when it states none.
int ResolutionOfPage(const DibHeader& dib);

/// The clockwise turn, in degrees, that straightens a page whose staves drop by a pixel in so many columns.
double DeskewAngle(int skew);

/// Makes paper of the black beside it, where a scanner has seen the room around the page or the depth of a book. A set
/// bit is paper. What is printed stays, even where it runs into the black.
void EraseBlackRims(ToolkitImage& bilevel);

} // namespace vx
