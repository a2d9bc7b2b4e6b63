#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Measure.h"

#include <array>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

namespace vx {

class CVerticalEventChunk;

/// In duration units from the start of the measure.
struct MeasureTime
{
    CMeasure* measure;
    int32_t time;
};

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

    // When music is merged with other music, each event goes to its time and has a place of its own: see MergePlan.

    static constexpr int LeftOut = -1;
    using VoiceMap = std::array<int, 4>; ///< For each voice of the copy, the one that it becomes, or LeftOut.
    struct PlannedEvent
    {
        MeasurePosition place; ///< Without a measure it is not pasted.
        VoiceMap voices;
    };
    /// What stands beside the event goes with it.
    void PlanEvent(const CVerticalEventChunk& source, const PlannedEvent& planned);
    const PlannedEvent* FindPlanned(const CMeasureChunk& source) const; ///< null for one that goes where it stood
    bool IsPlanned(const CMeasure& source) const { return plannedPlaces.count(source.GetId()) > 0; }

    void MapVoices(const CMeasure& source, const VoiceMap& newVoices) { voices[source.GetId()] = newVoices; }
    /// Returns the voices that have come of those for which a spanner counts that begins in this measure of the copy.
    std::vector<int> FindPastedVoices(const CMeasure& source, int voice) const;

    static int32_t GetLengthInTime(const CMeasure& measure); ///< How long its bar lasts for music that runs over it.
    /// Says at which time a copied measure begins. That may be before the target's start or beyond its end.
    void AddTimeAssociation(int32_t sourceMeasureId, MeasureTime start) { times[sourceMeasureId] = start; }
    /// Returns nothing when no time was noted for the measure, or when the staff ends before.
    std::optional<MeasureTime> FindPastedTime(const CMeasure& source, int32_t time) const;

private:
    std::optional<MeasurePosition> FindPlannedPlace(const std::map<int32_t, MeasurePosition>& places,
                                                    int32_t position) const;

    std::unordered_map<int32_t, PlannedEvent> plannedEvents;
    std::unordered_map<int32_t, std::map<int32_t, MeasurePosition>> plannedPlaces; ///< of the events of each measure
    std::unordered_map<int32_t, VoiceMap> voices;
    std::unordered_map<int32_t, MeasureTime> times;
    std::unordered_map<int32_t, CScoreObject*> objects;
    std::unordered_map<int32_t, MeasurePosition> measures;
};

} // namespace vx
