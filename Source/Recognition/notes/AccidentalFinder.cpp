// Finds the accidentals before the heads of a stem. Needs only the page and the boxes of the heads.

#include "Recognition/notes/AccidentalFinder.h"

#include "Recognition/signatures/AccidentalScorer.h"

namespace vx {

namespace {

// A sharp that scores less is counted as 0, while a natural has no such floor.
constexpr int LeastSharpConfidence = 150;
// The most is the sum of the partial tests: 8 for symmetry, 2 for the diagonals and 12 for the
// notches. With 18 as the least, one missing notch is forgiven (19), two are not (16).
constexpr int LeastDoubleSharpPoints = 18, MostDoubleSharpPoints = 22;
// Just over half, so an overlap of exactly half still counts as two accidentals.
constexpr int SameAccidentalPerMille = 501;               // of a box that another head's accidental covers
// The first is a distance in the list of heads, the second one in staff positions. Both must hold.
constexpr int NeighbourHeads = 2, NeighbourPositions = 5; // so near, the accidentals of a chord stand in one's way
constexpr int BottomLinePosition = 128;

// What a detector has found left of a limit. The detectors return a default one for nothing.
struct Candidate
{
    int code = AccidentalCode::None;
    int score = 0;
    Rect16 box;

    // The score decides, not the code: TestSharpOrNatural returns the code of a sharp with score 0
    // when neither sign convinces.
    explicit operator bool() const { return score > 0; }
};

// The share of a that b covers, not the other way round, so the order of the arguments matters. If
// 400 pixels of a box of 20 by 40 are covered, that is 500.
int OverlapPerMille(const Rect16& a, const Rect16& b)
{
    return PerMille(RectIntersectionArea(RectToXYWH(a), RectToXYWH(b)), a.Width() * a.Height());
}

/// The detectors for one head. Each looks left of a column, its limit.
class HeadSearch
{
public:
    HeadSearch(const StaveParams& staff, const AccidentalOfHead& head)
        : image(*staff.image), h(4 * staff.Space()), scorer(image, h), position(head.position), c(head.head.Center().y),
          lines(staff.LinesAt(head.head.left))
    {}

    // A double sharp wins at once, without comparing scores. Otherwise the higher score wins and a
    // tie goes to the sharp or natural. A single flat also loses if a stroke runs on below it,
    // since it is then the upper part of that sign.
    Candidate Best(int limit) const
    {
        if (const Candidate doubleSharp = TestDoubleSharp(limit))
            return doubleSharp;
        const Candidate sharp = TestSharpOrNatural(limit), flat = FlatWithCompanion(limit);
        const bool isPartOfSharp = sharp && flat.code == AccidentalCode::Flat && HasStrokeBelow(flat.box, sharp.box);
        return flat.score > sharp.score && !isPartOfSharp ? flat : sharp;
    }

private:
    /// A second flat makes it a double flat; a natural before it only widens its box.
    Candidate FlatWithCompanion(int limit) const
    {
        Candidate flat = TestFlat(limit);
        if (!flat)
            return flat;
        // The gap may be a quarter of the flat's width, 6 pixels for a width of 24. Overlapping
        // boxes give a negative gap and pass as well.
        const auto adjoins = [&](const Candidate& other) {
            return other && flat.box.left - other.box.right <= flat.box.Width() / 4;
        };
        if (const Candidate second = TestFlat(flat.box.left + 1); adjoins(second)) {
            flat.code = AccidentalCode::DoubleFlat;
            flat.score = std::max(flat.score, second.score);
            flat.box.UnionWith(second.box);
        }
        else if (const Candidate natural = TestSharpOrNatural(flat.box.left - 1); adjoins(natural)) {
            // The mean lets a weak companion pull the flat down in the comparison with the sharp:
            // 600 and 400 give 500.
            flat.score = (flat.score + natural.score) / 2;
            flat.box.UnionWith(natural.box);
        }
        return flat;
    }

    bool HasStrokeBelow(const Rect16& flat, const Rect16& sharp) const
    {
        // Starts within the lowest quarter of the flat, so that a stroke leaving its bowl is
        // caught, and ends where the sharp does. One column must be inked for three quarters of
        // that height.
        const Rect16 below(std::min(flat.left, sharp.left), flat.bottom - flat.Height() / 4,
                           std::max(flat.right, sharp.right), sharp.bottom);
        return scorer.Columns(below).max >= 3 * below.Height() / 4;
    }

    // Narrows the window step by step: skips a barline, finds the stem, measures the bowl to its
    // right, then rejects shapes whose strokes are too long, too short or too even. All sizes are
    // fractions of h, so with h = 80 the box is 40 high and at most 30 wide.
    Candidate TestFlat(int limit) const
    {
        int left = limit - h / 2;
        if (const Profile& ink = scorer.Columns({left, lines.OuterTop(), limit - 2, lines.OuterBottom()});
            ink.max >= h - 2) { // a barline or a stem
            // The search starts behind the stroke nearest to the head, or else the barline would
            // be taken for the stem of the flat.
            const int stroke = FindProfilePeakBackward(ink, ink.max, 2);
            left += ink.Widened({stroke, stroke}, ink.mean + 1).end;
        }

        const Profile& tall = scorer.Columns({left, c - h / 2, limit - 3, c + h / 4});
        if (tall.max == 0)
            return {};
        const int stem = FindProfilePeakBackward(tall, tall.max, h / 8);
        left += tall.Widened({stem, stem}, tall.mean).first;

        const Profile& bowl = scorer.Columns({left, c - h / 4, std::min(limit, left + h / 2 + h / 8), c + h / 4});
        if (!IsJagged(bowl, 1))
            return {};
        // The lower level for positions under 128 lets fainter columns still belong to the bowl.
        // With a mean of 20 and a minimum of 4 it is 8 instead of 12.
        const int level = position < BottomLinePosition ? (bowl.mean + 3 * bowl.min) / 4 : (bowl.mean + bowl.min) / 2;
        // Widening begins a little to the right of the stem's left edge, at column 12 for h = 80.
        // If it gets no farther, there is no bowl; beyond 30 it is too wide for a flat.
        const int start = h / 8 + h / 32, width = bowl.Widened({start, start}, level + 1).end;
        if (width == start || width > h / 4 + h / 8)
            return {};

        const Rect16 box(left, c - h / 4, left + width, c + h / 4);
        // Copied as plain statistics, because they are compared again after further profiles have
        // been taken.
        const ProfileStats ink = scorer.Columns(box);
        const int longest = scorer.ColumnRunLengthsWithGaps({box.left, box.right}, c, 3, h / 8).max;
        if (ink.max <= h / 4 || longest < h / 4 || longest > h / 2 + h / 4)
            return {};
        const Profile& runs = scorer.ColumnRunLengths({box.left, box.right}, c);
        // The right half must stay clearly shorter than the stem, or it would be a second stroke:
        // below 30 if the longest run is 40. Its last quarter must still hold some ink, where the
        // bowl closes.
        if (runs.Max({width / 2, width}) >= runs.max / 2 + runs.max / 4 ||
            runs.Max({width / 2 + width / 4, width}) <= (ink.min + ink.mean) / 2)
            return {};
        if (HasLegOfNatural({box.Center().x, std::min(limit - 2, left + h / 4)}))
            return {};
        return {AccidentalCode::Flat, scorer.ScoreFlat(box, c), box};
    }

    /// Nothing of a flat goes on a space below its own row.
    bool HasLegOfNatural(Span columns) const
    {
        // The limit equals the height of the window, so only a column that is black from the
        // middle row down to its end counts as a leg.
        return scorer.Columns({columns.first, c, columns.end, c + h / 4 + h / 32}).max >= h / 4 + h / 32;
    }

    // Looks for the two uprights: the outermost near-longest runs must lie on either side of the
    // middle, with a column between them that is under three quarters of the longest. For a
    // longest run of 40 that means below 30. A single thick stroke fails, as it has no such dip.
    bool HasTwoStrokes(Span columns) const
    {
        const Profile& runs = scorer.ColumnRunLengthsWithGaps(columns, c, h / 8, h / 8);
        const int longest = runs.max, middle = columns.Length() / 2;
        if (longest < h / 4 || longest > h / 16 + h / 8 + h / 4 + h / 2)
            return false;
        const int first = FindProfilePeak(runs, longest, longest / 4),
                  last = FindProfilePeakBackward(runs, longest, longest / 4);
        return first != last && first <= middle && middle <= last &&
               runs.Min({first, last}) < longest / 2 + longest / 4;
    }

    // Starts from the rightmost strong stroke, measures how far the sign extends around it in the
    // upper and the lower half, and keeps the columns common to both. Sharp and natural share this
    // box; only their scores tell them apart.
    Candidate TestSharpOrNatural(int limit) const
    {
        const int e = scorer.SharpReach();
        int left = limit - h / 2 - h / 4, barrier = 0;
        // A stroke as tall as the staff is a barrier that the box must not cross. Without one,
        // barrier stays 0 and merely keeps the columns from becoming negative.
        if (const Profile& ink = scorer.Columns({left, lines.OuterTop(), limit - 3, lines.OuterBottom()}); ink.max >= h)
            left = barrier = left + FindProfilePeakBackward(ink, ink.max, 1) + 2;

        const Profile& ink = scorer.Columns({left, c - e, limit - 3, c + e});
        if (!IsJagged(ink, 2))
            return {};
        const int stroke = left + FindProfilePeakBackward(ink, ink.max, h / 8);
        const Span around{std::max(stroke - e, barrier), std::min(stroke + e, limit)};
        const Span upper = scorer.ExtentInHalf(around, stroke, c - h / 4, position % 2 == 1),
                   lower = scorer.ExtentInHalf(around, stroke, c, position % 2 == 1);
        const Span columns{std::max(upper.first, lower.first), std::min(upper.end, lower.end)};
        // Rejects a sign with nothing left of its stroke in the lower half, or one narrower than
        // about 7/16 of the reach: 14 columns for a reach of 32.
        if (lower.first == stroke || columns.Length() < e / 16 + e / 8 + e / 4)
            return {};

        const Rect16 box(columns.first, c - e, columns.end, c + e);
        // Both halves need a stroke of their own, so ink on only one side of the head's row is not
        // enough.
        for (const int top : {c - e, c})
            if (scorer.Columns({box.left, top, box.right, top + e}).max < e / 2)
                return {};
        if (!HasTwoStrokes(columns))
            return {};
        int sharp = scorer.ScoreSharp(box, c);
        if (sharp < LeastSharpConfidence)
            sharp = 0;
        const int natural = scorer.ScoreNatural(box, c);
        // On a tie the sharp wins. A sharp of 140 has already become 0 here, so even a natural of
        // 90 beats it.
        return {natural > sharp ? AccidentalCode::Natural : AccidentalCode::Sharp, std::max(natural, sharp), box};
    }

    // Grows a box from a column a quarter of h before the limit, then wants a solid core and
    // enough points for symmetry, diagonals and notches.
    Candidate TestDoubleSharp(int limit) const
    {
        const int left = limit - h / 2 - 1, start = limit - h / 4 - left;
        const Span columns = scorer.Columns({left, c - h / 8, limit, c + h / 8}).Widened({start, start}, h / 16 + 1);
        const Rect16 box(left + columns.first, c - h / 8, left + columns.end, c + h / 8);
        if (box.Width() < h / 8 || box.Width() > h / 8 + h / 4)
            return {};
        Rect16 core = box;
        core.Shrink(box.Width() / 4, box.Height() / 3);
        if (scorer.Columns(core).mean < core.Height() / 2 || !IsJagged(scorer.Columns(box), 0))
            return {};
        const int diagonals = DiagonalPoints(box);
        const int points = SymmetryPoints(box) + diagonals + ArmPoints(box);
        // The diagonals are tested by themselves because their -1 would be lost in the sum: with
        // full points elsewhere it gives 19, which would pass.
        if (diagonals < 0 || points < LeastDoubleSharpPoints)
            return {};
        // Brings the points to a scale of 1000, on which SettleConflicts compares them with other
        // signs: 18 points become 818.
        return {AccidentalCode::DoubleSharp, points * 1000 / MostDoubleSharpPoints, box};
    }

    // Forgives an eighth and one more: 20 of 24 are enough, and 5 of 6.
    static bool AreNearlyAll(int count, int all) { return count >= all - all / 8 - 1; }

    // Four tests at two points each: upper against lower half by column, left against right half
    // by row, and the mirrored profiles of columns and rows.
    int SymmetryPoints(const Rect16& box) const
    {
        const auto isMirrored = [](const Profile& ink) {
            int pairs = 0;
            for (int i = 0; i < ink.Size() / 2; ++i)
                pairs += std::abs(ink[i] - ink[ink.Size() - 1 - i]) < 2;
            // There are half as many pairs as entries, so this asks for two thirds of them: 8 of
            // the 12 pairs in 24 columns.
            return pairs >= ink.Size() / 3;
        };
        const auto agree = [&](const Rect16& a, const Rect16& b) {
            return std::abs(image.BlackCount(a) - image.BlackCount(b)) <= 3;
        };
        const CPoint middle = box.Center();
        int columns = 0, rows = 0;
        for (int x = box.left; x < box.right; ++x)
            columns += agree({x, box.top, x + 1, middle.y}, {x, middle.y, x + 1, box.bottom});
        for (int y = box.top; y < box.bottom; ++y)
            rows += agree({box.left, y, middle.x, y + 1}, {middle.x, y, box.right, y + 1});
        int fulfilled = AreNearlyAll(columns, box.Width()) + AreNearlyAll(rows, box.Height());
        fulfilled += isMirrored(scorer.Columns(box));
        fulfilled += isMirrored(scorer.Rows(box));
        return 2 * fulfilled;
    }

    /// Negative when a long stroke runs through the box.
    int DiagonalPoints(const Rect16& box) const
    {
        int alike = 0;
        for (int k = 0; k < box.Width(); ++k) {
            const int depth = k * box.Height() / box.Width(), falling = box.top + depth,
                      rising = box.bottom - 1 - depth;
            // The runs are taken from the whole image, not cut off at the box. Only so can a stem,
            // longer than the box is high, be noticed.
            const Run below = image.ColumnRunAt(box.left + k, falling), above = image.ColumnRunAt(box.left + k, rising);
            const int down = below.black ? below.end - falling : 0, up = above.black ? rising + 1 - above.start : 0;
            if (std::max(down, up) > h / 8 + h / 4)
                return -1;
            // Going along both diagonals at once, the ink below the falling one should match the
            // ink above the rising one. White on both counts as 0 and 0, which agrees.
            alike += std::abs(down - up) <= 5;
        }
        return AreNearlyAll(alike, box.Width()) ? 2 : 0;
    }

    /// Each side has a notch between two arms.
    int ArmPoints(const Rect16& box) const
    {
        const int w = box.Width(), height = box.Height();
        // A short white run has ink at both ends, which are the arms. Open paper gives a long run
        // and does not count; for a width of 24 the run must be under 18.
        const auto isNotch = [](const Run& run, int size) { return !run.black && run.Length() < size - size / 4; };
        int notches = 0;
        for (const int top : {box.top, box.bottom - height / 3}) {
            bool found = false;
            for (int y = top; y < top + height / 3; ++y)
                found = found || isNotch(image.RowRunAt(box.Center().x, y), w);
            notches += found;
        }
        for (const int left : {box.left, box.right - w / 3}) {
            bool found = false;
            for (int x = left; x < left + w / 3; ++x)
                for (int y = c - 3; y <= c + 3; ++y)
                    found = found || isNotch(image.ColumnRunAt(x, y), height);
            notches += found;
        }
        return 3 * notches;
    }

    const CRunLengthImage& image;
    // Must be declared before scorer, which is constructed from it.
    const int h; // of a staff of five lines
    const AccidentalScorer scorer;
    const int position, c; // of the head, and its middle row
    const StaffSegment lines;
};

/// The accidentals of a chord stand in several columns. A head whose place is taken searches again farther left.
class ChordSearch
{
public:
    ChordSearch(const StaveParams& staff, AccidentalsOfHeads& heads) : staff(staff), heads(heads), count(heads.Count())
    {
        // Each head begins its search at its own left edge.
        for (int i = 0; i < count; ++i)
            works[i].limit = heads[i].head.left;
    }

    bool Run()
    {
        // A head that loses its accidental may find the same again; as many rounds as heads are enough for all others.
        for (int round = 0; round <= count && SearchOpenHeads(); ++round) {
            // The order matters. Sharing may give two heads the same accidental, settling takes it
            // from one of them, and only then is it known which limits the open neighbours must
            // respect.
            ShowToFartherHeads();
            SettleConflicts();
            PassLimitsToNeighbours();
        }
        bool foundAny = false;
        for (int i = 0; i < count; ++i) {
            // Every head is written, so a code or box from before does not survive where nothing
            // was found.
            heads[i].code = works[i].found ? works[i].found.code : AccidentalCode::None;
            heads[i].rect = works[i].found ? works[i].found.box : CRect();
            if (heads[i].code == AccidentalCode::Flat || heads[i].code == AccidentalCode::DoubleFlat)
                heads[i].rect.top -= staff.Space(); // the stem rises above what has been scored
            foundAny = foundAny || works[i].found;
        }
        return foundAny;
    }

private:
    // The state of one head between rounds. A head that found nothing is not searched again until
    // its limit is set anew, as the same search would fail again.
    struct Work
    {
        Candidate found;
        int limit = 0;
        bool retry = true;

        void SearchAgainFrom(int newLimit) { *this = {{}, newLimit, true}; }
    };

    bool SearchOpenHeads()
    {
        bool foundAny = false;
        for (int i = 0; i < count; ++i)
            if (Work& work = works[i]; !work.found && work.retry) {
                work.found = HeadSearch(staff, heads[i]).Best(work.limit);
                work.retry = false;
                foundAny = foundAny || work.found;
            }
        return foundAny;
    }

    /// In a second, the accidental of the head behind the stem may be so far away that only the other one has found it.
    void ShowToFartherHeads()
    {
        // The other head searches from the limit of the one that succeeded, and the result counts
        // only if it is mostly the same box. Which of them keeps it is left to SettleConflicts.
        for (int i = 0; i < count; ++i)
            for (int j = std::max(0, i - 1); j <= std::min(count - 1, i + 1); ++j)
                if (works[i].found && !works[j].found && std::abs(heads[j].position - heads[i].position) == 1 &&
                    works[j].limit > works[i].limit)
                    if (const Candidate same = HeadSearch(staff, heads[j]).Best(works[i].limit);
                        same && OverlapPerMille(same.box, works[i].found.box) >= SameAccidentalPerMille)
                        works[j].found = same;
    }

    void SettleConflicts()
    {
        const auto tallest = [&](const Candidate& found) { return staff.image->ColumnProfile(found.box).max; };
        for (int i = 1; i < count; ++i)
            for (int j = 0; j < i; ++j) {
                // Read anew for each pair, since a head that has just lost its accidental must not
                // compete for it again.
                const Candidate upper = works[j].found, lower = works[i].found;
                if (!upper || !lower || OverlapPerMille(upper.box, lower.box) < SameAccidentalPerMille)
                    continue;
                // The higher score keeps the place, then the taller stroke; if these are equal
                // too, the later head keeps it. The loser goes on from the left edge of the
                // winner's box.
                if (lower.score != upper.score ? lower.score < upper.score : tallest(lower) < tallest(upper))
                    works[i].SearchAgainFrom(upper.box.left);
                else
                    works[j].SearchAgainFrom(lower.box.left);
            }
    }

    void PassLimitsToNeighbours()
    {
        for (int i = 0; i < count; ++i) {
            // A head without an accidental passes on its own limit, so a limit can travel along
            // the chord beyond the direct neighbours. Limits are only ever lowered here.
            const int limit = works[i].found ? works[i].found.box.left - 1 : works[i].limit;
            for (int j = std::max(0, i - NeighbourHeads); j <= std::min(count - 1, i + NeighbourHeads); ++j)
                if (!works[j].found && std::abs(heads[j].position - heads[i].position) <= NeighbourPositions &&
                    works[j].limit > limit)
                    works[j].SearchAgainFrom(limit);
        }
    }

    const StaveParams& staff;
    AccidentalsOfHeads& heads;
    const int count;
    // Parallel to heads, which therefore must not number more than this array holds.
    std::array<Work, CLocStem::MostNotes> works;
};

} // namespace

// Returns whether any head got an accidental; for an empty list that is false.
bool FindAccidentals(const StaveParams& staff, AccidentalsOfHeads& heads) { return ChordSearch(staff, heads).Run(); }

// The column with the most ink counts as the stem if it is long enough and also reaches down into
// the lowest third of the box. For a height of 50 it needs 30 pixels, and 10 of the 16 at the
// foot.
bool HasStemOfFlat(const CRunLengthImage& image, const CRect& box)
{
    constexpr double ShortestStem = 0.6; // of its height; worn print has gaps
    const CRect within = image.Clipped(box);
    Profile ink;
    image.ColumnProfile(within, ink);
    const int stem = within.left + FindProfilePeak(ink, ink.max, 0);
    // One column more on each side allows for a stem that leans slightly.
    const CRect foot = image.Clipped({stem - 1, within.bottom - within.Height() / 3, stem + 2, within.bottom});
    // Measured against the whole box, not its clipped part, so a box cut off by the edge of the
    // page needs just as long a stem.
    return ink.max >= ShortestStem * box.Height() && image.ColumnProfile(foot).max >= ShortestStem * foot.Height();
}

} // namespace vx
