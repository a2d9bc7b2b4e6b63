#pragma once

namespace vx {

class CRunLengthImage;
struct StaffTable;
struct ToolkitImage;

/// Returns whether the staves begin with clefs only when the page is turned round. That takes a few hundredths of a
/// second. The page must be bilevel, with square pixels; a clear bit is ink.
bool LiesUpsideDown(const ToolkitImage& page);
/// A quick question to ask before, of a page whose staves are known: whether most of them begin without a clef.
bool MayLieUpsideDown(const CRunLengthImage& page, const StaffTable& staves);

} // namespace vx
