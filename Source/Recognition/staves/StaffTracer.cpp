/*
 * Finds the lines of staves in the page's runs and follows them column by column, also where
 * symbols hide them. One Trace starts from a single detected line and looks for evenly spaced
 * lines beside it; the other starts from a spot that FindBareSpots has found. Both let Follow
 * carry the whole set of lines along at fixed distances, and LinesBeside turns the path into
 * lines. IsSound and StandsOut judge staves already put together, while FollowTo and MakeExact
 * work on the lines at one column. metrics.spacing serves as a step and as a divisor, so it has to
 * be above 0.
 */
#include "Recognition/staves/StaffTracer.h"

#include <cmath>

namespace vx {

namespace {

constexpr int SampleStep = 3;           // columns
constexpr int LeastBareColumns = 3;     // that are looked at, one after the other
constexpr int LeastTracedLines = 4;     // fewer may be ledger lines
constexpr int LeastInkPercent = 45;     // along a staff line, however badly it is printed
constexpr int LeastRelativeInk = 85;    // per cent of the staff's median line; ledger lines have less
constexpr int LeastSingleLineInk = 90;  // per cent; the feet of a line of words have less
constexpr int LeastBarePercent = 15;    // of a line is free of symbols,
constexpr int LeastFreePercent = 3;     // or so little where beams lie on it from bar to bar,
constexpr int LeastBareOfFree = 70;     // if it shows in nearly all of that
constexpr int LeastLeadOverSpaces = 20; // per cent of the columns
constexpr int CourseForSlope = 8;       // spacings of a bent staff that tell how steeply it goes on
constexpr int LongestHole = 2;          // spacings in which most lines of a staff are missing
constexpr int WidestNumberOnString = 3; // spacings, with the paper around it
constexpr int LeastNumberPercent = 12;  // of such a gap in a string is ink
constexpr int LongestHoleForChord = 3;  // spaces of a tablature, whose lines stop for numbers

// Takes a copy because nth_element reorders it. The values must not be empty; of an even number,
// the upper of the two middle ones is returned.
int Median(std::vector<int> values)
{
    const auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

/// How far the lines have strayed together, if enough of them show. Beams may leave two; slits between beams look like
/// lines that stray alone.
std::optional<double> CommonError(const std::vector<int>& errors, int lineCount)
{
    if (int(errors.size()) < std::min(2, lineCount))
        return std::nullopt;
    const int middle = Median(errors);
    int sum = 0, count = 0;
    // Errors further than a pixel from the median are left out: 1, 1, 2 and 6 have the median 2
    // and give 4 / 3. If no more than half of the lines show, all of them have to agree, so 0 and
    // 4 from five lines give nothing.
    for (const int error : errors)
        if (std::abs(error - middle) <= 1)
            sum += error, ++count;
    const bool isMost = 2 * int(errors.size()) > lineCount;
    return isMost || count == int(errors.size()) ? std::optional(double(sum) / count) : std::nullopt;
}

/// How much of a line must be printed for it to count as one of so many, beside lines that have these shares.
int LeastInkOfLine(const std::vector<int>& inks, int lineCount)
{
    if (lineCount < LeastTracedLines - 1)
        return LeastSingleLineInk;
    // A full staff needs only the fixed share. Other counts are also measured against their own
    // median: at a median of 80 per cent a line needs 68.
    return std::max(LeastInkPercent, lineCount == FullStaffLines ? 0 : Median(inks) * LeastRelativeInk / 100);
}

/// The longest row of evenly spaced peaks that includes the one at 0.
std::vector<int> EvenChain(const std::vector<int>& peaks, int pageSpacing)
{
    std::vector<int> longest;
    // Each peak in turn proposes its distance from 0 as the spacing. At a page spacing of 20,
    // distances from 10 to 35 are tried; the peak at 0 itself drops out here. Without a usable
    // neighbour the result is empty and lacks even the 0.
    for (const int neighbour : peaks) {
        const int spacing = std::abs(neighbour), tolerance = std::max(2, spacing / 6);
        if (2 * spacing < pageSpacing || spacing > 7 * pageSpacing / 4)
            continue;
        std::vector<int> chain{0};
        // The peaks are in ascending order, so one pass forward extends the chain downwards and
        // one backward extends it upwards. The tolerance applies from link to link, so small
        // deviations may add up.
        for (const int peak : peaks)
            if (std::abs(peak - chain.back() - spacing) <= tolerance)
                chain.push_back(peak);
        for (auto peak = peaks.rbegin(); peak != peaks.rend(); ++peak)
            if (std::abs(chain.front() - *peak - spacing) <= tolerance)
                chain.insert(chain.begin(), *peak);
        if (chain.size() > longest.size())
            longest = chain;
    }
    return longest;
}

} // namespace

StaffTracer::Path StaffTracer::PathOf(const DetectedLine& line, int left, int right)
{
    // The row is read in the middle of each step and held for all its columns, so that rows[i]
    // belongs to column left + i.
    constexpr int Step = 16;
    Path path{left, {}};
    for (int x = left; x < right; x += Step)
        path.rows.insert(path.rows.end(), std::min(Step, right - x), line.RowAt(x + Step / 2));
    return path;
}

bool StaffTracer::HasInk(int x, int y) const
{
    // Looks from slack rows above y to slack rows below it. Paper at the upper end still counts as
    // ink if it ends within that reach, unless it ends at the bottom of the page.
    const int slack = std::max(1, metrics.spacing / 10);
    const Run run = image.ColumnRunAt(x, y - slack);
    return run.black || (run.Length() > 0 && run.end <= y + slack && run.end < image.Height());
}

int StaffTracer::InkPercent(const Path& path, int offset) const
{
    const int slack = std::max(1, metrics.spacing / 10);
    int samples = 0, bare = 0, covered = 0;
    for (size_t i = 0; i < path.rows.size(); i += SampleStep, ++samples) {
        const int row = path.rows[i] + offset;
        bool isThin = false, isThick = false;
        image.ForEachBlackRunOfColumn(path.left + int(i), row - slack, row + slack + 1,
                                      [&](const Run& run) { (metrics.IsThin(run) ? isThin : isThick) = true; });
        bare += isThin, covered += isThick && !isThin;
    }
    // A row of beams is none.
    const int free = samples - covered, shown = 100 * bare / std::max(free, 1);
    const int inked = 100 * (bare + covered) / std::max(samples, 1);
    return 100 * free >= LeastFreePercent * samples ? std::min(inked, 2 * shown) : inked;
}

int StaffTracer::InkPercentOfString(const Path& path) const
{
    // A column counts if the thin line shows in it. A gap counts with all its columns if it is
    // narrow and holds enough ink to be a number, otherwise not at all.
    const int reach = metrics.spacing / 3, columns = int(path.rows.size());
    const auto isBare = [&](int i) {
        const int row = path.rows[i];
        bool found = false;
        image.ForEachBlackRunOfColumn(path.left + i, row - 1, row + 2,
                                      [&](const Run& run) { found |= metrics.IsThin(run); });
        return found;
    };
    int inked = 0;
    for (int i = 0; i < columns;) {
        const int start = i;
        while (i < columns && !isBare(i))
            ++i;
        if (i == start) {
            ++inked, ++i;
            continue;
        }
        const int row = path.rows[start];
        // The band keeps the row at which the gap begins. At a spacing of 18 it is 12 rows high,
        // so a gap of 20 columns needs 29 black pixels out of 240.
        const Rect16 gap(path.left + start, row - reach, path.left + i, row + reach);
        const bool isNumber = gap.Width() <= WidestNumberOnString * metrics.spacing &&
                              100 * image.BlackCount(gap) >= LeastNumberPercent * gap.Width() * gap.Height();
        inked += isNumber ? i - start : 0;
    }
    return 100 * inked / std::max(columns, 1);
}

bool StaffTracer::GoesOn(const DetectedStaff& staff, int x, int direction) const
{
    // The offsets are the rows of the lines themselves, which is why Follow starts at row 0. More
    // than a spacing of further columns means that the staff has not ended here.
    std::vector<int> offsets;
    for (const DetectedLine* line : staff.lines)
        offsets.push_back(line->RowAt(x));
    return int(Follow({x, 0}, direction, offsets).size()) > metrics.spacing;
}

bool StaffTracer::IsSound(const DetectedStaff& staff) const
{
    std::vector<Path> paths;
    std::vector<int> inks;
    for (const DetectedLine* line : staff.lines) {
        paths.push_back(PathOf(*line, staff.bounds.left, staff.bounds.right));
        const bool isOfTablature = staff.LineCount() == 4 || staff.LineCount() == 6;
        // Numbers interrupt the lines of a tablature, so with four or six lines the better of the
        // two measures counts.
        inks.push_back(std::max(InkPercent(paths.back(), 0), isOfTablature ? InkPercentOfString(paths.back()) : 0));
    }
    const int gap = staff.LineCount() > 1 ? staff.MeanGap() : metrics.spacing;
    // A staff is also refused if a further line at the same distance has the ink that a staff with
    // one more line asks for. Four lines beside a fifth with 50 per cent fail, as a full staff
    // asks for only 45.
    const int nextLineInk = std::max(InkPercent(paths.front(), -gap), InkPercent(paths.back(), gap));
    if (*std::min_element(inks.begin(), inks.end()) < LeastInkOfLine(inks, staff.LineCount()) ||
        nextLineInk >= LeastInkOfLine(inks, staff.LineCount() + 1))
        return false;
    if (staff.LineCount() == 1)
        return true;
    // At a page spacing of 20, the mean gap may be 10 to 35, and with a gap of 20 the largest and
    // smallest may differ by 5.
    const bool isEven = staff.LargestGap() - staff.SmallestGap() <= std::max(2, gap / 4) &&
                        4 * gap <= 7 * metrics.spacing && 2 * gap >= metrics.spacing;
    return isEven && !GoesOn(staff, staff.bounds.left, -1) && !GoesOn(staff, staff.bounds.right, +1);
}

bool StaffTracer::StandsOut(const DetectedStaff& staff) const
{
    const int toSpace = (staff.LineCount() > 1 ? staff.MeanGap() : metrics.spacing) / 2;
    int samples = 0, lead = 0;
    for (const DetectedLine* line : staff.lines) {
        const Path path = PathOf(*line, staff.bounds.left, staff.bounds.right);
        for (size_t i = 0; i < path.rows.size(); i += SampleStep, ++samples) {
            const int x = path.left + int(i);
            // Each sample adds 1 for ink on the line alone and takes 1 away for ink half a space
            // below it alone. Black areas and text fill both rows alike and add little. Ink in 70
            // per cent on the lines and 40 between them leaves a lead of 30, which is enough.
            lead += HasInk(x, path.rows[i]) - HasInk(x, path.rows[i] + toSpace);
        }
    }
    return 100 * lead >= LeastLeadOverSpaces * samples;
}

/// The distances from a path of the lines that run beside it and form a staff with it.
std::vector<int> StaffTracer::ParallelLines(const Path& path) const
{
    const int reach = 9 * metrics.spacing; // five wide spaces of tablature
    Profile bare, thick; // by rows: in how many columns a thin piece lies there, in how many thick ink covers it
    bare.counts.resize(2 * reach + 1);
    thick.counts.resize(bare.counts.size());
    int samples = 0;
    for (size_t i = 0; i < path.rows.size(); i += SampleStep, ++samples) {
        const int top = path.rows[i] - reach;
        image.ForEachBlackRunOfColumn(path.left + int(i), top, top + bare.Size(), [&](const Run& run) {
            // A thin piece votes with its middle row only, thick ink with each row it covers. Rows
            // outside the profile are cut off, as they would be written beyond its counts.
            if (!metrics.IsThin(run))
                for (int row = std::max(run.start - top, 0); row < std::min(run.end - top, thick.Size()); ++row)
                    ++thick.counts[row];
            else if (const int row = run.Middle() - top; row >= 0 && row < bare.Size())
                ++bare.counts[row];
        });
    }
    const auto around = [&](int row) { return bare[row - 1] + bare[row] + bare[row + 1]; };
    // The row itself counts twice, so that the centre of a line outweighs the rows next to it.
    const auto weight = [&](int row) { return around(row) + bare[row]; };
    // Where thick ink covers nearly everything, a line cannot reach the usual share of all
    // samples. It then has to show in most of the few that are free.
    const auto isBetweenBeams = [&](int row) {
        const int free = samples - thick[row];
        return 100 * free >= LeastFreePercent * samples && 100 * around(row) >= LeastBareOfFree * free;
    };
    const int apart = std::max(2, metrics.spacing / 3);
    std::vector<int> peaks;
    for (int row = 0; row < bare.Size(); ++row) {
        bool isPeak = 100 * around(row) >= LeastBarePercent * samples || isBetweenBeams(row);
        // The comparison is strict upwards but not downwards, so of several equal rows just the
        // topmost becomes a peak.
        for (int distance = 1; isPeak && distance <= apart; ++distance)
            isPeak = weight(row) > weight(row - distance) && weight(row) >= weight(row + distance);
        if (isPeak)
            peaks.push_back(row - reach);
    }
    return EvenChain(peaks, metrics.spacing);
}

void StaffTracer::DropFaintOuterLines(const Path& path, std::vector<int>& offsets) const
{
    std::vector<int> inks;
    for (const int offset : offsets)
        inks.push_back(InkPercent(path, offset));
    // Only the ends can go, since a line taken from the middle would leave a hole in the even
    // spacing. The limit is worked out anew each time: of six lines with 50 and five times 80 per
    // cent, the first is below 68 and goes, and the five left need only 45.
    while (!offsets.empty() && std::min(inks.front(), inks.back()) < LeastInkOfLine(inks, int(inks.size()))) {
        const size_t faintest = inks.front() < inks.back() ? 0 : inks.size() - 1;
        inks.erase(inks.begin() + faintest);
        offsets.erase(offsets.begin() + faintest);
    }
}

/// The point of a path, as near to its middle as possible, where most lines show: elsewhere the path may have strayed
/// from them, into a beam or a slur.
CPoint StaffTracer::StartOn(const Path& path, const std::vector<int>& offsets) const
{
    const int columns = int(path.rows.size()), middle = columns / 2;
    const auto showsLines = [&](int i) {
        const auto isBare = [&](int offset) {
            const int row = path.rows[i] + offset;
            bool found = false;
            image.ForEachBlackRunOfColumn(path.left + i, row - 1, row + 2,
                                          [&](const Run& run) { found |= metrics.IsThin(run); });
            return found;
        };
        return 2 * std::count_if(offsets.begin(), offsets.end(), isBare) > int(offsets.size());
    };
    // Tries the columns outwards from the middle. If no column shows more than half of the lines,
    // the middle is used after all; the path needs at least one row.
    for (int distance = 0; distance <= middle; ++distance)
        for (const int i : {middle - distance, middle + distance})
            if (i < columns && showsLines(i))
                return {path.left + i, path.rows[i]};
    return {path.left + middle, path.rows[middle]};
}

/// The rows of the point from which the lines keep their distances, column by column up to the end of the staff.
std::vector<int> StaffTracer::Follow(CPoint start, int direction, const std::vector<int>& offsets) const
{
    // Entry i of the result is the row i columns from the start, in the direction followed. The
    // distances between the lines stay fixed; only their common row y moves.
    const int slack = std::max(2, metrics.spacing / 4), lineCount = int(offsets.size());
    // For more lines than a full staff has, the hole is measured by the staff's own spaces: six
    // lines over 100 rows have spaces of 20 and allow 60 columns.
    const int longestHole = lineCount > FullStaffLines
                                ? LongestHoleForChord * (offsets.back() - offsets.front()) / (lineCount - 1)
                                : LongestHole * metrics.spacing;
    std::vector<int> rows, errors;
    size_t printed = 0;
    int inARow = 0;             // columns in which most lines show: a few may be a letter or a bracket
    std::vector<double> course; // the rows, exactly
    double y = start.y;
    // Goes on over a hole until the columns since the last printed one exceed the limit, or the
    // page ends.
    for (int x = start.x; x >= 0 && x < image.Width() && int(rows.size() - printed) <= longestHole; x += direction) {
        const int row = int(std::lround(y));
        rows.push_back(row);
        int inked = 0;
        errors.clear();
        for (const int offset : offsets) {
            inked += HasInk(x, row + offset);
            image.ForEachBlackRunOfColumn(x, row + offset - slack, row + offset + slack, [&](const Run& run) {
                // A run may reach into the window while its middle lies outside, hence the second
                // test.
                if (metrics.IsThin(run) && std::abs(run.Middle() - row - offset) <= slack)
                    errors.push_back(run.Middle() - row - offset);
            });
        }
        if (const std::optional<double> error = CommonError(errors, lineCount))
            y += (row + *error - y) / metrics.spacing; // also where the lines have bent away from the rows looked at
        course.push_back(y);
        // Once the course is long enough, its mean slope is added in every column, even where no
        // line shows. At a spacing of 20 it looks back 160 columns; if y has grown by 8 over them,
        // it goes on by 0.05 a column.
        if (const size_t lookBack = CourseForSlope * metrics.spacing; course.size() > lookBack)
            y += (y - course[course.size() - 1 - lookBack]) / lookBack; // also behind a clef, which hides them
        const bool isPrinted = 2 * inked > lineCount;
        inARow = isPrinted ? inARow + 1 : 0;
        // The printed part grows column by column while it is unbroken. After a hole it takes a
        // whole spacing of printed columns in a row to include what lies beyond, so a lone letter
        // does not lengthen the staff.
        if (isPrinted && (printed + 1 == rows.size() || inARow >= metrics.spacing))
            printed = rows.size();
    }
    // Cuts off the hole in which the search ended.
    rows.resize(printed);
    return rows;
}

std::vector<DetectedLine> StaffTracer::Trace(const DetectedLine& seed) const
{
    Path path = PathOf(seed, seed.bounds.left, seed.bounds.right);
    // The first look follows the seed alone, which may stray, so three lines are enough here.
    std::vector<int> offsets = ParallelLines(path);
    DropFaintOuterLines(path, offsets);
    if (int(offsets.size()) < LeastTracedLines - 1)
        return {};

    path = FollowBothWays(StartOn(path, offsets), offsets);
    // A path that covers less than half of the seed did not confirm it.
    if (int(path.rows.size()) < seed.bounds.Width() / 2)
        return {};
    // The lines are sought again along the better and often longer path, and now the stricter
    // count applies.
    offsets = ParallelLines(path);
    DropFaintOuterLines(path, offsets);
    if (int(offsets.size()) < LeastTracedLines || int(offsets.size()) > MostLinesOfOneStaff)
        return {};
    return LinesBeside(path, offsets);
}

StaffTracer::Path StaffTracer::FollowBothWays(CPoint start, const std::vector<int>& offsets) const
{
    // The left part starts one column further left, so that the start column is not entered twice.
    // It was collected from right to left and is reversed here.
    const std::vector<int> leftPart = Follow({start.x - 1, start.y}, -1, offsets),
                           rightPart = Follow(start, +1, offsets);
    Path path{start.x - int(leftPart.size()), {leftPart.rbegin(), leftPart.rend()}};
    path.rows.insert(path.rows.end(), rightPart.begin(), rightPart.end());
    return path;
}

std::vector<DetectedLine> StaffTracer::LinesBeside(const Path& path, const std::vector<int>& offsets) const
{
    std::vector<DetectedLine> lines(offsets.size());
    for (size_t i = 0; i < lines.size(); ++i) {
        // Each line becomes level pieces a spacing wide, the last one shorter, at the row of their
        // first column. Row 100 with a thickness of 3 gives a top of 99 and a bottom of 102.
        for (int x = path.left; x < path.Right(); x += metrics.spacing) {
            const int top = path.rows[x - path.left] + offsets[i] - metrics.thickness / 2;
            lines[i].segments.emplace_back(x, top, std::min(x + metrics.spacing, path.Right()),
                                           top + metrics.thickness);
        }
        lines[i].UpdateBounds();
    }
    return lines;
}

std::vector<BareSpot> StaffTracer::FindBareSpots() const
{
    struct Stretch
    {
        BareSpot end;
        int columns = 1;
    };
    const auto goesOn = [](const BareSpot& a, const BareSpot& b) {
        return std::abs(a.rows.front() - b.rows.front()) <= 1 && std::abs(a.rows.back() - b.rows.back()) <= 1;
    };
    std::vector<BareSpot> spots;
    std::vector<Stretch> before;
    for (int x = 0; x < image.Width(); x += SampleStep) {
        std::vector<Stretch> here;
        for (const BareSpot& spot : BareStavesAt(x)) {
            Stretch& stretch = here.emplace_back(Stretch{spot});
            // A spot continues a stretch of the previous sampled column if its outer lines have
            // moved by a row at most.
            for (const Stretch& earlier : before)
                if (goesOn(earlier.end, spot))
                    stretch.columns = earlier.columns + 1;
            // Tested for equality so that a long stretch gives one spot, at its third sampled
            // column, and not another at each later one.
            if (stretch.columns == LeastBareColumns)
                spots.push_back(spot);
        }
        before = std::move(here);
    }
    return spots;
}

/// The places of a column with five thin pieces of ink at even distances, and no sixth.
std::vector<BareSpot> StaffTracer::BareStavesAt(int x) const
{
    const int slack = std::max(1, metrics.spacing / 10);
    std::vector<Run> runs;
    image.ForEachBlackRunOfColumn(x, 0, image.Height(), [&](const Run& run) { runs.push_back(run); });
    std::vector<BareSpot> found;
    // A window of as many neighbouring runs as a full staff has lines moves down the column; with
    // fewer runs the loop does not start.
    for (size_t first = 0, last = FullStaffLines - 1; last < runs.size(); ++first, ++last) {
        const int spacing = (runs[last].Middle() - runs[first].Middle()) / (FullStaffLines - 1);
        const auto isLineAbove = [&](size_t i) {
            return std::abs(runs[i + 1].Middle() - runs[i].Middle() - spacing) <= slack;
        };
        const auto isFree = [&](int row) { return row < slack || !image.ColumnRunAt(x, row).black; };
        // At a page spacing of 20, a spacing from 11 to 39 passes. Neither a neighbouring run at
        // the same distance nor any ink where a further line would lie is allowed, since the spot
        // may then be part of something larger.
        bool isStaff = 2 * spacing > metrics.spacing && spacing < 2 * metrics.spacing &&
                       !(first > 0 && isLineAbove(first - 1)) && !(last + 1 < runs.size() && isLineAbove(last)) &&
                       isFree(runs[first].Middle() - spacing) && isFree(runs[last].Middle() + spacing);
        for (size_t i = first; isStaff && i <= last; ++i)
            isStaff = metrics.IsThin(runs[i]) && (i == last || isLineAbove(i));
        if (!isStaff)
            continue;
        BareSpot& spot = found.emplace_back(BareSpot{x, {}});
        for (size_t i = first; i <= last; ++i)
            spot.rows[i - first] = runs[i].Middle();
    }
    return found;
}

/// The distances of the lines from the top one.
static std::vector<int> OffsetsOf(const BareSpot& spot)
{
    std::vector<int> offsets;
    for (const int row : spot.rows)
        offsets.push_back(row - spot.rows[0]);
    return offsets;
}

StaffTracer::Path StaffTracer::CourseOf(const BareSpot& spot) const
{
    const std::vector<int> offsets = OffsetsOf(spot);
    // The spot proves the lines at one place only, so each of them has to show enough ink along
    // the whole course. An empty path means that one did not.
    const Path path = FollowBothWays({spot.x, spot.rows[0]}, offsets);
    const auto isFaint = [&](int offset) { return InkPercent(path, offset) < LeastInkPercent; };
    return std::any_of(offsets.begin(), offsets.end(), isFaint) ? Path() : path;
}

std::vector<DetectedLine> StaffTracer::Trace(const BareSpot& spot) const
{
    const Path path = CourseOf(spot);
    return path.rows.empty() ? std::vector<DetectedLine>() : LinesBeside(path, OffsetsOf(spot));
}

std::optional<StaffSegment> StaffTracer::FollowTo(int x, const StaffSegment& known) const
{
    std::vector<int> offsets;
    for (int i = 0; i < known.lineCount; ++i)
        offsets.push_back(known.lineY[i] - known.Top());
    const std::vector<int> rows = Follow({known.x, known.Top()}, x < known.x ? -1 : 1, offsets);
    const size_t distance = std::abs(x - known.x);
    // rows[0] belongs to known.x itself, so reaching x takes one entry more than the distance. If
    // the lines end earlier, there is no result.
    if (rows.size() <= distance)
        return std::nullopt;
    StaffSegment lines = known;
    lines.x = x;
    for (int i = 0; i < lines.lineCount; ++i)
        lines.lineY[i] = rows[distance] + offsets[i];
    return lines;
}

void StaffTracer::MakeExact(StaffSegment& lines) const
{
    std::vector<int> bare;
    for (int i = 0; i < lines.lineCount; ++i)
        if (const std::optional<int> row = BareRow(lines.x, lines.lineY[i])) {
            lines.lineY[i] = *row;
            bare.push_back(i);
        }
    // A spacing needs two lines that were seen. With one, its own correction stays and the others
    // keep their guesses.
    if (bare.size() < 2)
        return;
    const double spacing = double(lines.lineY[bare.back()] - lines.lineY[bare.front()]) / (bare.back() - bare.front());
    for (int i = 0; i < lines.lineCount; ++i) {
        const int nearest = *std::min_element(bare.begin(), bare.end(),
                                              [i](int a, int b) { return std::abs(a - i) < std::abs(b - i); });
        lines.lineY[i] = lines.lineY[nearest] + int(std::lround((i - nearest) * spacing));
    }
}

std::optional<int> StaffTracer::BareRow(int x, int guess) const
{
    // Collects thin pieces near the guess over two spacings to each side, as a symbol may hide the
    // line at x itself. The median needs at least three of them, so that a stray piece does not
    // decide.
    const int slack = std::max(1, metrics.spacing / 4);
    std::vector<int> rows;
    for (int column = x - 2 * metrics.spacing; column <= x + 2 * metrics.spacing; column += SampleStep)
        image.ForEachBlackRunOfColumn(column, guess - slack, guess + slack + 1, [&](const Run& run) {
            if (metrics.IsThin(run))
                rows.push_back(run.Middle());
        });
    return rows.size() >= 3 ? std::optional(Median(rows)) : std::nullopt;
}

} // namespace vx
