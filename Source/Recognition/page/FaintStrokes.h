#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

/// Adds the thin straight strokes to a bilevel page that are darker than the paper beside them and yet lighter than the
/// threshold by which it was made: staff lines, stems and barlines where the print is worn or the toner thin.
void InkFaintStrokes(ToolkitImage& bilevel, const ToolkitImage& grey, int threshold);

} // namespace vx
