#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

/// Two notes that are played in turns: whole notes or quarters with strokes between them that touch neither.
struct LooseTremolo
{
    const CLocStem* first = nullptr;
    const CLocStem* second = nullptr;
    int strokes = 0;
    CRect rect; ///< of the strokes
};

std::vector<LooseTremolo> FindLooseTremolos(const CRunLengthImage& image, const StaffLocData& staff);

} // namespace vx
