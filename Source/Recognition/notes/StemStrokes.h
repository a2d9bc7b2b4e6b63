#pragma once

#include "Recognition/notes/LocStem.h"

namespace vx {

/// The strokes of a tremolo, across the stem of its only chord; above or below a whole note, where its stem would be.
struct StemStrokes
{
    int count = 0;
    CRect rect;
};
StemStrokes FindStemStrokes(const CRunLengthImage& image, const StaveParams& staff, const CLocStem& stem);

} // namespace vx
