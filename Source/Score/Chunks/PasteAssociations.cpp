#include "Score/Chunks/PasteAssociations.h"

#include "Score/Measure.h"

#include <algorithm>

namespace vx {

std::optional<MeasurePosition> CPasteAssociationsMap::FindPastedPlace(const CMeasure& source, int32_t position) const
{
    const auto found = measures.find(source.GetId());
    if (found == measures.end())
        return std::nullopt;
    MeasurePosition place = found->second;
    // What stood beyond the end of its measure, as at the end of a line, is not carried on for that alone.
    const int32_t overhang = std::max(position - MeasureWidth, 0);
    for (place.position += position - overhang; place.position > MeasureWidth; place.position -= MeasureWidth) {
        place.measure = place.measure->GetNextSystemMeasure();
        if (place.measure == nullptr)
            return std::nullopt;
    }
    place.position += overhang;
    return place;
}

void CPasteAssociationsMap::ClearAssociations()
{
    objects.clear();
    measures.clear();
}

} // namespace vx
