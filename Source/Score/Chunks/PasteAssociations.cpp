/*
 * Translates places, voices and times of copied measures into those of the pasted music, with the
 * ids of the copied objects as keys. Callers first note where measures or single events go, then
 * ask; the lookups change none of these notes. Places in a measure with planned events follow
 * those events, while other places are counted on from the measure's noted start. Times have a
 * table of their own and run through bar lengths instead of widths.
 */
#include "Score/Chunks/PasteAssociations.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

std::optional<MeasurePosition> CPasteAssociationsMap::FindPastedPlace(const CMeasure& source, int32_t position) const
{
    const auto planned = plannedPlaces.find(source.GetId());
    if (planned != plannedPlaces.end())
        return FindPlannedPlace(planned->second, position);
    const auto found = measures.find(source.GetId());
    if (found == measures.end())
        return std::nullopt;
    MeasurePosition place = found->second;
    // What stood beyond the end of its measure, as at the end of a line, is not carried on for that alone.
    const int32_t overhang = std::max(position - MeasureWidth, 0);
    // With a start at 1/4 of the width and a position at 3/2, the overhang is 1/2; 1/4 + 1 leads
    // into the next measure at 1/4, and the result is 3/4 there. A position of exactly one width
    // stays in its measure.
    for (place.position += position - overhang; place.position > MeasureWidth; place.position -= MeasureWidth) {
        place.measure = place.measure->GetNextSystemMeasure();
        if (place.measure == nullptr)
            return std::nullopt;
    }
    place.position += overhang;
    return place;
}

// AddAssociation keeps the first object for an id, so an entry left from an earlier paste would
// win over the new one.
void CPasteAssociationsMap::ClearAssociations()
{
    objects.clear();
    measures.clear();
    plannedEvents.clear();
    plannedPlaces.clear();
    voices.clear();
    times.clear();
}

void CPasteAssociationsMap::PlanEvent(const CVerticalEventChunk& source, const PlannedEvent& planned)
{
    plannedEvents[source.GetId()] = planned;
    // An event without a measure is entered too, so that what stands nearest to it is dropped with
    // it.
    plannedPlaces[source.GetMeasure()->GetId()][source.GetPosition()] = planned.place;
}

const CPasteAssociationsMap::PlannedEvent* CPasteAssociationsMap::FindPlanned(const CMeasureChunk& source) const
{
    const auto found = plannedEvents.find(source.GetId());
    return found == plannedEvents.end() ? nullptr : &found->second;
}

/// Markers stand right beside their notes, so distances from the nearer event stay, up to half the way to the other.
std::optional<MeasurePosition> CPasteAssociationsMap::FindPlannedPlace(const std::map<int32_t, MeasurePosition>& places,
                                                                       int32_t position) const
{
    const auto next = places.lower_bound(position);
    const auto previous = next == places.begin() ? places.end() : std::prev(next);
    // There must be at least one place, which PlanEvent ensures. A tie goes to the previous event,
    // but a position right on an event belongs to that one.
    const bool followsPrevious = next == places.end() || (previous != places.end() && next->first != position &&
                                                          position - previous->first <= next->first - position);
    const auto& [from, place] = followsPrevious ? *previous : *next;
    if (place.measure == nullptr)
        return std::nullopt;
    int32_t room = followsPrevious ? MeasureWidth - place.position : place.position;
    // If events from 100 and 200 land at 300 and 340, the room is 20, so position 130 becomes 320
    // and not 330.
    if (next != places.end() && previous != places.end() && next->second.measure == previous->second.measure)
        room = std::abs(next->second.position - previous->second.position) / 2;
    return MeasurePosition{place.measure, place.position + std::clamp(position - from, -room, room)};
}

std::vector<int> CPasteAssociationsMap::FindPastedVoices(const CMeasure& source, int voice) const
{
    const auto found = voices.find(source.GetId());
    // Without a map the voice keeps its number, even AllVoices. With one, the result may be empty.
    if (found == voices.end())
        return {voice};
    std::vector<int> pasted;
    for (int copied = 0; copied < int(found->second.size()); ++copied) {
        const bool isMeant = voice == CLongChunkData::AllVoices ? source.HasVoice(copied) : copied == voice;
        if (isMeant && found->second[copied] != LeftOut)
            pasted.push_back(found->second[copied]);
    }
    return pasted;
}

int32_t CPasteAssociationsMap::GetLengthInTime(const CMeasure& measure)
{
    const CSystem& bar = measure.GetSystem();
    return std::max(bar.FollowsMetre() ? measure.GetMeasureLength() : bar.GetContentLength(), 1);
}

std::optional<MeasureTime> CPasteAssociationsMap::FindPastedTime(const CMeasure& source, int32_t time) const
{
    constexpr int32_t Tolerance = 4; // duration units; the lengths in tuplets are rounded down
    const auto found = times.find(source.GetId());
    if (found == times.end())
        return std::nullopt;
    auto [measure, at] = found->second;
    at += time;
    while (at < 0 && measure->GetPrevSystemMeasure() != nullptr) {
        measure = measure->GetPrevSystemMeasure();
        at += GetLengthInTime(*measure);
    }
    // In a bar of 1000, time 997 becomes 0 of the next measure, or nothing if the staff ends
    // there.
    while (measure != nullptr && at >= GetLengthInTime(*measure) - Tolerance) {
        at = std::max(at - GetLengthInTime(*measure), 0);
        measure = measure->GetNextSystemMeasure();
    }
    if (measure == nullptr)
        return std::nullopt;
    return MeasureTime{measure, std::max(at, 0)};
}

} // namespace vx
