#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <optional>

namespace vx {

class CLocMgrSet;

/// One staff of a page as the finders of long symbols measure by it. It owns nothing, and is made where it is needed.
struct StaffGauge
{
    StaffGauge(const CLocMgrSet& set, int index);

    int TopAt(int x) const { return params.LinesAt(x).OuterTop(); }
    int BottomAt(int x) const { return params.LinesAt(x).OuterBottom(); }
    bool Holds(CPoint point) const; ///< between its outer lines, or on one of them
    bool IsOnLine(CPoint point) const;
    /// The row of the line that lies within a span of a column, or that should lie there and has joined it; -1 when
    /// the span is clear of the lines.
    int TouchesStaffLine(Interval span, int x) const;

    /// Right above or below one: such a dot may be the end of a slur or a tie that the line has cut off.
    bool IsBesideLine(const CRect& dot) const;

    std::optional<StaffGauge> Neighbour(int direction, int x) const; ///< above (-1) or below (+1)
    /// The staff of a symbol that stands above (-1) or below (+1) its notes. In a gap it is the staff on the side of
    /// the notes, unless the other one is four times as near.
    int StaffForSymbol(int side, CPoint point) const;

    const CLocMgrSet& set;
    const CRunLengthImage& image;
    const StaveParams& params;
    const int index;

    // In pixels
    const int space;
    const int height;
    const int noteWidth;      ///< of a hollow head
    const int beam;           ///< the thickness of a beam line
    const int lineSum;        ///< the thickness of all lines together
    const int line;           ///< and of one
    const int thickestStroke; ///< a column of a slur or a tie has less ink than this
};

} // namespace vx
