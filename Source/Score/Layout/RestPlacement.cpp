#include "Score/Layout/RestPlacement.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlursBetweenStaves.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

/// Returns whether the other chunk stands above or below where the rest begins, or spans that with its beam.
bool StandsAtRest(const CDurationChunk& other, const CDurationChunk& rest)
{
    const int32_t start = rest.GetStartTime();
    return other.GetStartTime() == start || (other.HasBeam() && other.GetStartTime() < start);
}

/// The same for notes of the neighbouring staff. A rest for the whole bar stands in its middle, whenever it begins.
bool StandsAtLoneRest(const CDurationChunk& guest, const CDurationChunk& rest)
{
    constexpr int32_t Near = MeasureWidth / 8;
    const bool isForBar =
        rest.GetDurationCode() <= duration::Whole && rest.GetMeasure()->CollectVerticalEvents().size() == 1;
    return isForBar ? std::abs(guest.GetVerticalEvent()->GetPosition() - MeasureWidth / 2) <= Near
                    : StandsAtRest(guest, rest);
}

bool IsLikeRest(const CDurationChunk& other, const CDurationChunk& rest)
{
    return other.GetStartTime() == rest.GetStartTime() && other.GetDurationCode() == rest.GetDurationCode() &&
           other.GetDots() == rest.GetDots();
}

/// What the other voices show while a rest lasts, as note positions.
struct OtherVoices
{
    int32_t highest = 0;
    int32_t lowest = INT32_MAX;
    bool haveRests = false;

    bool ShowNothing() const { return lowest == INT32_MAX; }
    void Include(Extent extent)
    {
        highest = std::max(highest, extent.top / HeightOfStep);
        lowest = std::min(lowest, extent.bottom / HeightOfStep);
    }
};

/// Returns what a chord takes of its own staff that has notes on another one, too: all on that side.
Extent ExtentOnOwnStaff(const CDurationChunk& chord)
{
    constexpr int32_t Highest = HeightAt(20), Lowest = HeightAt(-12);
    const int32_t top = chord.GetTopNotePosition(), bottom = chord.GetBottomNotePosition();
    return {StaffFlagOf(top) == PositionOnOwnStaff ? (top + 1) * HeightOfStep : Highest,
            StaffFlagOf(bottom) == PositionOnOwnStaff ? (bottom - 1) * HeightOfStep : Lowest};
}

/// With the room of the slurs that begin or end there.
Extent ExtentAtRest(const CDurationChunk& chord, const SymbolSides& sides)
{
    constexpr int32_t RoomOfSlur = Steps(2);
    if (!chord.IsAllOnOwnStaff())
        return ExtentOnOwnStaff(chord);
    Extent extent = {chord.GetTop(), chord.GetBottom()};
    for (const CLongChunkData* spanner : chord.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const CVerticalEventChunk& event = *chord.GetVerticalEvent();
        if (slur.IsHidden() || !(slur.IsStartStemEvent(event) || slur.IsEndStemEvent(event)))
            continue;
        if (SlurLiesBelow(slur, sides))
            extent.bottom = chord.GetBottom() - RoomOfSlur;
        else
            extent.top = chord.GetTop() + RoomOfSlur;
    }
    return extent;
}

/// A slur that passes over a guest leaves it far behind; one that begins or ends there has its room at the head.
Extent WithPassingSlurs(const CDurationChunk& guest, Extent extent, const SymbolSides& sides)
{
    const CVerticalEventChunk& event = *guest.GetVerticalEvent();
    const std::vector<CLongChunkData*> slurs = guest.GetSpanners(tags::Slur);
    const bool isPassed = std::any_of(slurs.begin(), slurs.end(), [&](const CLongChunkData* spanner) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        return !slur.IsStartStemEvent(event) && !slur.IsEndStemEvent(event);
    });
    return isPassed ? WithSlursBetweenStaves(guest, extent, sides) : extent;
}

/// What does not stand at the rest only takes its half of the staff.
OtherVoices FindOtherVoices(const CDurationChunk& rest, const std::vector<CVerticalEventChunk*>& events,
                            const SymbolSides& sides)
{
    OtherVoices found;
    const auto overlaps = [&](const CDurationChunk& other) {
        return other.GetStartTime() < rest.GetStartTime() + rest.GetLength(true) &&
               rest.GetStartTime() < other.GetStartTime() + other.GetLength(true);
    };
    ForEachGuest(*rest.GetMeasure(), [&](const CDurationChunk& guest, Extent extent) {
        if (!overlaps(guest) || !StandsAtLoneRest(guest, rest))
            return;
        const int32_t endOfStem = guest.IsStemDown() ? guest.GetBottom() : guest.GetTop();
        if (guest.HasBeam() && StaffFlagOf(endOfStem / HeightOfStep) != StaffFlagOf(guest.GetTopNotePosition()))
            extent.Unite(guest.IsStemDown() ? Extent{extent.bottom, HeightAt(-12)} : Extent{HeightAt(20), extent.top});
        found.Include(WithPassingSlurs(guest, extent, sides));
    });
    for (const CVerticalEventChunk* event : events) {
        for (const CDurationChunk* other : event->CollectVoices()) {
            if (!overlaps(*other) || other->GetVoice() == rest.GetVoice() || other->IsHidden() ||
                other->IsAllOnStaffAbove() || other->IsAllOnStaffBelow())
                continue;
            const bool goesSameWay = other->tag == tags::Rest && other->GetVoice() % 2 == rest.GetVoice() % 2;
            if (goesSameWay && IsLikeRest(*other, rest)) // The two are seen as one.
                continue;
            if (goesSameWay && StandsAtRest(*other, rest) && other->GetVoice() < rest.GetVoice()) {
                found.Include({other->GetTop(), other->GetBottom()});
                continue;
            }
            // Stems count as well: under the beam of another voice there is no room.
            const bool hasNotesHere = other->tag != tags::Rest && StandsAtRest(*other, rest);
            const Extent taken = hasNotesHere ? ExtentAtRest(*other, sides) : Extent{HeightAt(2), HeightAt(6)};
            found.Include(taken);
            found.haveRests |= other->tag == tags::Rest;
        }
    }
    return found;
}

/// Returns whether the notes of a voice lie above those that sound in the others meanwhile, or below; the first voice
/// and the third count as upper ones where that isn't clear.
bool IsUpperVoice(int voice, const std::vector<CVerticalEventChunk*>& events)
{
    std::vector<const CDurationChunk*> own;
    std::vector<const CDurationChunk*> others;
    for (const CVerticalEventChunk* event : events) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (chunk->HoldsNotes() && !chunk->IsHidden() && chunk->IsAllOnOwnStaff() && chunk->GetGraceKind() == 0)
                (chunk->GetVoice() == voice ? own : others).push_back(chunk);
        }
    }
    bool isAbove = false;
    bool isBelow = false;
    for (const CDurationChunk* chord : own) {
        for (const CDurationChunk* other : others) {
            if (chord->GetStartTime() >= other->GetStartTime() + other->GetLength(true) ||
                other->GetStartTime() >= chord->GetStartTime() + chord->GetLength(true))
                continue;
            isAbove |= chord->GetTopNotePosition() > other->GetTopNotePosition();
            isBelow |= chord->GetBottomNotePosition() < other->GetBottomNotePosition();
        }
    }
    return isAbove != isBelow ? isAbove : voice % 2 == 0;
}

/// Rests of upper voices go up, those of the others down, by whole spaces. One that would end up far from the staff
/// goes to the other side, when that is nearer and has no rest yet. Where its voice has the staff for itself, but for
/// notes of the next one, it leaves the middle only when it must.
int32_t FindPositionOfRest(const CDurationChunk& rest, const OtherVoices& others,
                           const std::vector<CVerticalEventChunk*>& events)
{
    constexpr int32_t Middle = NotePositionAt(4);
    constexpr int32_t Far = 6;                                                  // steps more than on the other side
    const int32_t clearance = rest.GetDurationCode() <= duration::Half ? 3 : 5; // steps from its middle
    const int32_t above = std::max(NotePositionAt(6), (others.highest + clearance + 1) & ~1);
    const int32_t below = std::min(NotePositionAt(2), (others.lowest - clearance) & ~1);
    const int32_t fartherBelow = (Middle - below) - (above - Middle);
    if (rest.GetMeasure()->CountUsedVoices() < 2) {
        const bool hasRoom = others.highest + clearance <= Middle || others.lowest - clearance >= Middle;
        return hasRoom ? Middle : fartherBelow > 0 ? above : below;
    }
    const bool goesUp = IsUpperVoice(rest.GetVoice(), events);
    const bool isFar = (goesUp ? -fartherBelow : fartherBelow) > Far;
    return goesUp != (isFar && !others.haveRests) ? above : below;
}

std::vector<CRestChunk*> FindVisibleRests(const std::vector<CVerticalEventChunk*>& events)
{
    std::vector<CRestChunk*> rests;
    for (const CVerticalEventChunk* event : events) {
        for (CDurationChunk* chunk : event->CollectVoices()) {
            if (chunk->tag == tags::Rest && !chunk->IsHidden())
                rests.push_back(static_cast<CRestChunk*>(chunk));
        }
    }
    return rests;
}

bool LiesOnNotes(const CRestChunk& rest)
{
    const std::vector<CStemChunk*> chords = rest.GetVerticalEvent()->CollectStems();
    return std::any_of(chords.begin(), chords.end(), [&](const CStemChunk* chord) {
        return !chord->IsHidden() && rest.GetBottom() < chord->GetTop() + HeightOfStep &&
               rest.GetTop() > chord->GetBottom() - HeightOfStep;
    });
}

} // namespace

void PlaceRests(const CMeasure& measure, const SymbolSides& sides)
{
    if (!HasGuests(measure) && measure.CountUsedVoices() < 2)
        return;
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    for (CRestChunk* rest : FindVisibleRests(events)) {
        const OtherVoices others = FindOtherVoices(*rest, events, sides);
        if (!others.ShowNothing())
            rest->SetPitch(FindPositionOfRest(*rest, others, events));
    }
}

void MoveRestsOffNotes(CEditTransaction& transaction, const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    for (CRestChunk* rest : FindVisibleRests(events)) {
        if (LiesOnNotes(*rest))
            rest->SetRestPositionWithUndo(transaction,
                                          FindPositionOfRest(*rest, FindOtherVoices(*rest, events, {}), events));
    }
}

} // namespace vx
