#pragma once

#include "Recognition/lines/ArcheInfo.h"

#include <vector>

namespace vx {

/// The middle line of a thin stroke that runs across the page, straight or gently bent.
struct ThinStroke
{
    struct Point
    {
        int x = 0;
        double y = 0;
    };

    int Width() const { return points.back().x - points.front().x + 1; }
    ArcSegment Chord() const; ///< from its left end to its right one
    /// How far it leaves its chord, at right angles: above 0 downwards.
    double Bulge() const;
    /// How far it sags back from the tightest band around its bulge. An arc bends only one way, and has next to none.
    double Dent() const;
    bool Passes(CPoint point, int tolerance) const;

    std::vector<Point> points; ///< from left to right; none in the columns where something else hides it
    int covered = 0;           ///< the columns in which it runs through something thick, or is broken
    int thickness = 0;         ///< that most of its columns have, at right angles
};

/// Every such stroke that is more than half a space wide and has a part in the region, other than the staff lines. Each
/// is followed from column to column to its ends, also through staff lines, stems and barlines.
std::vector<ThinStroke> FindThinStrokes(const StaffGauge& staff, const CRect& region);

} // namespace vx
