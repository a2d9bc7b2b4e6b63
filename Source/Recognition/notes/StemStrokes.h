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

/// Whether several cross a stem whose head hasn't been found.
bool HasTremoloStrokes(const CRect& stem, const StaveParams& staff);

/// Whether what looks like a head is a stroke of a tremolo, or two of them with paper between: a head lies on one side
/// of its stem, a stroke on both, where it reaches less far. So do parts of beams, therefore stems with beams keep all.
bool IsStrokeAcrossStem(const CLocNote& head, const CLocStem& stem, const StaveParams& staff);

} // namespace vx
