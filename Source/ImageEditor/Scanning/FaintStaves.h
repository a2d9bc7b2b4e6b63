#pragma once

#include "ImageEditor/ToolkitImage.h"

#include <optional>

namespace vx {

struct StaffGeometry
{
    double deskewAngle = 0; ///< By how many degrees the page must be turned clockwise for its staves to be level.
    int spacing = 0;        ///< From one staff line to the next, in pixels.
};

/// Measures the staves of a grey page, or returns nothing when it has none. It serves for previews: their staff lines
/// are thinner than a pixel, and in black and white too little of them is left for MeasureStaffLines.
std::optional<StaffGeometry> MeasureFaintStaves(const ToolkitImage& grey);

} // namespace vx
