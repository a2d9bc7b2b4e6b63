// Small notes before a stem. Needs the notes with their accidentals.

#include "Recognition/notes/GraceNotes.h"

#include "Framework/Threads/SharedWork.h"
#include "ImageEditor/Image.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/CueNotes.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/page/RegionFill.h"

#include <climits>
#include <cmath>

namespace vx {

namespace {

constexpr int QuarterCode = 4, EighthCode = 5; // as of CLocStem::DurationCode
constexpr int Clearance = 5;                   // columns between a grace note and what belongs to its main note
constexpr double SmallHeadInk = 0.72;          // of that of a usual head
constexpr double FullHeadInk = 0.82;           // between the two, the shape of the whole note decides
constexpr double SmallOnLineInk = 0.87;        // with a line through it; only if it has the shape, too
// In spaces
constexpr double NarrowestSmallHead = 0.45, LowestSmallHead = 0.4, HighestSmallHead = 0.85, LongestInHead = 1.8;
constexpr double WidestSmallHead = 0.8, WidestTinyHead = 0.6; // of a usual one
constexpr double LeastSmallHeadInk = 0.7;                     // of the box
constexpr double NarrowestStep = 0.5, WidestStep = 2.5, LongestBeamedStem = 4.8;
constexpr double FlattestSlash = 0.6, SteepestSlash = 1.5; // rise by column
constexpr int LeastBeamPercent = 85;
constexpr double SlashBeforeStem = 0.25, SlashBehindStem = 0.45; // at least
constexpr double HeadUnderSlash = 0.8;                           // from the lower end of the stem
constexpr double HighestFlag = 1.5, LeastInkOfFlag = 0.3;        // in three columns
constexpr double ThinnestBeam = 0.25;                            // a line of the staff is thinner
constexpr double WidestGapToNote = 0.7, HighestStepToNote = 1.5;
constexpr double ShortestStem = 1.5, LongestStem = 3.1, HighestNote = 3.5, HighestArea = 8;

Run LongestRunOfColumn(const CRunLengthImage& image, int x, const CRect& area)
{
    Run longest;
    image.ForEachBlackRunOfColumn(x, area.top, area.bottom, [&](const Run& run) {
        if (run.Length() > longest.Length())
            longest = run;
    });
    return longest;
}

struct Stroke
{
    int x = 0;
    Run run;
};

Stroke FindLongestStroke(const CRunLengthImage& image, const CRect& area)
{
    Stroke longest;
    for (int x = area.left; x < area.right; ++x)
        if (const Run run = LongestRunOfColumn(image, x, area); run.Length() > longest.run.Length())
            longest = {x, run};
    return longest;
}

/// Whether a stroke that rises to the right crosses the stem of a small note above its head. Staff lines lead from the
/// left to the stem as well, but what joins them to the flag has nothing beside them there.
bool HasSlash(const CRect& note, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const double space = staff.Space();
    const Stroke stem = FindLongestStroke(image, note);
    const int before = std::max(int(SlashBeforeStem * space), 2), behind = int(SlashBehindStem * space);
    const auto isCrossedAt = [&](int y, double slope) {
        bool leavesLine = false;
        for (int dx = -before; dx <= behind; ++dx) {
            const Run row = image.RowRunAt(stem.x + dx, int(std::lround(y - slope * dx)));
            if (!row.black)
                return false;
            leavesLine |= dx < -1 && row.Length() < space;
        }
        return leavesLine;
    };
    for (int y = stem.run.start; y < stem.run.end - HeadUnderSlash * space; ++y)
        for (double slope = FlattestSlash; slope <= SteepestSlash; slope += 0.1)
            if (isCrossedAt(y, slope))
                return true;
    return false;
}

/// Whether a flag or a beam hangs on the upper part of the stem.
bool HasFlag(const CRect& note, const StaveParams& staff)
{
    const int space = staff.Space();
    int x = note.left; // of the stem, which alone begins at the top of the box
    const auto isStem = [&](const Run& run) { return run.black && run.Length() >= ShortestStem * space; };
    while (x < note.right && !isStem(staff.image->ColumnRunAt(x, note.top + 1)))
        ++x;
    const int bottom = note.top + int(HighestFlag * space);
    int inkOfFlag = 0;
    for (const int column : {x + space / 4, x + space / 2, x + 3 * space / 4})
        for (int y = note.top; y < bottom; ++y)
            if (const Run row = staff.image->RowRunAt(column, y); row.black && row.Length() < space)
                ++inkOfFlag;
    const CRect rows(0, note.top - space / 4, 0, bottom);
    const int thickness = std::max(LongestRunOfColumn(*staff.image, x - space / 2, rows).Length(),
                                   LongestRunOfColumn(*staff.image, x + space / 2, rows).Length());
    return inkOfFlag >= LeastInkOfFlag * space || thickness >= ThinnestBeam * space;
}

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
    for (int column = area.left; column < area.right; ++column)
        if (LongestRunOfColumn(image, column, area).Length() > LongestStem * space)
            area.left = column + Clearance;

    const Stroke stem = FindLongestStroke(image, area);
    if (stem.run.Length() < ShortestStem * space)
        return {};
    CRect box = image.Clipped(
        {std::max(stem.x - headWidth / 2, area.left), stem.run.start, stem.x + headWidth / 2, stem.run.end});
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

/// A small filled head left of the lower end of a stroke; empty without one.
CRect FindSmallHead(const CRect& stroke, const StaveParams& staff)
{
    const int space = staff.Space(), longest = int(LongestInHead * space);
    const int lineHeight = staff.LineSum() / std::max(staff.LineCount(), 1) + 1;
    const auto inkAt = [&](int y) { // 0 on paper and on staff lines
        const Run run = staff.image->RowRunAt(stroke.left - 1, y);
        return run.black && stroke.left - run.start <= longest ? stroke.left - run.start : 0;
    };
    const int top = stroke.bottom - space, bottom = stroke.bottom + space / 3;
    const double usual = staff.filledHeadWidth.Mean();
    int widest = 0, widerRows = 0;
    for (int y = top; y < bottom; ++y)
        if (const int width = inkAt(y); width > WidestSmallHead * usual)
            ++widerRows;
        else
            widest = std::max(widest, width);
    // A ledger line may go through it. Then only a tiny one is surely no full head.
    if (widest < NarrowestSmallHead * space || widerRows > lineHeight ||
        (widerRows > 0 && widest > WidestTinyHead * usual))
        return {};

    const auto isInHead = [&](int y) { return 2 * inkAt(y) >= widest && inkAt(y) <= widest; };
    int middle = top;
    while (middle < bottom && inkAt(middle) != widest)
        ++middle;
    const auto extent = [&](int dy) {
        int end = middle, gap = 0;
        for (int y = middle + dy; gap <= lineHeight && std::abs(y - middle) <= space; y += dy)
            if (isInHead(y))
                end = y, gap = 0;
            else
                ++gap;
        return end;
    };
    const CRect head(stroke.left - widest, extent(-1), stroke.left, extent(1) + 1);
    const bool isHead = head.Height() >= LowestSmallHead * space && head.Height() <= HighestSmallHead * space &&
                        staff.image->BlackCount(head) >= LeastSmallHeadInk * head.Width() * head.Height();
    return isHead ? head : CRect();
}

/// Whether a box begins so close behind a stem that there is no room for a head: then its stroke is the tip of the
/// flag.
bool HangsFromStem(const CRect& box, const CRect& stem, const StaveParams& staff)
{
    return box.top >= stem.top && box.bottom <= stem.bottom && box.left >= stem.left &&
           2 * (box.left - stem.right) < staff.hollowHeadWidth.Mean();
}

struct SmallNote
{
    CRect stroke, head;
};

/// Whether a beam joins the upper ends of two strokes.
bool AreBeamed(const CRect& left, const CRect& right, const StaveParams& staff)
{
    const int space = staff.Space(), width = right.left - left.right;
    if (width < NarrowestStep * space || width > WidestStep * space || std::abs(left.top - right.top) > space)
        return false;
    int joined = 0;
    for (int x = left.right; x < right.left; ++x) {
        const int y = left.top + (right.top - left.top) * (x - left.right) / width;
        joined += staff.image->BlackCount(CRect(x, y - space / 6, x + 1, y + space / 3)) >= std::max(space / 8, 2);
    }
    return 100 * joined >= LeastBeamPercent * width;
}

/// All strokes with a small head, also those that have been taken for the stems of full notes.
std::vector<SmallNote> FindSmallNotes(const StaffLocData& staff)
{
    const int space = staff.context.Space();
    const auto isOfAccidental = [&](const CRect& head) {
        CRect signature = head;
        return staff.owner.keySignatures.HasIntersecting(signature) ||
               std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
                   return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                       return note.HasAccidental() && RectsOverlap(note.accRect, head);
                   });
               });
    };
    std::vector<SmallNote> small;
    for (const XYWHRect& candidate : staff.candidateRects)
        if (const CRect stroke = RectFromXYWH(candidate);
            stroke.Height() >= ShortestStem * space && stroke.Height() <= LongestBeamedStem * space)
            if (const CRect head = FindSmallHead(stroke, staff.context); !head.IsEmpty() && !isOfAccidental(head))
                small.push_back({stroke, head});
    return small;
}

/// Those under a beam.
std::vector<SmallNote> BeamedOnes(const std::vector<SmallNote>& small, const StaffLocData& staff)
{
    std::vector<SmallNote> beamed;
    for (const SmallNote& note : small) {
        const auto isNeighbour = [&](const SmallNote& other) {
            return AreBeamed(note.stroke, other.stroke, staff.context) ||
                   AreBeamed(other.stroke, note.stroke, staff.context);
        };
        if (std::any_of(small.begin(), small.end(), isNeighbour))
            beamed.push_back(note);
    }
    return beamed;
}

/// Whether it is a small quarter: without a flag, close before a note that is higher or lower.
bool LeadsToNote(const SmallNote& note, const StaffLocData& staff)
{
    const int space = staff.context.Space();
    const auto isTaken = [&](const CLocStem& stem) {
        return !stem.notes.IsEmpty() && (RectsOverlap(stem.notesRect, note.head) ||
                                         RectsOverlap(stem.stemRect, BoundsOf(note.head, note.stroke)));
    };
    const auto isNext = [&](const CLocStem& stem) {
        const int gap = stem.notesRect.left - note.stroke.right;
        return !stem.notes.IsEmpty() && gap >= 0 && gap <= WidestGapToNote * space &&
               std::abs(stem.notesRect.Center().y - note.head.Center().y) <= HighestStepToNote * space;
    };
    return note.stroke.Height() <= HighestNote * space && !HasFlag(BoundsOf(note.head, note.stroke), staff.context) &&
           std::none_of(staff.stems.begin(), staff.stems.end(), isTaken) &&
           std::any_of(staff.stems.begin(), staff.stems.end(), isNext);
}

/// The median ink of the player's own filled heads, or that of others where most of them are grace notes; 0 without
/// any.
int UsualHeadInk(const StaffLocData& staff, const CueBars& cues)
{
    std::vector<int> inks;
    for (const CLocStem& stem : staff.stems)
        for (const CLocNote& note : stem.notes)
            if (note.filled && !cues.HasOnlySmallHeads(staff, stem.stemRect.left))
                inks.push_back(staff.owner.Image().BlackCount(note.headRect));
    std::sort(inks.begin(), inks.end());
    const int median = inks.empty() ? 0 : inks[inks.size() / 2], full = int(cues.FullInk(staff));
    return median > 0 && median < FullHeadInk * full ? full : median;
}

void FindGraceNotesOfStaff(StaffLocData& staff, const CueBars& cues)
{
    CLocMgrSet& set = staff.owner;
    const int usualInk = UsualHeadInk(staff, cues), space = staff.context.Space();
    const auto isSmall = [&](const CLocStem& stem, double ink = SmallHeadInk) {
        return stem.notes.Count() == 1 && stem.filledHeads && !stem.pointsDown &&
               stem.stemRect.Height() <= HighestNote * space && set.Image().BlackCount(stem.notesRect) < ink * usualInk;
    };
    // The networks take many a small head for a hollow one.
    const auto isFullSize = [&](const CLocStem& stem) {
        return !isSmall(stem, FullHeadInk) && (stem.filledHeads || stem.notes.Count() > 1);
    };

    const std::vector<SmallNote> smallNotes = FindSmallNotes(staff);
    for (const SmallNote& note : BeamedOnes(smallNotes, staff)) {
        if (cues.Hold(staff, note.stroke.left))
            continue;
        const auto isHere = [&](const CLocStem& stem) { return MostlyOverlaps(stem.stemRect, note.stroke); };
        const auto taken = std::find_if(staff.stems.begin(), staff.stems.end(), isHere);
        // Runs of them are played before the beat.
        set.graceNotes.AddGroup(staff.staffIndex, BoundsOf(note.stroke, note.head),
                                PositionOfHead(note.head, staff.context), false);
        if (taken != staff.stems.end())
            set.RemoveStemRecord(staff.staffIndex, int(taken - staff.stems.begin()));
    }

    for (const SmallNote& note : smallNotes)
        if (LeadsToNote(note, staff))
            if (auto* quarter = set.graceNotes.AddGroup(staff.staffIndex, BoundsOf(note.stroke, note.head),
                                                        PositionOfHead(note.head, staff.context), true))
                quarter->isQuarter = true;

    const auto hasSmallShape = [&](const CLocStem& stem) {
        return std::any_of(smallNotes.begin(), smallNotes.end(),
                           [&](const SmallNote& note) { return MostlyOverlaps(stem.stemRect, note.stroke); });
    };
    // Those that have been taken for notes, such as the ones under a beam
    for (int index = staff.StemCount() - 1; index > 0; --index)
        if (const CLocStem& stem = staff.stems[index];
            (isSmall(stem) || (isSmall(stem, SmallOnLineInk) && hasSmallShape(stem))) &&
            (stem.HasBeams() || stem.flags > 0) && !cues.Hold(staff, stem.stemRect.left)) {
            CRect box = stem.stemRect;
            box.UnionWith(stem.notesRect);
            const bool isQuarter = !HasFlag(box, staff.context);
            const bool isLong = isQuarter || (!stem.HasBeams() && !HasSlash(box, staff.context));
            if (auto* note = set.graceNotes.AddGroup(staff.staffIndex, box, stem.notes[0].position, isLong))
                note->isQuarter = isQuarter;
            set.RemoveStemRecord(staff.staffIndex, index);
        }

    std::vector<CRect> small =
        ShareResults(staff.StemCount(), [&](int index) { return FindGraceNote(staff.stems[index], staff.context); });
    for (int index = 0; index < staff.StemCount(); ++index) {
        const CRect box = small[index];
        const auto isItsFlag = [&](const CLocStem& stem) {
            return stem.flags > 0 && (2 * RectIntersectionArea(stem.flagRect, box) > box.Width() * box.Height() ||
                                      HangsFromStem(box, stem.stemRect, staff.context));
        };
        if (std::any_of(staff.stems.begin(), staff.stems.end(), isItsFlag))
            continue;
        const auto isThere = [&](const CLocStem& stem) {
            return RectsOverlap(stem.stemRect, box) || MostlyOverlaps(stem.notesRect, box);
        };
        const auto taken = std::find_if(staff.stems.begin() + index + 1, staff.stems.end(), isThere);
        if (CRect known = box; box.IsEmpty() || set.trash.HasIntersecting(known) || cues.Hold(staff, box.left) ||
                               (taken != staff.stems.end() && isFullSize(*taken)))
            continue;
        const CRect head(box.left, box.bottom - staff.context.hollowHeadWidth.Mean() / 2, box.right, box.bottom);
        const bool isQuarter = !HasFlag(box, staff.context);
        if (auto* note = set.graceNotes.AddGroup(staff.staffIndex, box, PositionOfHead(head, staff.context),
                                                 isQuarter || !HasSlash(box, staff.context)))
            note->isQuarter = isQuarter;
        if (taken != staff.stems.end()) {
            small.erase(small.begin() + (taken - staff.stems.begin()));
            set.RemoveStemRecord(staff.staffIndex, int(taken - staff.stems.begin()));
        }
    }
}

} // namespace

CLocMgrGraceNotes::Record* CLocMgrGraceNotes::AddGroup(int staff, const CRect& rect, int position, bool isLong)
{
    if (std::any_of(records.begin(), records.end(),
                    [&](const auto& other) { return MostlyOverlaps(other->rect, rect); }))
        return nullptr;
    Record& note = Append<Record>(staff, rect, position);
    note.isLong = isLong;
    return &note;
}

void CLocMgrGraceNotes::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const Record& note = NoteAt(index);
    builder.AddGraceNote(cursor, note.rect, note.value, note.isLong, note.isQuarter ? QuarterCode : EighthCode);
}

void CLocMgrSet::RemoveGraceNoteHeads()
{
    const CueBars cues(*this);
    for (const auto& staff : staffData)
        FindGraceNotesOfStaff(*staff, cues);
}

} // namespace vx
