/*
 * Turns the notes and rests of one moment into boxes, and finds from the boxes of two moments how
 * near the second may stand. The constructor first adds heads, rests, accidentals, stems and frets
 * voice by voice, then dots and the arpeggio, which take their heights from the body boxes, and at
 * last the range of staves. Widths count from where the event stands. The other methods only read
 * the boxes.
 */
#include "Score/Layout/EventOutline.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

// In widths of a head
constexpr double LeastGap = 0.33;
constexpr double GapAtRest = 0.53;   // before it, and behind it to an accidental
constexpr double MostOverHead = 0.5; // An accidental above or below a head leaves the left half of it free.
constexpr double RoomOfDot = 0.67;

constexpr int32_t FarthestBeam = 60; // steps: a stem may have any length up to its beam

/// Its place between the staves, and with it the direction of the stems, is chosen later.
bool CrossesStaves(const CBeamChunkData* beam)
{
    // Without a beam the answer is false; one stem with a note on another staff makes the whole
    // beam count as crossing.
    return beam != nullptr && std::any_of(beam->GetStems().begin(), beam->GetStems().end(),
                                          [](const CDurationChunk* stem) { return !stem->IsAllOnOwnStaff(); });
}

constexpr double InHeads(int32_t quarters) { return static_cast<double>(quarters) / HeadQuarters; }

} // namespace

EventOutline::EventOutline(const CVerticalEventChunk& event, bool isExact)
    : isExact(isExact), ownStaff(event.GetMeasure()->GetStaff().GetIndex())
{
    int32_t dots = 0;
    for (const CDurationChunk* chunk : event.CollectVoices()) {
        if (chunk->IsHidden()) {
            if (chunk->HasBeam() && chunk->tag == tags::Stem) // A beam shows the stems of hidden notes, too.
                AddStem(static_cast<const CStemChunk&>(*chunk));
            continue;
        }
        dots = std::max(dots, chunk->GetDots());
        // Stays true only while no visible voice holds notes: one chord beside a rest makes the
        // event a chord.
        isRest &= !chunk->HoldsNotes();
        if (chunk->tag == tags::Stem)
            AddChord(static_cast<const CStemChunk&>(*chunk));
        else
            Add(Body, InHeads(chunk->GetShift()), InHeads(chunk->GetHeadOffset()), chunk->GetBottom() / HeightOfStep,
                chunk->GetTop() / HeightOfStep);
        // Such a chord has got a body box in the branch above, too.
        if (chunk->tag == tags::TabulatureStem)
            AddFrets(static_cast<const CTabulatureStemChunk&>(*chunk));
    }
    if (dots > 0)
        AddDots(event, dots);
    if (event.GetArpeggio() != nullptr && !event.GetArpeggio()->IsHidden())
        AddArpeggio(*event.GetArpeggio());
    firstStaff = lastStaff = boxes.empty() ? ownStaff : boxes.front().staff;
    for (const Box& box : boxes) {
        firstStaff = std::min(firstStaff, box.staff);
        lastStaff = std::max(lastStaff, box.staff);
    }
}

// The staff is taken from the lower end alone, and both ends lose their staff flag. A shape that
// runs from one staff into another has to be added in pieces, as AddStem does.
void EventOutline::Add(Part part, double left, double right, int32_t bottomPosition, int32_t topPosition)
{
    const int32_t flag = StaffFlagOf(bottomPosition);
    const int staff = ownStaff + (flag == PositionOnStaffAbove ? -1 : flag == PositionOnStaffBelow ? 1 : 0);
    boxes.push_back({part, staff, left, right, StepOf(bottomPosition), StepOf(topPosition)});
}

void EventOutline::AddChord(const CStemChunk& chord)
{
    constexpr double ExcessOfFlat = 0.25;
    for (const auto& note : chord.GetNotes()) {
        const int32_t position = note->GetPosition();
        const double left = InHeads(note->GetColumn());
        // A head at position p fills p - 1 to p + 1, so an accidental that begins at p + 1 touches
        // it without meeting it.
        Add(Body, left, left + 1, position - 1, position + 1);
        if (isExact)
            AddLedgerLines(position, left + 1);
        const CNoteChunk::AccidentalExtents accidental = note->GetAccidentalExtents();
        const bool isFlat =
            note->GetAccidental() == CNoteChunk::Flat || note->GetAccidental() == CNoteChunk::DoubleFlat;
        if (accidental.width > 0)
            Add(Sign, InHeads(note->GetAccidentalX() - accidental.width) - (isExact && isFlat ? ExcessOfFlat : 0),
                InHeads(note->GetAccidentalX()), position - accidental.below, position + accidental.above);
    }
    if (chord.GetDurationCode() >= duration::Half)
        AddStem(chord);
}

/// They stand in the middle of their moment.
void EventOutline::AddFrets(const CTabulatureStemChunk& chord)
{
    constexpr double WidthOfDigit = 2.0 / 3;
    for (const auto& note : chord.GetNotes()) {
        // Fret 5 reaches from -1/3 to 1/3, fret 12 from -2/3 to 2/3.
        const double half = WidthOfDigit * (note->GetFret() < 10 ? 1 : 2) / 2;
        Add(Fret, -half, half, note->GetPosition() - 1, note->GetPosition() + 1);
    }
}

/// Only the part that the head does not cover.
void EventOutline::AddLedgerLines(int32_t position, double right)
{
    constexpr double Excess = 0.1;
    constexpr int32_t LowestAbove = ReferenceStep + 10, HighestBelow = ReferenceStep - 2;
    const int32_t flag = StaffFlagOf(position), step = StepOf(position);
    // A head at ReferenceStep + 12 gets a box from ReferenceStep + 9 to ReferenceStep + 13. The
    // flag is put back because Add finds the staff by it.
    if (step >= LowestAbove)
        Add(LedgerLines, right, right + Excess, flag + LowestAbove - 1, flag + step + 1);
    else if (step <= HighestBelow)
        Add(LedgerLines, right, right + Excess, flag + step - 1, flag + HighestBelow + 1);
}

void EventOutline::AddStem(const CStemChunk& chord)
{
    const double x = InHeads(chord.GetShift() + (chord.HasLeftColumn() ? HeadQuarters : 0));
    const bool hasBeam = chord.HasBeam();
    const bool maySwing = hasBeam && CrossesStaves(chord.GetBeam());
    const bool isPlain = hasBeam && !maySwing; // Its stem counts as very long, so the beam need not say how long it is.
    // With stems up, a beamed chord with notes from 3 to 7 reaches from 3 to 67. Under a beam that
    // crosses staves, both ends move out by 60.
    int32_t bottom = isPlain ? chord.GetBottomNotePosition() : chord.GetBottom() / HeightOfStep;
    int32_t top = isPlain ? chord.GetTopNotePosition() : chord.GetTop() / HeightOfStep;
    bottom -= hasBeam && (chord.IsStemDown() || maySwing) ? FarthestBeam : 0;
    top += hasBeam && (!chord.IsStemDown() || maySwing) ? FarthestBeam : 0;
    if (StaffFlagOf(bottom) == StaffFlagOf(top)) {
        Add(Sign, x, x, bottom, top);
    }
    else {
        // The ends lie on different staves, but a box has only one. So each end gets its own box,
        // which reaches FarthestBeam towards the other.
        Add(Sign, x, x, bottom, bottom + FarthestBeam);
        Add(Sign, x, x, top - FarthestBeam, top);
    }
    if (chord.ShowsFlag())
        Add(Sign, x, x + 1, chord.GetFlagBottom() / HeightOfStep + 1, chord.GetFlagTop() / HeightOfStep);
}

/// They stand behind all heads and flags.
void EventOutline::AddDots(const CVerticalEventChunk& event, int32_t dots)
{
    const double from = InHeads(event.GetRightExtent());
    // The count is taken first because the loop appends to the list that it walks through, and
    // each box is copied because appending may move the storage.
    const int count = boxes.size();
    for (int i = 0; i < count; ++i) {
        const Box box = boxes[i];
        if (box.part == Body)
            boxes.push_back({Sign, box.staff, from, from + LeastGap + dots * RoomOfDot, box.bottom, box.top});
    }
}

/// One that goes on to the next staff also passes all that stands between the two.
void EventOutline::AddArpeggio(const CArpeggioChunk& arpeggio)
{
    const int32_t extent = arpeggio.GetChainLeftExtent();
    // The limits start crossed, so an event without a body on its own staff fails the test below
    // and gets no box.
    int32_t bottom = INT32_MAX, top = INT32_MIN;
    for (const Box& box : boxes) {
        if (box.part != Body || box.staff != ownStaff)
            continue;
        bottom = std::min(bottom, box.bottom);
        top = std::max(top, box.top);
    }
    if (bottom <= top)
        boxes.push_back({Sign, ownStaff, InHeads(-extent - CArpeggioChunk::Width), InHeads(-extent),
                         bottom - (arpeggio.GetLower() == nullptr ? 0 : FarthestBeam),
                         top + (arpeggio.GetUpper() == nullptr ? 0 : FarthestBeam)});
}

double EventOutline::GetRight() const
{
    // Starting at 0 keeps signs left of the moment from pulling the result in. A lone head gives
    // 1.33, a hidden event 0.33.
    double right = 0;
    for (const Box& box : boxes)
        right = std::max(right, box.right);
    return right + LeastGap;
}

bool EventOutline::Meet(const Box& box, const Box& other)
{
    return box.staff == other.staff && box.bottom < other.top && other.bottom < box.top;
}

double EventOutline::FindDistanceTo(const EventOutline& next) const
{
    if (lastStaff < next.firstStaff || next.lastStaff < firstStaff)
        return 0;
    double distance = 0;
    for (const Box& box : boxes) {
        for (const Box& other : next.boxes) {
            const bool meet = Meet(box, other);
            if (box.part == Fret || other.part == Fret) {
                // Fret 12 before fret 5 on the same string needs 0.67 + 0.33 + 0.33 = 1.33.
                if (box.part == other.part && meet)
                    distance = std::max(distance, box.right + LeastGap - other.left);
                continue;
            }
            // Ledger lines of the next event do not count; those of this one count only against
            // signs that begin left of the next moment.
            const bool isBeforeHead = other.part == Sign && other.left < 0;
            if (other.part == LedgerLines || (box.part == LedgerLines && !isBeforeHead))
                continue;
            // Two bodies keep apart at any height, measured to the next moment itself: 1.33 behind
            // a plain head, 1.53 when a rest follows a chord. For an accidental that begins 1.2
            // before the next moment, a head needs 1 - 0.5 + 1.2 = 1.7 when their heights differ,
            // and 1 + 0.33 + 1.2 = 2.53 when they meet.
            if (box.part == Body && other.part == Body)
                distance = std::max(distance, box.right + (next.isRest && !isRest ? GapAtRest : LeastGap));
            else if (box.part == Body && !meet)
                distance = std::max(distance, box.right - MostOverHead - other.left);
            else if (meet)
                distance = std::max(distance, box.right + (isRest ? GapAtRest : LeastGap) - other.left);
        }
    }
    return distance;
}

} // namespace vx
