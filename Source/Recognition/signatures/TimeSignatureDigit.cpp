// Tells the digits of time signatures apart by where their ink lies, and by the holes in their two halves.

#include "Recognition/signatures/TimeSignatureNumbers.h"

#include <climits>

namespace vx {

namespace {

/// The rows or columns from first to last, both included.
constexpr Span Through(int first, int last) { return {first, last + 1}; }

/// The paper that a half of a digit encloses.
enum class Hole
{
    // Closed on both sides, with strokes whose widths differ by less than the tolerance in
    // CompareStrokes.
    Balanced,
    ThinLeft, ///< the stroke on that side is the thinner one
    ThinRight,
    // The paper reaches the edge of the half on that side before any stroke stops it.
    OpenLeft,
    OpenRight,
    // No starting point was found, the hole has three rows or fewer, its strokes leave the box in
    // all of its rows, or its outline does not bulge.
    None,
};
// A thin stroke and a missing one count alike here; callers that must tell them apart compare with
// the open value itself.
bool IsWeakAtLeft(Hole hole) { return hole == Hole::ThinLeft || hole == Hole::OpenLeft; }
bool IsWeakAtRight(Hole hole) { return hole == Hole::ThinRight || hole == Hole::OpenRight; }

// Serves for one half and one call: rows and clippedRows pile up during the trace and are not
// reset.
class HoleTracer
{
public:
    HoleTracer(const CRunLengthImage& image, const Rect16& half) : image(image), half(half) {}

    // Climbs from a point inside the hole to the ink above it, then walks down again to the ink
    // below and records the strokes beside every row. Going to the middle of the paper in each row
    // lets the walk follow a slanting hole. Paper that leaves the half on either walk ends the
    // trace as open.
    Hole TraceDigitHole(bool isUpperHalf)
    {
        std::optional<CPoint> point = PointInHole();
        if (!point)
            return Hole::None;
        for (Run run; !(run = image.RowRunAt(point->x, point->y)).black && point->y >= 0;
             point->Set(run.Middle(), point->y - 1))
            if (run.start < half.left || run.end > half.right)
                return run.start < half.left ? Hole::OpenLeft : Hole::OpenRight;
        // The climb stopped on the black row, so stepping down before the lookup starts with the
        // topmost row of paper. The test is stricter than on the way up: paper that merely touches
        // the edge is open too. Record relies on this, as it looks for ink right beside the hole.
        for (Run run; !(run = image.RowRunAt(point->x, ++point->y)).black; point->x = run.Middle()) {
            if (run.start <= half.left || run.end >= half.right)
                return run.start <= half.left ? Hole::OpenLeft : Hole::OpenRight;
            Record(run, point->y);
        }
        // At least four rows must be left, or the ranges below would reach past the last one.
        if (rows.size() <= 3 || clippedRows == int(rows.size()) || !Bulges())
            return Hole::None;
        // The strokes are compared in the part of the hole nearest the waist of the digit, and a
        // little beyond its middle. Of 10 rows, an upper hole uses 4 to 9 and a lower one 0 to 6.
        const int middle = int(rows.size()) / 2;
        return CompareStrokes(isUpperHalf ? Span{middle - 1, int(rows.size())} : Through(0, middle + 1));
    }

private:
    struct Row
    {
        Run left, right; ///< the strokes on both sides
    };

    // Probes the middle row of the half at its centre. If ink is there, the paper to its left is
    // taken, or that to its right when the ink begins at the left edge. Paper that runs to the
    // right edge encloses nothing.
    std::optional<CPoint> PointInHole() const
    {
        const int lastRow = half.bottom - 1, probeRow = lastRow - half.Height() / 2;
        int x = half.Center().x;
        if (const Run ink = image.RowRunAt(x, probeRow); ink.black) {
            const Run paper = image.RowRunAt(ink.start > half.left + 1 ? ink.start - 1 : ink.end, probeRow);
            if (paper.end >= half.right)
                return std::nullopt;
            x = paper.Middle();
        }
        // It lies above the stroke that closes the half.
        Run run = image.ColumnRunAt(x, lastRow);
        // A little paper below the closing stroke is skipped. In a half 20 rows high, paper that
        // begins 3 rows above the last one is less than the limit of 5, so the stroke above it is
        // taken, and the point lands over that stroke.
        if (!run.black && lastRow - run.start < half.Height() / 4)
            run = image.ColumnRunAt(x, run.start - 1);
        return CPoint(x, run.black ? run.start - 1 : lastRow);
    }

    // Expects ink directly on both sides of the hole.
    void Record(const Run& hole, int y)
    {
        Row row{image.RowRunAt(hole.start - 1, y), image.RowRunAt(hole.end, y)};
        // When the gap beyond a stroke ends inside the half, there is more ink farther out, and
        // both count as one stroke together with the gap. One such gap is bridged on each side.
        if (const Run gap = image.RowRunAt(row.left.start - 1, y); gap.start > half.left)
            row.left.start = image.RowRunAt(gap.start - 1, y).start;
        if (const Run gap = image.RowRunAt(row.right.end, y); gap.end < half.right)
            row.right.end = image.RowRunAt(gap.end, y).end;
        // Runs are not bound to the box, so ink such as a staff line may carry a stroke out of it.
        // These rows are counted before the strokes are cut to the half, since the cut hides the
        // fact.
        clippedRows += row.left.start < half.left || row.right.end > half.right;
        row.left.start = std::max(row.left.start, half.left);
        row.right.end = std::min(row.right.end, half.right);
        rows.push_back(row);
    }

    /// Hole and strokes are widest in the middle.
    bool Bulges() const
    {
        // Each pair of rows gives up to four votes, one for every edge of the two strokes that
        // moves outwards, and loses one for every edge that moves inwards. Below the middle the
        // signs are turned round. Straight sides give 0, which passes.
        const auto sign = [](int value) { return (value > 0) - (value < 0); };
        int votes = 0;
        for (size_t i = 1; i < rows.size(); ++i) {
            const Row &above = rows[i - 1], &row = rows[i];
            const int widens = sign(above.left.start - row.left.start) + sign(above.left.end - row.left.end) +
                               sign(row.right.start - above.right.start) + sign(row.right.end - above.right.end);
            votes += i <= rows.size() / 2 ? widens : -widens;
        }
        return votes >= 0;
    }

    // Judges both strokes by their mean width and by their thinnest place. The left one is tested
    // first and wins if each is thinner by one of the measures.
    Hole CompareStrokes(Span range) const
    {
        struct Widths
        {
            int mean = 0, thinnest = INT_MAX;
        };
        const auto measure = [&](Run Row::*side) {
            Widths widths;
            for (int i = range.first; i < range.end; ++i) {
                // The thinnest place is the overlap with the row above, which shows how thin a
                // slanting stroke is where its rows are wide. It turns negative where the runs do
                // not meet. The first row is compared with itself and so gives its full length.
                const Run &run = rows[i].*side, &above = rows[std::max(i - 1, range.first)].*side;
                widths.mean += run.Length();
                widths.thinnest =
                    std::min(widths.thinnest, std::min(run.end, above.end) - std::max(run.start, above.start));
            }
            widths.mean = RoundedMean(widths.mean, range.Length());
            return widths;
        };
        const Widths left = measure(&Row::left), right = measure(&Row::right);
        // Means of 8 and 12 give a tolerance of 3, and 8 <= 12 - 3 makes the first stroke the
        // thinner one. Narrow strokes must still differ by 2.
        const int tolerance = std::max(2, ((left.mean + right.mean) / 2 + 1) / 3);
        const auto isThinner = [&](const Widths& a, const Widths& b) {
            return a.thinnest < b.thinnest - tolerance || a.mean <= b.mean - tolerance;
        };
        return isThinner(left, right) ? Hole::ThinLeft : isThinner(right, left) ? Hole::ThinRight : Hole::Balanced;
    }

    const CRunLengthImage& image;
    const Rect16 half;
    std::vector<Row> rows;
    int clippedRows = 0;
};

// Holds the ink profiles of one box, with rows and columns counted from its top left corner, while
// the runs are looked up in image coordinates. The members are initialised in the order of their
// declaration, and the profiles need box, w and middle, so these must stay in front.
class DigitShape
{
public:
    DigitShape(const CRunLengthImage& image, const Rect16& box, int middleLine)
        : image(image), box(box), w(box.Width()), h(box.Height()), line(middleLine - box.top), middle(box.Center()),
          quarter((h + 2) / 4), threeQuarters((3 * h + 2) / 4), someInk((w / 2 + 2) / 4), rows(image.Rows(box)),
          columns(image.Columns(box)), leftHalf(RowsOf(box.left, middle.x)), rightHalf(RowsOf(middle.x, box.right)),
          leftQuarter(RowsOf(box.left, (box.left + middle.x) / 2))
    {}

    // The first shape that fits wins, so the order matters. A loop digit that cannot be named
    // falls through to the 5, but a 4 that fails its confirmation is not tried as a 1.
    int Classify() const
    {
        if (LooksLikeDigitTwo() && HasBaseOfTwo())
            return 2;
        if (const int digit = HasTwoUprights() && HasRightInkAboveAndBelow() ? ClassifyLoopDigit() : 0)
            return digit;
        if (LooksLikeDigitFive() && IsOpenLikeFive())
            return 5;
        // Neither a 4 nor a 1 has much ink at the far left of its upper part, and both need a
        // column that is inked over three quarters of the height.
        if (leftQuarter.Mean(Through((h + 4) / 8, line / 2)) > (w / 4 + 1) / 2 || columns.max < threeQuarters)
            return 0;
        if (LooksLikeDigitFour())
            return ConfirmDigitFour() ? 4 : 0;
        return IsDigitOne() ? 1 : 0;
    }

private:
    Profile RowsOf(int left, int right) const { return image.Rows({left, box.top, right, box.bottom}); }
    // The middle row belongs to neither half.
    Hole UpperHole() const { return HoleTracer(image, {box.left, box.top, box.right, middle.y}).TraceDigitHole(true); }
    Hole LowerHole() const
    {
        return HoleTracer(image, {box.left, middle.y + 1, box.right, box.bottom}).TraceDigitHole(false);
    }

    /// Where the ink of a row begins; the right edge for a row that begins black or is empty.
    int LeftInkEdge(int y) const
    {
        const Run run = image.RowRunAt(box.left, y);
        return run.black ? box.right : std::min(run.end, box.right);
    }

    // 2

    bool LooksLikeDigitTwo() const
    {
        // In a box of 16 by 32, the right half needs a mean above 1 in its top quarter and above 2
        // from row 28 down, and between the staff line and row 28 some row with at most 3.
        const int base = (7 * h + 4) / 8;
        return rightHalf.Mean(Through(0, quarter)) > (w / 2 + 4) / 8 && rightHalf.Mean({base, h}) > someInk &&
               rightHalf.Min(Through(line + h / 64, base)) <= (3 * (w / 2) + 4) / 8;
    }

    /// A heavy, level foot, to which a stroke runs down from the right.
    bool HasBaseOfTwo() const
    {
        const Profile lower = image.Columns({box.left, middle.y, box.right, box.bottom});
        if (rows.Mean({threeQuarters, h}) < (3 * w + 4) / 8 || rightHalf.Mean(Through(1, quarter)) < someInk ||
            rightHalf.Mean({threeQuarters, h - 1}) < someInk - 1 ||
            lower.max - lower.Mean(Through(w / 4, 3 * w / 4)) > 2 * (h / 2) / 5)
            return false;
        // Counts how often the left margin shrinks from row to row, less how often it grows.
        // Margins of 9, 7, 7, 4 and 0 give 3, and 2 are enough. Counting begins at the first row
        // that starts with paper; later rows that start black have a margin of 0.
        int lead = 0;
        for (int y = box.top + line + 2, before = -1; y < box.bottom; ++y) {
            const Run run = image.RowRunAt(box.left, y);
            const int margin = run.black ? 0 : run.end - box.left;
            if (before >= 0)
                lead += (margin < before) - (margin > before);
            if (before >= 0 || !run.black)
                before = margin;
        }
        return lead >= 2;
    }

    // 3, 6, 8 and 9

    bool HasTwoUprights() const
    {
        // The fullest column on either side must stand out from the emptiest one between them. At
        // a height of 30, the taller needs 24 rows of ink, the other at most 12 fewer, and the dip
        // must be 9 deep.
        const int left = columns.IndexOfMax(Through(0, w / 2)), right = columns.IndexOfMax({w / 2 + 1, w});
        const int lower = std::min(columns[left], columns[right]);
        return columns.CountAtLeast(h) <= (2 * w + 2) / 4 + 1 && columns.max >= (4 * h + 2) / 5 &&
               columns.max - lower <= (2 * h + 2) / 5 && lower - columns.Min(Through(left, right)) >= (3 * h + 5) / 10;
    }

    bool HasRightInkAboveAndBelow() const
    {
        // The row of the staff line and its neighbours are left out, as its ink would count for
        // the digit.
        return rightHalf.Mean(Through(2, line - 2)) >= someInk && rightHalf.Mean({line + 2, h - 1}) >= someInk &&
               rightHalf.Mean({threeQuarters, h - 1}) > (w / 2 + 4) / 8;
    }

    /// The right side is one stroke, without the waist of a 3 or an 8.
    bool HasBackOfNine() const
    {
        const int lastQuarter = (box.right + middle.x) / 2;
        const Profile outer = RowsOf(lastQuarter, box.right), inner = RowsOf(middle.x, lastQuarter);
        // The emptiest row may fall short of a full quarter of the width by half the mean at most.
        // With a width of 16 and a mean of 3, it needs 2 of its 4 columns inked.
        const bool isFull = (outer.mean + 1) / 2 >= w / 4 - outer.Min(Through(quarter, threeQuarters));
        int rises = 0, falls = 0;
        for (int i = quarter + 2; i <= threeQuarters; ++i) {
            const bool isRising = inner[i - 2] < inner[i - 1] && inner[i - 1] < inner[i];
            // Ink that shrinks and then grows again follows a bow that is open to the left. The
            // reverse, with three steps or more both ways, is the inward bulge of a waist.
            if (isRising && falls > 0)
                return isFull;
            rises += isRising;
            falls += inner[i - 2] > inner[i - 1] && inner[i - 1] > inner[i];
        }
        return isFull && (rises < 3 || falls < 3);
    }

    bool HasWaistAtLeft() const
    {
        bool hasFallen = false;
        for (int i = quarter + 1; i <= threeQuarters; ++i) {
            if (hasFallen && leftQuarter[i] > leftQuarter[i - 1])
                return true;
            hasFallen = hasFallen || leftQuarter[i] < leftQuarter[i - 1];
        }
        return false;
    }

    // Names the digit from the pair of holes, and returns 0 for a pair that fits none, so that
    // Classify goes on.
    int ClassifyLoopDigit() const
    {
        if (leftHalf.Mean(Through(2, quarter)) < someInk || leftHalf.Mean({threeQuarters, h - 1}) < someInk)
            return 0;
        const Hole upper = UpperHole(), lower = LowerHole();
        if (upper == Hole::None || lower == Hole::None)
            return 0;
        if ((IsWeakAtLeft(upper) && IsWeakAtLeft(lower)) || (upper == Hole::OpenLeft && lower == Hole::Balanced))
            return 3;
        if ((upper == Hole::Balanced && lower == Hole::Balanced) ||
            (upper == Hole::ThinRight && lower == Hole::ThinLeft))
            return KindOfEight();
        if (IsWeakAtRight(upper) && lower != Hole::OpenLeft && lower != Hole::OpenRight) {
            // An open upper hole needs this nearly empty row to be a 6. A merely thin stroke
            // without it may still be any of the four.
            const bool hasGapAtRight = rightHalf.Min(Through(h / 4, line)) <= (w / 2 + 2) / 5;
            return hasGapAtRight ? 6 : upper == Hole::OpenRight ? 0 : KindOfEight();
        }
        if (upper == Hole::Balanced && IsWeakAtLeft(lower))
            return HasBackOfNine() ? 9 : 3;
        return 0;
    }

    /// In fat print the holes of all four are closed.
    int KindOfEight() const
    {
        // A row in the middle with next to no ink at the left means that the left side is open, as
        // in a 3.
        if (leftHalf.Min(Through(quarter, threeQuarters)) <= (w / 2 + 4) / 8)
            return 3;
        return !HasWaistAtLeft() ? 6 : HasBackOfNine() ? 9 : 8;
    }

    // 5

    bool LooksLikeDigitFive() const
    {
        return leftHalf.Min(Through(h / 4, threeQuarters)) <= (3 * w + 4) / 8 &&
               leftHalf.IndexOfMax(Through(h / 8, line - h / 8)) <= (3 * h + 4) / 8 &&
               leftHalf.IndexOfMax(Through(line + h / 8, (7 * h + 4) / 8)) >= (5 * h + 4) / 8 &&
               rightHalf.Min(Through(h / 4, line - h / 64)) <= someInk;
    }

    /// To the right above, and to the left below.
    bool IsOpenLikeFive() const
    {
        // The first of these five rows whose paper has ink to its left and runs out at the right
        // settles the matter by the lower hole; without such a row it is no 5.
        for (int y = box.top + quarter - 2; y <= box.top + quarter + 2; ++y)
            if (const Run run = image.RowRunAt((box.left + box.right + 1) / 2 - 1, y);
                !run.black && run.start > box.left && run.end > box.right)
                return IsWeakAtLeft(LowerHole());
        return false;
    }

    // 4 and 1

    /// A wide bar below the middle, and a narrower foot.
    bool LooksLikeDigitFour() const
    {
        const int eighth = (h + 4) / 8;
        // The foot is sought at three heights, because a staff line or a serif may widen the rows
        // at one of them. For a width of 16, it has 3 to 12 inked columns, and the bar at least 9.
        const Span lower{line + eighth, h - eighth};
        const auto isFoot = [&](int ink) { return ink > (w + 4) / 8 && ink <= (3 * w + 2) / 4; };
        return (rows.Mean(lower) >= quarter || rows.Mean({line, line + eighth}) >= (h + 1) / 2) &&
               (isFoot(rows.Mean(Through(7 * h / 8, 11 * h / 12))) ||
                isFoot(rows.Mean(Through(5 * h / 6, 7 * h / 8))) || isFoot(rows.Min({h - 5, h}))) &&
               rows.Max(lower) >= (5 * w + 4) / 9;
    }

    /// The first row of the slanted stroke of a 4 below the top line; that of the middle line when there is none.
    int TopOfSlant() const
    {
        const int middleLine = box.top + line, inner = box.left + (3 * w + 4) / 8;
        // Ink at the right edge is passed over in favour of the next ink to its left. A row whose
        // ink reaches from there to the left of inner, as a staff line does, gives a value that
        // the loop below skips.
        const auto rightEndOfInk = [&](int y) {
            const Run run = image.RowRunAt(box.right - 1, y);
            if (!run.black || run.start <= inner)
                return run.start;
            return run.end > box.right + (w + 2) / 4 ? box.left : image.RowRunAt(run.start - 1, y).start;
        };
        const auto isLineOrBlank = [&](int y) {
            const Run run = image.RowRunAt(box.left + (3 * w + 2) / 4, y);
            const bool atLeft = run.start <= box.left, atRight = run.end >= box.right;
            // A line may stop short of one edge of the box if it runs past the other by a quarter
            // of the width.
            return run.black ? (atLeft || run.end >= box.right + w / 4) && (atRight || run.start <= box.left - w / 4)
                             : atLeft && atRight;
        };
        int y = box.top;
        while (y < middleLine && rightEndOfInk(y) <= inner)
            ++y;
        // If a line or blank paper follows at once, the ink found above it is not the slant yet,
        // and the search moves on below.
        if (y < middleLine && isLineOrBlank(y + 1))
            for (++y; y < middleLine && isLineOrBlank(y);)
                ++y;
        return y;
    }

    /// Both edges of the upper stroke run down to the left.
    bool ConfirmDigitFour() const
    {
        // Follows the right edge of the slant downwards, each row starting from the edge of the
        // last, and then checks the left edge apart from it. Steps to the left, and level ones on
        // the right edge, speak for a 4.
        const int top = TopOfSlant(), middleLine = box.top + line;
        int good = 0, bad = 0, edges = 0;
        for (int y = top, edge = box.right - 1, before = INT_MAX; y < middleLine; ++y, ++edges) {
            Run run = image.RowRunAt(edge, y);
            if (run.black) {
                const bool leftIsNearer = edge - run.start < run.end - edge;
                // Ink that is deep on both sides is the bar or another wide stroke, where there is
                // no edge left to follow.
                if (std::min(edge - run.start, run.end - edge) >= (w + 2) / 4)
                    break;
                run = image.RowRunAt(leftIsNearer ? run.start - 1 : run.end, y);
            }
            if (edges > 0)
                ++(run.start > box.left && run.start <= before ? good : bad);
            if (run.start > box.left)
                before = edge = run.start;
        }
        for (int y = top + 1; y < middleLine; ++y)
            good += LeftInkEdge(y)<LeftInkEdge(y - 1), bad += LeftInkEdge(y)> LeftInkEdge(y - 1);
        // With 10 rows followed and 12 between top and line, all is 22: good must exceed 3, bad
        // stay below 6, and good lead by 2. So 7 against 3 passes, and 7 against 6 does not.
        const int all = edges + middleLine - top;
        return edges > 3 && good > (all + 4) / 8 && bad < (all + 2) / 4 && good >= std::max(2, (all + 8) / 16) + bad;
    }

    /// An even stroke, with a flag at its top.
    bool IsDigitOne() const
    {
        // The tenth of the height next to the staff line and at both ends is left out, so that the
        // line and a serif do not disturb the measure.
        const int clearance = (h + 5) / 10, least = (h + 4) / 8;
        const Span lower{line + clearance, h - clearance};
        return rows.Mean(lower) >= least &&
               rows.Mean(Through(clearance, line - clearance)) > rows.Mean(lower) + image.Scale().unit / 2 &&
               rows.Max(lower) - rows.Min(lower) <= w / 8;
    }

    const CRunLengthImage& image;
    const Rect16 box;
    const int w, h;
    const int line; // the row of the staff line within the box
    const CPoint middle;
    const int quarter, threeQuarters; // rows
    const int someInk;                // in a row of a half
    const Profile rows, columns;
    const Profile leftHalf, rightHalf, leftQuarter; // by row
};

} // namespace

// Returns 1 to 6, 8 or 9, or 0 for an empty box and for ink that fits none of them. The middle
// line is given in image rows, like the box.
int ClassifyTimeSignatureDigit(const CRunLengthImage& image, const Rect16& box, int middleLine)
{
    return box.IsEmpty() ? 0 : DigitShape(image, box, middleLine).Classify();
}

} // namespace vx
