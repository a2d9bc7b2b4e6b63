/*
 * Turns long line candidates into staff records and has them grouped into systems. Candidates are
 * walked in order of their rows: from each free one a gatherer picks a spacing, collects lines
 * below it, fills single gaps and grows outwards. GatheredStaff then follows these lines to their
 * ends and may refuse the result; an accepted staff blocks the rows it covers. Only when the table
 * is built are the ends refined, the lines measured, the staves grouped, and the skew and the
 * system gaps worked out.
 */
#include "Recognition/staves/classic/ClassicStaffFinder.h"

#include "Recognition/staves/StaffGrouping.h"
#include "Recognition/staves/StaffTracer.h"
#include "Recognition/staves/classic/GatheredStaff.h"
#include "Recognition/staves/classic/StaffEnds.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

// Slopes, in 1024ths
constexpr int SteepestSlope = 63; // three and a half degrees
constexpr int LargestTurnBetweenLines = 15;

constexpr int LeastCandidatesOfStaff = 3;
// More than a staff has, since GatheredStaff::Refine drops the outer line with less ink until five
// are left.
constexpr size_t MostGatheredLines = 14;

/// Collects the lines of one staff, beginning with a candidate.
class StaffGatherer
{
public:
    StaffGatherer(const LineCandidates& candidates, const PageScale& scale, size_t first)
        : candidates(candidates), all(candidates.Lines()), scale(scale), next(first + 1), lines{all[first]},
          least(candidates.SmallestGap())
    {}

    bool Gather()
    {
        if (!ChooseSpacing())
            return false;
        // Counts candidates only, the first included. Lines that are filled in or grown do not
        // help to reach the least number.
        int taken = 1;
        for (size_t index = next; index < all.size() && lines.size() < MostGatheredLines; ++index) {
            const LineCandidate& line = all[index];
            const int distance = line.centreRow - lines.back().centreRow;
            if (distance > 2 * spacing + Tolerance() + 1)
                break;
            if (!RunsBeside(line, lines.back()))
                continue;
            // With a spacing and a least gap of 16 the tolerance is 5: a distance of 11 to 21 is
            // the next line, 26 to 38 means that one is missing between, and anything else up to
            // 38 is passed over.
            if (std::abs(distance - 2 * spacing) <= Tolerance() + 1)
                AddMissingLine(line);
            else if (std::abs(distance - spacing) > Tolerance())
                continue;
            lines.push_back(line);
            // Taken over the whole height gathered so far, so that single errors do not add up.
            // Filled-in lines count: four lines over 49 rows give 16.
            spacing = RoundedMean(line.centreRow - lines.front().centreRow, int(lines.size()) - 1);
            next = index + 1;
            ++taken;
        }
        if (taken < LeastCandidatesOfStaff)
            return false;
        Grow(-1);
        Grow(+1);
        return true;
    }

    const std::deque<LineCandidate>& Lines() const { return lines; }
    int Spacing() const { return spacing; }
    size_t NextCandidate() const { return next; } ///< behind the last one that was taken

private:
    int Tolerance() const { return least / 4 + 1; }

    static bool RunsBeside(const LineCandidate& a, const LineCandidate& b)
    {
        return std::abs(a.Slope()) <= SteepestSlope && std::abs(a.Slope() - b.Slope()) <= LargestTurnBetweenLines;
    }

    /// The distance that the following lines have most often. With too few of them, that of the whole page.
    bool ChooseSpacing()
    {
        constexpr int Convincing = 3;
        const int largest = std::max(candidates.FrequentGap() + std::max(scale.unit, 3), 2 * least + scale.unit);
        std::vector<int> gaps;
        for (size_t index = next; index < all.size() && gaps.size() < 2 * MostStaffLines; ++index) {
            const int gap = all[index].centreRow - all[index - 1].centreRow;
            if (gap >= 2 * largest)
                break;
            if (gap <= largest)
                gaps.push_back(gap);
        }
        spacing = candidates.FrequentGap();
        // The page's frequent gap yields only to a distance seen at least three times here;
        // without one, a single gap is enough. On a tie the earlier gap stays.
        int most = spacing > 0 ? Convincing - 1 : 0;
        for (const int gap : gaps) {
            int sum = 0, count = 0;
            // Each gap counts itself and those within half a unit. With a unit of 2, the gaps 15,
            // 16 and 16 support each other and give 16.
            for (const int other : gaps)
                if (std::abs(other - gap) <= scale.unit / 2)
                    sum += other, ++count;
            if (count > most)
                most = count, spacing = RoundedMean(sum, count);
        }
        return spacing > scale.unit && std::abs(lines.front().Slope()) <= SteepestSlope;
    }

    std::optional<LineCandidate> FindAround(int row) const
    {
        const int reach = least / 4 + 1;
        const std::optional<LineCandidate> line = candidates.FindBetween(row - reach, row + reach + 1);
        return line && std::abs(line->bestRow - row) <= reach ? line : std::nullopt;
    }

    /// Between the last line and this one. When the print does not show it there, it is thought to run between them.
    void AddMissingLine(const LineCandidate& below)
    {
        // A copy of the line above, moved down by half the distance, so it keeps the columns and
        // the slope of that line. It must go in before the lower line does.
        LineCandidate between = lines.back();
        const int shift = (below.centreRow - between.centreRow) / 2;
        for (int* row : {&between.left.y, &between.right.y, &between.bestRow, &between.centreRow})
            *row += shift;
        lines.push_back(FindAround(between.bestRow).value_or(between));
    }

    /// Outer lines may have been too short or too faint to be candidates.
    void Grow(int direction)
    {
        while (lines.size() < MostGatheredLines) {
            const int outer = (direction < 0 ? lines.front() : lines.back()).bestRow;
            const std::optional<LineCandidate> line = FindAround(outer + direction * spacing);
            if (!line)
                return;
            direction < 0 ? lines.push_front(*line) : lines.push_back(*line);
        }
    }

    const LineCandidates& candidates;
    const std::vector<LineCandidate>& all;
    const PageScale scale;
    size_t next;
    std::deque<LineCandidate> lines;
    const int least;
    int spacing = 0;
};

void BuildStaves(const CRunLengthImage& image, const LineCandidates& candidates, StaffTable& table)
{
    const int clearance = image.Scale().sixth - image.Scale().sixth / 4; // below a staff
    int firstFreeRow = 0;
    // Written as a sum because the size is unsigned: with fewer than three candidates a
    // subtraction would wrap around.
    for (size_t index = 0; index + LeastCandidatesOfStaff <= candidates.Lines().size(); ++index) {
        if (candidates.Lines()[index].bestRow < firstFreeRow)
            continue;
        StaffGatherer gatherer(candidates, image.Scale(), index);
        if (!gatherer.Gather())
            continue;
        GatheredStaff staff(image, gatherer.Lines(), gatherer.Spacing());
        staff.Refine();
        const std::optional<StaffRecord> record = staff.MakeRecord();
        if (!record)
            continue;
        // Tested only once a further staff has passed, so a page with exactly the most staves does
        // not count as overflowed.
        if (table.Count() == MostStavesOnPage) {
            table.overflowed = true;
            return;
        }
        table.staves.push_back(*record);
        // Keeps lines left over from this staff, such as ledger lines close below it, from
        // starting another one.
        firstFreeRow = StaffLinesAt(*record, image.Width() / 2).Bottom() + clearance;
    }
}

/// A profile puts a line in the wrong row where a beam lies on it. Its bare pieces do not.
void MeasureLines(const CRunLengthImage& image, const StaffMetrics& metrics, StaffRecord& staff)
{
    const StaffTracer tracer(image, metrics);
    int heights = 0;
    for (int index = 0; index < staff.segmentCount; ++index) {
        // Corrects the rows first, as the height added next depends on them.
        tracer.MakeExact(staff.segments[index]);
        heights += staff.segments[index].Height();
    }
    staff.space = std::max(heights / ((staff.LineCount() - 1) * staff.segmentCount), 1);
    staff.lineSum = metrics.thickness;
}

/// Those that the ends have moved past.
void DropOvertakenSegments(StaffRecord& staff)
{
    // Copied because remove_if shifts later segments over earlier ones. The first and last are
    // outside its range and survive: columns 100, 90, 500, 900 become 100, 500, 900. There must be
    // at least two segments.
    const StaffSegment last = staff.Last();
    const auto first = staff.segments.begin();
    const auto end = std::remove_if(first + 1, first + staff.segmentCount - 1, [&](const StaffSegment& segment) {
        return segment.x <= first->x || segment.x >= last.x;
    });
    *end = last;
    staff.segmentCount = int(end - first) + 1;
}

} // namespace

bool ClassicFindStaves(const CRunLengthImage& image, const StaffMetrics& metrics, StaffTable& table)
{
    LineCandidates candidates(image, metrics.spacing / 2);
    if (!candidates.Find())
        return false;
    BuildStaves(image, candidates, table);
    RefineStaffEnds(image, table);
    for (StaffRecord& staff : table.staves)
        MeasureLines(image, metrics, staff);
    // Grouping comes after measuring, so it sees the final spacing and thickness of each staff.
    GroupStaves(image, table);
    for (StaffRecord& staff : table.staves)
        DropOvertakenSegments(staff);
    table.pageSkew = EstimatePageSkew(table, image.Scale());
    SplitSystemAtGap(image, table);
    return table.Count() > 0;
}

} // namespace vx
