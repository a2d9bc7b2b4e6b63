// How much a glyph looks like a bass clef: a heavy head at the top of the staff, a tail that leans to the lower left,
// and two dots behind it.

#include "Recognition/detection/ConvexBlob.h"
#include "Recognition/page/FuzzyScore.h"
#include "Recognition/signatures/ClefScorers.h"

namespace vx {

namespace {

// Lines are numbered 0 to Spaces, both included, so a loop over lines runs through 4 and a loop
// over spaces stops before it.
constexpr int Spaces = 4;

/// Rows count from the top line of the staff.
class FClefScorer
{
public:
    // The candidate reaches from the top line to the bottom one, so a quarter of its height,
    // rounded, is one space: 65 rows give 16.
    FClefScorer(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& candidate)
        : image(image), lines(StaffLinesAt(staff, candidate.Center().x)), x0(candidate.left), x1(candidate.right),
          y0(candidate.top), w(candidate.Width()), h(candidate.Height()), space((h + 2) / 4),
          rows(image.Rows(candidate)), right(x1), bodyRight(x1)
    {}

    ClefScore Score(ClefPlace place)
    {
        // Both ends must be set before anything else is measured, since Height() and the features
        // below work from them.
        top = GlyphTop();
        bottom = GlyphBottom(place);
        // Past this test Height() is at least 4, so BodyCurve can divide by it.
        if (Height() < h / 4 || w < h / 4 || w > 2 * h || Height() < 4)
            return {};
        const Profile flat = WithoutLines();
        const int middle = (top + bottom) / 2, quarter = (Height() + 2) / 4;
        const int lowerHalf = flat.Mean({middle, bottom});
        // Must run before BodyCurve and before the box is built: it may move bodyRight, which
        // BodyCurve reads, and right, which ends the box.
        const double dots = Dots();
        // An empty lower half would make its ratio Unmeasured and so count against the clef; it
        // takes 6 instead, the last bound in that row.
        const double score = FuzzyScore({
            {1, 0, 0.25, 0, 0.125, Ratio(top, h)},
            {1, 0.33, 1, 0.55, 0.8, Ratio(Height(), h)},
            {1, 0.8, 3, 1.2, 2, Ratio(Height(), w)},
            {1, 1, 10, 1.45, 6, lowerHalf == 0 ? 6 : Ratio(flat.Mean({top, middle}), lowerHalf)},
            {1, 0.175, 1, 0.38, 0.8, Ratio(flat.Mean({top, top + quarter + 1}), w)},
            {1, 0, 0.5, 0.1, 0.3, Ratio(flat.Mean({bottom - quarter, bottom}), w)},
            {1, 0.8, 4, 1.05, 3,
             Ratio(flat.Mean({middle - quarter, middle + 1}), flat.Mean({middle, middle + quarter + 1}))},
            {1.5, 0.15, 1, 0.4, 1, TailLean()},
            {1.5, 0, 4, 1.75, 2.25, dots},
            {1.5, 0.05, 1, 0.2, 1, BodyCurve()},
            {1.5, 0, 2, 0.11, 2, HeadHook()},
        });
        return {score, {x0, y0 + top, right, y0 + bottom}};
    }

private:
    int Height() const { return bottom - top; }

    /// Neither empty nor a staff line, and the rows beside it too.
    bool IsInGlyph(int row) const
    {
        // A staff line fills nearly the whole width: with w = 40, only rows with 2 to 37 black
        // pixels pass. Callers keep row + 1 below h.
        const auto isPartial = [&](int i) { return rows[i] >= 2 && rows[i] < w - 2; };
        return (row == 0 || isPartial(row - 1)) && isPartial(row) && isPartial(row + 1);
    }

    // Takes the first row that is in the glyph, or the next ink below it if that was a speck. A
    // start too far down is not believed and gives 0, the top line: with h = 64 the limit for the
    // checked row is 24.
    int GlyphTop() const
    {
        int row = 0;
        while (row < h / 2 && !IsInGlyph(row))
            ++row;
        int checked = row + 2;
        if (rows[checked] < 2) { // that was a speck
            while (checked < h && rows[checked] < 2)
                ++checked;
            row = checked;
        }
        return checked > (3 * h + 4) / 8 ? 0 : row;
    }

    // Searches upwards from near the bottom line, and from higher up for a clef change. With h =
    // 64 the search starts at row 54 or 46; if that row is already in the glyph, the bottom stays
    // at 57.
    int GlyphBottom(ClefPlace place) const
    {
        int row = h - h / 8 + 1;
        for (int i = h - (place == ClefPlace::Start ? h / 8 : h / 4) - 2; i > h / 2 && !IsInGlyph(i); --i)
            row = i - 1;
        // Ink below a gap is cut off. The loop goes on after a hit, so the uppermost gap in the
        // lower half decides: empty rows at 50 and 40 give 48 first, then 38.
        for (int i = row - 3; i >= h / 2; --i)
            if (rows[i + 1] < 2)
                row = i - 1;
        return row;
    }

    /// Near a staff line, a row has no more ink than the first clear one beyond it.
    Profile WithoutLines() const
    {
        Profile flat = rows;
        const int clearance = std::max(1, std::min(image.Scale().unit, space / 4));
        for (int line = 0; line <= Spaces; ++line) {
            // The bottom line is compared with the row above it, as the row below would lie
            // outside the profile. With a clearance of 2, a line at row 16 has rows 15 to 17
            // capped at the count of row 18.
            const int row = lines.lineY[line] - lines.Top(),
                      most = rows[line < Spaces ? row + clearance : row - clearance];
            for (int i = std::max(0, row - clearance + 1); i < std::min(h, row + clearance); ++i)
                flat.counts[i] = std::min(flat[i], most);
        }
        return flat;
    }

    // Climbs the lower half and compares both edges of the ink with those of the last row
    // measured. An edge that moves right on the way up adds 1, one that moves left takes 1 away.
    double TailLean() const
    {
        const int middle = (top + bottom) / 2, probe = x1 - (w + 4) / 8 - 1;
        int lean = 0;
        std::optional<Interval> below;
        for (int row = bottom - 4; row >= middle + 2; --row) {
            // Staff lines and empty rows are passed over, and the next row is compared across
            // them.
            if (rows[row] >= (5 * w + 3) / 6 || rows[row] == 0)
                continue;
            const Run first = image.BlackRunFrom(x0, y0 + row);
            Run last = image.BlackRunUpTo(probe, y0 + row);
            if (last.Length() == 1)
                last = image.BlackRunUpTo(last.start - 1, y0 + row);
            const Interval edges{std::max(first.start, x0), std::min(last.end, probe + 1)};
            if (below)
                lean += Sign(edges.first - below->first) + Sign(edges.last - below->last);
            below = edges;
            const bool isOneStroke = first.end >= edges.last;
            if (edges.first > x0 && (isOneStroke ? first.Length() >= w / 2 : edges.last < probe))
                lean -= 2;
        }
        // The divisor is the number of rows in the loop: bottom 56 and middle 28 give rows 30 to
        // 52, which are 23. A net lean of 12 then yields 0.52.
        return std::min(1.0, Ratio(lean, bottom - middle - 5));
    }

    static int Sign(int value) { return (value > 0) - (value < 0); }

    std::optional<Rect16> DotInSpace(int index) const
    {
        // The inset keeps the lines on both sides out of the band: a space of 16 leaves 12 rows.
        const int inset = std::min(3, space / 6), bandTop = y0 + index * space + inset,
                  bandBottom = bandTop + space - 2 * inset;
        const int least = std::min(3, space / 5);
        if (bandTop >= y0 + bottom || bandBottom <= y0 + top)
            return std::nullopt;
        // The first box reaches two columns into the glyph, for a dot that stands close to it.
        for (const int left : {x1 - 2, x1 + 1})
            if (const auto dot =
                    FindConvexBlob(image, {left, bandTop, left + space / 2, bandBottom}, {least, space / 2}))
                return dot;
        // The last try is a box twice as wide, for a dot further off.
        const auto dot = FindConvexBlob(image, {x1 + 1, bandTop, x1 + 1 + space, bandBottom}, {least, space});
        return dot && dot->right - 1 <= x1 + 1 + space + space / 16 ? dot : std::nullopt;
    }

    double Dots()
    {
        int count = 0, first = 0, misplaced = 0;
        for (int index = 0; index < Spaces; ++index)
            if (const std::optional<Rect16> dot = DotInSpace(index)) {
                right = std::max(right, dot->right);
                // Only the first two dots are judged for place. They should lie in neighbouring
                // spaces, the upper one in the top third: with top 0, a height of 57 and a space
                // of 16, a first dot in space 1 fails, as 19 >= 19.
                if (++count == 1)
                    first = index;
                else if (count == 2)
                    misplaced = (index != first + 1) + (first * space + 3 >= top + (Height() + 2) / 3);
            }
        // Dots in spaces 0 and 2 give 2 - 0.55 = 1.45; three dots are capped at 2.
        return count > 0 ? std::min(2.0, count - 0.55 * misplaced) : DotsInside();
    }

    /// The dots may have been taken for a part of the glyph.
    double DotsInside()
    {
        const Rect16 strip(x1 - (w + 2) / 4, y0 + top, x1 - 1, y0 + bottom);
        Profile ink = image.Rows(strip);
        // The threshold is taken before the line rows are cleared, so their ink still counts in
        // the mean.
        const int level = std::max({1, strip.Width() / 2, ink.mean});
        for (int i = 0; i < ink.Size(); ++i)
            if (ink[i] >= strip.Width() - 1 && NearestStaffStep(lines, strip.top + i) % 2 == 0)
                ink.counts[i] = 0;
        int count = 0, lastBand = -1;
        // A run must be at least 3 rows high, and two runs in the same band count as one dot.
        for (const Span& run : ink.StretchesAtLeast(level))
            if (run.Length() >= 3 && run.Length() <= h / 6 && run.first / space != lastBand)
                ++count, lastBand = run.first / space;
        // More than two runs speak against dots: three count as one, four as none.
        if (count >= 3)
            count = 4 - count;
        // Keeps the dots out of BodyCurve, which would otherwise take them for the right side of
        // the body.
        if (count >= 1)
            bodyRight = strip.left;
        // Two dots found here give 1, half of what two well placed dots behind the glyph give.
        return count / 2.0;
    }

    /// The right side swells outwards at the top, and draws back all the way below.
    double BodyCurve() const
    {
        // Each row gives the mean distance of its ink from this column. Down to topQuarter a move
        // outwards adds 1 and a move inwards takes 1 away; below it the signs are reversed.
        const int centre = (bodyRight + x0 + 1) / 2, topQuarter = top + (Height() / 2 + 1) / 2;
        double balance = 0;
        int before = 0;
        for (int row = top; row < bottom; ++row) {
            int sum = 0, count = 0;
            image.ForEachBlackRunOfRow(y0 + row, centre + (row <= topQuarter ? 4 : -2), bodyRight, [&](const Run& run) {
                for (int x = std::max(run.start, centre); x < std::min(run.end, bodyRight); ++x)
                    sum += x - centre, ++count;
            });
            if (rows[row] == 0)
                balance -= 1.5;
            // A row with ink only on the left leaves the last offset in place for the next
            // comparison.
            if (count == 0)
                continue;
            const int offset = RoundedMean(sum, count);
            if (row > top)
                balance += Sign(offset - before) * (row <= topQuarter ? 1 : -1);
            before = offset;
        }
        return balance / Height();
    }

    /// The hole under the arch of the head, in a row that crosses both its sides.
    std::optional<Run> HoleInRow(int y, bool mayBeOpenAbove) const
    {
        // Three runs in a row are wanted: the left side of the arch, the white hole, and the right
        // side.
        const Run left = image.BlackRunFrom(x0 + 1, y), hole = image.RowRunAt(left.end, y),
                  after = image.RowRunAt(hole.end, y);
        const int x = hole.Middle();
        const bool fits = x > std::max(left.start, x0) + (w + 2) / 4 && x <= x1 - w / 3 &&
                          hole.Length() > (h + 8) / 16 && after.end > x0 + int(3 * w / 5 - 1.5) && after.start < x1;
        // Further down, the arch must close within two pixels above the hole, or the white is
        // merely open space. HeadHook waives this for its first three rows.
        const bool isOpenAbove = !image.IsBlack(x, y - 1) && !image.IsBlack(x, y - 2);
        return fits && (mayBeOpenAbove || !isOpenAbove) && !image.IsBlack(x, y + 1) ? std::optional(hole)
                                                                                    : std::nullopt;
    }

    double HeadHook() const
    {
        // The first row with a fitting hole decides, even if HookBelow then finds nothing to
        // measure.
        for (int row = top + 1; row <= top + std::min((Height() + 2) / 4, Height() / 2 - 2); ++row)
            if (const std::optional<Run> hole = HoleInRow(y0 + row, row <= top + 3))
                return HookBelow(*hole, y0 + row);
        return Unmeasured;
    }

    double HookBelow(Run hole, int startY) const
    {
        // Follows the hole down for a fifth of the height, or until its middle meets ink. With a
        // height of 57 that is 12 rows; 5 moves outwards and 1 inwards give 4 / 12 = 0.33.
        const int length = (Height() + 3) / 5;
        int outward = 0, inward = 0, strokeEnd = image.RowRunAt(hole.end, startY).end;
        for (int y = startY + 1; y <= startY + length; ++y) {
            const Run next = image.RowRunAt(hole.Middle(), y);
            if (next.black)
                break;
            const int nextEnd = image.RowRunAt(next.end, y).end;
            outward += (next.end > hole.end) + (nextEnd > strokeEnd && nextEnd <= x1);
            inward += next.end < hole.end;
            hole = next, strokeEnd = std::min(nextEnd, x1);
        }
        return outward >= Height() / 20 ? Ratio(outward - inward, length) : Unmeasured;
    }

    const CRunLengthImage& image;
    const StaffSegment lines;
    const int x0, x1, y0, w, h, space;
    const Profile rows;
    // Rows of the candidate, bottom exclusive; both are 0 until Score sets them.
    int top = 0, bottom = 0;
    int right;     // with the dots
    int bodyRight; // without them
};

} // namespace

ClefScore ScoreFClef(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& candidate, ClefPlace place)
{
    // Five lines are needed because WithoutLines reads lineY up to index 4. The least height of 16
    // keeps space at 4 or more, so DotsInside can divide by it.
    if (staff.LineCount() != Spaces + 1 || candidate.Height() < 4 * Spaces)
        return {};
    return FClefScorer(image, staff, candidate).Score(place);
}

} // namespace vx
