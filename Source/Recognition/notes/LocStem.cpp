/*
 * Turns the place of a head on its staff into a position code, and keeps the heads of a stem
 * together with what is derived from them. Heads go into a fixed list inside the stem, and the
 * Update methods then work out rectangles, direction and dots from it. UpdateDirection and
 * UpdateDots read notesRect, so the note rectangles must be current before either is called.
 */
#include "Recognition/notes/LocStem.h"

#include "Recognition/localisation/LocExc.h"

#include <cmath>
#include <tuple>

namespace vx {

// With five lines, the top one is 136 and the bottom one 128. If they are 80 rows apart, a half
// space is 10 rows, and a centre 20 rows above the top line gives 138.
int StaffPositionOf(const StaveParams& staff, const CRect& rect)
{
    const CPoint centre = rect.Center();
    const StaffSegment lines = staff.LinesAt(centre.x);
    const int topPosition = MiddlePosition + lines.lineCount - 1, bottomPosition = MiddlePosition - lines.lineCount + 1;
    // A single line, or lines without height, would make this divide by zero or yield a zero step,
    // so the staff's own space stands in.
    const double halfSpace =
        lines.lineCount > 1 && lines.Height() > 0 ? lines.Height() / 2.0 / (lines.lineCount - 1) : staff.Space() / 2.0;
    if (centre.y <= lines.Top())
        return topPosition + int(std::lround((lines.Top() - centre.y) / halfSpace));
    if (centre.y >= lines.Bottom())
        return bottomPosition - int(std::lround((centre.y - lines.Bottom()) / halfSpace));
    return topPosition - NearestStaffStep(lines, centre.y);
}

CLocNote CLocNote::In(const NoteSlot& slot, bool filled)
{
    CLocNote note;
    note.headRect = slot.rect;
    note.position = slot.position;
    note.leftOfStem = !slot.rightOfStem;
    note.filled = filled;
    return note;
}

CLocStem CLocStem::At(const CRect& stroke)
{
    CLocStem stem;
    stem.stemRect = stem.boundRect = stroke;
    return stem;
}

int CLocStem::DurationCode(End end) const
{
    // Flags count only where that end has no beams. Full heads with one line to the left and two
    // to the right give 4 + 2 = 6.
    return stemless ? (isBreve ? 1 : 2) : !filledHeads ? 3 : 4 + (ends[end].HasBeams() ? ends[end].LineCount() : flags);
}

CLocNote& CLocStem::NoteAt(int index)
{
    if (index < 0 || index >= notes.Count())
        throw CLocExc_BadNumNote(index);
    return notes[index];
}

bool CLocNote::IsUnisonWith(const CLocNote& other) const
{
    constexpr double SureScore = 0.995;
    return position == other.position && staffShift == other.staffShift && leftOfStem != other.leftOfStem &&
           filled == other.filled && std::min(score, other.score) >= SureScore;
}

void CLocStem::AddNote(const CLocNote& note)
{
    if (!notes.Add(note))
        throw CLocExc_NoEmptyNote();
}

void CLocStem::AddStemlessNote(int position, const CRect& head)
{
    CLocNote note;
    note.headRect = head;
    note.position = position;
    // Comes first because it may throw: a full list then leaves the rest of the stem unchanged.
    AddNote(note);
    valid = stemless = true;
    filledHeads = false;
    UpdateNoteRects();
    stemRect = boundRect = notesRect;
}

// Later heads move down by one index, and the rectangles keep their old extent until
// UpdateBoundRect is called.
void CLocStem::RemoveNoteAt(int index)
{
    CLocNote* note = &NoteAt(index);
    notes.Erase(note, note + 1);
}

void CLocStem::RemoveNotesByFill(bool keepFilled)
{
    notes.RemoveIf([&](const CLocNote& note) { return note.filled != keepFilled; });
    UpdateBoundRect();
}

bool CLocStem::HasPosition(int position) const
{
    return std::any_of(notes.begin(), notes.end(), [&](const CLocNote& note) { return note.position == position; });
}

int CLocStem::FilledNotes() const
{
    return int(std::count_if(notes.begin(), notes.end(), [](const CLocNote& note) { return note.filled; }));
}

int CLocStem::LeftNotes() const
{
    return int(std::count_if(notes.begin(), notes.end(), [](const CLocNote& note) { return note.leftOfStem; }));
}

// An insertion sort by descending rank. Heads at 134 left, 136 and 134 right, in that order, give
// the indices 1, 2, 0.
FixedList<int, CLocStem::MostNotes> CLocStem::OrderedNotes() const
{
    const auto rank = [&](int index) {
        const CLocNote& note = notes[index];
        return std::tuple(-note.staffShift, note.position, !note.leftOfStem);
    };
    FixedList<int, MostNotes> order;
    for (int i = 0; i < notes.Count(); ++i) {
        int* place = std::find_if(order.begin(), order.end(), [&](int other) { return rank(other) < rank(i); });
        order.Add(i);
        std::rotate(place, order.end() - 1, order.end());
    }
    return order;
}

void CLocStem::UpdateNoteRects()
{
    notesRect = notesAccRect = {};
    for (const CLocNote& note : notes) {
        notesRect.UnionWith(note.headRect);
        if (note.HasAccidental())
            notesAccRect.UnionWith(note.accRect);
    }
    notesAccRect.UnionWith(notesRect);
    // This can only widen boundRect; after a removal, UpdateBoundRect has to start it afresh from
    // the stem.
    boundRect.UnionWith(notesAccRect);
}

void CLocStem::UpdateBoundRect()
{
    boundRect = stemRect;
    UpdateNoteRects();
    if (dots > 0)
        boundRect.right = std::max(boundRect.right, dotsRight);
    for (int bit = 0; bit < MarkKinds; ++bit)
        if (marks >> bit & 1)
            boundRect.UnionWith(markRects[bit]);
    if (flags > 0)
        boundRect.UnionWith(flagRect);
}

void CLocStem::UpdateDirection()
{
    // Beams decide first, and upper ones win if both ends have some. Otherwise heads on one side
    // decide: all on the left means up.
    if (HasBeams())
        pointsDown = !ends[Upper].HasBeams();
    else if (LeftNotes() == 0 || RightNotes() == 0)
        pointsDown = LeftNotes() == 0;
    else
        pointsDown = notesRect.top - stemRect.top <= stemRect.bottom - notesRect.bottom;
}

void CLocStem::UpdateDots()
{
    std::array<int, 4> often{};
    for (const CLocNote& note : notes)
        if (note.dots >= 0 && note.dots < int(often.size()))
            ++often[note.dots];
    // A dot is more easily missed than invented: a tie may touch it, and heads a step apart may have to share one.
    dots = int(std::max_element(often.begin() + 1, often.end()) - often.begin());
    // One dotted head among three is enough (2 against 2), but one among four is not (2 against
    // 3).
    if (often[dots] == 0 || 2 * often[dots] < often[0])
        dots = 0;
    if (dots == 0)
        return;
    dotsRight = notesRect.right;
    for (const CLocNote& note : notes)
        if (note.dots == dots)
            dotsRight = std::max(dotsRight, note.dotsRect.right);
    boundRect.right = std::max(boundRect.right, dotsRight);
}

} // namespace vx
