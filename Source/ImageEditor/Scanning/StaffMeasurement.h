#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// A quick look at a scan, to straighten it and to choose its resolution. The page is bilevel with set bits for paper,
// as CGear holds it.

constexpr int LeastScanResolution = 150; // dots per inch
constexpr int MostScanResolution = 600;

/// Returns by how many degrees the page must be turned clockwise for its staves to be level; 0 when that cannot be
/// told. The spacing is the distance from one staff line to the next, in pixels; 0 when the page has no lines.
double MeasureStaffLines(const ToolkitImage& page, int& spacing);

/// The resolution at which staff lines with this spacing would lie as far apart as recognition likes best. It is the
/// page's own when they nearly do, or when there is no spacing.
int SuggestScanResolution(const ToolkitImage& page, int spacing);

} // namespace vx
