// A flat tie may lie along a line of the staff, so that hardly any column shows it alone: the line only seems to be
// thicker above in one place and below in another. So the bent course that a tie would take from head to head is held
// against the ink that the lines leave over.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cmath>

namespace vx {

namespace {

constexpr int ColumnsForLines = 200;               // in which the lines of a staff are measured
constexpr int FewestColumns = 8, MostColumns = 48; // that are looked at between two heads

// In spaces
constexpr double ShortestTie = 4, LongestTie = 60;     // across a wide bar; shorter ones have a search of their own
constexpr double NearestEnd = -0.2, FarthestEnd = 1.5; // from the middle of the heads to the side of the tie
constexpr double LeastSag = 0.14, MostSag = 1.2;       // and at least three pixels, as lines are never quite even
constexpr double ThinTie = 0.12, ThickTie = 0.22;      // in its middle
constexpr double ThickestInk = 0.65;                   // of a tie on its line; what is thicker is a barline or a beam
constexpr double Surroundings = 0.4;                   // of the tie, which hold no other ink
constexpr double LeastInk = 0.045;                     // in each column, beside that of the lines

// Of the ink that a tie explains
constexpr double MostMissing = 0.3, MostOther = 0.45, MostOfBoth = 0.55;

constexpr double LeastShown = 0.7;   // of the columns
constexpr double MostOfRim = 0.8;    // of the columns, in which a line is only thicker
constexpr double LeastInHalf = 0.25; // of the ink
constexpr double LeastBend = 0.4;    // pixels, from the outer thirds to the middle

struct Column
{
    int x = 0;
    std::vector<Interval> ink; ///< that no line of the staff explains
    std::vector<Interval> lines;
};

int Shared(Interval a, Interval b) { return std::max(0, std::min(a.last, b.last) - std::max(a.first, b.first) + 1); }

int Shared(const std::vector<Interval>& all, Interval rows)
{
    int shared = 0;
    for (const Interval each : all)
        shared += Shared(each, rows);
    return shared;
}

double Median(std::vector<double>& values)
{
    if (values.empty())
        return 0;
    std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
    return values[values.size() / 2];
}

/// Where the lines of a staff are, and how thick they are, by all of them together. A tie that lies in one of them
/// would mislead whoever looked only at that one.
class PrintedLines
{
public:
    explicit PrintedLines(const StaffGauge& staff)
        : staff(staff), count(staff.params.LineCount()), offsets(count), thicknesses(count)
    {
        const StaffRecord& record = *staff.params.record;
        const int step = std::max(1, (record.xEnd - record.xStart) / ColumnsForLines);
        std::vector<double> distances;
        std::vector<std::vector<double>> tops(count), heights(count);
        for (const bool isFirst : {true, false}) {
            for (int x = record.xStart + step; x < record.xEnd; x += step) {
                const std::vector<Run> runs = RunsAt(x);
                if (isFirst && runs.front().black && runs.back().black && count > 1)
                    distances.push_back(double(runs.back().start - runs.front().start) / (count - 1));
                const double top = isFirst ? 0 : TopAt(runs);
                for (int i = 0; !isFirst && i < count; ++i)
                    if (runs[i].black)
                        tops[i].push_back(runs[i].start - top - i * distance), heights[i].push_back(runs[i].Length());
            }
            distance = Median(distances);
        }
        for (int i = 0; i < count; ++i)
            offsets[i] = Median(tops[i]), thicknesses[i] = std::max(1, int(Median(heights[i])));
    }

    std::vector<Interval> At(int x) const
    {
        const double top = TopAt(RunsAt(x));
        std::vector<Interval> rows;
        for (int i = 0; i < count; ++i) {
            const int first = int(std::lround(top + i * distance + offsets[i]));
            rows.push_back({first, first + thicknesses[i] - 1});
        }
        return rows;
    }

private:
    /// What is found at the place of each line; a white run where there is no line, or something thick.
    std::vector<Run> RunsAt(int x) const
    {
        const StaffSegment lines = staff.params.LinesAt(x);
        std::vector<Run> runs(count);
        for (int i = 0; i < count; ++i)
            for (const int off : {0, -2, 2})
                if (const Run run = staff.image.ColumnRunAt(x, lines.lineY[i] + off);
                    !runs[i].black && run.black && run.Length() <= ThickestInk * staff.space)
                    runs[i] = run;
        return runs;
    }

    /// Of the first line, as the others tell.
    double TopAt(const std::vector<Run>& runs) const
    {
        std::vector<double> tops;
        for (int i = 0; i < count; ++i)
            if (runs[i].black)
                tops.push_back(runs[i].start - i * distance - offsets[i]);
        return Median(tops);
    }

    const StaffGauge& staff;
    const int count;
    double distance = 0;
    std::vector<double> offsets;
    std::vector<int> thicknesses;
};

/// The way from one head to another at the same position.
class WayBetweenHeads
{
public:
    WayBetweenHeads(const StaffGauge& staff, const std::vector<PrintedLines>& printed, const CRect& left,
                    const CRect& right)
        : staff(staff), printed(printed), left(left), right(right), s(staff.space),
          middle((left.Center().y + right.Center().y) / 2)
    {
        const int first = left.right + 1, width = right.left - 1 - first, step = std::max(1, width / MostColumns);
        for (int x = first; x < first + width; x += step)
            ++all, AddColumn(x);
    }

    /// On which of these sides a tie bulges: 1 below the heads, -1 above them, 0 when there is none.
    int SideOfTie(const std::vector<int>& sides) const
    {
        if (int(columns.size()) < std::max<int>(FewestColumns, LeastShown * all))
            return 0;
        int best = 0, side = 0;
        for (const int each : sides)
            if (const int score = BestCourse(each); score > best)
                best = score, side = each;
        return side;
    }

private:
    /// Leaves out one in which something thick hides the way.
    void AddColumn(int x)
    {
        Column column;
        column.x = x;
        const int reach = int((FarthestEnd + MostSag + Surroundings) * s);
        for (const PrintedLines& ofStaff : printed)
            for (const Interval line : ofStaff.At(x))
                if (Shared(line, {middle - reach, middle + reach}) > 0)
                    column.lines.push_back(line);
        bool isHidden = false;
        staff.image.ForEachBlackRunOfColumn(x, middle - reach, middle + reach, [&](const Run& run) {
            isHidden |= run.Length() > ThickestInk * s && run.start <= middle + FarthestEnd * s &&
                        run.end >= middle - FarthestEnd * s;
            Interval rest{run.start, run.end - 1};
            // The lines of a slanted staff take their steps one after the other.
            const auto isLine = [&](const Interval& line) {
                return Shared(line, rest) > 0 && run.Length() <= line.last - line.first + 1;
            };
            if (std::any_of(column.lines.begin(), column.lines.end(), isLine))
                return;
            for (const Interval line : column.lines) {
                if (Shared(line, rest) == 0)
                    continue;
                if (rest.first < line.first)
                    column.ink.push_back({rest.first, line.first - 1});
                rest.first = line.last + 1;
            }
            if (rest.first <= rest.last)
                column.ink.push_back(rest);
        });
        if (!isHidden)
            columns.push_back(std::move(column));
    }

    /// Whether a line is only a row thicker here than elsewhere. A tie bends, and leaves it somewhere.
    bool IsEvenRim(int near, int far) const
    {
        const Interval way{std::min(near, far), std::max(near, far)};
        int below = 0, above = 0;
        for (const Column& column : columns) {
            bool isRim = true;
            int side = 0;
            for (const Interval& each : column.ink) {
                if (Shared(each, way) == 0)
                    continue;
                for (const Interval& line : column.lines)
                    side = each.first == line.last + 1 ? 1 : each.last == line.first - 1 ? -1 : side;
                isRim &= each.first == each.last;
            }
            below += isRim && side > 0;
            above += isRim && side < 0;
        }
        return std::max(below, above) >= MostOfRim * columns.size();
    }

    /// Whether the ink runs on without any bend. Then it is a line of the staff that was expected elsewhere, because a
    /// long beam lies on another one.
    bool IsStraight(int near, int far) const
    {
        const Interval way{std::min(near, far), std::max(near, far)};
        double sums[2] = {0, 0}; // of the outer thirds, and of the middle
        int counts[2] = {0, 0};
        for (const Column& column : columns) {
            const auto isNear = [&](const Interval& ink) { return Shared(ink, way) > 0; };
            const auto ink = std::find_if(column.ink.begin(), column.ink.end(), isNear);
            if (ink == column.ink.end() || std::any_of(ink + 1, column.ink.end(), isNear))
                continue;
            const double t = double(column.x - left.right) / (right.left - left.right);
            const bool isInMiddle = t > 1 / 3.0 && t < 2 / 3.0;
            sums[isInMiddle] += (ink->first + ink->last) / 2.0;
            ++counts[isInMiddle];
        }
        return counts[0] + counts[1] >= MostOfRim * columns.size() && counts[0] > 0 && counts[1] > 0 &&
               std::abs(sums[0] / counts[0] - sums[1] / counts[1]) < LeastBend;
    }

    int BestCourse(int side) const
    {
        int ink = 0;
        const int near = middle + int(NearestEnd * s) * side, far = middle + int((FarthestEnd + MostSag) * s) * side;
        for (const Column& column : columns)
            ink += Shared(column.ink, {std::min(near, far), std::max(near, far)});
        if (ink < LeastInk * s * columns.size() || IsEvenRim(near, far) || IsStraight(near, far))
            return 0;
        const int mostMissing = int(MostMissing * ink);
        int best = 0;
        for (const int inset : {0, left.Width() / 2}) // it begins beside a head, or over its middle
            for (const double thickness : {ThinTie, ThickTie})
                for (int sag = std::max(3, int(std::lround(LeastSag * s))); sag <= MostSag * s; ++sag)
                    for (int end = int(NearestEnd * s); end <= FarthestEnd * s; ++end)
                        best =
                            std::max(best, ScoreOf(inset, middle + side * end, side * sag, thickness * s, mostMissing));
        return best;
    }

    /// How much ink a tie on that course explains; 0 when the ink is not like one.
    int ScoreOf(int inset, double end, double sag, double thickness, int mostMissing) const
    {
        const double from = left.right - inset, length = right.left + inset - from;
        int missing = 0, other = 0, explained[2] = {0, 0};
        for (const Column& column : columns) {
            const double t = (column.x - from) / length, bend = 4 * t * (1 - t), y = end + sag * bend;
            const double half = thickness * (0.5 + 0.5 * bend) / 2;
            const Interval rows{int(std::lround(y - half)), int(std::lround(y + half))};
            const int own = Shared(column.ink, rows);
            explained[t > 0.5] += own;
            missing += rows.last - rows.first + 1 - own - Shared(column.lines, rows);
            if (missing > mostMissing)
                return 0;
            const int around = int(Surroundings * s);
            other += Shared(column.ink, {rows.first - around, rows.last + around}) - own;
        }
        const int sum = explained[0] + explained[1];
        const bool isTie = sum >= LeastInk * s * columns.size() && missing <= MostMissing * sum &&
                           other <= MostOther * sum && missing + other <= MostOfBoth * sum &&
                           std::min(explained[0], explained[1]) >= LeastInHalf * sum;
        return isTie ? std::max(1, sum - missing - other) : 0;
    }

    const StaffGauge& staff;
    const std::vector<PrintedLines>& printed;
    const CRect left, right;
    const int s;
    const int middle;
    int all = 0;
    std::vector<Column> columns;
};

/// The next head at the same position; null when one of the same voice is struck between them, or it is too far.
const CLocNote* PartnerOf(const StaffGauge& staff, const std::vector<CLocStem*>& stems, size_t stem,
                          const CLocNote& head)
{
    const CLocStem& own = *stems[stem];
    while (stem-- > 0) {
        const CLocStem& next = *stems[stem];
        if (next.notesRect.left <= own.notesRect.right)
            continue;
        for (const CLocNote& note : next.notes)
            if (note.position == head.position) {
                const int way = note.headRect.left - head.headRect.right;
                return ShortestTie * staff.space <= way && way <= LongestTie * staff.space ? &note : nullptr;
            }
        if (next.stemless || own.stemless || next.pointsDown == own.pointsDown)
            return nullptr;
    }
    return nullptr;
}

} // namespace

void CLongSymbolRecognizer::FindTiesAlongLines(const StaffGauge& staff)
{
    std::vector<CLocStem*> stems = set.StaffData(staff.index).StemOrder(); // from right to left
    stems.erase(std::remove_if(stems.begin(), stems.end(), [](const CLocStem* stem) { return stem->notes.IsEmpty(); }),
                stems.end());
    if (stems.empty())
        return;
    std::vector<StaffGauge> staves{staff}; // and those beside it, on which some of its heads may stand
    for (const int direction : {-1, 1})
        if (const auto other =
                staff.Neighbour(direction, (staff.params.record->xStart + staff.params.record->xEnd) / 2))
            staves.push_back(*other);
    const std::vector<PrintedLines> printed(staves.begin(), staves.end());
    const int s = staff.space;
    for (size_t stem = stems.size(); stem-- > 0;)
        for (const CLocNote& head : stems[stem]->notes) {
            const CLocNote* partner = PartnerOf(staff, stems, stem, head);
            if (partner == nullptr)
                continue;
            const CRect left = head.headRect, right = partner->headRect;
            const auto joinsThem = [&](const CArcheInfo& arc, int side) {
                return !arc.IsHairpin() && arc.convexDown == (side > 0) &&
                       std::abs(arc.start.x - left.right) <= 2 * s && std::abs(arc.end.x - right.left) <= 2 * s &&
                       std::abs(arc.start.y - left.Center().y) <= 2 * s &&
                       std::abs(arc.end.y - right.Center().y) <= 2 * s;
            };
            std::vector<int> sides;
            for (const int side : {-1, 1})
                if (std::none_of(arcs.begin(), arcs.end(), [&](const CArcheInfo& arc) { return joinsThem(arc, side); }))
                    sides.push_back(side);
            if (sides.empty())
                continue;
            const int side = WayBetweenHeads(staff, printed, left, right).SideOfTie(sides);
            if (side == 0)
                continue;
            // Its ends are given half a space off the heads, where those of other ties are.
            CArcheInfo tie;
            tie.kind = CArcheInfo::Tie;
            tie.staff = staff.index;
            tie.betweenNotes = tie.alongLine = true;
            tie.convexDown = side > 0;
            tie.start = {left.right, left.Center().y + side * s / 2};
            tie.end = {right.left, right.Center().y + side * s / 2};
            const int apex = (tie.start.y + tie.end.y) / 2 + side * s / 4, third = (tie.end.x - tie.start.x) / 3;
            tie.apexRect = {tie.start.x + third, apex - 1, tie.end.x - third, apex + 1};
            tie.UpdateInnerRect();
            AddArc(tie);
        }
}

} // namespace vx
