// Horizontal values are quarters of a head's width from the event, as in VoicePlacement.cpp.

#include "Score/Chunks/Notes/GuestPlacement.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

constexpr int StemWidth = 1;
constexpr int WholeHeadQuarters = 6;
constexpr int AccidentalGap = 1;

// Lower codes are longer values, so a chord longer than a half note gets the wide head, one and a
// half ordinary widths.
int HeadWidthOf(const CStemChunk& chord)
{
    return chord.GetDurationCode() < duration::Half ? WholeHeadQuarters : HeadQuarters;
}

/// A chord with those of its notes that stand on a staff.
struct Standing
{
    CStemChunk* chord;
    std::vector<CNoteChunk*> notes;

    // Holds plain pointers to notes that the chord owns. A chord with no note on that staff gives
    // an empty list, which touches nothing.
    Standing(CStemChunk& chord, int32_t staffFlag) : chord(&chord)
    {
        for (const auto& note : chord.GetNotes()) {
            if (StaffFlagOf(note->GetPosition()) == staffFlag)
                notes.push_back(note.get());
        }
    }
};

/// Two heads at one height may be one, when both chords could have it.
bool Touch(const Standing& guest, int shift, const Standing& other)
{
    for (const CNoteChunk* note : guest.notes) {
        for (const CNoteChunk* head : other.notes) {
            const int32_t distance = std::abs(StepOf(note->GetPosition()) - StepOf(head->GetPosition()));
            const int x = note->GetColumn() + shift;
            // A head covers its column up to, but without, column plus width: a wide one at 0
            // overlaps a head at 5, but not one at 6.
            const bool overlap =
                x < head->GetColumn() + HeadWidthOf(*other.chord) && head->GetColumn() < x + HeadWidthOf(*guest.chord);
            const bool isShared =
                distance == 0 && x == head->GetColumn() && guest.chord->CanShareHeadWith(*other.chord);
            if (distance <= 1 && overlap && !isShared)
                return true;
        }
    }
    return false;
}

/// Behind its heads, its flag and a stem on their right.
int FindEnd(const CStemChunk& chord)
{
    // Only an upward stem stands to the right of the head, and values longer than a half note have
    // none.
    const bool endsWithStem = chord.GetDurationCode() >= duration::Half && !chord.IsStemDown();
    return chord.GetHeadOffset() + HeadWidthOf(chord) - HeadQuarters + (endsWithStem ? StemWidth : 0);
}

// Tries growing shifts until the guest touches none of the others. Each hit adds at least 1, so
// the loop ends at the latest when the guest is right of them all.
void ShiftBehind(const std::vector<Standing>& others, const Standing& guest)
{
    int shift = 0;
    for (auto other = others.begin(); other != others.end();) {
        if (Touch(guest, shift, *other)) {
            // The end counts from the event, but this shift is added to the one that the guest has
            // already. An end of 5 and a present shift of 2 give 3, so 5 in all.
            shift = std::max(shift + 1, FindEnd(*other->chord) - guest.chord->GetShift());
            other = others.begin(); // It may lie on another one now.
        }
        else {
            ++other;
        }
    }
    guest.chord->SetShift(guest.chord->GetShift() + shift);
}

/// Those of one chord keep their columns.
void MoveAccidentals(const std::vector<Standing>& others, const Standing& guest)
{
    int distance = 0;
    for (const CNoteChunk* note : guest.notes) {
        const CNoteChunk::AccidentalExtents own = note->GetAccidentalExtents();
        for (const Standing& other : others) {
            for (const CNoteChunk* head : other.notes) {
                const CNoteChunk::AccidentalExtents sign = head->GetAccidentalExtents();
                const int32_t steps = StepOf(note->GetPosition()) - StepOf(head->GetPosition());
                // The steps say how far the guest's note is above the other. If each sign reaches
                // 3 steps both ways, they meet at 5 steps apart, but not at 6.
                const bool meet = own.width != 0 && sign.width != 0 && steps < own.below + sign.above &&
                                  -steps < own.above + sign.below;
                // The pair that needs most decides for the whole chord. With both signs at -2 and
                // the other 3 wide, the distance is 4, which takes the guest's to -6.
                if (meet)
                    distance = std::max(distance,
                                        note->GetAccidentalX() + AccidentalGap + sign.width - head->GetAccidentalX());
            }
        }
    }
    for (CNoteChunk* note : guest.notes)
        note->SetAccidentalX(note->GetAccidentalX() - distance);
}

void PlaceGuestsOn(int32_t staffFlag, CVerticalEventChunk& event)
{
    std::vector<Standing> others;
    const CMeasure* host = event.GetMeasureForStaff(staffFlag);
    const CVerticalEventChunk* besides = host->FindVerticalEventAtTime(event.GetTime(), true);
    if (host != event.GetMeasure() && besides != nullptr && !besides->IsGrace()) {
        for (CStemChunk* chord : besides->CollectStems()) {
            if (!chord->IsHidden())
                others.emplace_back(*chord, PositionOnOwnStaff);
        }
    }
    for (CStemChunk* chord : event.CollectStems()) {
        const Standing guest(*chord, staffFlag);
        // A chord that is only partly on this staff keeps its place, and later guests do not avoid
        // it either.
        if (chord->IsHidden() || guest.notes.size() < chord->GetNotes().size())
            continue;
        ShiftBehind(others, guest);
        MoveAccidentals(others, guest);
        // The next chords of the event must give way to this one as well.
        others.push_back(guest);
    }
}

} // namespace

void PlaceGuests(const CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures()) {
        if (measure == nullptr || !measure->HasNotesElsewhere())
            continue;
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const auto chords = event->CollectStems();
            if (event->IsGrace() || std::all_of(chords.begin(), chords.end(),
                                                [](const CStemChunk* chord) { return chord->IsAllOnOwnStaff(); }))
                continue;
            // This has to come first, as the passes below add to the shifts and accidental places
            // that they find.
            event->PlaceVoices();
            PlaceGuestsOn(PositionOnStaffAbove, *event);
            PlaceGuestsOn(PositionOnStaffBelow, *event);
        }
    }
}

} // namespace vx
