#pragma once

namespace vx {

struct ToolkitImage;

/// Returns whether the staves begin with clefs only when the page is turned round. That takes a few hundredths of a
/// second. The page must be bilevel, with square pixels; a clear bit is ink.
bool LiesUpsideDown(const ToolkitImage& page);

} // namespace vx
