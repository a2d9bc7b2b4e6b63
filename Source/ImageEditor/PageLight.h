#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

/// Takes the shadows from a grey page: of a book's gutter, or of a lamp that stands at one side. Each part of the paper
/// becomes nearly as light as the lightest ones, with what is printed on it. A page that is lit evenly stays as it is.
void TakeShadowsFromPage(ToolkitImage& grey);

} // namespace vx
