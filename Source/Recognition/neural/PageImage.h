#pragma once

#include "ImageEditor/ToolkitImage.h"
#include "Recognition/neural/NetworkImage.h"

namespace vx::trevakin {

/// The picture of a grey page as the engine takes it; empty for an image of another kind.
Image ImageOfPage(const ToolkitImage& grey);

} // namespace vx::trevakin
