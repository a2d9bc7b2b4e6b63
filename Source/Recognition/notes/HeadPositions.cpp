// A head overlaps two slots, and in old print the wrong one may have the better shape. What decides is where its ink
// lies between the lines of the staff, or how many ledger lines are printed before it.

#include "Recognition/notes/HeadPositions.h"

#include "Recognition/localisation/StaveParams.h"

#include <cmath>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double LowestHead = 0.5, HighestHead = 1.5;     // the ink of a single one in a column
constexpr double LowestRing = 0.8, HighestRing = 1.3;     // the outline of a hollow one
constexpr double LowestPair = 1.8, HighestPair = 2.4;     // the same of two that touch
constexpr double HalfOfHead = 0.55;                       // its height
constexpr double ClearlyOff = 0.3;                        // its middle from that of its position
constexpr double NearestLine = 0.85, FarthestLine = 1.75; // from one ledger line to the next
constexpr double OnLine = 0.2, LeastBeyondLine = 0.4;     // the middle of a head from the last ledger line before it
constexpr double LooseBeyondLine = 0.6, MostBeyondLine = 1.1;
constexpr double LongestOverhang = 0.8; // of a ledger line
constexpr double ShortestStem = 2.5;
constexpr double FarthestSecond = 0.85;
constexpr double LeastBesideStaff = 0.3, MostBesideStaff = 0.85; // the same where there is no ledger line

class HeadGauge
{
public:
    HeadGauge(const CLocStem& stem, const CLocNote& note, const StaveParams& staff)
        : chord(stem), staff(staff), image(*staff.image), stem(stem.stemRect), notes(stem.notes), note(note),
          head(note.headRect), space(staff.Space()), headWidth(staff.filledHeadWidth.Mean()),
          lines(staff.LinesAt(head.Center().x))
    {}

    /// The row around which the ink of a head lies. Its box may have taken in only the upper or lower part.
    std::optional<int> MiddleOfInk() const
    {
        const Span columns = InnerColumns();
        const auto isInk = [&](int row) {
            return 2 * image.BlackCount(CRect(columns.first, row, columns.end, row + 1)) >= columns.Length();
        };
        for (const int offset : {0, -space / 3, space / 3})
            if (const int row = head.Center().y + offset; !note.filled) {
                if (const std::optional<int> middle = MiddleOfRingAt(row, columns))
                    return middle;
            }
            else if (isInk(row))
                return MiddleOfInkAt(row, columns);
        return std::nullopt;
    }

    int PositionAt(int middle) const
    {
        const int own = note.position;
        if (middle < lines.Top() || middle > lines.Bottom())
            return PositionByLedgerLines(middle).value_or(own);
        const int step = NearestStaffStep(lines, middle), position = PositionOfStep(step);
        const int fromOwn = std::abs(StaffStepY(lines, PositionOfStep(0) - own) - middle);
        return std::abs(position - own) == 1 && fromOwn > ClearlyOff * space ? position : own;
    }

private:
    Span InnerColumns() const { return {head.left + head.Width() / 4, head.right - head.Width() / 4}; }

    /// Near the middle of the head's box.
    bool HasLineAt(int x) const
    {
        for (int y = head.Center().y - space / 3; y <= head.Center().y + space / 3; ++y)
            if (const Run run = image.ColumnRunAt(x, y); run.black && run.Length() <= space / 3)
                return true;
        return false;
    }

    /// Of a hollow head that seems to be on a ledger line, but has none in it.
    std::optional<int> MiddleOfRingAt(int row, const Span& columns) const
    {
        const int stepsOutside = std::abs(note.position - MiddlePosition) - 4;
        if (stepsOutside < 2 || stepsOutside % 2 != 0 || HasLineAt(head.left - space / 5) ||
            HasLineAt(head.right + space / 5))
            return std::nullopt;
        std::vector<int> middles;
        for (int x = columns.first; x < columns.end; ++x) {
            const Run hole = image.ColumnRunAt(x, row);
            if (hole.black || hole.Length() > space)
                continue;
            const int top = image.ColumnRunAt(x, hole.start - 1).start, bottom = image.ColumnRunAt(x, hole.end).end;
            if (bottom - top >= LowestRing * space && bottom - top <= HighestRing * space)
                middles.push_back((top + bottom) / 2);
        }
        if (2 * int(middles.size()) < columns.Length())
            return std::nullopt;
        std::sort(middles.begin(), middles.end());
        return middles[middles.size() / 2];
    }

    std::optional<int> MiddleOfInkAt(int row, const Span& columns) const
    {
        std::vector<int> middles;
        for (int x = columns.first; x < columns.end; ++x)
            if (const Run run = image.ColumnRunAt(x, row); run.black && run.Length() > LowestHead * space) {
                if (run.Length() < HighestHead * space)
                    middles.push_back(run.Middle());
                else if (const std::optional<int> middle =
                             run.Length() < LowestPair * space ? MiddleBesideLine(run) : MiddleInPair(run))
                    middles.push_back(*middle);
            }
        if (middles.empty() || 2 * int(middles.size()) < columns.Length())
            return std::nullopt;
        std::sort(middles.begin(), middles.end());
        return middles[middles.size() / 2];
    }

    /// A ledger line on which the head hangs or stands lengthens its run.
    std::optional<int> MiddleBesideLine(const Run& run) const
    {
        if (run.end > lines.Top() && run.start < lines.Bottom())
            return std::nullopt;
        const int half = int(HalfOfHead * space);
        const bool isAbove = SticksOut(run.start + 1), isBelow = SticksOut(run.end - 1);
        return isAbove == isBelow ? std::nullopt : std::optional(isAbove ? run.end - 1 - half : run.start + half);
    }

    /// Heads of a third touch, and a ledger line may lengthen their run at one end.
    std::optional<int> MiddleInPair(const Run& run) const
    {
        if (run.Length() < LowestPair * space || run.Length() > HighestPair * space)
            return std::nullopt;
        const int half = int(HalfOfHead * space), own = head.Center().y;
        for (const CLocNote& other : notes) {
            const int steps = std::abs(other.position - note.position), otherY = other.headRect.Center().y;
            if (other.leftOfStem != note.leftOfStem || (steps != 2 && steps != 3) || otherY < run.start ||
                otherY >= run.end)
                continue;
            const int lower = other.position < note.position ? 0 : space, byTop = run.start + half + lower,
                      byBottom = run.end - 1 - half - space + lower;
            return std::abs(byTop - own) < std::abs(byBottom - own) ? byTop : byBottom;
        }
        return std::nullopt;
    }

    /// How many spaces the next head within the staff lies below its position. The engraver set those of a chord
    /// together.
    double ShiftOfChord() const
    {
        const CLocNote* next = nullptr;
        for (const CLocNote& other : notes)
            if (std::abs(other.position - MiddlePosition) < 4 && other.leftOfStem == note.leftOfStem &&
                (next == nullptr ||
                 std::abs(other.position - note.position) < std::abs(next->position - note.position)))
                next = &other;
        if (next == nullptr)
            return 0;
        const int y = StaffStepY(lines, PositionOfStep(0) - next->position);
        return (HeadGauge(chord, *next, staff).MiddleOfInk().value_or(y) - y) / double(space);
    }

    /// Counts the lines that stick out beside the head. Without any it stands next to the staff or on its outer line.
    std::optional<int> PositionByLedgerLines(int middle) const
    {
        const bool above = middle < lines.Top();
        const int outwards = above ? -1 : 1;
        int count = 0, last = above ? lines.Top() : lines.Bottom();
        const auto spacesFromLast = [&](int y) { return (y - last) * outwards / double(space); };
        for (int y = last + outwards * space / 2; (y - middle) * outwards <= space / 5; y += outwards) {
            if (!SticksOut(y))
                continue;
            int end = y;
            while (SticksOut(end + outwards))
                end += outwards;
            const std::optional<int> line = MiddleOfLedgerLine(std::min(y, end), std::max(y, end));
            if (!line || spacesFromLast(*line) > FarthestLine)
                return std::nullopt;
            if (spacesFromLast(*line) >= NearestLine)
                ++count, last = *line;
            y = end;
        }
        const double beyond = spacesFromLast(middle) - (count == 0 ? outwards * ShiftOfChord() : 0);
        const bool isOnLine = std::abs(beyond) <= (count == 0 ? LeastBesideStaff : OnLine);
        const bool isBeyond = count == 0
                                  ? beyond >= LeastBesideStaff && beyond <= MostBesideStaff && !HasLineThrough(middle)
                                  : beyond >= LeastBeyondLine && beyond <= MostBeyondLine &&
                                        (beyond < LooseBeyondLine || !HasLineThrough(middle));
        if (!isOnLine && !isBeyond)
            return std::nullopt;
        const int steps = 4 + 2 * count + isBeyond;
        return MiddlePosition + (above ? steps : -steps);
    }

    /// Of rows that stick out. A slur right beside the line makes them too many, but it goes on where the line has
    /// ended.
    std::optional<int> MiddleOfLedgerLine(int top, int bottom) const
    {
        const auto isTooThick = [&] { return 2 * (bottom - top) >= space; };
        const bool isSecond = std::any_of(notes.begin(), notes.end(), [&](const CLocNote& other) {
            return other.leftOfStem != note.leftOfStem; // It would make them too many as well.
        });
        if (isTooThick() && !isSecond) {
            while (top <= bottom && GoesOn(top))
                ++top;
            while (top <= bottom && GoesOn(bottom))
                --bottom;
        }
        return top > bottom || isTooThick() ? std::nullopt : std::optional((top + bottom) / 2);
    }

    /// And not the stem of another note, which may stand right beside this one.
    bool IsLine(int x, int y) const
    {
        const Run run = image.ColumnRunAt(x, y);
        return run.black && run.Length() < ShortestStem * space;
    }

    bool SticksOut(int y) const
    {
        const int length = std::max(space / 4, 2);
        const auto isInk = [&](int left) {
            int columns = 0;
            for (int x = left; x < left + length; ++x)
                columns += IsLine(x, y - 1) || IsLine(x, y);
            return columns >= length - (length > 3);
        };
        const Span columns = ColumnsOfHead();
        return isInk(columns.first - length - 1) || isInk(columns.end + 1);
    }

    /// To where ledger lines have ended, and as thin as a slur.
    bool GoesOn(int y) const
    {
        const int reach = int(LongestOverhang * space);
        const Span columns = ColumnsOfHead();
        for (const int x : {columns.first - reach, columns.end + reach})
            for (const int row : {y - 1, y})
                if (const Run run = image.ColumnRunAt(x, row); run.black && 2 * run.Length() < space)
                    return true;
        return false;
    }

    Span ColumnsOfHead() const
    {
        const int width = note.filled ? headWidth : 0; // its box may be narrower than the head
        return {std::min(head.left, note.leftOfStem ? stem.left - width : stem.left),
                std::max(head.right, note.leftOfStem ? stem.right : stem.right + width)};
    }

    /// The ends of a line, however short they are, make a row wider than those above and below it.
    bool HasLineThrough(int middle) const
    {
        if (!note.filled && MiddleOfRingAt(middle, InnerColumns())) // a line would part the paper in it
            return false;
        const int x = head.Center().x, fifth = std::max(space / 5, 2);
        const auto width = [&](int y) { return image.RowRunAt(x, y).Length(); };
        for (int y = middle - space / 4; y <= middle + space / 4; ++y)
            if (width(y) - std::max(width(y - fifth - 1), width(y + fifth + 1)) > fifth)
                return true;
        return false;
    }

    const CLocStem& chord;
    const StaveParams& staff;
    const CRunLengthImage& image;
    const CRect& stem;
    const FixedList<CLocNote, CLocStem::MostNotes>& notes;
    const CLocNote& note;
    const CRect& head;
    const int space, headWidth;
    const StaffSegment lines;
};

/// Only a second has its heads on both sides of the stem. On a ledger line the upper one may seem to be a step farther.
void BringSecondsTogether(CLocStem& stem, int space)
{
    for (CLocNote& note : stem.notes)
        for (const CLocNote& inner : stem.notes) {
            const int outwards = note.position > MiddlePosition ? 1 : -1, between = note.position - outwards;
            if (note.leftOfStem != inner.leftOfStem && inner.position == between - outwards &&
                !stem.HasPosition(between) &&
                std::abs(note.headRect.Center().y - inner.headRect.Center().y) < FarthestSecond * space)
                note.position = between;
        }
}

} // namespace

void SettleHeadPositions(CLocStem& stem, const StaveParams& staff)
{
    if (staff.LineCount() != 5)
        return;
    for (CLocNote& note : stem.notes) {
        const HeadGauge gauge(stem, note, staff);
        const std::optional<int> ink = gauge.MiddleOfInk();
        const int middle = ink.value_or(note.headRect.Center().y);
        const int position = gauge.PositionAt(middle);
        const int offset = middle - note.headRect.Center().y;
        if (position != note.position && !stem.HasPosition(position))
            note.position = position;
        else if (position != note.position || std::abs(offset) <= ClearlyOff * staff.Space())
            continue;
        note.headRect.Offset(0, offset); // Ledger lines may be farther apart than those of the staff.
    }
    BringSecondsTogether(stem, staff.Space());
}

} // namespace vx
