#pragma once

#include "Recognition/page/RunLengthImage.h"

namespace vx {

/// The thickness and the distance of the lines that a page has most of, in pixels; 0 for a page without any.
struct StaffMetrics
{
    static StaffMetrics Of(const CRunLengthImage& image);

    /// Whether a black run of a column may be a bare line.
    bool IsThin(const Run& run) const { return run.black && run.Length() <= thickness + std::max(2, thickness / 2); }

    int thickness = 0;
    int spacing = 0;
    bool areLinesDotted = false; ///< The scan was too light for them: only short pieces are left.
};

/// The page's skew as in the StaffTable, from its bare lines alone. On a page that lies so far askew that its staves
/// cannot be found, that is the only way to straighten it.
int MeasureSkewOfLines(const CRunLengthImage& image, const StaffMetrics& metrics);

/// The page with the holes closed that lie between thin pieces of ink. Only staves are looked for on it.
CRunLengthImage MendDottedLines(const CRunLengthImage& image, const StaffMetrics& metrics);

} // namespace vx
