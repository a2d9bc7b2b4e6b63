// Finds small notes by their heads, and what hangs on them. Needs the notes with their accidentals.

#include "Recognition/notes/SmallNotes.h"

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/signatures/AccidentalSpotter.h"

#include <climits>
#include <cmath>

namespace vx {

namespace {

constexpr double LeastCertainty = -0.5, CertainUpperHead = 0.8, CertainLowHead = 0.5;
// In spaces
constexpr double ShortestStem = 1.3, LongestStem = 4.8, ShortestStemOfChord = 3, LongestStemOfChord = 9;
constexpr double WidestStem = 0.25, HighestAccidental = 3.2;
constexpr double ShortestPiece = 0.25, TallestFinger = 1.4;
constexpr double SameStem = 0.85;      // of its longest column
constexpr double LongestEnd = 0.85;    // of a stem below its head: the stroke of an accidental goes on further
constexpr double MostInkBehind = 0.25; // a stem, beside its head
// Of beams
constexpr double NarrowestStep = 0.5, WidestStep = 6, SteepestStep = 1.5;
constexpr double FarthestBeam = 0.4, BeamDistance = 0.5;
constexpr double TwoBeams = 0.75; // at least, when they run into each other
constexpr int LeastBeamPercent = 85, MostBeams = 5;
// Of flags
constexpr double HighestFlag = 1.5, LeastInkOfFlag = 0.3; // in three columns
constexpr double ThinnestPiece = 0.25;                    // a line of the staff is thinner
constexpr double FlagMiddles[] = {1.1, 1.5, 1.9, 2.3};    // full spaces from the free end
constexpr float SureMargin = 0.8F, SureOfSeveral = 1.7F;  // the latter of two windows together
constexpr double SmallestSize = 0.5, LargestSize = 0.85;  // of a full one
constexpr double SmallerAccidental = 0.9;                 // of the size of its head
constexpr double LargestFlag = 0.72, SmallerFlag = 0.85;  // of a full one, and of the size of its head
// Of slashes
constexpr double FlattestSlash = 0.6, SteepestSlash = 1.5;      // rise by column
constexpr double SlashBeforeStem = 0.35, SlashBehindStem = 0.6; // at least, of the height of the head
constexpr double HeadUnderSlash = 0.95;                         // from the lower end of the stem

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

/// A stroke that is too wide has taken in the flags: the stem is where its columns are longest.
CRect StemIn(const CRect& stroke, const StaveParams& staff)
{
    if (stroke.Width() <= WidestStem * staff.Space())
        return stroke;
    const CRunLengthImage& image = *staff.image;
    const CRect around(stroke.left - int(WidestStem * staff.Space()), stroke.top, stroke.right, stroke.bottom);
    const Stroke longest = FindLongestStroke(image, around);
    const auto isOfStem = [&](int x) {
        return LongestRunOfColumn(image, x, around).Length() >= SameStem * longest.run.Length();
    };
    CRect stem(longest.x, longest.run.start, longest.x + 1, longest.run.end);
    while (stem.left > around.left && isOfStem(stem.left - 1))
        --stem.left;
    while (stem.right < around.right && isOfStem(stem.right))
        ++stem.right;
    return stem;
}

/// Whether the ink there is a finger above the stem, which stands alone and reaches to its left, too.
bool IsFingerAbove(const CRect& stem, CPoint ink, const StaveParams& staff)
{
    const int highest = int(TallestFinger * staff.Space());
    CRect box(ink.x, ink.y, ink.x, ink.y); // right and bottom belong to it
    for (CRect before; box != before;)
        if (before = box; !staff.image->GrowBoxLimited(box, highest))
            return false;
    return box.left < stem.left - 1 && 2 * box.Width() >= staff.Space();
}

CRect WithoutFinger(CRect stem, const StaveParams& staff)
{
    const auto isPaper = [&](int y) {
        const Run run = staff.image->RowRunAt(stem.Center().x, y);
        return !run.black && run.start < stem.left && run.end > stem.right;
    };
    const int lowest = std::min(stem.bottom, stem.top + int(TallestFinger * staff.Space()));
    for (int y = stem.top + 1; y < lowest; ++y)
        if (isPaper(y) && !isPaper(y - 1) && IsFingerAbove(stem, {stem.Center().x, y - 1}, staff)) {
            while (y < lowest && isPaper(y))
                ++y;
            stem.top = y;
            break;
        }
    return stem;
}

/// On a page that was turned, a thin stem steps over into the next column, or is lost there for a few rows. The search
/// for strokes has only a piece of it then.
CRect WholeStem(CRect stem, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const int shortest = std::max(int(ShortestPiece * staff.Space()), 2), widest = int(WidestStem * staff.Space()) + 1;
    const auto pieceBeyond = [&](int direction) {
        for (int gap = 0; gap <= sizes::WidestGapInStem * staff.Space(); ++gap) {
            const int y = direction < 0 ? stem.top - 1 - gap : stem.bottom + gap;
            for (int x = stem.left - 1; x <= stem.right; ++x) {
                const Run run = image.ColumnRunAt(x, y);
                const int end = direction < 0 ? run.start : run.end;
                const bool isThin = image.RowRunAt(x, y).Length() <= widest &&
                                    image.RowRunAt(x, y + direction * shortest / 2).Length() <= widest;
                const bool isStem = isThin || (direction < 0 && gap == 0); // which leads into a beam
                if (run.black && std::abs(end - y) >= shortest && isStem &&
                    !(direction < 0 && gap > 0 && IsFingerAbove(stem, {x, y}, staff)))
                    return CRect(x, std::min(y, end), x + 1, std::max(y, end));
            }
        }
        return CRect();
    };
    for (const int direction : {-1, 1})
        for (CRect piece;
             !(piece = pieceBeyond(direction)).IsEmpty() && stem.Height() < LongestStemOfChord * staff.Space();)
            stem.UnionWith(piece);
    return stem;
}

/// Notes between two staves are known to both, but only one of them may have seen their accidentals. The one right
/// before a small head may touch it.
bool IsOfAccidental(const CRect& head, const StaffLocData& staff)
{
    const auto isOnStaff = [&](const StaffLocData& data) {
        return std::any_of(data.stems.begin(), data.stems.end(), [&](const CLocStem& stem) {
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                return note.HasAccidental() && MostlyOverlaps(note.accRect, head);
            });
        });
    };
    const int last = std::min(staff.staffIndex + 1, staff.owner.StaffCount() - 1);
    for (int index = std::max(staff.staffIndex - 1, 0); index <= last; ++index)
        if (isOnStaff(staff.owner.StaffData(index)))
            return true;
    return false;
}

/// Of a signature or an accidental. Two small heads a third apart look like a sharp, but no accidental is as high as
/// their stem. So do two stems with their beams, but no beam leads from a small note to an accidental.
bool IsOfSign(const SmallNote& small, const SmallNote* before, const StaffLocData& staff)
{
    const CLocMgrSet& set = staff.owner;
    CRect signature = small.head;
    const auto isBeamed = [&] { return before != nullptr && BeamLinesBetween(*before, small, staff.context) > 0; };
    const bool isNoAccidental = small.certainty >= CertainUpperHead &&
                                (small.stem.Height() > HighestAccidental * staff.context.Space() || isBeamed());
    return set.keySignatures.HasIntersecting(signature) || set.timeSignatures.HasIntersecting(signature) ||
           set.clefs.HasIntersecting(signature) || (!isNoAccidental && IsOfAccidental(small.head, staff));
}

/// Then the stroke is none of the stem, but goes through the head, or through the lines of a tremolo.
bool GoesOnBehind(const CRect& stroke, const CRect& patch, const StaveParams& staff)
{
    const int space = staff.Space();
    int shortest = space;
    for (const int dy : {-space / 5, 0, space / 5}) {
        const Run run = staff.image->RowRunAt(stroke.right, patch.Center().y + dy);
        shortest = std::min(shortest, run.black ? run.end - stroke.right : 0);
    }
    return shortest > MostInkBehind * space;
}

/// How far a stroke goes on below a head. Ledger lines and a slur that follow each other there are none of it.
int EndBelowHead(const CRect& stroke, const CRect& head, const StaveParams& staff)
{
    const int x = stroke.Center().x;
    int rows = std::max(stroke.bottom - head.bottom, 0);
    if (head.bottom < staff.LinesAt(x).Top() || head.top > staff.LinesAt(x).Bottom())
        for (int y = head.bottom; y < stroke.bottom; ++y)
            if (const Run run = staff.image->RowRunAt(x, y);
                !run.black || run.Length() > 2 * WidestStem * staff.Space())
                --rows;
    return rows;
}

/// Between two staves, it belongs to the one from which ledger lines lead to it, or else to the nearer one.
bool BelongsToOtherStaff(const CRect& head, const StaffLocData& staff)
{
    const XYWHRect box = RectToXYWH(head);
    const int distance = staff.DistanceToStaff(box);
    const bool hasLines = HasLedgerLinesTo(head, staff.context);
    for (const int direction : {-1, 1})
        for (const StaffLocData* other : staff.owner.NeighboursAt(staff.staffIndex, direction, head.left))
            if (const bool otherHasLines = HasLedgerLinesTo(head, other->context);
                otherHasLines != hasLines ? otherHasLines : other->DistanceToStaff(box) < distance)
                return true;
    return false;
}

std::optional<SmallNote> FindSmallNote(CRect stroke, const SmallNote* before, const StaffLocData& staff,
                                       const HeadSizes& sizes)
{
    const int space = staff.context.Space();
    const std::optional<HeadPatch> head = FindHeadPatch(stroke, CLocStem::Lower, staff.context);
    if (!head || !sizes.IsSmall(*head) || EndBelowHead(stroke, head->rect, staff.context) > LongestEnd * space)
        return std::nullopt;
    stroke.bottom = std::min(stroke.bottom, head->rect.bottom);
    if (stroke.Height() < ShortestStem * space || stroke.Height() > LongestStemOfChord * space ||
        GoesOnBehind(stroke, head->rect, staff.context) || BelongsToOtherStaff(head->rect, staff))
        return std::nullopt;
    const SmallNote note{stroke, head->rect, CertaintyOfSmallHead(*head, staff)};
    if (note.certainty < LeastCertainty || IsOfSign(note, before, staff))
        return std::nullopt;
    return note;
}

/// Small notes have short stems, except the low ones among high ones that share their beam.
void DropLongStems(std::vector<SmallNote>& notes, const StaffLocData& staff, const HeadSizes& sizes)
{
    std::vector<bool> stays;
    for (const SmallNote& note : notes)
        stays.push_back(FreeLength(note, staff, sizes) <= LongestStem * staff.context.Space());
    const auto takeFrom = [&](size_t known, size_t next) {
        const SmallNote &left = notes[std::min(known, next)], &right = notes[std::max(known, next)];
        if (stays[known] && !stays[next] && std::min(left.certainty, right.certainty) >= CertainLowHead)
            stays[next] = BeamLinesBetween(left, right, staff.context) > 0;
    };
    for (size_t i = 1; i < notes.size(); ++i)
        takeFrom(i - 1, i);
    for (size_t i = notes.size(); i-- > 1;)
        takeFrom(i, i - 1);
    for (size_t i = notes.size(); i-- > 0;)
        if (!stays[i])
            notes.erase(notes.begin() + i);
}

/// Of its flags, its slash and its accidental, which are as much smaller than others as the head.
double SizeOf(const SmallNote& note, const StaveParams& staff)
{
    return std::clamp(note.size > 0 ? note.size : note.head.Height() / double(staff.Space()), SmallestSize,
                      LargestSize);
}

struct FlagReading
{
    int windows = 0; ///< in which a flag is sure
    int flags = 1;
};

/// To the networks, small flags look like others when they see them as large.
FlagReading ReadFlags(const SmallNote& note, const StaffLocData& staff, double size)
{
    FlagReading reading;
    trevakin::SymbolData last, beforeLast; // They are nearest to the head, where no slash disturbs them.
    for (const double middle : FlagMiddles) {
        const int fromEnd = int(middle * size * staff.context.Space());
        const int y = note.pointsDown ? note.stem.bottom - fromEnd : note.stem.top + fromEnd;
        beforeLast = last;
        last = staff.owner.engine->RecognizeFlag(
            SquareAround({note.stem.left, y, note.stem.right, y + 1}, int(size * staff.context.height)));
        reading.windows += last.code != trevakin::SymbolCode::OtherSymbol && last.margin >= SureMargin;
    }
    const auto hasSeveral = [](const trevakin::SymbolData& answer) {
        return answer.code > trevakin::SymbolCode::Flags1 && answer.code <= trevakin::SymbolCode::Flags5;
    };
    if (hasSeveral(beforeLast) && hasSeveral(last) && beforeLast.margin + last.margin >= SureOfSeveral)
        reading.flags = last.code - trevakin::SymbolCode::Flags1 + 1;
    return reading;
}

/// Whether a flag hangs on the upper part of the stem.
bool HasInkOfFlag(const CRect& note, const StaveParams& staff)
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
    return inkOfFlag >= LeastInkOfFlag * space || thickness >= ThinnestPiece * space;
}

LinesBeside LedgerLinesOf(const CRect& head, const StaveParams& staff)
{
    const int space = staff.Space();
    return FindLinesBeside({head.left - 2 * space / 5, head.top - space, head.left, head.bottom + space},
                           staff.LinesAt(head.Center().x), staff);
}

/// From left to right. Between two staves, the stem of a small note may be nearer to one, and its head to the other.
std::vector<CRect> StrokesAround(const StaffLocData& staff)
{
    std::vector<CRect> strokes;
    const int last = std::min(staff.staffIndex + 1, staff.owner.StaffCount() - 1);
    for (int index = std::max(staff.staffIndex - 1, 0); index <= last; ++index)
        for (const XYWHRect& stroke : staff.owner.StaffData(index).candidateRects)
            strokes.push_back(RectFromXYWH(stroke));
    std::stable_sort(strokes.begin(), strokes.end(), [](const CRect& a, const CRect& b) { return a.left < b.left; });
    return strokes;
}

} // namespace

std::vector<SmallNote> FindSmallNotes(const StaffLocData& staff, const HeadSizes& sizes)
{
    std::vector<SmallNote> notes;
    for (const CRect& stroke : StrokesAround(staff)) {
        const std::optional<SmallNote> note =
            FindSmallNote(WholeStem(WithoutFinger(StemIn(stroke, staff.context), staff.context), staff.context),
                          notes.empty() ? nullptr : &notes.back(), staff, sizes);
        if (note && (notes.empty() || !RectsOverlap(notes.back().head, note->head)))
            notes.push_back(*note);
        else if (note && note->certainty > notes.back().certainty)
            notes.back() = *note;
    }
    DropLongStems(notes, staff, sizes);
    return notes;
}

void GiveCommonSize(std::vector<SmallNote>& notes, const StaveParams& staff)
{
    std::vector<double> sizes;
    for (const SmallNote& note : notes)
        if (note.certainty >= CertainUpperHead)
            sizes.push_back(note.head.Height() / double(staff.Space()));
    if (sizes.empty())
        return;
    std::nth_element(sizes.begin(), sizes.begin() + sizes.size() / 2, sizes.end());
    for (SmallNote& note : notes)
        note.size = sizes[sizes.size() / 2];
}

int FreeLength(const SmallNote& note, const StaffLocData& staff, const HeadSizes& sizes)
{
    if (note.stem.Height() <= ShortestStemOfChord * staff.context.Space())
        return note.stem.Height();
    const std::vector<SmallNote> heads = FindUpperHeads(note, staff, sizes);
    return note.stem.Height() - (heads.empty() ? 0 : note.head.top - heads.back().head.top);
}

std::vector<SmallNote> FindUpperHeads(const SmallNote& lowest, const StaffLocData& staff, const HeadSizes& sizes)
{
    const int space = staff.context.Space();
    std::vector<SmallNote> heads;
    CRect stem = lowest.stem;
    int below = lowest.head.top; // the top of the last head
    for (stem.bottom = lowest.head.top; stem.Height() > ShortestStem * space; stem.bottom -= std::max(space / 2, 1)) {
        const std::optional<HeadPatch> head = FindHeadPatch(stem, CLocStem::Lower, staff.context);
        if (!head || !sizes.IsSmall(*head) || head->rect.bottom > below + space / 4 ||
            head->rect.top < lowest.stem.top + space || GoesOnBehind(stem, head->rect, staff.context))
            continue;
        if (const double certainty = CertaintyOfSmallHead(*head, staff); certainty >= CertainUpperHead) {
            heads.push_back({lowest.stem, head->rect, certainty});
            stem.bottom = below = head->rect.top;
        }
    }
    return heads;
}

/// By the ledger lines, which may lie further apart than those of the staff.
int PositionOf(const SmallNote& note, const StaveParams& staff)
{
    const CRect& head = note.head;
    const StaffSegment own = staff.LinesAt(head.Center().x);
    const int y = head.Center().y, space = staff.Space();
    int position = StaffPositionOf(staff, head);
    if (y > own.Top() - 3 * space / 4 && y < own.Bottom() + 3 * space / 4)
        return position;
    const LinesBeside lines = LedgerLinesOf(head, staff);
    int nearest = INT_MAX;
    const auto consider = [&](int row, int positionThere) {
        if (std::abs(row - y) < nearest)
            nearest = std::abs(row - y), position = positionThere;
    };
    const int count = lines.rows.Count();
    for (int i = 0; i < count; ++i) {
        consider(lines.rows[i], lines.topPosition - 2 * i);
        consider(i > 0 ? (lines.rows[i - 1] + lines.rows[i]) / 2 : lines.rows[0] - space / 2,
                 lines.topPosition - 2 * i + 1);
    }
    if (count > 0)
        consider(lines.rows[count - 1] + space / 2, lines.topPosition - 2 * count + 1);
    return position;
}

int BeamLinesBetween(const SmallNote& left, const SmallNote& right, const StaveParams& staff)
{
    const int space = staff.Space(), first = left.stem.right, width = right.stem.left - first;
    const int rise = right.stem.top - left.stem.top;
    if (width < NarrowestStep * space || width > WidestStep * space || std::abs(rise) > SteepestStep * space)
        return 0;
    const double line = double(staff.LineSum()) / std::max(staff.LineCount(), 1),
                 thinnest = std::max(sizes::ThinnestBeam * space, line + 1), plain = std::max(thinnest, 1.5 * line + 1);
    const auto isLine = [&](int x, const Run& run) { // of the staff, which goes on beyond the stems
        const Run row = staff.image->RowRunAt(x, run.Middle());
        return run.Length() < plain && row.start < left.stem.left - space / 2 && row.end > right.stem.right + space / 2;
    };
    const auto linesAt = [&](int x) {
        const int top = left.stem.top + rise * (x - first) / width;
        int lines = 0, end = top;
        staff.image->ForEachBlackRunOfColumn(x, top - space / 3, top + 5 * space / 2, [&](const Run& run) {
            if (run.Length() < thinnest || isLine(x, run) ||
                run.start > end + (lines == 0 ? FarthestBeam : sizes::WidestGapOfBeams) * space)
                return;
            lines +=
                run.Length() < TwoBeams * space ? 1 : int(std::lround(run.Length() / (BeamDistance * space) + 0.3));
            end = run.end;
        });
        return std::min(lines, MostBeams);
    };
    std::array<int, MostBeams + 1> columns{}; // by the number of lines
    for (int x = first; x < right.stem.left; ++x)
        ++columns[linesAt(x)];
    return 100 * (width - columns[0]) < LeastBeamPercent * width
               ? 0
               : int(std::max_element(columns.begin() + 1, columns.end()) - columns.begin());
}

int CountFlags(const SmallNote& note, const StaffLocData& staff)
{
    const double size = std::min(SizeOf(note, staff.context), LargestFlag);
    FlagReading best = ReadFlags(note, staff, size);
    // The head may have been measured with a piece of a line.
    if (const FlagReading smaller = ReadFlags(note, staff, SmallerFlag * size); smaller.windows > best.windows)
        best = smaller;
    if (best.windows < 2 && (note.pointsDown || !HasInkOfFlag(note.Box(), staff.context)))
        return 0;
    return best.flags;
}

/// Whether a stroke that rises to the right crosses the stem of a small note above its head. Staff lines lead from the
/// left to the stem as well, but what joins them to the flag has nothing beside them there.
bool HasSlash(const SmallNote& note, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const int space = staff.Space();
    const double size = SizeOf(note, staff) * space;
    const Stroke stem = FindLongestStroke(image, note.Box());
    const int before = std::max(int(SlashBeforeStem * size), 2), behind = int(SlashBehindStem * size);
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
    for (int y = stem.run.start; y < stem.run.end - HeadUnderSlash * size; ++y)
        for (double slope = FlattestSlash; slope <= SteepestSlash; slope += 0.1)
            if (isCrossedAt(y, slope))
                return true;
    return false;
}

bool IsQuarterRest(const CRect& box, const StaffLocData& staff)
{
    // The box ends where the rest goes on, below its foot and to the right of it.
    const int space = staff.context.Space(), farthestUp = space / 3, farthestDown = space,
              farthestRight = 2 * space / 3;
    const int step = std::max(space / 6, 1);
    for (int dy = -farthestUp; dy <= farthestDown; dy += step)
        for (int dx = -farthestUp; dx <= farthestRight; dx += step) {
            XYWHRect window = SquareAround(box, 4 * space + 1);
            window.x += dx, window.y += dy;
            if (staff.owner.IsInsidePage(window) &&
                staff.owner.engine->RecognizeRest(window).code == trevakin::SymbolCode::QuarterRest)
                return true;
        }
    return false;
}

SpottedAccidental FindSmallAccidental(const SmallNote& note, const StaffLocData& staff)
{
    const double space = staff.context.Space(), size = SizeOf(note, staff.context);
    const int left = note.pointsDown ? note.stem.left : note.head.left;
    const auto findAs = [&](double scale, auto isSure) -> SpottedAccidental {
        const AccidentalSpotter::Row row =
            AccidentalSpotter(staff.context, *staff.owner.engine, scale * size)
                .Along(note.head.Center().y, {left - int(1.5 * size * space), left - int(0.2 * size * space)});
        for (int i = row.Count() - 1; i >= 0; --i)
            if (isSure(row[i]))
                return row[i];
        return {};
    };
    const SpottedAccidental found = findAs(1, [](const SpottedAccidental& sign) { return sign.IsSure(); });
    // Under the beam of the group, it is plainer in a window that holds less of that.
    return found.code != AccidentalCode::None
               ? found
               : findAs(SmallerAccidental, [](const SpottedAccidental& sign) { return sign.IsPlain(); });
}

} // namespace vx
