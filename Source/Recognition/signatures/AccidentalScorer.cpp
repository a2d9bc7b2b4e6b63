/*
 * Turns the ink of a small box around row y into points for the features of a flat, a sharp or a
 * natural, and the points into a confidence. Each score first rejects boxes whose profiles lack
 * peaks and dips, then sums the points of its parts and scales them. Sharps and naturals share one
 * way: a StrokePair for the rows above y, another for those below, and the bars between them.
 * Profiles land in one buffer per thread, so a number needed later must be copied out before the
 * next measurement.
 */
#include "Recognition/signatures/AccidentalScorer.h"

namespace vx {

namespace {

/// The points that a shape must exceed, and how many more make it certain.
struct PointScale
{
    int threshold, range;

    // For a flat, 18 points or fewer give 0, 20 give 2 * 1000 / 9 = 222, and the 27 that its parts
    // can reach together give 1000.
    int Confidence(int points) const { return std::max(0, points - threshold) * 1000 / range; }
};
constexpr PointScale FlatScale{18, 9}, SharpScale{33, 27}, NaturalScale{28, 24};

int Award(int points, bool condition) { return condition ? points : 0; }

// One missing direction is enough, unlike in IsLevel: min 4, mean 5 and max 20 count as flat here,
// because no column lies well below the mean.
bool IsFlatProfile(const ProfileStats& ink) { return ink.min >= ink.mean - 1 || ink.max <= ink.mean + 1; }

int PeakFrom(const Profile& counts, int start, int step, int target, int tolerance)
{
    // With target 10 and tolerance 3 the foot is 7. The counts 2, 8, 9, 6, 10 give index 2: the 6
    // ends the hump before the walk gets to the exact match.
    const int foot = target - tolerance;
    int hump = -1;
    for (int i = start; i >= 0 && i < counts.Size(); i += step) {
        if (counts[i] == target)
            return i;
        if (counts[i] > std::max(foot, counts[hump]))
            hump = i;
        else if (hump >= 0 && counts[i] < foot)
            break;
    }
    return hump;
}

/// Where a walk from a peak stops on either side: at the first count below the least, or at the end of a range.
Span WalkFromPeak(const Profile& counts, int peak, int least, Span range)
{
    Span walk{peak, peak};
    // The walk halts on the first low count, so on the left that column is included, while on the
    // right the end excludes it. Counts 1, 5, 6, 5, 1 with peak 2 and least 4 give {0, 4}. A peak
    // below the least gives an empty span.
    while (walk.first > range.first && counts[walk.first] >= least)
        --walk.first;
    while (walk.end < range.end && counts[walk.end] >= least)
        ++walk.end;
    return walk;
}

Profile& SharedCounts()
{
    // A scorer keeps a reference to the buffer of the thread that constructs it, so it must not be
    // handed to another thread or outlive its own. Two scorers on one thread overwrite each
    // other's results.
    thread_local Profile counts;
    return counts;
}

} // namespace

int FindProfilePeak(const Profile& counts, int target, int tolerance)
{
    return PeakFrom(counts, 0, +1, target, tolerance);
}

// The index returned still counts from the front.
int FindProfilePeakBackward(const Profile& counts, int target, int tolerance)
{
    return PeakFrom(counts, counts.Size() - 1, -1, target, tolerance);
}

AccidentalScorer::AccidentalScorer(const CRunLengthImage& image, int staffHeight)
    : image(image), h(staffHeight), counts(SharedCounts())
{}

const Profile& AccidentalScorer::ColumnRunLengthsWithGaps(Span columns, int y, int gap, int reach) const
{
    counts.counts.clear();
    // Only min and max are filled in below. The mean is not measured, so callers must not use it
    // after this method.
    static_cast<ProfileStats&>(counts) = {};
    for (int x = columns.first; x < columns.end; ++x) {
        const auto blackAt = [&](int row) {
            const Run run = image.ColumnRunAt(x, row);
            return run.black ? run.Length() : 0;
        };
        const Run run = image.ColumnRunAt(x, y);
        int length = 0;
        // For a run from row 95 up to 105, y = 100, gap 3 and reach 10, the rows 92 and 108 are
        // probed, and the whole length of a black run there is added, without the gap. With reach
        // 0 neither condition can hold, which is how ColumnRunLengths gets the plain run.
        if (run.black)
            length = run.Length() + (y - run.start < reach ? blackAt(run.start - gap) : 0) +
                     (run.end - y < reach ? blackAt(run.end + gap) : 0);
        // The first column sets the minimum, as the reset value would otherwise win.
        counts.min = x == columns.first ? length : std::min(counts.min, length);
        counts.max = std::max(counts.max, length);
        counts.counts.push_back(length);
    }
    return counts;
}

// Flats

int AccidentalScorer::ScoreFlat(const Rect16& box, int y) const
{
    // Both the whole box and its part from y down need columns above and below their mean.
    for (const int top : {box.top, y})
        if (!IsJagged(Columns({box.left, top, box.right, box.bottom}), 0))
            return 0;
    const int stemPoints = FlatStemPoints(box);
    const int bowlPoints = FlatBowlPoints(box, y);
    return FlatScale.Confidence(stemPoints + bowlPoints + FlatRunPoints(box, y));
}

/// A thin stem stands at the left, and rises above the box.
int AccidentalScorer::FlatStemPoints(const Rect16& box) const
{
    const int w = box.Width();
    const Rect16 above(box.left, box.top - h / 4, box.right - w / 4, box.top + h / 8);
    Columns(above);
    // Asks for the maximum, but a separate hump further left that comes within 3 of it wins, so a
    // slightly lighter stem is still found.
    const int peak = FindProfilePeak(counts, counts.max, 3), leftPart = above.Width() - h / 16 - h / 8;
    int points = 0, topWidth = 0;
    if (peak < leftPart || (leftPart <= 4 && peak <= 4) || peak < above.Width() / 4) {
        points = 2;
        if (counts[peak] > counts.mean + 1 && counts[peak] > above.Height() / 3) {
            const int level = (counts.mean + counts.max) / 2;
            // The two ranges meet at the peak, so each walk measures one side only and the sum is
            // the full width.
            topWidth = WalkFromPeak(counts, peak, level, {0, peak}).Length() +
                       WalkFromPeak(counts, peak, level + 1, {peak, counts.Size()}).Length();
            points += Award(2, counts[peak] >= h / 16) +
                      Award(2, topWidth >= above.Width() / 8 && topWidth <= above.Width() / 2);
        }
    }

    Columns(box);
    // The top width had to be taken before this profile replaced that of the strip above. A top
    // width of 4 later agrees with stem widths from 3 to 8; one of 0 earns nothing.
    const int stem = counts.IndexOfMax({0, w}), width = WalkFromPeak(counts, stem, counts.mean + 1, {0, w}).Length();
    return points + Award(3, stem <= w / 4) + Award(2, width >= w / 8 && width <= w / 8 + w / 4) +
           Award(2, topWidth > 0 && width <= 2 * topWidth && 2 * width > topWidth);
}

/// The bowl gets lower towards its right end, and leaves the rows above it light.
int AccidentalScorer::FlatBowlPoints(const Rect16& box, int y) const
{
    const int w = box.Width();
    Columns(box);
    bool neverRises = true;
    // For a width of 16 this compares columns 11 to 15 with their left neighbours. In a very
    // narrow box nothing is compared and the points are given.
    for (int i = w / 2 + w / 8 + 1; i < w / 2 * 2; ++i)
        neverRises = neverRises && counts[i] <= counts[i - 1];
    int points = Award(2, neverRises);

    Columns({box.Center().x, box.top, box.right, box.bottom});
    points += Award(1, (counts.max + counts.mean) / 4 >= box.Height() / 2);

    // Counts the rows with less than half the width in ink. It also leaves their profile in the
    // buffer, whose mean is read after each call, so no other measurement may come between.
    const auto lightRows = [&](int top, int bottom) {
        Rows({box.left, top, box.right, bottom});
        return counts.Size() - counts.CountAtLeast(w / 2);
    };
    int sumOfMeans = 0;
    for (const Span half : {Span{box.top, y}, Span{y, box.bottom}}) {
        const int light = lightRows(half.first, half.end), rows = half.Length();
        points += Award(1, light >= rows / 4 && light <= rows - rows / 4);
        sumOfMeans += counts.mean;
    }
    points += Award(1, lightRows(box.top - h / 4, box.top) >= h / 4 / 2);
    return points + Award(2, counts.mean < sumOfMeans / 2);
}

/// Through its own row runs one long stroke, at the left, and the short one of the bowl.
int AccidentalScorer::FlatRunPoints(const Rect16& box, int y) const
{
    const int w = box.Width(), longest = ColumnRunLengthsWithGaps({box.left, box.right}, y, 3, h / 8).max;
    if (longest < h / 4)
        return 0;
    if (longest > h / 2 + h / 4)
        return 1;
    ColumnRunLengths({box.left, box.right}, y);
    // With a longest run of 40, one of 30 in the right half means two similar strokes rather than
    // stem and bowl.
    if (counts.Max({w / 2, w}) >= counts.max / 2 + counts.max / 4)
        return 2;
    return counts.Max({w / 4 + w / 2, w}) > 2 * counts.min + 1 ? 6 : 3;
}

// Sharps and naturals

/// The two upright strokes in the upper or the lower half of a box, by their columns in it.
struct AccidentalScorer::StrokePair
{
    StrokePair(const Profile& ink, bool isUpperHalf) : k(ink.Size() / 2), isThere(!IsFlatProfile(ink))
    {
        left = ink.IndexOfMax({0, k});
        right = k;
        // Of equally dark columns the outermost wins, unless column k is as dark. An odd last
        // column is left out.
        for (int i = 2 * k - 1; i > k; --i)
            if (ink[i] > ink[right])
                right = i;
        leftInk = ink[left], rightInk = ink[right];
        // The upper strokes are measured halfway between mean and maximum, the lower ones at the
        // mean. Each walk stays in its own half, so the two cannot merge.
        const int level = isUpperHalf ? (ink.mean + ink.max) / 2 : ink.mean;
        leftWalk = WalkFromPeak(ink, left, level + isUpperHalf, {0, k});
        rightWalk = WalkFromPeak(ink, right, level, {k, 2 * k});
        leftMayVanish = !isUpperHalf;
    }

    int ThinnessPoints() const
    {
        const auto ofStroke = [&](int width, bool mayVanish) {
            // With k = 16 a width up to 8 earns one point and up to 6 another. Width 0 means that
            // the peak misses its level: that earns nothing, except for the lower left stroke,
            // which gets both.
            return width > 0 || mayVanish ? (width <= k / 4 + 4) + (width <= k / 8 + 4) : 0;
        };
        return ofStroke(leftWalk.Length(), leftMayVanish) + ofStroke(rightWalk.Length(), false);
    }

    /// The bars of a sharp stick out beyond its strokes.
    int SharpPoints(int slack) const
    {
        // With k = 16 and slack 1 the left peak must lie in columns 4 to 13 and the right one in
        // 20 to 28, with two columns free at either side.
        return Award(2, left >= k / 4 && left <= k - k / 4 + slack) +
               Award(2, right >= k + k / 4 && right <= 2 * k - k / 4) + Award(2, leftWalk.first >= k / 8) +
               Award(2, rightWalk.end <= 2 * k - k / 8) + ThinnessPoints();
    }

    /// Those of a natural end at them.
    int NaturalPoints() const
    {
        return Award(2, left <= k - k / 4) + Award(2, right >= k + k / 4) + Award(2, leftWalk.first == 0) +
               Award(2, rightWalk.end >= 2 * k - 1) + ThinnessPoints();
    }

    int k; ///< half the width
    bool isThere, leftMayVanish = false;
    int left = 0, right = 0, leftInk = 0, rightInk = 0;
    Span leftWalk, rightWalk;
};

Span AccidentalScorer::ExtentInHalf(Span columns, int stroke, int top, bool isInSpace) const
{
    if (IsLevel(Columns({columns.first, top, columns.end, top + h / 4})))
        return {};
    const int peak = stroke - columns.first, lightest = counts.Min({peak, counts.Size()});
    const int leftLevel = (counts.Min({0, peak}) + counts.mean) / 2;
    // In a space the level is nearer to the lightest column, so fainter ink still belongs to the
    // sign: lightest 2 and mean 10 give 4 there, and 6 on a line.
    const int rightLevel = isInSpace ? (3 * lightest + counts.mean) / 4 : (lightest + counts.mean) / 2;
    return {columns.first + counts.Widened({peak, peak}, leftLevel + 1).first,
            columns.first + counts.Widened({peak, peak}, std::max(rightLevel, 1) + 1).end};
}

bool AccidentalScorer::HasStrokesAtBothEnds(const Rect16& box) const
{
    const int third = box.Height() / 3;
    return !IsFlatProfile(Columns({box.left, box.top, box.right, box.top + third})) &&
           !IsFlatProfile(Columns({box.left, box.bottom - third, box.right, box.bottom}));
}

/// Between the strokes there is a hole, with a bar half a space above it and one below it.
int AccidentalScorer::CrossBarPoints(const Rect16& box, int y, const StrokePair& upper, const StrokePair& lower) const
{
    const int reach = SharpReach() / 4;
    // Looks only between the inner peaks of both halves, a tenth of the staff height up and down
    // from y.
    Columns({box.left + std::max(upper.left, lower.left), y - reach, box.left + std::min(upper.right, lower.right),
             y + reach});
    int points = Award(2, counts.min + counts.max / 8 < counts.max) +
                 Award(2, counts.Size() - counts.CountAtLeast(counts.mean) >= counts.Size() / 2);
    Rows(box);
    // Profile rows count from the top of the box. With h = 80 the bars are sought 10 rows from y,
    // give or take one.
    for (const int row : {y - box.top - h / 8, y - box.top + h / 8})
        points += Award(2, counts.Max({row - 1, row + 2}) > counts.mean);
    return points;
}

/// Two long strokes run through its own row, one in each half.
int AccidentalScorer::SharpRunPoints(const Rect16& box, int y) const
{
    const int longest = ColumnRunLengthsWithGaps({box.left, box.right}, y, 4, h / 8).max;
    if (longest < h / 4)
        return 0;
    if (longest > h / 8 + h / 4 + h / 2)
        return 1;
    // The longest run is itself among the counts, so both searches succeed. If it is 40, a hump
    // must exceed 30 to be taken for a stroke.
    const int first = FindProfilePeak(counts, longest, longest / 4),
              last = FindProfilePeakBackward(counts, longest, longest / 4), middle = box.Width() / 2;
    if (first == last)
        return 2;
    if (first > middle)
        return 3;
    if (last < middle)
        return 4;
    // Two strokes must also be parted by a column with less than three quarters of the longest run
    // to earn the full 8.
    return counts.Min({first, last}) < longest / 4 + longest / 2 ? 8 : 5;
}

int AccidentalScorer::ScoreSharp(const Rect16& box, int y) const
{
    const int quarter = box.Height() / 4;
    // A single row without ink in the middle half of the box rules out a sharp.
    if (!HasStrokesAtBothEnds(box) || Rows({box.left, box.top + quarter, box.right, box.bottom - quarter}).min == 0)
        return 0;
    // StrokePair copies its numbers out of the profile, as the next call of Columns overwrites it.
    const StrokePair upper(Columns({box.left, box.top, box.right, y}), true);
    const StrokePair lower(Columns({box.left, y, box.right, box.bottom}), false);
    if (!upper.isThere || !lower.isThere)
        return 0;

    // The right stroke stands a little higher than the left one.
    int points = Award(5, upper.leftInk <= upper.rightInk + 2 && upper.rightInk <= 2 * upper.leftInk) +
                 Award(5, lower.leftInk >= lower.rightInk && 2 * lower.rightInk >= lower.leftInk) +
                 upper.SharpPoints(1) + lower.SharpPoints(0);
    points += CrossBarPoints(box, y, upper, lower);
    return SharpScale.Confidence(points + SharpRunPoints(box, y));
}

// Differs from a sharp in the slant: equal ink in both strokes earns a sharp its five points in
// either half, a natural none. Empty rows do not rule it out, and the runs through y earn nothing.
int AccidentalScorer::ScoreNatural(const Rect16& box, int y) const
{
    if (!HasStrokesAtBothEnds(box))
        return 0;
    const StrokePair upper(Columns({box.left, box.top, box.right, y}), true);
    const StrokePair lower(Columns({box.left, y, box.right, box.bottom}), false);
    if (!upper.isThere || !lower.isThere)
        return 0;

    // The left stroke rises higher, the right one reaches lower.
    const int points = Award(5, upper.rightInk < upper.leftInk) + Award(5, lower.leftInk < lower.rightInk) +
                       upper.NaturalPoints() + lower.NaturalPoints();
    return NaturalScale.Confidence(points + CrossBarPoints(box, y, upper, lower));
}

} // namespace vx
