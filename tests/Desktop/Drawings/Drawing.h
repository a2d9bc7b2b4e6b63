#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"

#include <vector>

namespace vx {

enum class ShapeKind : uint8_t
{
    Line,
    Rectangle,
    Stamp ///< a small picture at the start point
};

/// One thing on a drawing. Places are in hundredths of a pixel at normal size.
struct Shape
{
    ShapeKind kind = ShapeKind::Line;
    CPoint start, end;
    CString text; ///< written along a line: to the right, or upwards on a steep one
};

constexpr CSize DrawingSize{120000, 90000};

} // namespace vx
