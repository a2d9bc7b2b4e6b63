#include "Recognition/notes/WholeNoteFinder.h"

#include "Recognition/detection/RectMoments.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

/// An open interval.
struct Range
{
    double low;
    double high;

    bool Holds(double value) const { return low < value && value < high; }
};

// In spaces
constexpr Range HoleHeights{0.49, 1.01}, HoleWidths{0.24, 0.91}, HeadHeights{0.49, 1.51};
constexpr Range WidthsOnLine{1.29, 2.51}, WidthsInSpace{1.32, 2.51};
constexpr double ThinRun = 0.4; // at the side of a head: a line, not yet the head

// The first two invariants of the moments
constexpr Range FirstOnLine{0.24, 0.37}, SecondOnLine{0.06, 0.205};
constexpr Range FirstInSpace{0.31, 0.45}, SecondInSpace{0.02, 0.27};
constexpr Range SecondInChord{0.2, 0.27};

constexpr int LowestPosition = 117, HighestPosition = 145;
constexpr int MostCrossings = 2;
constexpr double MostRising = 0.4; // of the hole's columns: the hole of a half note rises to the right

/// Shapes a box around the ink of a head.
class BoxTrimmer
{
public:
    BoxTrimmer(const CRunLengthImage& image, CRect& box, int space) : image(image), box(box), space(space) {}

    void Trim()
    {
        TrimRows();
        TrimColumns();
        TrimRows();
        if (box.Height() < space)
            ExtendThroughHole();
        TrimColumns();
    }

private:
    /// So many rows from an edge, up to the last one in the outer half that is open from a side.
    int OpenRows(int edge, int step) const
    {
        int fromLeft = 0, fromRight = 0;
        for (int i = 0; i < box.Height() / 2; ++i) {
            const Run left = image.RowRunAt(box.left, edge + i * step),
                      right = image.RowRunAt(box.right - 1, edge + i * step);
            if (!left.black && left.end - box.left > box.Width() / 2)
                fromLeft = i + 1;
            if (!right.black && box.right - right.start > box.Width() / 2)
                fromRight = i + 1;
        }
        return fromLeft > 0 ? fromLeft : fromRight;
    }

    void TrimRows()
    {
        box.top += OpenRows(box.top, +1);
        box.bottom -= OpenRows(box.bottom - 1, -1);
    }

    /// Of the black run through the middle row.
    int RunHeight(int x) const
    {
        const Run run = image.ColumnRunAt(x, box.Center().y);
        return run.black ? run.Length() : 0;
    }

    /// Goes outwards while the ink gets lower, and back in to where the head begins.
    int FittedEdge(int x, int outwards) const
    {
        for (int limit = box.Width(); RunHeight(x) > 0 && RunHeight(x) <= limit; x += outwards) {
            if (RunHeight(x) == limit && RunHeight(x + outwards) >= limit)
                break;
            limit = RunHeight(x);
        }
        const double rise = std::max(2.0, 0.1 * space);
        for (const int opposite = outwards < 0 ? box.right : box.left; (x - opposite) * outwards > 0; x -= outwards) {
            const int here = RunHeight(x), next = RunHeight(x - outwards);
            if (here > ThinRun * space || (here > 0 && next - here > rise && RunHeight(x - 2 * outwards) - next > rise))
                break;
        }
        return x;
    }

    void TrimColumns()
    {
        box.left = FittedEdge(box.left, -1);
        box.right = FittedEdge(box.right - 1, +1) + 1;
    }

    /// From a row on, the rows whose run of a colour lies between the sides of the box. Moves the column along.
    int RowsInside(int& x, int y, int step, bool black) const
    {
        for (int rows = 0;; ++rows) {
            const Run run = image.RowRunAt(x, y + rows * step);
            if (run.black != black || run.start <= box.left || run.end >= box.right)
                return rows;
            x = run.Middle();
        }
    }

    /// Erasing a line may have opened the hole.
    void ExtendThroughHole()
    {
        int x = box.Center().x;
        box.bottom += RowsInside(x, box.bottom, +1, false);
        box.bottom += RowsInside(x, box.bottom, +1, true);
        x = box.Center().x;
        box.top -= RowsInside(x, box.top - 1, -1, false);
    }

    const CRunLengthImage& image;
    CRect& box;
    const int space;
};

/// The measurements of a trimmed box.
class WholeNoteShape
{
public:
    WholeNoteShape(const CRect& box, const StaveParams& staff)
        : image(*staff.image), staff(staff), box(box), space(staff.Space()), lineY(FindLineThrough())
    {}

    /// The nearest position that is a line when one runs through the head, and a space otherwise.
    int Position() const
    {
        const int position = StaffPositionOf(staff, box), step = MiddlePosition + staff.LineCount() - 1 - position;
        if ((step % 2 == 0) == lineY.has_value())
            return position;
        return box.Center().y < StaffStepY(staff.LinesAt(box.Center().x), step) ? position + 1 : position - 1;
    }

    bool IsWholeNote(bool isInChord) const
    {
        const auto inSpaces = [&](int pixels) { return double(pixels) / space; };
        if (!(lineY ? WidthsOnLine : WidthsInSpace).Holds(inSpaces(box.Width())) ||
            !HeadHeights.Holds(inSpaces(box.Height())) ||
            image.RowProfile({box.left, box.top + 1, box.right, box.bottom - 1}).min == 0 ||
            Crossings() > MostCrossings)
            return false;
        const Hole hole = lineY ? HalvedHole() : HoleAround(box.Center(), box);
        if (!HoleHeights.Holds(inSpaces(hole.height)) || !HoleWidths.Holds(inSpaces(hole.width)) ||
            hole.rising >= MostRising || (!lineY && IsOpenAt(box.top + 1) && IsOpenAt(box.bottom - 1)))
            return false;
        const std::array<double, 6> invariants = RectMoments(image, box).Invariants();
        return (lineY ? FirstOnLine : FirstInSpace).Holds(invariants[0]) &&
               ((lineY ? SecondOnLine : SecondInSpace).Holds(invariants[1]) ||
                (isInChord && SecondInChord.Holds(invariants[1])));
    }

private:
    struct Hole
    {
        int width = 0;
        int height = 0;
        double rising = 0; ///< the share of its columns that begin higher than the one before
    };

    std::optional<int> FindLineThrough() const
    {
        for (int i = 0; i < box.Height() / 4; ++i)
            for (const int y : {box.Center().y - i, box.Center().y + i})
                if (const Run run = image.RowRunAt(box.left, y); run.black && run.end >= box.right)
                    return y;
        return std::nullopt;
    }

    /// The most strokes that a row crosses, of three rows. A speck at the ragged edge of a staff line is none.
    int Crossings() const
    {
        const auto isStroke = [&](const Run& column) {
            const bool isOnLine = lineY && column.start <= *lineY && *lineY < column.end;
            return 5 * (column.Length() - (isOnLine ? staff.LineSum() / staff.LineCount() : 0)) > space;
        };
        int most = 0;
        for (const int y : {(box.top + box.Center().y) / 2, box.Center().y, (box.Center().y + box.bottom) / 2}) {
            int count = 0;
            image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
                count += run.Length() > 2 || isStroke(image.ColumnRunAt(run.Middle(), y));
            });
            most = std::max(most, count);
        }
        return most;
    }

    bool IsOpenAt(int y) const
    {
        const Run run = image.RowRunAt(box.Center().x, y);
        return !run.black && run.start > box.left && run.end < box.right && 5 * run.Length() > 2 * box.Width();
    }

    /// The white around a pixel, within some rows of the box.
    Hole HoleAround(CPoint seed, const CRect& within) const
    {
        const Run across = image.RowRunAt(seed.x, seed.y);
        if (across.black || across.start <= box.left || across.end >= box.right)
            return {};
        const auto rowsAt = [&](int x) {
            const Run run = image.ColumnRunAt(x, seed.y);
            return Span{std::max(run.start, within.top), std::min(run.end, within.bottom)};
        };
        Hole hole;
        for (int x = across.start; x < across.end; ++x) {
            hole.height = std::max(hole.height, rowsAt(x).Length());
            hole.rising += double(x > across.start && rowsAt(x).first < rowsAt(x - 1).first) / across.Length();
        }
        for (Span rows = rowsAt(seed.x); !rows.IsEmpty(); ++rows.first)
            hole.width = std::max(hole.width, image.RowRunAt(seed.x, rows.first).Length());
        return hole;
    }

    /// Both halves of the hole, and the line between them.
    Hole HalvedHole() const
    {
        const int x = box.Center().x;
        const Run line = image.ColumnRunAt(x, *lineY);
        if (line.Length() > std::max(9, staff.LineSum() / 5 + 2) || line.start <= box.top || line.end >= box.bottom)
            return {};
        Hole whole{0, line.Length()};
        for (const int y : {line.start - 1, line.end}) {
            const Hole half = HoleAround({x, y}, box);
            if (half.height == 0 || half.height > 0.8 * space)
                return {};
            whole = {std::max(whole.width, half.width), whole.height + half.height,
                     std::max(whole.rising, half.height < 0.3 * space ? 0 : half.rising)};
        }
        return whole;
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const CRect box;
    const int space;
    const std::optional<int> lineY;
};

bool CheckLedgerLines(const StemlessHead& head, const StaveParams& staff)
{
    const int stepsOutside = std::abs(head.position - MiddlePosition) - staff.LineCount() + 1;
    return stepsOutside < 2 || LedgerLinesFor(head, staff) == stepsOutside / 2;
}

} // namespace

StemlessHeads WholeNoteFinder::FindInCandidate(CRect candidate, int staffIndex)
{
    const StaveParams& staff = set.StaffData(staffIndex).context;
    const CRunLengthImage& image = set.Image();
    const int bands = int(candidate.Height() / (0.9 * staff.Space()));
    while (!candidate.IsEmpty() &&
           image.BlackCount(CRect(candidate.left, candidate.top, candidate.right, candidate.top + 1)) == 0)
        ++candidate.top;

    heads.Clear();
    for (int i = 0; i < bands; ++i) {
        const int height = candidate.Height() / bands;
        const CRect band(candidate.left, candidate.top + i * height, candidate.right, candidate.top + (i + 1) * height);
        CRect box = band;
        if (!TestBox(box, staff)) { // something may cling to its left side
            const std::vector<int> columns = image.Columns(band).counts;
            box = band;
            box.left += int(std::min_element(columns.begin(), columns.end()) - columns.begin()) + 1;
            if (!TestBox(box, staff))
                continue;
        }
        SearchNeighbours(box, staff);
    }
    for (int i = 0; i < heads.Count(); ++i)
        SearchStack(heads[i].rect, staff);
    heads.RemoveIf([&](const StemlessHead& head) {
        const XYWHRect square = NetSquare(head.rect, staff.Space());
        return set.IsInsidePage(square) &&
               set.engine->RecognizeWholeNote(square).code != trevakin::SymbolCode::WholeNote;
    });
    return heads;
}

/// Trims the box, and takes it among the heads if it is one.
bool WholeNoteFinder::TestBox(CRect& box, const StaveParams& staff)
{
    const int space = staff.Space();
    if (10 * box.Width() < 13 * space)
        box.right = box.left + (widthCount > 0 ? widthSum / widthCount : 2 * space);
    BoxTrimmer(set.Image(), box, space).Trim();
    if (2 * std::min(box.Width(), box.Height()) <= space)
        return false;
    const WholeNoteShape shape(box, staff);
    const StemlessHead head{box, shape.Position()};
    const auto isThere = [&](const StemlessHead& other) {
        return other.position == head.position && MostlyOverlaps(other.rect, head.rect);
    };
    if (head.position < LowestPosition || head.position > HighestPosition ||
        std::any_of(heads.begin(), heads.end(), isThere) || !shape.IsWholeNote(!heads.IsEmpty()) ||
        !CheckLedgerLines(head, staff))
        return false;
    widthSum += box.Width(), ++widthCount;
    return heads.Add(head);
}

/// The heads a third higher and lower have the same sides as this one, even where accidentals hide those.
void WholeNoteFinder::SearchStack(const CRect& head, const StaveParams& staff)
{
    for (const int down : {1, -1}) {
        CRect next = head.Moved({0, down * staff.Space()});
        TestBox(next, staff);
    }
}

/// The head a step higher or lower stands beside this one. So does that of another voice which has the same note.
void WholeNoteFinder::SearchNeighbours(const CRect& head, const StaveParams& staff)
{
    for (const int down : {1, -1, 0})
        for (const int right : {-1, 1}) {
            CRect beside = head.Moved({right * head.Width(), down * head.Height() / 2});
            CRect closer = head.Moved({right * 7 * head.Width() / 10, down * head.Height() / 2});
            if (!TestBox(beside, staff))
                TestBox(closer, staff);
        }
}

} // namespace vx
