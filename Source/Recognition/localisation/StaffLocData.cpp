/*
 * Keeps the stems of one staff in a bounded table that runs from right to left, and answers where
 * points and boxes lie against its lines. Insertion finds the place by the left edge of the stem
 * and goes through one checked routine, so the order holds as long as callers who give an index
 * themselves respect it. The search for a note merges the table with the extra stems, and the bars
 * are worked out anew from the page's barlines at each call.
 */
#include "Recognition/localisation/StaffLocData.h"

#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <algorithm>

namespace vx {

namespace {

// Both ends count as columns of the staff, hence the 1 added to the width. The height is that of
// the lines at x, so a sloping staff is measured where the box stands.
XYWHRect BandAt(const StaveParams& staff, int x)
{
    const StaffSegment lines = staff.LinesAt(x);
    return {staff.record->xStart, lines.Top(), staff.record->xEnd - staff.record->xStart + 1, lines.Height() + 1};
}

} // namespace

CLocStem& StaffLocData::StemRecordAt(int index)
{
    if (index < 0 || index >= StemCount())
        throw CLocExc_BadNumStem(index);
    return stems[index];
}

// An index equal to the count appends. Inserting may move the stems in memory, so pointers from
// StemOrder or FindNoteAtPosition must not be kept across it.
void StaffLocData::InsertStemAt(int index, const CLocStem& stem)
{
    if (index < 0 || index > StemCount())
        throw CLocExc_BadNumStem(index);
    if (StemCount() == MostStems)
        throw CLocExc_NoEmptyStem();
    stems.insert(stems.begin() + index, stem);
}

int StaffLocData::InsertSharedStem(CLocStem& stem)
{
    const int index = InsertStem(stem);
    // Marked after the insertion, so that a full table leaves the neighbour's stem as it was.
    if (index >= 0)
        stem.shared = stems[index].shared = true;
    return index;
}

int StaffLocData::InsertStem(const CLocStem& stem)
{
    if (StemCount() == MostStems)
        return -1;
    // Strictly left, so an equal stem goes behind those already there: 60 put into 90, 60, 30 gets
    // index 2.
    const auto isLeftOfIt = [&](const CLocStem& other) { return other.stemRect.left < stem.stemRect.left; };
    const int index = int(std::find_if(stems.begin(), stems.end(), isLeftOfIt) - stems.begin());
    InsertStemAt(index, stem);
    return index;
}

void StaffLocData::RemoveStemAt(int index)
{
    // Called for its range check, which throws before anything is erased.
    StemRecordAt(index);
    stems.erase(stems.begin() + index);
}

std::vector<CLocStem*> StaffLocData::StemOrder()
{
    std::vector<CLocStem*> order;
    for (std::vector<CLocStem>* list : {&stems, &extraStems})
        for (CLocStem& stem : *list)
            order.push_back(&stem);
    // Stable, so at equal columns the stems of the table stay before the extra ones.
    std::stable_sort(order.begin(), order.end(), [](auto a, auto b) { return a->stemRect.left > b->stemRect.left; });
    return order;
}

CLocNote* StaffLocData::FindNoteAtPosition(CPoint point)
{
    const int position = StaffPositionOf(context, {point, point}), s = context.Space();
    // The signs of a chord stand side by side.
    const auto isNear = [&](const CLocStem& stem) {
        return stem.notesRect.left <= point.x + 3 * s ||
               std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   return note.HasAccidental() && std::abs(note.accRect.left - point.x) <= s;
               });
    };
    const std::vector<CLocStem*> order = StemOrder();
    // Backwards through the order means from left to right, so the first match is the nearest. The
    // first stem out of reach ends the search.
    for (auto stem = order.rbegin(); stem != order.rend(); ++stem) {
        if ((*stem)->stemRect.left <= point.x)
            continue;
        if (!isNear(**stem))
            break;
        for (CLocNote& note : (*stem)->notes)
            if (note.position == position)
                return &note;
    }
    return nullptr;
}

bool StaffLocData::InStaffBand(const CRect& rect, int margin) const
{
    const StaffSegment lines = context.LinesAt(rect.Center().x);
    return rect.top >= lines.Top() - margin && rect.bottom <= lines.Bottom() + margin;
}

bool StaffLocData::OverlapsStaff(const XYWHRect& box) const
{
    return RectIntersectionArea(box, BandAt(context, box.CentreX())) > 0;
}

int StaffLocData::DistanceToStaff(const XYWHRect& box) const
{
    return VerticalGap(box, BandAt(context, box.CentreX()));
}

std::vector<Span> StaffLocData::Bars() const
{
    const CLocMgrBarline& barlines = owner.barlines;
    // The end of the staff closes the last bar, even without barlines. A staff from 100 to 900
    // with lines at 400 and 650 gives 100–400, 400–650 and 650–900.
    std::vector<int> ends{context.record->xEnd};
    for (int i = 0; i < barlines.GetCount(); ++i)
        if (const auto& line = barlines.BarlineAt(i); line.markerOnly && line.staff == staffIndex)
            ends.push_back(std::clamp(int(line.rect.left), context.record->xStart, context.record->xEnd));
    std::sort(ends.begin(), ends.end()); // While the score is written they stand from the right.
    std::vector<Span> bars;
    for (const int end : ends)
        bars.push_back({bars.empty() ? context.record->xStart : bars.back().end, end});
    return bars;
}

} // namespace vx
