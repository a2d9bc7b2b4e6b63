#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

class CLocMgrSet;

/// Whether the network sees a dot in the square of that side, a staff height, around the middle of a rectangle.
bool IsDotAt(const CLocMgrSet& set, const XYWHRect& rect, int side);

/// The dot nearest to the middle row of a window that overlaps none of the rectangles to avoid; all 0 when there is
/// none. The network is asked only about blobs that are not plainly solid and free.
XYWHRect FindDotInWindow(const CLocMgrSet& set, const StaveParams& staff, XYWHRect window,
                         const XYWHRect* avoid = nullptr, int avoidCount = 0);

/// The first dot on a row behind a head, up to the next upright stroke or large glyph; empty when the network is sure
/// of none. It need not stand free.
CRect FindDotByNetwork(const CLocMgrSet& set, const StaveParams& staff, CPoint behindHead);

} // namespace vx
