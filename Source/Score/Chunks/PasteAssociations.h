#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

#include <optional>
#include <unordered_map>

namespace vx {

/// Remembers, during one paste, which new object stands for which copied one, so that spanners find their ends.
class CPasteAssociationsMap
{
public:
    /// The first object for an id stays.
    void AddAssociation(int32_t sourceId, CScoreObject& pasted) { objects.try_emplace(sourceId, &pasted); }
    void EraseAssociation(int32_t sourceId) { objects.erase(sourceId); }
    /// Returns null when nothing was pasted for the id, or something of another class.
    template <class Object>
    Object* Find(int32_t sourceId) const
    {
        const auto found = objects.find(sourceId);
        return found == objects.end() ? nullptr : dynamic_cast<Object*>(found->second);
    }

    /// Says where position 0 of a copied measure lands. That may be before the target's start or beyond its end.
    void AddMeasureAssociation(int32_t sourceMeasureId, MeasurePosition start) { measures[sourceMeasureId] = start; }
    /// Returns where a position of a copied measure lands, or nothing when that measure was not pasted or the staff
    /// ends before.
    std::optional<MeasurePosition> FindPastedPlace(const CMeasure& source, int32_t position) const;

    void ClearAssociations();

private:
    std::unordered_map<int32_t, CScoreObject*> objects;
    std::unordered_map<int32_t, MeasurePosition> measures;
};

} // namespace vx
