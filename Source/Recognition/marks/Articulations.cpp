// The shapes of the marks above and below a note, traced on the runs of the page.

#include "Recognition/marks/Articulations.h"

#include "Recognition/detection/ConvexBlob.h"
#include "Recognition/marks/TaperedMarks.h"
#include "Recognition/marks/Words.h"

#include <optional>

namespace vx {

namespace {

// In spaces
constexpr int TenutoReach = 3;                               // from the note
constexpr int PortatoReach = 5;                              // likewise, over its dash and its dot
constexpr double NarrowestFermata = 2;                       // the curls of a "Ped." that a slur crosses are smaller
constexpr double LargestFermataDot = 0.8;                    // a head under a short slur is wider
constexpr double ShortestDownBow = 0.75, LongestDownBow = 2; // its legs
constexpr int LowestChevronInEighths = 7;                    // of a space
constexpr double LeastTinyDot = 0.2, LargestTinyDot = 0.45;  // in small print, where a dot has no outline
constexpr int LeastSpaceOfEvenDots = 18;                     // pixels
constexpr int LeastInkOfTinyDot = 650;                       // per mille of its box

constexpr double LeastFermataRise = 0.3; // of its width; a slur over notes with dots is flatter

/// One stroke of a mark from its tip outwards: a run for each row, or for each column.
using Arm = std::vector<Run>;

/// What each step along an arm counts: for a pixel outwards, for none, and for a pixel back.
struct Monotony
{
    int outward, level, inward;
};
constexpr Monotony UpperAccentArm{12, 2, -14}, LowerAccentArm{11, 2, -12}, ArchArm{8, 1, -10};

/// An arm that spreads towards the top or the left is judged by the starts of its runs, the other one by their ends.
int MonotonyScore(const Arm& arm, int length, int side, const Monotony& weights)
{
    int score = 0;
    for (int i = 1; i < length; ++i) {
        const int move = side < 0 ? arm[i - 1].start - arm[i].start : arm[i].end - arm[i - 1].end;
        score += move > 0 ? move * weights.outward : move < 0 ? -move * weights.inward : weights.level;
    }
    return score;
}

/// How many runs of an arm hold the straight line from its tip to its end, or miss it by no more than some pixels.
int RunsOnStraightLine(const Arm& arm, int length, int tip, int slack = 0)
{
    const int end = (arm[length - 2].Middle() + arm[length - 1].Middle()) / 2;
    int count = 0;
    for (int i = 0; i < length; ++i) {
        const int place = tip + (end - tip) * i / (length - 1);
        count += arm[i].start - slack <= place && place <= arm[i].end;
    }
    return count;
}

bool IsSameRun(const Run& a, const Run& b) { return a.start == b.start && a.end == b.end; }
bool AreWithinFactorTwo(int a, int b) { return a <= 2 * b && b <= 2 * a; }

/// Both strokes of a mark. They are kept for the thread, so that no search allocates.
struct Arms
{
    static Arms& Shared()
    {
        thread_local Arms arms;
        return arms;
    }

    int Longer() const { return int(std::max(first.size(), second.size())); }
    int Shorter() const { return int(std::min(first.size(), second.size())); }
    int EvenLength() const { return Shorter() / 2 * 2; }

    int DifferentRuns(int length) const
    {
        int count = 0;
        for (int i = 0; i < length; ++i)
            count += !IsSameRun(first[i], second[i]);
        return count;
    }

    /// The mean thickness of one of them from where they part.
    int Thickness(const Arm& arm, int length) const
    {
        const int parting =
            int(std::mismatch(first.begin(), first.begin() + length, second.begin(), IsSameRun).first - first.begin());
        int sum = 0;
        for (int i = parting; i < length; ++i)
            sum += arm[i].Length();
        return parting < length ? (2 * sum + 1) / (2 * (length - parting)) : 0;
    }

    Arm first, second; ///< the upper and the lower one, or the left and the right one
};

using Found = std::optional<Rect16>;

/// The detectors, for one box above or below a note. An opening of +1 is downwards, one of -1 upwards.
class MarkSearch
{
public:
    MarkSearch(const StaveParams& staff, const CRect& note, Span rows)
        : staff(staff), image(*staff.image), box(image.Clipped({note.left, rows.first, note.right, rows.end})),
          s(staff.Space()), headWidth(staff.filledHeadWidth.Mean()), isAboveNote(rows.end <= note.top),
          arms(Arms::Shared())
    {}

    Found DetectAccent() const
    {
        return FirstInMiddleColumn([&](const Run& run) { return AccentFrom(run); });
    }
    /// Below a staff the P of "Ped." holds one.
    Found DetectArch(int opening) const
    {
        return FirstInMiddleColumn([&](const Run& run) {
            const Found arch = FermataFrom(run, opening);
            return opening > 0 ? arch : UnlessLetter(arch);
        });
    }
    /// The V of an up bow, or of a strong accent, which may stand on its head.
    Found DetectChevron(int opening) const
    {
        return FirstInMiddleColumn([&](const Run& run) { return UnlessLetter(ChevronFrom(run, opening)); });
    }

    Found DetectDownBow() const
    {
        thread_local Profile rows;
        image.RowProfile(box, rows);
        return FirstBand(rows, std::max(1, box.Width() / 2), -1,
                         [&](Span band) { return UnlessLetter(DownBowAt(band)); });
    }

    /// From the note outwards: down for +1, up for -1.
    Found DetectTenuto(int direction) const
    {
        Rect16 wide = box;
        image.InflateAndClip(wide, headWidth / 2, 0);
        thread_local Profile rows;
        image.RowProfile(wide, rows);
        std::replace_if(
            rows.counts.begin(), rows.counts.end(), [&](int ink) { return ink >= wide.Width() - 2; }, 0);
        return FirstBand(rows, headWidth / 2 + 1, direction, [&](Span band) {
            const bool isRimOfHead = direction > 0 ? band.first == box.top : band.end == box.bottom;
            return isRimOfHead ? Found() : UnlessLetter(TenutoIn({wide.left, band.first, wide.right, band.end}));
        });
    }

    /// At the end of a stem the dot stands in line with that, at the very edge of the note. But what stands beside the
    /// note, such as its accidental, may hide it from whoever looks farther.
    Found DetectStaccato(int direction, const IsDynamicAt& isDynamicAt) const
    {
        const int least = s < 28 ? 4 : (s + 4) / 8;
        const BlobLimits limits{least, s - (s + 2) / 4, least};
        Rect16 wide = box;
        wide.Grow(least + s / 4, 0);
        Found dot = FindConvexBlob(image, wide, limits);
        if (!dot)
            dot = FindConvexBlob(image, box, limits);
        if (!dot && !staff.isSpeckled)
            dot = FindTinyDot(direction);
        if (!dot || dot->right <= box.left || dot->left >= box.right)
            return {};
        const Rect16 letterBelow(dot->left, dot->bottom, dot->right, dot->bottom + 3 * s / 2);
        const bool isOfLyric = dot->top > staff.LinesAt(dot->left).Bottom() && direction > 0 &&
                               (IsOfLetterI(*dot) || IsPartOfWord(staff, letterBelow)) && !isDynamicAt(letterBelow);
        return isOfLyric ? Found() : dot;
    }

    /// The old sign for a short note. From the note outwards.
    Found DetectWedge(int direction) const
    {
        for (int i = 0; i < box.Height(); ++i) {
            const int y = direction > 0 ? box.top + i : box.bottom - 1 - i;
            Found wedge;
            image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
                if (!wedge)
                    wedge = FindWedgeAt(staff, {run.start, y}, direction);
            });
            if (wedge && HasColumn(wedge->Center().x) && !HasDotAtPoint(*wedge, direction))
                return wedge;
        }
        return {};
    }

    /// The letter i narrows towards its dot.
    bool HasDotAtPoint(const Rect16& wedge, int direction) const
    {
        const int x = wedge.Center().x;
        const Run gap = image.ColumnRunAt(x, direction > 0 ? wedge.top - 1 : wedge.bottom);
        const Run next = image.ColumnRunAt(x, direction > 0 ? gap.start - 1 : gap.end);
        return !gap.black && gap.Length() <= s / 2 && next.Length() <= 2 * s / 3 &&
               image.RowRunAt(x, next.Middle()).Length() <= 2 * s / 3;
    }

    /// Of a portato: between the line of a tenuto and the note it may be tiny, and far from the note.
    Found DetectDotBeside(const Rect16& line, int direction) const
    {
        const int least = std::max(2, s / 6); // smaller ones are specks
        const int most = s / 2;
        const auto isDot = [&](const Run& run) { return run.black && run.Length() >= least && run.Length() <= most; };
        for (const int x : {line.Center().x, line.Center().x - 1, line.Center().x + 1}) {
            const Run gap = image.ColumnRunAt(x, direction > 0 ? line.bottom : line.top - 1);
            if (gap.black || gap.Length() > s)
                continue;
            const Run rows = image.ColumnRunAt(x, direction > 0 ? gap.end : gap.start - 1);
            const Run columns = image.RowRunAt(x, rows.Middle());
            const bool isRimOfHead = rows.Middle() < box.top || rows.Middle() >= box.bottom;
            if (isDot(rows) && isDot(columns) && !isRimOfHead)
                return Rect16(columns.start, rows.start, columns.end, rows.end);
        }
        return {};
    }

private:
    /// In small print a dot has only a few pixels, too few for an outline, and one more or less at its rim. But it is
    /// about as high as wide, and stands free.
    Found FindTinyDot(int direction) const
    {
        const int least = std::max(3, int(LeastTinyDot * s + 0.5)), most = int(LargestTinyDot * s);
        Found dot;
        for (int i = 0; i < box.Height() && !dot; ++i) {
            const int y = direction > 0 ? box.top + i : box.bottom - 1 - i;
            image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& row) {
                const Found blob = dot ? Found() : FreeBlobAt(row, y, most + 1);
                if (!blob)
                    return;
                const auto [shorter, longer] = std::minmax({blob->Width(), blob->Height()});
                const CPoint middle = blob->Center();
                const bool hasEvenRim = image.RowRunAt(middle.x, middle.y).Length() == blob->Width() &&
                                        image.ColumnRunAt(middle.x, middle.y).Length() == blob->Height();
                if (shorter >= least && shorter <= most && longer - shorter <= 1 &&
                    (hasEvenRim || s < LeastSpaceOfEvenDots) &&
                    PerMille(image.BlackCount(*blob), shorter * longer) >= LeastInkOfTinyDot && !IsPieceOfSign(*blob))
                    dot = blob;
            });
        }
        return dot;
    }

    /// The knob of a worn digit lies close beside the rest of it, which is no note and no line.
    bool IsPieceOfSign(const Rect16& blob) const
    {
        const int reach = (s + 2) / 3;
        bool found = false;
        for (int y = blob.top - reach; y < blob.bottom + reach && !found; ++y)
            image.ForEachBlackRunOfRow(y, blob.left - reach, blob.right + reach, [&](const Run& run) {
                const Found other = found || RectsOverlap(CRect(run.start, y, run.end, y + 1), blob)
                                        ? Found()
                                        : FreeBlobAt(image.RowRunAt(run.start, y), y, 3 * s / 2);
                found |= other && other->Height() > blob.Height();
            });
        return found;
    }

    /// The box of all ink that hangs on a run, unless that is larger.
    Found FreeBlobAt(const Run& row, int y, int largest) const
    {
        if (row.Length() > largest)
            return {};
        Rect16 blob(row.start, y, row.end - 1, y); // right and bottom belong to it
        for (Rect16 before; blob != before;)
            if (before = blob; !image.GrowBoxLimited(blob, largest + 1))
                return {};
        blob.Grow(0, 0, 1, 1);
        return blob;
    }

    /// Of a syllable that stands alone: close below its dot there is a thin stroke as high as a small letter.
    bool IsOfLetterI(const Rect16& dot) const
    {
        const Run gap = image.ColumnRunAt(dot.Center().x, dot.bottom);
        const Run stroke = image.ColumnRunAt(dot.Center().x, gap.end);
        return !gap.black && gap.Length() <= 2 * s / 5 && stroke.Length() >= s / 2 && stroke.Length() <= 3 * s / 2 &&
               image.RowRunAt(dot.Center().x, stroke.Middle()).Length() <= dot.Width();
    }

    /// From the note outwards: farther out are the marks of the next staff.
    template <class Test>
    Found FirstInMiddleColumn(Test test) const
    {
        thread_local std::vector<Run> runs;
        runs.clear();
        if (!box.IsEmpty())
            image.ForEachBlackRunOfColumn(box.Center().x, box.top, box.bottom,
                                          [&](const Run& run) { runs.push_back(run); });
        if (isAboveNote)
            std::reverse(runs.begin(), runs.end());
        Found found;
        for (auto run = runs.begin(); run != runs.end() && !found; ++run)
            found = test(*run);
        return found;
    }

    /// Tests each stretch of the box's rows that hold so much ink.
    template <class Test>
    Found FirstBand(const Profile& rows, int least, int direction, Test test) const
    {
        for (int i = direction > 0 ? 0 : rows.Size() - 1; i >= 0 && i < rows.Size(); i += direction) {
            if (rows[i] < least)
                continue;
            const Span band = rows.Widened({i, i}, least);
            if (const Found found = test(Span{box.top + band.first, box.top + band.end}))
                return found;
            i = direction > 0 ? band.end : band.first;
        }
        return {};
    }

    Found UnlessLetter(const Found& found) const { return found && IsPartOfWord(staff, *found) ? Found() : found; }
    bool HasColumn(int x) const { return x >= box.left && x <= box.right; }

    // The accent: two straight strokes that meet at the right

    Found AccentFrom(const Run& seed) const
    {
        const int x = box.Center().x;
        if (seed.start < box.top || seed.Length() > s || image.RowRunAt(x, seed.start).Length() > 2 * box.Width())
            return {};
        const CPoint apex = ApexFrom({x, seed.start});
        const bool upperEnds = TraceAccentArm(apex, -1, arms.first), lowerEnds = TraceAccentArm(apex, +1, arms.second);
        if (!upperEnds && !lowerEnds)
            return {};
        if (!(upperEnds && lowerEnds) && !CutOffSlur(apex, upperEnds ? +1 : -1))
            return {};
        const bool isOneStroke =
            arms.Longer() == arms.Shorter() && arms.DifferentRuns(arms.Shorter()) < arms.Shorter() / 3;
        const int length = arms.EvenLength();
        if (isOneStroke || arms.Longer() > 2 * arms.Shorter() || length < 2 || 4 * length < 3 * headWidth ||
            length > 3 * headWidth || !HasColumn(apex.x - length / 2))
            return {};

        const Arm &upper = arms.first, &lower = arms.second;
        const int half = length / 2, last = length - 1;
        const bool opens = upper[half].start < upper[0].start && upper[last].start < upper[half].start &&
                           lower[half].end > lower[0].end && lower[last].end > lower[half].end;
        // The rim of the head and its ledger line meet in a point too.
        const bool isOnHead = isAboveNote ? lower[last].end > box.bottom + s / 4 : upper[last].start < box.top - s / 4;
        if (!opens || isOnHead || MonotonyScore(upper, length, -1, UpperAccentArm) <= 3 * length ||
            MonotonyScore(lower, length, +1, LowerAccentArm) <= 3 * length ||
            std::min(RunsOnStraightLine(upper, length, apex.y, 1), RunsOnStraightLine(lower, length, apex.y, 1)) <
                3 * length / 4)
            return {};
        return Rect16(apex.x - length, upper[last].start, apex.x, lower[last].end);
    }

    /// The end of an arm may touch the slur that passes close below the whole accent, or above it.
    bool CutOffSlur(CPoint apex, int side) const
    {
        Arm& arm = side < 0 ? arms.first : arms.second;
        if (arms.Shorter() < 2)
            return false;
        const int half = arms.Shorter() / 2, x = apex.x - half;
        const auto runBeyond = [&](const Run& run) { return image.ColumnRunAt(x, side < 0 ? run.start - 1 : run.end); };
        const Run gap = runBeyond(arm[half]), slur = runBeyond(gap);
        const auto isOnSlur = [&](const Run& run) {
            return run.Length() > 2 * arm[half].Length() || std::abs(run.Middle() - arm[half].Middle()) >= s / 2;
        };
        arm.erase(std::find_if(arm.begin() + half, arm.begin() + arms.Shorter(), isOnSlur), arm.end());
        return !gap.black && gap.Length() <= s / 2 && slur.black && slur.Length() <= s / 2;
    }

    /// Follows the ink to its right end.
    CPoint ApexFrom(CPoint point) const
    {
        CPoint apex = point;
        for (Run run; (run = image.ColumnRunAt(point.x, point.y)).black; ++point.x) {
            apex = {point.x, run.Middle()};
            Run farthest;
            Interval rows;
            for (int y = run.start; y < run.end; ++y)
                if (const Run row = image.RowRunAt(point.x, y); row.end > farthest.end)
                    farthest = row, rows = {y, y};
                else if (row.end == farthest.end)
                    rows.last = y;
            if (farthest.Length() > 2 * box.Width())
                break;
            point.y = std::abs(rows.first - apex.y) <= std::abs(rows.last - apex.y) ? rows.first : rows.last;
        }
        return apex;
    }

    /// The upper one for side -1. False when it does not end.
    bool TraceAccentArm(CPoint apex, int side, Arm& arm) const
    {
        arm.clear();
        Run run = image.ColumnRunAt(apex.x, apex.y);
        for (int x = apex.x; run.black && run.Length() < box.Height() / 2; --x) {
            arm.push_back(run);
            if (int(arm.size()) > 2 * box.Width())
                return false;
            int row = side < 0 ? run.start : run.end - 1;
            // Where thin ones part, an arm may go on only across a corner.
            if (const Run next = image.ColumnRunAt(x - 1, row + side);
                next.black && !image.ColumnRunAt(x - 1, row).black) {
                run = next;
                continue;
            }
            for (int i = 0, y = row; i <= run.Length() / 2; ++i, y -= side)
                if (const Run across = image.RowRunAt(x, y);
                    across.black && across.start < image.RowRunAt(x, row).start)
                    row = y;
            run = image.ColumnRunAt(x - 1, row);
        }
        return true;
    }

    // Fermatas and chevrons: two arms that spread from a crown

    /// The column whose ink reaches farthest from a row in a direction; of equals, the one nearest to a preferred one.
    int FarthestColumn(Span columns, int y, int direction, int preferred) const
    {
        int best = preferred, most = 0;
        for (int x = columns.first; x < columns.end; ++x) {
            const Run run = image.ColumnRunAt(x, y);
            const int reach = direction > 0 ? run.end - y : y + 1 - run.start;
            if (run.black && run.Length() < 3 * headWidth &&
                (reach > most || (reach == most && std::abs(x - preferred) < std::abs(best - preferred))))
                best = x, most = reach;
        }
        return best;
    }

    /// The middle of the outermost row of the shape that a run of the middle column belongs to.
    std::optional<CPoint> CrownFrom(const Run& seed, int opening, int widest) const
    {
        CPoint point(box.Center().x, opening > 0 ? seed.start : seed.end - 1);
        Run row = image.RowRunAt(point.x, point.y);
        while (row.black && row.Length() >= 3 * headWidth)
            row = image.RowRunAt(point.x, point.y += opening);
        if (!row.black)
            return {};
        for (;; point.y -= opening) {
            point.x = FarthestColumn({row.start, row.end}, point.y, -opening, row.Middle());
            const Run outer = image.RowRunAt(point.x, point.y - opening);
            if (!outer.black || outer.Length() > 3 * headWidth)
                break;
            row = outer;
        }
        if (row.Length() > widest || !HasColumn(row.Middle()))
            return {};
        return CPoint(row.Middle(), point.y);
    }

    /// Of the runs of a row that meet a run of the row before it.
    std::optional<Run> OutermostOfSeveral(const Run& before, int y, int side) const
    {
        constexpr int LeastLength = 2; // pixels; a shorter one is a ragged edge
        std::optional<Run> outermost;
        int count = 0;
        image.ForEachBlackRunOfRow(y, before.start, before.end, [&](const Run& run) {
            if (run.Length() < LeastLength)
                return;
            if (side > 0 || count == 0)
                outermost = run;
            ++count;
        });
        return count > 1 ? outermost : std::nullopt;
    }

    /// The left one for side -1. False when it does not end.
    bool TraceArchArm(CPoint point, int opening, int side, Arm& arm) const
    {
        arm.clear();
        for (int hiddenRows = 0;; point.y += opening) {
            Run row = image.RowRunAt(point.x, point.y);
            // A thin one may go on only across a corner, and one behind a staff line has moved on meanwhile.
            for (int step = 1; !row.black && !arm.empty() && step <= std::max(1, hiddenRows); ++step)
                row = image.RowRunAt((side < 0 ? arm.back().start : arm.back().end - 1) + side * step, point.y);
            if (!row.black)
                break;
            if (row.Length() > 2 * headWidth) { // a staff line crosses it
                if (arm.empty())
                    break;
                row = arm.back();
                ++hiddenRows;
            }
            else { // half of the way behind the line belongs to what comes after it
                std::fill(arm.end() - (hiddenRows + 1) / 2, arm.end(), row);
                hiddenRows = 0;
            }
            arm.push_back(row);
            if (int(arm.size()) > box.Height())
                return false;
            // Behind a line all columns go equally far, and beyond it the other arm may.
            const int third = hiddenRows > 0 ? 1 : row.Length() / 3 + 1;
            point.x = side < 0 ? FarthestColumn({row.start, row.start + third}, point.y, opening, row.start)
                               : FarthestColumn({row.end - third, row.end}, point.y, opening, row.end - 1);
            // Where the arms part, the heavy one of a strong accent reaches farther, also from beside the thin one.
            if (const std::optional<Run> outer = OutermostOfSeveral(row, point.y + opening, side);
                outer && hiddenRows == 0 && (point.x < outer->start || point.x >= outer->end))
                point.x = side < 0 ? outer->start : outer->end - 1;
        }
        return true;
    }

    struct ArchLimits
    {
        int leastDepth, leastSpan, mostSpan;
        int fifthsApart; ///< of the depth; in the rest the arms are one
    };

    /// The box of two arms that spread evenly, and are two for most of their length.
    Found ArmsFrom(CPoint crown, int opening, const ArchLimits& limits) const
    {
        if (!TraceArchArm(crown, opening, -1, arms.first) || !TraceArchArm(crown, opening, +1, arms.second))
            return {};
        const int depth = arms.EvenLength(), middleRow = crown.y + opening * depth / 2;
        if (2 * arms.Longer() > 3 * arms.Shorter() || depth < std::max(2, limits.leastDepth) || middleRow < box.top ||
            middleRow > box.bottom)
            return {};
        const Span span{arms.first[depth - 1].start, arms.second[depth - 1].end};
        if (span.Length() < limits.leastSpan || span.Length() > limits.mostSpan || crown.x < span.first ||
            crown.x > span.end)
            return {};

        const int middle = (span.first + span.end) / 2;
        int evenRows = 0;
        for (int i = 0; i < depth; ++i)
            evenRows += AreWithinFactorTwo(middle - arms.first[i].start, arms.second[i].end - middle);
        if (evenRows <= depth / 2 || MonotonyScore(arms.first, depth, -1, ArchArm) < 2 * depth ||
            MonotonyScore(arms.second, depth, +1, ArchArm) < 2 * depth ||
            arms.DifferentRuns(depth) < limits.fifthsApart * depth / 5)
            return {};
        const int top = opening > 0 ? crown.y : crown.y + 1 - depth;
        return Rect16(span.first, top, span.end, top + depth);
    }

    /// The open side of an arch may be so close to a head or a staff line that these would pass for its dot.
    Rect16 WithoutRimOfHead(Rect16 inside, int opening) const
    {
        const auto hasInk = [&](int y) { return image.BlackCount(Rect16(inside.left, y, inside.right, y + 1)) > 0; };
        if (opening < 0)
            for (inside.top = std::max(inside.top, box.top); inside.top < inside.bottom && hasInk(inside.top);)
                ++inside.top;
        else
            for (inside.bottom = std::min(inside.bottom, box.bottom);
                 inside.top < inside.bottom && hasInk(inside.bottom - 1);)
                --inside.bottom;
        return inside;
    }

    Found FermataFrom(const Run& seed, int opening) const
    {
        const std::optional<CPoint> crown = CrownFrom(seed, opening, headWidth);
        Found arch = crown ? ArmsFrom(*crown, opening, {s / 2, headWidth, 4 * headWidth, 3}) : Found();
        if (!arch || arch->Width() < NarrowestFermata * s || arch->Height() < LeastFermataRise * arch->Width())
            return {};
        const int depth = arch->Height(), middleRow = arch->Center().y;
        if (!AreWithinFactorTwo(arms.Thickness(arms.first, depth), arms.Thickness(arms.second, depth)))
            return {};
        const int top = opening > 0 ? middleRow : middleRow - depth;
        const Rect16 inside = WithoutRimOfHead(
            {arms.first[3 * depth / 4].end, top, arms.second[3 * depth / 4].start, top + depth}, opening);
        const Found dot = FindConvexBlob(image, inside, {2, arch->Width(), 0});
        if (!dot || dot->Width() > LargestFermataDot * s)
            return {};
        arch->UnionWith(*dot);
        return arch;
    }

    Found ChevronFrom(const Run& seed, int opening) const
    {
        const std::optional<CPoint> tip = CrownFrom(seed, opening, headWidth / 2);
        const Found chevron =
            tip ? ArmsFrom(*tip, opening, {LowestChevronInEighths * s / 8, headWidth / 2, 3 * headWidth, 2}) : Found();
        if (!chevron || 2 * chevron->Width() > 3 * box.Width())
            return {};
        const int depth = chevron->Height();
        const int straight =
            std::min(RunsOnStraightLine(arms.first, depth, tip->x), RunsOnStraightLine(arms.second, depth, tip->x));
        return straight >= 2 * depth / 3 && !MeetAgain(depth) ? chevron : Found();
    }

    /// As those of the letter A do in its bar.
    bool MeetAgain(int depth) const
    {
        const auto parting =
            std::mismatch(arms.first.begin(), arms.first.begin() + depth, arms.second.begin(), IsSameRun);
        return !std::equal(parting.first, arms.first.begin() + depth, parting.second,
                           [](const Run& a, const Run& b) { return !IsSameRun(a, b); });
    }

    // The down bow: a bar with two legs

    Found DownBowAt(Span band) const
    {
        const int left = std::max(0, box.left - box.Width() / 3), right = box.right + box.Width() / 3;
        const int thickness = band.Length(), middleRow = (band.first + band.end) / 2, middle = box.Center().x - left;
        thread_local Profile columns;
        image.ColumnProfile(image.Clipped({left, band.first, right, band.end}), columns);
        const Span bar = columns.Widened({middle, middle}, std::max(1, thickness / 2));
        if (bar.first == 0 || bar.Length() < s)
            return {};

        const auto runAt = [&](int i) { return image.ColumnRunAt(left + i, middleRow); };
        const auto isLeg = [&](int i) { return runAt(i).black && runAt(i).end > band.first + 2 * thickness; };
        int leftLeg = -1, rightLeg = -1; // the inner column of each
        for (int i = 0; i <= bar.Length() / 4; ++i) {
            leftLeg = isLeg(bar.first + i) ? bar.first + i : leftLeg;
            rightLeg = isLeg(bar.end - 1 - i) ? bar.end - 1 - i : rightLeg;
        }
        if (leftLeg < 0 || rightLeg < 0)
            return {};
        for (int i = leftLeg + 1; i < rightLeg; ++i)
            if (isLeg(i) || (runAt(i).black && runAt(i).start < band.first - thickness))
                return {};
        // One of them may go on as the stem below it. The ends of an arch are short, the sides of a frame long.
        const auto [free, longer] = std::minmax({runAt(leftLeg).end, runAt(rightLeg).end});
        const int height = free - band.first;
        if (height < ShortestDownBow * s || height > LongestDownBow * s)
            return {};
        return Rect16(left + bar.first, band.first, left + bar.end, longer);
    }

    // The tenuto: a short line that stands free

    Found TenutoIn(const Rect16& band) const
    {
        if (band.Height() < 2 || band.Height() > 2 * s / 3)
            return {};
        thread_local Profile columns;
        image.ColumnProfile(band, columns);
        int start = columns.Size() / 2;
        for (int step = 1; columns[start] != columns.max; step = step > 0 ? -step - 1 : 1 - step)
            start += step;
        const Span span = columns.Widened({start, start}, (columns.max + 3 * columns.min) / 4 + 1);
        const Rect16 line(band.left + span.first, band.top, band.left + span.end, band.bottom);

        const int slack = headWidth / 3 + 1;
        if (line.Width() < headWidth - headWidth / 4 || line.Width() > 2 * headWidth || !HasColumn(line.Center().x) ||
            line.left < box.left - slack || line.right > box.right + slack || line.Width() > box.Width() + 2 * slack)
            return {};
        return StandsFree(line, slack) && columns.Mean(span) > 2 * band.Height() / 3 ? line : Found();
    }

    bool StandsFree(const Rect16& line, int slack) const
    {
        const auto staysWithin = [&](const Run& run, int first, int end, int longest) {
            return !run.black || (run.start >= first - slack && run.end <= end + slack && run.Length() <= longest);
        };
        const auto isShortRow = [&](int x, int y) {
            return staysWithin(image.RowRunAt(x, y), line.left, line.right, 2 * headWidth);
        };
        const CPoint middle = line.Center();
        for (int y = line.top; y < line.bottom; ++y)
            if (!isShortRow(middle.x, y))
                return false;
        for (int x = line.left; x < line.right; ++x)
            if (!staysWithin(image.ColumnRunAt(x, middle.y), line.top, line.bottom, 2 * s / 3))
                return false;
        return isShortRow(line.left, line.top) && isShortRow(line.right - 1, line.top) &&
               isShortRow(line.left, line.bottom - 1) && isShortRow(line.right - 1, line.bottom - 1) &&
               EndsStraight(line, slack);
    }

    /// Both ends of a short tie bend to the same side, however little.
    bool EndsStraight(const Rect16& line, int slack) const
    {
        const std::optional<int> left = RowOfEnd(line, -1, slack), right = RowOfEnd(line, +1, slack);
        return left && right && std::abs((*left + *right) / 2 - line.Center().y) <= std::max(1, s / 8);
    }

    /// Nothing for the flat part of a slur, which goes on far beyond its ends, or bends away from the line's rows.
    std::optional<int> RowOfEnd(const Rect16& line, int direction, int slack) const
    {
        const CPoint middle = line.Center();
        const auto hasBentAway = [&](const Run& run) {
            return run.start >= line.bottom + line.Height() || run.end <= line.top - line.Height();
        };
        const auto runAt = [&](int x, int row, int first, int last) {
            Run run = image.ColumnRunAt(x, row);
            for (const int other : {first, last})
                run = run.black ? run : image.ColumnRunAt(x, other);
            return run;
        };
        int x = middle.x, row = middle.y;
        Run run = runAt(x, middle.y, line.top, line.bottom - 1);
        while (run.black && !hasBentAway(run) && run.Length() <= 2 * s / 3 &&
               2 * std::abs(x - middle.x) <= line.Width() + 2 * slack) {
            x += direction;
            row = run.Middle();
            run = runAt(x, row, run.start, run.end - 1);
        }
        return run.black ? std::nullopt : std::optional(row);
    }

    const StaveParams& staff;
    const CRunLengthImage& image;
    const Rect16 box;
    const int s, headWidth;
    const bool isAboveNote;
    Arms& arms;
};

/// The boxes around a note in which its marks stand.
class NoteSurroundings
{
public:
    NoteSurroundings(const StaveParams& staff, const CRect& note, int spaces = MarkReach)
        : staff(staff), note(note), top(std::min(note.top, staff.LinesAt(note.Center().x).Top())),
          bottom(std::max(note.bottom, staff.LinesAt(note.Center().x).Bottom())), reach(spaces * staff.Space())
    {}

    MarkSearch AboveStaff() const { return {staff, note, {top - reach, top}}; }
    MarkSearch BelowStaff() const { return {staff, note, {bottom, bottom + reach}}; }
    MarkSearch Above() const { return {staff, note, {top - reach, note.top}}; }
    MarkSearch Below() const { return {staff, note, {note.bottom, bottom + reach}}; }
    // Close to the note, or to the staff that it stands in
    MarkSearch AboveAndOut(int rows) const { return {staff, note, {top - rows, note.top}}; }
    MarkSearch BelowAndOut(int rows) const { return {staff, note, {note.bottom, bottom + rows}}; }
    MarkSearch CloseAbove(int rows) const { return {staff, note, {note.top - rows, note.top}}; }
    MarkSearch CloseBelow(int rows) const { return {staff, note, {note.bottom, note.bottom + rows}}; }

private:
    const StaveParams& staff;
    const CRect note;
    const int top, bottom, reach;
};

std::uint32_t Store(std::uint32_t mark, const Found& found, MarkRects& rects)
{
    if (!found)
        return 0;
    rects[MarkIndex(mark)] = *found;
    return mark;
}

} // namespace

std::uint32_t FindFermatas(const StaveParams& staff, const CRect& note, MarkRects& rects, int reach)
{
    const NoteSurroundings around(staff, note, reach);
    return Store(NoteMark::FermataAbove, around.AboveStaff().DetectArch(+1), rects) |
           Store(NoteMark::FermataBelow, around.BelowStaff().DetectArch(-1), rects);
}

std::uint32_t FindBowingMarks(const StaveParams& staff, const CRect& note, MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    return Store(NoteMark::DownBow, around.AboveStaff().DetectDownBow(), rects) |
           Store(NoteMark::UpBow, around.Above().DetectChevron(-1), rects);
}

std::uint32_t FindAccents(const StaveParams& staff, const CRect& note, MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    return Store(NoteMark::AccentAbove, around.Above().DetectAccent(), rects) |
           Store(NoteMark::AccentBelow, around.Below().DetectAccent(), rects);
}

std::uint32_t FindStrongAccents(const StaveParams& staff, const CRect& note, MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    return Store(NoteMark::StrongAccentAbove, around.Above().DetectChevron(+1), rects) |
           Store(NoteMark::StrongAccentBelow, around.Below().DetectChevron(-1), rects);
}

std::uint32_t FindTenutos(const StaveParams& staff, const CRect& note, MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    const int reach = TenutoReach * staff.Space();
    return Store(NoteMark::TenutoAbove, around.CloseAbove(reach).DetectTenuto(-1), rects) |
           Store(NoteMark::TenutoBelow, around.CloseBelow(reach).DetectTenuto(+1), rects);
}

std::uint32_t FindStaccato(const StaveParams& staff, const CRect& note, const IsDynamicAt& isDynamicAt,
                           MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    const int reach = staff.Space() + (staff.Space() + 1) / 2;
    if (const std::uint32_t below =
            Store(NoteMark::StaccatoBelow, around.CloseBelow(reach).DetectStaccato(+1, isDynamicAt), rects))
        return below;
    if (const std::uint32_t above =
            Store(NoteMark::StaccatoAbove, around.CloseAbove(reach).DetectStaccato(-1, isDynamicAt), rects))
        return above;
    if (const std::uint32_t below = Store(NoteMark::StaccatoBelow, around.BelowAndOut(reach).DetectWedge(+1), rects))
        return below;
    return Store(NoteMark::StaccatoAbove, around.AboveAndOut(reach).DetectWedge(-1), rects);
}

std::uint32_t FindPortatos(const StaveParams& staff, const CRect& note, std::uint32_t marks, MarkRects& rects)
{
    const NoteSurroundings around(staff, note);
    const int reach = PortatoReach * staff.Space();
    const auto find = [&](const MarkSearch& search, std::uint32_t tenuto, std::uint32_t staccato, std::uint32_t accent,
                          int toNote) {
        const Found line = marks & tenuto ? Found(rects[MarkIndex(tenuto)]) : search.DetectTenuto(-toNote);
        if (!line || (marks & accent && RectsOverlap(CRect(*line), rects[MarkIndex(accent)])))
            return 0u; // an arm of the accent is no line
        const Found dot = search.DetectDotBeside(*line, toNote);
        return dot ? Store(tenuto, line, rects) | Store(staccato, dot, rects) : 0u;
    };
    return find(around.CloseAbove(reach), NoteMark::TenutoAbove, NoteMark::StaccatoAbove, NoteMark::AccentAbove, +1) |
           find(around.CloseBelow(reach), NoteMark::TenutoBelow, NoteMark::StaccatoBelow, NoteMark::AccentBelow, -1);
}

} // namespace vx
