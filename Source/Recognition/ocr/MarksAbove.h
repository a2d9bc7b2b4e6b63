#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CImage;

/// What stands above a letter without touching it.
struct MarkAbove
{
    enum Kind
    {
        None,
        Dot,
        TwoDots,
        Acute,
        Grave,
        Circumflex
    };

    Kind kind = None;
    double place = 0; ///< of its middle: 0 at the left edge of the letter, 1 at the right one
};

/// The box is that of the letter alone. In the image ink is set.
MarkAbove FindMarkAbove(const CImage& image, CRect letter);

} // namespace vx
