#pragma once

#include "ImageEditor/ToolkitImage.h"
#include "Recognition/staves/StaffMetrics.h"

namespace vx {

/// How the paper of a page is bent, as at the spine of a book. From the top of a page to its bottom that changes
/// evenly, as it does in front of a lens.
struct PageBend
{
    /// What most of its long staves have in common; flat when that hardly matters.
    static PageBend Of(const CRunLengthImage& image, const StaffMetrics& metrics);

    bool IsFlat() const { return atTop.empty(); }

    // By how many rows each column lies too low, in the first row of the page and in its last one
    std::vector<double> atTop, atBottom;
};

/// Moves the pixels of each column up or down, so that the staves become straight.
int Straighten(ToolkitImage& page, const PageBend& bend);

} // namespace vx
