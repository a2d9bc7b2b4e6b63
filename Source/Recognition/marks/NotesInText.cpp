// Notes that are no music: the one of a metronome mark, and what looks like one in the frame of a rehearsal letter.
// They are hidden from all later passes before stems and heads are looked for.

#include "Recognition/marks/NotesInText.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/MetronomeMarks.h"
#include "Recognition/marks/RehearsalMarks.h"
#include "Recognition/ocr/LineKinds.h"

#include <array>
#include <cmath>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr int HighestText = 12;         // above the staff
constexpr double ThickestStroke = 0.35; // of a frame
constexpr double ThickestOfEqualsSign = 0.5;
constexpr double ShortestEqualsSign = 0.6, LongestEqualsSign = 2;
constexpr double ClosestStrokes = 0.1, FarthestStrokes = 0.7;
constexpr double WidestGapBesideSign = 2, WidestGapInNote = 0.45, WidestNote = 4;
constexpr double WidestGapBeforeDot = 0.85;
constexpr double HighestNote = 3.6, LowestNote = 1.5; // from the middle of the equals sign
constexpr double ShortestNumber = 0.7, WidestNumber = 7, WidestGapInNumber = 0.7;
constexpr double LeastStemOfEquation = 1.5, WidestGapInEquation = 2;
constexpr int WidestSideOfEquation = 8;
constexpr double NarrowestFrame = 1.3, WidestFrame = 12, LowestFrame = 1.6, HighestFrame = 5;
constexpr double LeastSideOfFrame = 0.6; // by its height, between round corners
constexpr double SmallestCircle = 2.3, LargestCircle = 5;

// Of the places around a circle that are looked at
constexpr int PlacesOnCircle = 32, StrideOnCircle = 13;
constexpr int LeastOnRing = 30;
constexpr int LeastFreeOutside = 26; // it may touch a barline or a staff
constexpr int LeastFreeInside = 20;  // letters touch it, too

struct Direction
{
    double x, y;
};

/// One follows the other far from it, so that what is no circle shows early.
const std::array<Direction, PlacesOnCircle> CirclePlaces = [] {
    std::array<Direction, PlacesOnCircle> places{};
    for (int i = 0; i < PlacesOnCircle; ++i) {
        const double angle = 2 * M_PI * (i * StrideOnCircle % PlacesOnCircle) / PlacesOnCircle;
        places[i] = {std::sin(angle), std::cos(angle)};
    }
    return places;
}();

class TextSignFinder
{
public:
    explicit TextSignFinder(const StaveParams& staff) : image(*staff.image), s(staff.Space()) {}

    /// The note whose equals sign has its upper stroke here.
    std::optional<MetronomeSigns> MetronomeMark(const Run& stroke, int y) const
    {
        const std::optional<CRect> sign = EqualsSign(stroke, y);
        const std::optional<CRect> number = sign ? NumberBehind(*sign) : std::nullopt;
        if (!number)
            return {};
        const std::optional<CRect> note = NoteBefore(*sign, *number);
        return note ? std::optional(MetronomeSigns{*note, *number}) : std::nullopt;
    }

    /// The frame whose upper line begins with this row. On a page that lies askew, that is only a part of the line.
    std::optional<CRect> Frame(const Run& firstRow, int y) const
    {
        if (2 * firstRow.Length() < NarrowestFrame * s || firstRow.Length() > WidestFrame * s ||
            !IsThinFrom(firstRow.Middle(), y))
            return {};
        const Run line = StrokeThrough(firstRow.Middle(), image.ColumnRunAt(firstRow.Middle(), y));
        if (line.Length() < NarrowestFrame * s || line.Length() > WidestFrame * s)
            return {};
        const CRect left = SideOfFrame(line.start, y, -1), right = SideOfFrame(line.end - 1, y, +1);
        const int bottom = left.bottom + left.top - y; // where the corners are round, the sides are shorter
        if (left.IsEmpty() || right.IsEmpty() || bottom - y < LowestFrame * s || bottom - y > HighestFrame * s ||
            std::abs(left.bottom - right.bottom) > s / 4 ||
            std::min(left.Height(), right.Height()) < LeastSideOfFrame * (bottom - y)) // those of a "D" are bent
            return {};
        for (int row = bottom - s / 4; row <= bottom; ++row)
            if (const Run across = image.ColumnRunAt(line.Middle(), row);
                across.black && across.Length() <= std::max(2, Pixels(ThickestStroke)))
                if (const Run lower = StrokeThrough(line.Middle(), across);
                    std::abs(lower.start - line.start) <= s / 3 && std::abs(lower.end - line.end) <= s / 3)
                    return CRect(left.left, y, right.right, across.end);
        return {};
    }

    /// The box of the circle around a letter whose highest row this is.
    std::optional<CRect> Circle(const Run& crown, int y) const
    {
        if (crown.Length() > SmallestCircle * s || !IsThinFrom(crown.Middle(), y))
            return {};
        const int thickness = image.ColumnRunAt(crown.Middle(), y).Length();
        for (int width = Pixels(SmallestCircle); width <= LargestCircle * s; ++width)
            if (const CRect circle(CPoint(crown.Middle() - width / 2, y), CSize(width, width));
                IsCircle(circle, thickness) && HasInkInside(circle))
                return circle;
        return {};
    }

    /// Notes on both sides of an equals sign tell how others are played, as in "swing". Returns the box of them all;
    /// empty when what stands behind the sign has no stem.
    CRect Equation(const MetronomeSigns& signs) const
    {
        const int row = signs.number.Center().y - s, bottom = signs.number.bottom;
        const auto isStem = [&](int x) {
            const Run run = image.ColumnRunAt(x, row);
            return run.black && run.Length() >= LeastStemOfEquation * s &&
                   run.Length() <= (HighestNote + LowestNote) * s; // and no barline, which may cross the number
        };
        const CRect area = image.Clipped({signs.note.left - WidestSideOfEquation * s, row - s,
                                          signs.number.left + WidestSideOfEquation * s, bottom});
        const Profile columns = image.Columns(area);
        const auto endOfNotes = [&](int from, int step) {
            int end = from;
            for (int x = from; x >= area.left && x < area.right && std::abs(x - end) <= WidestGapInEquation * s;
                 x += step)
                if (columns[x - area.left] > 0)
                    end = x;
            return end;
        };
        const Span notes{endOfNotes(signs.note.left, -1), endOfNotes(signs.number.left, +1) + 1};
        for (int x = signs.number.left; x < notes.end; ++x)
            if (isStem(x))
                return {notes.first, std::min(signs.note.top, image.ColumnRunAt(x, row).start), notes.end, bottom};
        return {};
    }

private:
    int Pixels(double spaces) const { return int(spaces * s); }

    bool IsCircle(const CRect& box, int thickness) const
    {
        const double middleX = (box.left + box.right - 1) / 2., middleY = (box.top + box.bottom - 1) / 2.,
                     radius = (box.Width() - thickness) / 2., clear = thickness / 2. + 2;
        const auto isInkAt = [&](const Direction& direction, double distance) {
            return image.IsBlack(int(std::lround(middleX + distance * direction.x)),
                                 int(std::lround(middleY - distance * direction.y)));
        };
        int missing = 0;
        for (const Direction& place : CirclePlaces)
            if (!isInkAt(place, radius) && !isInkAt(place, radius - 1) && !isInkAt(place, radius + 1) &&
                ++missing > PlacesOnCircle - LeastOnRing)
                return false;
        int freeOutside = 0, freeInside = 0;
        for (const Direction& place : CirclePlaces) {
            freeOutside += !isInkAt(place, radius + clear);
            freeInside += !isInkAt(place, radius - clear);
        }
        return freeOutside >= LeastFreeOutside && freeInside >= LeastFreeInside;
    }

    /// An O is empty.
    bool HasInkInside(const CRect& circle) const
    {
        CRect core = circle;
        core.Shrink(circle.Width() / 4, circle.Width() / 4);
        return image.BlackCount(core) > s / 2;
    }

    /// The upright line that goes down from an end of the upper one, perhaps round a corner; empty without one.
    CRect SideOfFrame(int x, int y, int outwards) const
    {
        const int row = y + s / 2 + 1, tolerance = s / 8;
        x -= tolerance * outwards;
        CRect side;
        for (int i = 0; i <= s / 2 + tolerance; ++i, x += outwards)
            if (const Run run = image.ColumnRunAt(x, row);
                run.black && run.Length() >= (LowestFrame - 1) * s && run.Length() > side.Height()) {
                const Run across = image.RowRunAt(x, row);
                side = {across.start, run.start, across.end, run.end};
            }
        return side;
    }

    /// Whether the ink that begins here is a thin stroke.
    bool IsThinFrom(int x, int y, double thickest = ThickestStroke) const
    {
        const Run run = image.ColumnRunAt(x, y);
        return run.black && run.start >= y - 1 && run.Length() <= std::max(2, Pixels(thickest));
    }

    std::optional<CRect> EqualsSign(const Run& firstRow, int y) const
    {
        const int x = firstRow.Middle();
        if (firstRow.Length() > LongestEqualsSign * s || !IsThinFrom(x, y, ThickestOfEqualsSign))
            return {};
        const Run across = image.ColumnRunAt(x, y), gap = image.ColumnRunAt(x, across.end),
                  lower = image.ColumnRunAt(x, gap.end);
        if (gap.Length() < ClosestStrokes * s || gap.Length() > FarthestStrokes * s ||
            !IsThinFrom(x, lower.start, ThickestOfEqualsSign))
            return {};
        const Run upperStroke = StrokeThrough(x, across), lowerStroke = StrokeThrough(x, lower);
        if (upperStroke.Length() < ShortestEqualsSign * s || upperStroke.Length() > LongestEqualsSign * s)
            return {};
        const CRect sign(std::min(upperStroke.start, lowerStroke.start), y, std::max(upperStroke.end, lowerStroke.end),
                         lower.end);
        CRect around = sign, raggedSign = sign;
        around.Grow(std::max(2, s / 8), s / 4);
        raggedSign.Grow(0, s / 8);
        const bool areAlike = std::abs(lowerStroke.start - upperStroke.start) <= s / 6 &&
                              std::abs(lowerStroke.end - upperStroke.end) <= s / 6;
        const bool standsFree =
            image.BlackCount(around) - image.BlackCount(raggedSign) <= s / sizes::MostSpecksPerSpace;
        // Between the arch and the bar of an "e" there is ink at the sides.
        const bool isOpen = image.BlackCount(CRect(sign.left, gap.Middle(), sign.right, gap.Middle() + 1)) == 0;
        return areAlike && standsFree && isOpen && !AreLedgerLines(sign, across.Middle(), lower.Middle())
                   ? std::optional(sign)
                   : std::nullopt;
    }

    /// Those between a note and its staff go on at the same distance, with the head on the last one.
    bool AreLedgerLines(const CRect& strokes, int upper, int lower) const
    {
        const auto isNextLine = [&](int y) {
            const Run row = image.RowRunAt(strokes.Center().x, y);
            return row.black && std::abs(row.start - strokes.left) <= s / 4 &&
                   std::abs(row.end - strokes.right) <= s / 4;
        };
        const int distance = lower - upper;
        return isNextLine(upper - distance) || isNextLine(lower + distance);
    }

    /// From end to end. The edge of old print is ragged, so one row may hold only a part of a stroke.
    Run StrokeThrough(int x, const Run& across) const
    {
        Run stroke = image.RowRunAt(x, across.start);
        for (int y = across.start + 1; y < across.end; ++y) {
            const Run row = image.RowRunAt(x, y);
            stroke = {std::min(stroke.start, row.start), std::max(stroke.end, row.end), true};
        }
        return stroke;
    }

    std::optional<CRect> NoteBefore(const CRect& sign, const CRect& number) const
    {
        // Close below it may stand a note that is played, and above it a letter in its frame: the head shows how far
        // the stem goes up.
        const int middle = sign.Center().y;
        CRect area = image.Clipped(
            {sign.left - Pixels(WidestGapBesideSign + WidestNote), middle - s, sign.left, number.bottom + s / 3});
        Span columns = ColumnsOfNote(area);
        if (columns.IsEmpty())
            return {};
        const int highest = std::max(0, middle - Pixels(HighestNote));
        const auto rowsOfNote = [&](int bottom) {
            const Profile rows = image.Rows({area.left + columns.first, highest, area.left + columns.end, bottom});
            const Span ink = rows.Widened({middle - highest, middle - highest + 1}, 1);
            return Span{highest + ink.first, highest + ink.end};
        };
        area.top = rowsOfNote(area.bottom).first;
        columns = ColumnsOfNote(area);
        const Span rows = rowsOfNote(image.Clipped({0, 0, 1, middle + Pixels(LowestNote)}).bottom);
        return CRect(area.left + columns.first, rows.first, sign.left, rows.end); // with the smallest dots
    }

    /// Empty when too little stands at the right end of the area, or too far from that.
    Span ColumnsOfNote(const CRect& area) const
    {
        const Profile columns = image.Columns(area);
        const int dirt = s / sizes::MostSpecksPerSpace;
        int right = columns.Size();
        while (right > 0 && columns[right - 1] <= dirt)
            --right;
        int left = right;
        const auto widestGap = [&] {
            return (right - left <= sizes::WidestDotInText * s ? WidestGapBeforeDot : WidestGapInNote) * s;
        };
        for (int x = right - 1, gap = 0; x >= 0 && gap <= widestGap(); --x)
            columns[x] > dirt ? (left = x, gap = 0) : ++gap;
        const bool isNote = columns.Size() - right <= WidestGapBesideSign * s && right - left >= s / 2;
        return isNote ? Span{left, right} : Span{};
    }

    std::optional<CRect> NumberBehind(const CRect& sign) const
    {
        const int middle = sign.Center().y;
        const CRect area = image.Clipped(
            {sign.right + 1, middle - s, sign.right + Pixels(WidestGapBesideSign + WidestNumber), middle + s});
        const Profile columns = image.Columns(area);
        int left = 0;
        while (left < columns.Size() && columns[left] == 0)
            ++left;
        int right = left;
        for (int x = left, gap = 0; x < columns.Size() && gap <= WidestGapInNumber * s; ++x)
            columns[x] > 0 ? (right = x + 1, gap = 0) : ++gap;
        if (left > WidestGapBesideSign * s || right == left)
            return {};
        for (const Span& ink :
             image.Rows({area.left + left, area.top, area.left + right, area.bottom}).StretchesAtLeast(1))
            if (ink.Length() >= ShortestNumber * s)
                return CRect(area.left + left, area.top + ink.first, area.left + right, area.top + ink.end);
        return {};
    }

    const CRunLengthImage& image;
    const int s;
};

/// That of a chord is nearly as round.
bool IsG(const CLocMgrSet& set, const CRect& circle)
{
    const auto isThere = [&](const SymbolResult& word) { // one inside a circle is smaller
        return word.Recognized.FindAnyOf("G") >= 0 && word.rect.Contains(circle.Center()) &&
               5 * word.rect.Height() > 4 * circle.Height();
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), isThere) && ReadsLikeChords(line);
    });
}

struct FramedText
{
    CRect box;
    FrameShape shape;
};

void Erase(CPageEraser& eraser, const FramedText& text)
{
    const CRect& box = text.box;
    if (text.shape == FrameShape::Rectangle)
        return eraser.EraseRect(box);
    const double radius = box.Width() / 2.;
    for (int y = box.top; y < box.bottom; ++y) {
        const double height = y + 0.5 - box.top - radius;
        const int half = int(std::lround(std::sqrt(radius * radius - height * height)));
        eraser.EraseRect({box.Center().x - half, y, box.Center().x + half + 1, y + 1});
    }
}

struct FoundMark
{
    int staff;
    Run stroke; ///< the upper one of its equals sign
    int y;
    CRect note;
};

/// A letter may touch the note of the mark beside it, which is then read without the letter.
void HideMetronomeMarks(CLocMgrSet& set, const std::vector<FoundMark>& marks, const std::vector<FramedText>& frames)
{
    CPageEraser eraser;
    std::optional<CLocMgrSet::ShownPage> withoutFrames;
    const auto touchesNote = [&](const FramedText& text) {
        return std::any_of(marks.begin(), marks.end(),
                           [&](const FoundMark& mark) { return RectsMeet(mark.note, text.box); });
    };
    if (std::any_of(frames.begin(), frames.end(), touchesNote)) {
        eraser.Attach(set.Image());
        for (const FramedText& text : frames)
            Erase(eraser, text);
        eraser.RebuildRuns();
        withoutFrames.emplace(set, eraser.Runs());
    }
    std::vector<CRect> numbers; // that have been read: the upper stroke of a ragged sign begins twice
    for (const FoundMark& mark : marks) {
        const TextSignFinder finder(set.StaffData(mark.staff).context);
        std::optional<MetronomeSigns> signs = finder.MetronomeMark(mark.stroke, mark.y);
        if (!signs || std::any_of(numbers.begin(), numbers.end(),
                                  [&](const CRect& number) { return RectsOverlap(number, signs->number); }))
            continue;
        if (ReadMetronomeMark(set, mark.staff, *signs))
            numbers.push_back(signs->number);
        else if (const CRect equation = finder.Equation(*signs); !equation.IsEmpty())
            set.trash.AddRect(mark.staff, equation);
        set.trash.AddRect(mark.staff, BoundsOf(signs->note, signs->number)); // the foot of a 2 is no tenuto
    }
}

/// What may be the frame of a letter, or a metronome mark.
struct FoundSign
{
    Run line; ///< the upper one
    int y;
    std::optional<CRect> note, frame, circle;
};

std::vector<FoundSign> FindSigns(const CLocMgrSet& set, int index)
{
    const StaveParams& staff = set.StaffData(index).context;
    const TextSignFinder finder(staff);
    const int top = staff.LinesAt(staff.record->xStart).Top(),
              left = staff.record->xStart - HighestText * staff.Space();
    // The first system of a page may be indented, and a frame stand before it that belongs to the second one.
    const StaveParams* const upper = index > 0 ? &set.StaffData(index - 1).context : nullptr;
    const int above = upper != nullptr ? upper->LinesAt(staff.record->xStart).Bottom() : 0;
    const int belowUpper = upper != nullptr && above < top ? above + staff.Space() : 0;
    std::vector<FoundSign> found;
    for (int y = std::max(1, top - HighestText * staff.Space()); y < top; ++y)
        set.Image().ForEachBlackRunOfRow(y, left, staff.record->xEnd, [&](const Run& run) {
            if (set.Image().IsBlack(run.Middle(), y - 1) || (y < belowUpper && run.end >= upper->record->xStart))
                return;
            if (const std::optional<MetronomeSigns> signs = finder.MetronomeMark(run, y))
                found.push_back({run, y, signs->note, {}, {}});
            else if (const std::optional<CRect> frame = finder.Frame(run, y);
                     frame && !TextInFrame(set.Image(), *frame).IsEmpty())
                found.push_back({run, y, {}, frame, {}});
            else if (const std::optional<CRect> circle = finder.Circle(run, y))
                found.push_back({run, y, {}, {}, circle});
        });
    return found;
}

} // namespace

void HideNotesInText(CLocMgrSet& set)
{
    std::vector<FoundMark> marks;
    std::vector<FramedText> frames;
    const auto takeFrame = [&](int staff, const CRect& box, FrameShape shape) {
        if (std::any_of(frames.begin(), frames.end(), [&](const FramedText& text) { return RectsMeet(text.box, box); }))
            return; // found again by the next row of its line
        set.trash.AddRect(staff, box);
        ReadRehearsalMark(set, staff, box, shape);
        frames.push_back({box, shape});
    };
    const std::vector<std::vector<FoundSign>> found =
        ShareResults(set.StaffCount(), [&](int index) { return FindSigns(set, index); });
    for (int index = 0; index < set.StaffCount(); ++index)
        for (const FoundSign& sign : found[index])
            if (sign.note)
                marks.push_back({index, sign.line, sign.y, *sign.note});
            else if (sign.frame)
                takeFrame(index, *sign.frame, FrameShape::Rectangle);
            else if (!IsG(set, *sign.circle))
                takeFrame(index, *sign.circle, FrameShape::Circle);
    HideMetronomeMarks(set, marks, frames);
}

} // namespace vx
