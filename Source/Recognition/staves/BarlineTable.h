#pragma once

#include "Recognition/page/RectGeometry.h"

#include <vector>

namespace vx {

/// The bits that say what a stroke across a staff is.
namespace StrokeKind {
enum : int
{
    None = 0,  ///< no barline
    Short = 1, ///< it does not span the staff
    Thin = 2,
    Thick = 4,
    Opening = 8,       ///< the line at the start of the staff
    DotsBefore = 0x10, ///< those of a repeat sign
    DotsAfter = 0x20,
    Dotted = 0x40, ///< made of dots or dashes
};
}

/// One stroke across a staff or across the gap between two; after the typing, one whole barline.
struct BarlineEntry
{
    int x0 = 0;
    int y0 = 0;
    int x1 = 0; ///< the column after its last
    int y1 = 0;
    int kind = StrokeKind::None;

    int Width() const { return x1 - x0; }
    Rect16 Rect() const { return {x0, y0, x1, y1}; }
    bool Is(int bit) const { return (kind & bit) != 0; }
};

constexpr int MostBarlinesInRow = 149;

/// The strokes of one staff from left to right. After the typing the first one opens the staff, and all rows of a
/// system have their entries at the same indices.
using BarlineRow = std::vector<BarlineEntry>;

/// A row for each staff of the staff table.
using BarlineTable = std::vector<BarlineRow>;

/// What a barline looks like. The score knows the styles by the same numbers, and hides a dotted barline until the part
/// is finished.
enum class BarlineStyle
{
    Dotted,
    Single = 1,
    Double,
    Final,
    StartRepeat,
    EndRepeat,
    EndAndStartRepeat,
};

} // namespace vx
