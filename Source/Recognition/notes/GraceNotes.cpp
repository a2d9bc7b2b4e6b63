// Small notes before a stem. Needs the notes with their accidentals.

#include "Recognition/notes/GraceNotes.h"

#include "ImageEditor/Image.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/page/RegionFill.h"

#include <climits>

namespace vx {

namespace {

constexpr int Clearance = 5;          // columns between a grace note and what belongs to its main note
constexpr double SmallHeadInk = 0.72; // of that of a usual head
constexpr double FullHeadInk = 0.82;  // between the two, the shape of the whole note decides
// In spaces
constexpr double ShortestStem = 1.5, LongestStem = 3.1, HighestNote = 3.5, HighestArea = 8;

/// The box around a short stroke in the darkest column of an area, and around the head at its foot; empty without one.
CRect FindGraceStem(CRect area, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const int space = staff.Space(), headWidth = staff.hollowHeadWidth.Mean();
    for (int x = area.left; x < area.right; ++x)
        if (const Run run = image.ColumnRunAt(x, area.top); run.black && area.Height() < HighestArea * space)
            area.top = run.start;
    area = image.Clipped(area);
    if (image.BlackCount(area) < headWidth * headWidth)
        return {};

    // What stands before a barline or the stem of another note has nothing to do with this one.
    const auto longestRun = [&](int x) {
        Run longest;
        image.ForEachBlackRunOfColumn(x, area.top, area.bottom, [&](const Run& run) {
            if (run.Length() > longest.Length())
                longest = run;
        });
        return longest;
    };
    for (int column = area.left; column < area.right; ++column)
        if (longestRun(column).Length() > LongestStem * space)
            area.left = column + Clearance;

    Run longest;
    int x = 0;
    for (int column = area.left; column < area.right; ++column)
        if (const Run run = longestRun(column); run.Length() > longest.Length())
            longest = run, x = column;
    if (longest.Length() < ShortestStem * space)
        return {};
    CRect box = image.Clipped({std::max(x - headWidth / 2, area.left), longest.start, x + headWidth / 2, longest.end});
    image.GrowBoxDown(box, box.Width() / 5);
    return box.Height() > HighestNote * space ? CRect() : box;
}

bool IsGraceNote(const CRect& box, const CRunLengthImage& page)
{
    const char label = GraceNoteGlyphClassifier().Classify(GlyphImage(page, box));
    return label == '1' || label == '2';
}

/// The box of a small note left of a stem; empty without one.
CRect FindGraceNote(const CLocStem& stem, const StaveParams& staff)
{
    const CRect& main = stem.boundRect;
    const int headWidth = staff.hollowHeadWidth.Mean();
    const StaffSegment lines = staff.LinesAt(main.left - headWidth);
    const CRect box = FindGraceStem({main.left - 2 * headWidth, std::min(main.top, lines.Top()), main.left - Clearance,
                                     std::max(main.bottom, lines.Bottom())},
                                    staff);
    return !box.IsEmpty() && IsGraceNote(box, *staff.image) ? box : CRect();
}

/// By the ledger lines, which may lie further apart than those of the staff.
int PositionOfHead(const CRect& head, const StaveParams& staff)
{
    const StaffSegment own = staff.LinesAt(head.Center().x);
    const int y = head.Center().y, space = staff.Space();
    int position = StaffPositionOf(staff, head);
    if (y > own.Top() - space / 2 && y < own.Bottom() + space / 2)
        return position;
    const LinesBeside lines =
        FindLinesBeside({head.left, head.top - space, head.Center().x, head.bottom + space}, own, staff);
    int nearest = INT_MAX;
    const auto consider = [&](int row, int positionThere) {
        if (std::abs(row - y) < nearest)
            nearest = std::abs(row - y), position = positionThere;
    };
    for (int i = 0; i < lines.rows.Count(); ++i) {
        consider(lines.rows[i], lines.topPosition - 2 * i);
        if (i > 0)
            consider((lines.rows[i - 1] + lines.rows[i]) / 2, lines.topPosition - 2 * i + 1);
    }
    return position;
}

/// The median ink of the filled heads; 0 without any.
int UsualHeadInk(const StaffLocData& staff)
{
    std::vector<int> inks;
    for (const CLocStem& stem : staff.stems)
        for (const CLocNote& note : stem.notes)
            if (note.filled)
                inks.push_back(staff.owner.Image().BlackCount(note.headRect));
    std::sort(inks.begin(), inks.end());
    return inks.empty() ? 0 : inks[inks.size() / 2];
}

void FindGraceNotesOfStaff(StaffLocData& staff)
{
    CLocMgrSet& set = staff.owner;
    const int usualInk = UsualHeadInk(staff), space = staff.context.Space();
    const auto isSmall = [&](const CLocStem& stem, double ink = SmallHeadInk) {
        return stem.notes.Count() == 1 && stem.filledHeads && !stem.pointsDown &&
               stem.stemRect.Height() <= HighestNote * space && set.Image().BlackCount(stem.notesRect) < ink * usualInk;
    };
    // The networks take many a small head for a hollow one.
    const auto isFullSize = [&](const CLocStem& stem) {
        return !isSmall(stem, FullHeadInk) && (stem.filledHeads || stem.notes.Count() > 1);
    };

    // Those that have been taken for notes, such as the ones under a beam
    for (int index = staff.StemCount() - 1; index > 0; --index)
        if (const CLocStem& stem = staff.stems[index]; isSmall(stem) && (stem.HasBeams() || stem.flags > 0)) {
            CRect box = stem.stemRect;
            box.UnionWith(stem.notesRect);
            set.graceNotes.AddGroup(staff.staffIndex, box, stem.notes[0].position);
            set.RemoveStemRecord(staff.staffIndex, index);
        }

    for (int index = 0; index < staff.StemCount(); ++index) {
        const CRect box = FindGraceNote(staff.stems[index], staff.context);
        const auto isThere = [&](const CLocStem& stem) {
            return RectsOverlap(stem.stemRect, box) || MostlyOverlaps(stem.notesRect, box);
        };
        const auto taken = std::find_if(staff.stems.begin() + index + 1, staff.stems.end(), isThere);
        if (CRect known = box;
            box.IsEmpty() || set.trash.HasIntersecting(known) || (taken != staff.stems.end() && isFullSize(*taken)))
            continue;
        const CRect head(box.left, box.bottom - staff.context.hollowHeadWidth.Mean() / 2, box.right, box.bottom);
        set.graceNotes.AddGroup(staff.staffIndex, box, PositionOfHead(head, staff.context));
        if (taken != staff.stems.end())
            set.RemoveStemRecord(staff.staffIndex, int(taken - staff.stems.begin()));
    }
}

} // namespace

bool CLocMgrGraceNotes::AddGroup(int staff, const CRect& rect, int position)
{
    if (std::any_of(records.begin(), records.end(),
                    [&](const auto& other) { return MostlyOverlaps(other->rect, rect); }))
        return false;
    Add(staff, rect, position);
    return true;
}

void CLocMgrGraceNotes::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddGraceNote(cursor, GetAt(index).rect, GetAt(index).value);
}

void CLocMgrSet::RemoveGraceNoteHeads()
{
    for (const auto& staff : staffData)
        FindGraceNotesOfStaff(*staff);
}

} // namespace vx
