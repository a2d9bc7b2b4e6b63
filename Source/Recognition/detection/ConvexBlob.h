#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <optional>

namespace vx {

/// What a dot may measure, in pixels.
struct BlobLimits
{
    int least = 0;       ///< width and height
    int most = 0;        ///< the same; a longer run is a line that the blob touches
    int rightMargin = 0; ///< if above 0, the blob ends so far before the right edge of the search
};

/// The first solid, round or oval blob in a box, from the top down and from the left.
std::optional<Rect16> FindConvexBlob(const CRunLengthImage& image, const Rect16& box, const BlobLimits& limits);

} // namespace vx
