// How much a glyph looks like a treble clef: taller than the staff, with a loop at the top, a stroke that slants from
// there to the lower left, and a round bowl.

#include "Recognition/page/FuzzyScore.h"
#include "Recognition/signatures/ClefScorers.h"

#include <optional>

namespace vx {

namespace {

// Measures a glyph against the proportions of a treble clef and joins nine criteria into one fuzzy
// score. Score first finds the rows of the glyph with GlyphRows, which tells staff lines from
// other ink, then trims strokes at its sides, and only then measures ink, loop, stroke and bowl.
// These measurements read the box that the first two steps have narrowed, so they must come after
// them. Where they go row by row they skip the staff lines, whose ink says nothing about the
// glyph.
class GClefScorer
{
public:
    // A row counts as a staff line from five sixths of the width in ink, 25 of 30 columns. The
    // rows reach a quarter of the height beyond the candidate at either end.
    GClefScorer(const CRunLengthImage& image, const Rect16& candidate)
        : image(image), candidate(candidate), w(candidate.Width()), h(candidate.Height()),
          rows(image, candidate, h / 4, (5 * w + 3) / 6), box(candidate)
    {}

    ClefScore Score(ClefPlace place)
    {
        // Both searches start at the middle row and give up after two empty rows. Edge returns the
        // last inked row itself, so the bottom needs one more to be exclusive.
        box.top = rows.Edge(-1, 2, (h + 3) / 6);
        box.bottom = rows.Edge(+1, 2, (h + 3) / 6) + 1;
        if (box.Height() < h / 4 || w < h / 4 || w > 2 * h)
            return {};
        TrimUprightStrokes();
        // Trimming a narrow glyph from both sides can leave nothing, and the width is a divisor
        // below.
        if (box.IsEmpty())
            return {};

        const int width = box.Width(), middle = candidate.Center().x;
        int leftInk = 0, rightInk = 0;
        for (int space = 0; space < 4; ++space) {
            leftInk += MeanInkInSpace(space, candidate.left, middle);
            rightInk += MeanInkInSpace(space, middle, candidate.right);
        }
        // Negative when the glyph begins above the candidate: 12 rows above it at a height of 40
        // give -0.3.
        const double top = Ratio(box.top - candidate.top, h);
        const double score = FuzzyScore({
            place == ClefPlace::Start ? FuzzyCriterion{1, -0.4, 0.05, -0.4, -0.2, top}
                                      : FuzzyCriterion{1, -0.5, 0.25, -0.25, 0.05, top},
            {1, 0.85, 1.75, 1, 1.5, Ratio(box.Height(), h)},
            {1, 1.7, 3.66, 2.1, 3, Ratio(box.Height(), width)},
            {1, -0.25, 0.24, -0.125, 0.1, Ratio((leftInk + 2) / 4 - (rightInk + 2) / 4, width)},
            {1, 0.01, 0.52, 0.165, 0.27, Ratio(MeanInkInSpace(0, candidate.left, candidate.right), width)},
            {1, 0.22, 0.95, 0.5, 0.8, Ratio(MeanInkInSpace(2, candidate.left, candidate.right), width)},
            {1.25, 0, 0.5, 0.1, 0.33, Ratio(LoopHeight(), box.Height())},
            {1.5, 0.05, 1.1, 0.25, 0.8, Ratio(StrokeSlant(), width)},
            {1.5, 0.1, 8, 0.75, 8, BowlRoundness()},
        });
        return {score, box};
    }

private:
    /// A barline or an accidental may touch the clef.
    void TrimUprightStrokes()
    {
        // For a box 80 rows high, whole is 71 and half is 36. The profiles are taken before the
        // loop moves the box, so index i stays the column candidate.left + i.
        const int middle = box.Center().y, whole = box.Height() * 7 / 8 + 1, half = (whole + 1) / 2;
        const Profile upper = image.Columns({box.left, box.top, box.right, middle});
        const Profile lower = image.Columns({box.left, middle + 1, box.right, box.bottom});
        // Looks at about a sixth of the width from either side without stopping at the first
        // stroke, so the innermost one sets the edge.
        for (int i = 0; i <= (w + 3) / 6; ++i) {
            const int j = w - 1 - i;
            if (upper[i] + lower[i] >= whole || std::max(upper[i], lower[i]) > half)
                box.left = candidate.left + i + 2;
            // The upper half is judged more strictly here: 34 rows are enough where the left side
            // needs more than 36.
            if (upper[j] + lower[j] >= whole || upper[j] >= (15 * half + 8) / 16 || lower[j] > half)
                box.right = candidate.right - 3 - i;
        }
    }

    int MeanInkInSpace(int space, int left, int right) const
    {
        int sum = 0, count = 0;
        // Space 2 of a candidate 40 rows high covers its rows 20 to 29. Rows outside the box or on
        // a staff line enter neither the sum nor the count.
        for (int y = candidate.top + space * h / 4, end = y + h / 4; y < end; ++y)
            if (y >= box.top && y < box.bottom && !rows.IsLine(y))
                sum += image.Rows({left, y, right, y + 1}).total, ++count;
        return RoundedMean(sum, count);
    }

    /// The white between the last two strokes of a row, when it is no wider than the loop can be.
    std::optional<Run> LoopInRow(int y) const
    {
        const Run outer = image.BlackRunUpTo(box.right - 1, y), hole = image.RowRunAt(outer.start - 1, y);
        // In a box 30 columns wide the hole may be up to 10 columns long.
        const bool fits = hole.start > box.left && hole.Length() > 0 && hole.Length() <= (box.Width() + 2) / 3 &&
                          hole.Middle() > box.Center().x;
        return fits ? std::optional(hole) : std::nullopt;
    }

    int LoopHeight() const
    {
        int y = box.top;
        std::optional<Run> hole;
        for (; !hole && y <= box.top + (box.Height() + 2) / 4; ++y)
            hole = rows.IsLine(y) ? std::nullopt : LoopInRow(y);
        // The row of the hole counts as 1, and y already stands on the next one. Without a hole
        // the result is 1 as well.
        int height = 1;
        for (int x = hole ? hole->Middle() : 0, misses = 0; hole && misses < 3 && y < box.bottom; ++y) {
            if (rows.IsLine(y))
                continue;
            Run run = image.RowRunAt(x, y);
            // Behind a skipped line the loop may have moved to the left. If its stroke starts at
            // most two columns before x, the white left of that stroke is followed instead.
            if (run.black && rows.IsLine(y - 1) && x - run.start <= 2)
                run = image.RowRunAt(run.start - 1, y);
            // A row with white resets the misses, so one or two bad rows are bridged and the third
            // in succession ends the loop.
            if (!run.black && run.start > candidate.left && run.end < candidate.right)
                ++height, x = run.Middle(), misses = 0;
            else
                ++misses;
        }
        return height;
    }

    /// The rows in which the main stroke moves left, less those in which it does something else.
    int StrokeSlant() const
    {
        const int width = box.Width();
        // x is the middle of the stroke in the last measured row, or -1 until one is found.
        int x = -1, leftMoves = 0, misses = 0, skipped = 0;
        for (int y = std::max(box.top + box.Height() / 6 + 1, candidate.top + h / 8 - 1);
             y < box.top + box.Height() * 2 / 3; ++y) {
            if (rows.IsLine(y)) {
                // The stroke goes on slanting behind a line, so x moves one column left for every
                // second row skipped.
                x -= x >= 0 && ++skipped % 2 == 0;
                continue;
            }
            if (x < 0) {
                const Run run = image.BlackRunUpTo(box.right - 1, y);
                if (run.start > box.left && run.end >= box.Center().x)
                    x = run.Middle();
                else
                    ++misses;
                continue;
            }
            const Run run = image.BlackRunUpTo(x, y);
            if (run.end <= x) {
                // The stroke is not under x. The next one to the left is followed if it ends near
                // enough, with more room after skipped rows, but the row is a miss either way.
                x = x - run.end <= skipped + 1 ? run.Middle() : x;
                ++misses;
            }
            else if (run.start >= box.left && run.end <= box.right) {
                // In a box 40 columns wide, a run of 23 or more is too long to be the stroke.
                const bool isBlot = run.Length() > (width + 1) / 2 + 2;
                leftMoves += !isBlot && run.Middle() < x;
                misses += isBlot || run.Middle() > x;
                x = run.Middle();
            }
            skipped = 0;
        }
        // A clean slant earns a bonus: at a width of 40, 12 moves and 1 miss give 12 + 2 - 1 = 13.
        const bool isClean = misses <= 1 && leftMoves >= std::max(7, width / 7);
        return leftMoves + (isClean ? (width + 10) / 20 : 0) - misses;
    }

    /// The first and the last stroke of a row, cut to the glyph.
    struct Sides
    {
        Run left, right;

        int Width() const { return right.end - left.start; }
    };

    Sides SidesAt(int y) const
    {
        // In a row with a single stroke both sides are that stroke, and Width is its length.
        Sides sides{image.BlackRunFrom(box.left, y), image.BlackRunUpTo(box.right - 1, y)};
        sides.left.start = std::max(sides.left.start, box.left);
        sides.right.end = std::min(sides.right.end, box.right);
        return sides;
    }

    int WidestRow() const
    {
        Interval plateau{-1, -1};
        int widest = 0;
        for (int y = box.Center().y; y < box.bottom; ++y) {
            const int width = rows.IsLine(y) ? 0 : SidesAt(y).Width();
            if (width > widest)
                widest = width, plateau = {y, y};
            else if (width == widest && width > 0)
                plateau.last = y;
        }
        // Equal widths in rows 50 to 55 give row 52. The first row of the plateau is no staff
        // line, since those count as width 0, so the climb ends there at the latest. Without a
        // measurable row the result is -1.
        int y = (plateau.first + plateau.last) / 2;
        while (y > plateau.first && rows.IsLine(y))
            --y;
        return y;
    }

    /// How well the outline below the widest row keeps to a circle.
    double BowlRoundness() const
    {
        const int width = box.Width(), tolerance = (width + 2) / 4, widestY = WidestRow();
        const Sides widest = SidesAt(widestY);
        if (widestY < 0 || width <= 4 || widest.Width() < (3 * width + 2) / 4 ||
            widestY > box.bottom - box.Height() / 4 ||
            std::abs(widest.left.Length() - widest.right.Length()) / 2 >= tolerance)
            return Unmeasured;

        const int centre = (widest.left.start + widest.right.end) / 2, radius = (widest.Width() + 1) / 2;
        const int slack = tolerance * tolerance;
        int balance = 0;
        Sides above = widest;
        for (int y = widestY + 1; y <= std::min({widestY + (width + 1) / 2, box.bottom - 1, candidate.bottom}); ++y) {
            if (rows.IsLine(y))
                continue;
            const Sides sides = SidesAt(y);
            if (sides.Width() <= 0)
                break;
            for (const int edge : {sides.left.start, sides.right.end}) {
                const int error =
                    std::abs((edge - centre) * (edge - centre) + (y - widestY) * (y - widestY) - radius * radius);
                // At a width of 40 the slack is 100. With a radius of 19, an edge 17 columns out
                // and 10 rows down errs by 389 - 361 = 28 and adds 1. From 150 on it takes 1 away,
                // and between the two it counts nothing.
                balance += (error <= slack) - (2 * error >= 3 * slack);
            }
            // A bowl closes downwards, so a side that moves inward since the last measured row
            // adds 1 and one that spreads takes 1 away.
            for (const int inward : {sides.left.start - above.left.start, above.right.end - sides.right.end})
                balance += (inward > 0) - (inward < 0);
            balance -= std::abs(sides.left.Length() - sides.right.Length()) > tolerance;
            above = sides;
        }
        return Ratio(balance, width / 2);
    }

    const CRunLengthImage& image;
    const Rect16 candidate;
    // These stand before rows, which is built from them.
    const int w, h;
    const GlyphRows rows;
    Rect16 box;
};

} // namespace

GlyphRows::GlyphRows(const CRunLengthImage& image, const Rect16& candidate, int overhang, int lineInk)
    : candidate(candidate), first(candidate.top - overhang),
      ink(image.Rows({candidate.left, first, candidate.right, candidate.bottom + overhang})), isLine(ink.Size())
{
    for (int i = 0; i < ink.Size(); ++i)
        isLine[i] = std::max({ink[i - 1], ink[i], ink[i + 1]}) >= lineInk;
}

int GlyphRows::Edge(int direction, int emptyRows, int farFromInk) const
{
    int last = candidate.Center().y, empty = 0;
    for (int y = last; y >= first && y - first < ink.Size() && empty < emptyRows; y += direction) {
        // Rows of lines neither extend the glyph nor count as empty, so it may go on behind them.
        // When no ink is found at all, the middle row is the answer.
        if (!IsLine(y) && ink[y - first] > 0)
            last = y, empty = 0;
        else if (!IsLine(y))
            ++empty;
        else if ((y < candidate.top || y > candidate.bottom) && std::abs(y - last) >= farFromInk)
            break;
    }
    return last;
}

ClefScore ScoreGClef(const CRunLengthImage& image, const Rect16& candidate, ClefPlace place)
{
    return GClefScorer(image, candidate).Score(place);
}

} // namespace vx
