/*
 * Chooses whether a tie bends below or above its notes. TurnTiesOutside goes through the complete
 * ties of a staff and sets their property Below. A note in a chord follows TieLiesBelow and is
 * then done. A single note turns away from other voices in the measure, or else from guests of
 * another staff, and is at last turned over if heads block its side but not the other one.
 */
#include "Score/Layout/ArcSides.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// The heads of a chord, or one of them, between two note positions.
struct ShownHeads
{
    const CVerticalEventChunk* event;
    int32_t highest;
    int32_t lowest;
};

/// Returns all heads that stand on the staff in the measure, also those that it shows for a neighbour.
std::vector<ShownHeads> CollectShownHeads(const CMeasure& measure)
{
    std::vector<ShownHeads> heads;
    ForEachGuest(measure, [&](const CDurationChunk& guest, Extent extent) {
        // Heights become note positions here, and one step is taken off at both ends. A guest
        // gives a single range, which also covers the gaps between its notes, while the staff's
        // own chords give one entry for each note.
        heads.push_back({guest.GetVerticalEvent(), extent.top / HeightOfStep - 1, extent.bottom / HeightOfStep + 1});
    });
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CStemChunk* stem : event->CollectStems()) {
            if (stem->IsHidden())
                continue;
            for (const auto& note : stem->GetNotes())
                heads.push_back({event, note->GetPosition(), note->GetPosition()});
        }
    }
    return heads;
}

std::pair<int, int32_t> PlaceOf(const CVerticalEventChunk& event)
{
    // Pairs compare by the measure first and by the position only within the same one, so the
    // first note of the next bar comes after the last of this one.
    return {event.GetMeasure()->GetIndex(), event.GetPosition()};
}

/// Returns whether the arc of a tie on this side would run through other heads between its notes.
bool MeetsHeads(const CTieChunkData& tie, bool below)
{
    constexpr int32_t Nearest = 1; // steps from its notes
    constexpr int32_t Farthest = 3;
    const int32_t own = tie.GetStartPosition();
    // For a note at position 10 the arc takes 7 to 9 below, or 11 to 13 above.
    const int32_t top = below ? own - Nearest : own + Farthest;
    const int32_t bottom = below ? own - Farthest : own + Nearest;
    const CVerticalEventChunk& first = *tie.GetStartNote()->GetStem()->GetVerticalEvent();
    const CVerticalEventChunk& last = *tie.GetEndNote()->GetStem()->GetVerticalEvent();
    const auto lieInArc = [&](const ShownHeads& heads) {
        const auto place = PlaceOf(*heads.event);
        // Both comparisons of the place are strict, so the tied notes and whatever sounds together
        // with them do not count.
        return PlaceOf(first) < place && place < PlaceOf(last) && heads.lowest <= top && heads.highest >= bottom;
    };
    // The set holds one measure when the tie does not cross a barline, so that it is not searched
    // twice.
    const std::set<const CMeasure*> measures = {first.GetMeasure(), last.GetMeasure()};
    return std::any_of(measures.begin(), measures.end(), [&](const CMeasure* measure) {
        const std::vector<ShownHeads> heads = CollectShownHeads(*measure);
        return std::any_of(heads.begin(), heads.end(), lieInArc);
    });
}

} // namespace

std::optional<bool> HasGuestsBelow(const CDurationChunk& chord)
{
    std::optional<bool> found;
    ForEachGuest(*chord.GetMeasure(), [&](const CDurationChunk&, Extent extent) {
        // The sums are twice the middle heights, which spares the halving: a guest from 2 to 8
        // lies below a chord from 14 to 20, as 10 is less than 34. With several guests the last
        // one decides.
        found = extent.top + extent.bottom < chord.GetTop() + chord.GetBottom();
    });
    return found;
}

bool HasFreeSideBelow(const CDurationChunk& stem)
{
    // With a stem, the side to which it points is free. Without one the number of the voice
    // decides: odd voices have theirs below, even ones above.
    return stem.GetDurationCode() >= duration::Half ? stem.IsStemDown() : stem.GetVoice() % 2 != 0;
}

bool TieLiesBelow(const CNoteChunk& note)
{
    const CStemChunk& stem = *note.GetStem();
    if (stem.GetNotes().size() == 1 && SharesMeasure(stem))
        return HasFreeSideBelow(stem);
    if (stem.GetVerticalEvent()->CountVoices(true) > 1)
        return stem.IsStemDown();
    // In a chord of three the notes get -2, 0 and 2: the lowest tie bends down, the highest up,
    // and the middle one is left to the rule below. A single note gets 0 too.
    const int twiceAboveMiddle = 2 * stem.IndexOfNote(note) + 1 - static_cast<int>(stem.GetNotes().size());
    if (twiceAboveMiddle != 0)
        return twiceAboveMiddle < 0;
    return stem.GetDurationCode() < duration::Half ? StepOf(note.GetPosition()) < StepOf(NotePositionAt(4))
                                                   : !stem.IsStemDown();
}

void TurnTiesOutside(const CStaff& staff)
{
    if (staff.IsTablature())
        return;
    for (const auto& spanner : staff.GetSpanners()) {
        auto* tie = dynamic_cast<CTieChunkData*>(spanner.get());
        if (tie == nullptr || !tie->IsComplete())
            continue;
        const auto& note = static_cast<const CNoteChunk&>(*tie->GetStartNote());
        const CStemChunk& stem = *note.GetStem();
        // The notes of a chord fix the side, so heads in the way are not looked for here.
        if (stem.GetNotes().size() != 1) {
            tie->SetProperty(CTieChunkData::Below, TieLiesBelow(note));
            continue;
        }
        // Where neither case applies, the tie keeps the side that it had until the test for heads
        // below.
        if (SharesMeasure(stem))
            tie->SetProperty(CTieChunkData::Below, HasFreeSideBelow(stem));
        else if (const std::optional<bool> guestsBelow = HasGuestsBelow(stem))
            tie->SetProperty(CTieChunkData::Below, !*guestsBelow);
        // When both sides meet heads, turning would gain nothing, and the tie stays.
        if (MeetsHeads(*tie, tie->IsBelow()) && !MeetsHeads(*tie, !tie->IsBelow()))
            tie->SetProperty(CTieChunkData::Below, !tie->IsBelow());
    }
}

} // namespace vx
