#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

class CLocMgrSet;

/// Whether the network sees a dot in the square of that side, a staff height, around the middle of a rectangle.
bool IsDotAt(const CLocMgrSet& set, const XYWHRect& rect, int side);

/// Unlike the start of a tie, the tail of a flag or the bowl of a flat, a dot has white all round it, but for a line.
bool StandsFree(const XYWHRect& dot, const StaveParams& staff);

/// The dot nearest to the middle row of a window that overlaps none of the rectangles to avoid; all 0 when there is
/// none. Behind a head it may be larger, lie at a staff line, and stick out of the window at the right. The network is
/// asked only about blobs that are not plainly solid and free.
XYWHRect FindDotInWindow(const CLocMgrSet& set, const StaveParams& staff, XYWHRect window,
                         const XYWHRect* avoid = nullptr, int avoidCount = 0, bool isBehindHead = false);

/// The first dot on a row behind a head, up to the next upright stroke or large glyph; empty when the network is sure
/// of none. It need not stand free.
CRect FindDotByNetwork(const CLocMgrSet& set, const StaveParams& staff, CPoint behindHead);

} // namespace vx
