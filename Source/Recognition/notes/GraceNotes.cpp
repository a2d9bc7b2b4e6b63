// Small notes before a stem. Needs the notes with their accidentals.

#include "Recognition/notes/GraceNotes.h"

#include "ImageEditor/Image.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

namespace {

constexpr int Clearance = 5; // columns between a grace note and what belongs to its main note
// In spaces
constexpr double LeastColumnInk = 1.6, ShortestStem = 1.5, LongestStem = 3.1, HighestNote = 3.5, HighestArea = 8;

/// The box around a short stroke in the darkest column of an area, and around the head at its foot; empty without one.
CRect FindGraceStem(CRect area, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const int space = staff.Space(), headWidth = staff.hollowHeadWidth.Mean();
    for (int x = area.left; x < area.right; ++x)
        if (const Run run = image.ColumnRunAt(x, area.top); run.black && area.Height() < HighestArea * space)
            area.top = run.start;
    thread_local Profile columns;
    image.ColumnProfile(image.Clipped(area), columns);
    if (columns.total < headWidth * headWidth || columns.max < LeastColumnInk * space)
        return {};

    const int x = std::max(area.left, 0) + columns.IndexOfMax({0, columns.Size()});
    Run longest;
    image.ForEachBlackRunOfColumn(x, area.top, area.bottom, [&](const Run& run) {
        if (run.Length() > longest.Length())
            longest = run;
    });
    if (longest.Length() < ShortestStem * space || longest.Length() > LongestStem * space)
        return {};
    CRect box = image.Clipped({x - headWidth / 2, longest.start, x + headWidth / 2, longest.end});
    image.GrowBoxDown(box, box.Width() / 5);
    return box.Height() > HighestNote * space ? CRect() : box;
}

/// By its ink, since every head has the height of its slot.
bool IsSmallHead(const CLocNote& note, const StaveParams& staff)
{
    const CRect& head = note.headRect;
    CRect around = head;
    around.Grow(0, staff.Space() / 4);
    const int lineInk = (note.position % 2 ? 2 : 1) * staff.LineSum() / staff.LineCount();
    const int area = staff.image->BlackCount(around), space = staff.Space();
    if (XP("DBG")) printf("head %d %d w %.2f ink %.2f %d\n", head.left, head.top, double(head.Width()) / staff.filledHeadWidth.Mean(), double(staff.image->BlackCount(head)) / (space * staff.filledHeadWidth.Mean()), area - lineInk);
    return false;
}

bool IsGraceNote(const CRect& box, const CRunLengthImage& page)
{
    const char label = GraceNoteGlyphClassifier().Classify(GlyphImage(page, box));
    return label == '1' || label == '2';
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

bool FindGraceNote(const CLocStem& stem, const StaffLocData& data)
{
    const StaveParams& staff = data.context;
    for (const CLocNote& note : stem.notes)
        if (note.filled && stem.notes.Count() == 1)
            IsSmallHead(note, staff);
    const CRect& main = stem.boundRect;
    const int headWidth = staff.hollowHeadWidth.Mean();
    const StaffSegment lines = staff.LinesAt(main.left - headWidth);
    const CRect box = FindGraceStem({main.left - 3 * headWidth / 2, std::min(main.top, lines.Top()),
                                     main.left - Clearance, std::max(main.bottom, lines.Bottom())},
                                    staff);
    if (box.IsEmpty() || !IsGraceNote(box, *staff.image))
        return false;
    const CRect head(box.left, box.bottom - headWidth / 2, box.right, box.bottom);
    return data.owner.graceNotes.AddGroup(data.staffIndex, box, StaffPositionOf(staff, head));
}

} // namespace vx
