/*
 * Corrects where staves begin and end on the scanned image, and cuts a system in two where a wide
 * gap crosses it. RefineStaffEnds first snaps the lines of a staff to the dark rows and moves its
 * ends, then looks for a black area on the right; when one staff has such an area, a second pass
 * gives the others a range too. SplitSystemAtGap works on the same table, shortening the staves of
 * a system to their left parts and inserting the right parts behind them. Both measure black
 * counts per row or column of a window, indexed from its top or left edge.
 */
#include "Recognition/staves/classic/StaffEnds.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace vx {

namespace {

/// The first index from `from` on, in a direction, whose count passes the test; -1 when the profile has none.
template <class Test>
int FindCount(const Profile& profile, int from, int direction, Test test)
{
    // A start of -1 fails the loop condition at once and gives -1 again, so searches can be nested
    // and a failure of the inner one passes through.
    for (int index = from; index >= 0 && index < profile.Size(); index += direction)
        if (test(profile[index]))
            return index;
    return -1;
}

bool IsWhite(int count) { return count == 0; }

class StaffEndRefiner
{
public:
    StaffEndRefiner(const CRunLengthImage& image, StaffRecord& staff)
        : image(image), staff(staff), unit(image.Scale().unit), sixth(image.Scale().sixth)
    {}

    // The lines at each end are snapped before that end is searched, because the search window is
    // laid around them. The staff needs two segments or more, since the loop starts behind the
    // first and stops on meeting the last.
    void Refine()
    {
        StaffSegment &first = staff.segments[0], &last = staff.segments[staff.segmentCount - 1];
        SnapLinesToProfile(first, first.x, first.x + 2 * sixth);
        SkipLeftBlock();
        for (StaffSegment* segment = &first + 1; segment != &last; ++segment)
            SnapLinesToProfile(*segment, segment->x - sixth, segment->x + sixth);
        SnapLinesToProfile(last, last.x - 2 * sixth, last.x);
        FindRightEnd();
    }

    /// Where a staff runs into a black area, it ends before that. With an extra width, a staff that does not is given
    /// an empty range at its end. Returns whether it has got a range.
    bool FindRightEndRange(int extra)
    {
        const int s = staff.space, end = staff.Last().x;
        Rect16 window =
            image.Clipped({end - 4 * sixth, staff.Last().Top() - 2 * s, end, staff.Last().Bottom() + 2 * s});
        // When the rows are almost wholly black, the window does not show where the black begins,
        // so it is extended to the left, twice at most.
        for (int widened = 0; widened < 2 && window.Width() - image.Rows(window).mean < (s + 1) / 2; ++widened)
            window.left = std::max(window.left - 4 * sixth, 0);
        window.right = std::min(end + extra, image.Width());

        const Profile columns = image.Columns(window);
        int inner = columns.Size() - 1;
        // A few columns that are not full are passed over, so that specks of white do not end the
        // black area. For a unit of 4, the second such column stops the search.
        for (int unfilled = unit > 6 ? 3 : (unit + 1) / 2; inner >= 0 && unfilled > 0; --inner)
            unfilled -= columns[inner] <= window.Height() - 2;
        // With 200 columns and a space of 20, full columns from 152 on and two unfilled ones
        // before them leave inner at 149, and 200 - 149 = 51 exceeds 40.
        if (columns.Size() - inner > 2 * s) {
            int foot = inner; // of the slope that leads up to the black area
            // Walks left as long as one of the next three columns is darker, so the staff ends
            // before the black starts to rise.
            while (foot > 0 && columns[foot] < columns.Max({foot + 1, foot + 4}))
                --foot;
            return EndBefore(window.left + inner, window.left + foot + 1);
        }
        if (extra > 0) {
            staff.rightEndRange = {window.right, staff.xEnd};
            return true;
        }
        return FindRaggedMargin(window);
    }

private:
    Rect16 Around(const StaffSegment& lines, int left, int right, int margin) const
    {
        return image.Clipped({left, lines.Top() - margin, right, lines.Bottom() + margin});
    }

    void SnapLinesToProfile(StaffSegment& segment, int left, int right) const
    {
        const Rect16 window = Around(segment, left, right, 4 * unit);
        const Profile rows = image.Rows(window);
        // No row is black over more than half of the window, so there is no line to snap to and
        // the old rows stay.
        if (rows.max <= window.Width() / 2)
            return;
        const int level = rows.max - 4 * unit;
        for (int index = 0; index < segment.lineCount; ++index) {
            const int expected = segment.lineY[index] - window.top;
            // Rows are tried in the order 0, -1, +1, -2, +2 around the expected one. A space of 20
            // gives 18 steps, from -9 to +8, which stays short of the neighbouring line.
            for (int step = 0; step < std::max(staff.space - 2, 1); ++step) {
                const int row = expected + (step % 2 == 0 ? step / 2 : -(step + 1) / 2);
                if (rows[row] <= level)
                    continue;
                // A dark band of two units or more is too thick for a line, so the line keeps its
                // row. Either way the first dark row ends the search.
                if (const Span line = rows.Widened({row, row + 1}, level + 1); line.Length() < 2 * unit)
                    segment.lineY[index] = window.top + (line.first + line.end) / 2;
                break;
            }
        }
    }

    /// A bracket or the shadow of the binding stands left of the staff, with white paper between them.
    void SkipLeftBlock()
    {
        const Rect16 window = Around(staff.First(), staff.xStart - 8 * unit, staff.xStart + 2 * sixth, 4 * unit);
        const Profile columns = image.Columns(window);
        const int block = FindCount(columns, 0, +1, [&](int count) { return count >= columns.max - (unit + 1) / 2; });
        // Looks for white behind the block, then for the first black behind that. Where the staff
        // lines run on from the darkest column without a white one, the result is -1 and the start
        // stays.
        const int start = FindCount(columns, FindCount(columns, block, +1, IsWhite), +1, std::not_fn(IsWhite));
        if (start >= 0 && start < columns.Size() - 1)
            staff.SetStart(window.left + start);
    }

    void FindRightEnd()
    {
        const Rect16 window =
            Around(staff.Last(), staff.xEnd - 2 * sixth, staff.xEnd + 8 * unit, std::max((unit + 1) / 2, 2));
        const Profile columns = image.Columns(window);
        // The last column that is nearly as dark as the darkest, such as a closing bar line. For a
        // unit of 4 it may lack 3 pixels.
        const int block = columns.LastAtLeast(columns.max - unit + (unit + 2) / 4);
        if (const int white = FindCount(columns, block, -1, IsWhite); white >= 0) {
            // The block stands apart from the staff, which ends where there is more than specks.
            int ink = 0;
            // The sum grows from column to column, so the test depends on being called once for
            // each, in order. For a unit of 4, columns with more than 2 pixels count, and the end
            // is where they add up to more than 8.
            const int last = FindCount(columns, white, -1, [&](int count) {
                return (ink += count > std::max(1, (unit + 1) / 2) ? count : 0) > 2 * unit;
            });
            if (last > 0)
                staff.SetEnd(window.left + last);
        }
        else if (block > 0) {
            // The block is joined to the staff. The end is sought to its right, where two
            // neighbouring columns both hold no more than this level.
            const int level = std::max(unit, (staff.space + 2) / 4);
            int empty = block;
            while (empty < columns.Size() && columns.Max({empty, empty + 2}) > level)
                ++empty;
            // If no such place follows, the black goes on to the edge of the window, and the block
            // itself becomes the end unless the window has reached the edge of the image.
            if (empty < columns.Size())
                staff.SetEnd(window.left + std::max(empty - 1, block));
            else if (window.right < image.Width())
                staff.SetEnd(window.left + block);
            else // the scan has cut the staff off
                staff.SetEnd(std::min(staff.xEnd, image.Width() - 1));
        }
    }

    /// A black margin that is slanted or torn shows in the rows: each has a good deal of black at its right end.
    bool FindRaggedMargin(Rect16 window)
    {
        const int s = staff.space;
        Profile rows = image.Rows(window);
        if (rows.min <= 2 * s && rows.mean <= 4 * s)
            return false;
        // The mean black of a row serves as the width of the margin. The window is cut to it, then
        // extended to the left by what its rows still lack beyond one space.
        window.left = window.right - rows.mean;
        rows = image.Rows(window);
        window.left -= std::max(window.Width() - rows.mean - s, 0);
        window.right -= s;
        rows = image.Rows(window);
        // The margin must be almost solid: a window 80 wide needs a mean above 70.
        if (window.IsEmpty() || rows.mean <= window.Width() - (window.Width() + 4) / 8)
            return false;
        // With the right edge at 1000, a space of 10 and rows of 60 at least, 75 on average and 80
        // at most, the black area begins at 1000 - 68 = 932 and the staff ends at 1000 - 78 - 20 =
        // 902.
        return EndBefore(window.right - (rows.min + rows.mean + 1) / 2,
                         window.right - (rows.max + rows.mean + 1) / 2 - 2 * s);
    }

    bool EndBefore(int blackArea, int end)
    {
        staff.rightEndRange = {blackArea, end};
        // The end is only ever moved to the left, and stays behind the start. The inner minimum
        // keeps the lower bound of the clamp from exceeding the upper one.
        staff.SetEnd(std::clamp(end, std::min(staff.xStart + 1, staff.xEnd), staff.xEnd));
        return true;
    }

    const CRunLengthImage& image;
    StaffRecord& staff;
    const int unit, sixth;
};

// Split systems

/// The empty columns in an area. They reach up to a system's opening line when that follows soon: the bracket between
/// them belongs to the gap.
std::optional<Span> FindGap(const CRunLengthImage& image, const Rect16& area)
{
    const int unit = image.Scale().unit;
    const Profile columns = image.Columns(area);
    for (int first = FindCount(columns, 0, +1, IsWhite); first >= 0;) {
        int end = FindCount(columns, first, +1, std::not_fn(IsWhite));
        // White that runs to the edge of the area has no right side and is not taken for a gap.
        if (end < 0)
            break;
        const int line = FindCount(columns, end, +1, [&](int count) { return count > 3 * columns.max / 4; });
        // For a unit of 4, a bracket at column 140 and the opening line at 160 are 20 apart, less
        // than 64, so the gap is extended to the left edge of the line.
        if (line >= 0 && line - end < 16 * unit)
            end = columns.Widened({line, line + 1}, columns.max / 2 + 1).first;
        if (end - first >= 2 * unit)
            return Span{area.left + first, area.left + end};
        first = FindCount(columns, end, +1, IsWhite);
    }
    return std::nullopt;
}

/// Goes along a system in wide windows, until no row runs through one of them.
std::optional<Span> FindGapInSystem(const CRunLengthImage& image, const StaffRecord& top, const StaffRecord& bottom)
{
    const int unit = image.Scale().unit, sixth = image.Scale().sixth, width = 4 * sixth;
    const Rect16 system(std::max(top.xStart, bottom.xStart), std::min(top.First().Top(), top.Last().Top()) - unit,
                        std::min(top.xEnd, bottom.xEnd),
                        std::max(bottom.First().Bottom(), bottom.Last().Bottom()) + unit);
    // How far the darkest row falls short of crossing the window: near 0 while a staff line runs
    // through it.
    const auto missing = [&](int x) { return width - image.Rows({x, system.top, x + width, system.bottom}).max; };
    for (int x = system.left; x + 2 * width < system.right; x += width) {
        // Two windows are weighed together because a gap may begin near the end of the first. With
        // a unit of 4, shortfalls of 10 and 30 add up to 40, above the limit of 32, and the
        // columns are searched.
        if (missing(x) < unit || missing(x) + missing(x + width) < 8 * unit)
            continue;
        const std::optional<Span> gap = FindGap(image, {x, system.top, x + 3 * width, system.bottom});
        // A gap close to either end of the system is refused, so that both parts keep at least one
        // window's width.
        if (gap && gap->Length() >= 2 * sixth && gap->first >= system.left + width && gap->end <= system.right - width)
            return gap;
    }
    return std::nullopt;
}

// The segments at both ends are replaced by the lines at the cuts, and only those strictly between
// are copied, so a part never has more segments than the whole.
StaffRecord PartOfStaff(const StaffRecord& whole, int start, int end)
{
    StaffRecord part = whole;
    part.segmentCount = 0;
    part.segments[part.segmentCount++] = StaffLinesAt(whole, start);
    for (int index = 1; index + 1 < whole.segmentCount; ++index)
        if (whole.segments[index].x > start && whole.segments[index].x < end)
            part.segments[part.segmentCount++] = whole.segments[index];
    part.segments[part.segmentCount++] = StaffLinesAt(whole, end);
    part.SetStart(start);
    part.SetEnd(end);
    return part;
}

} // namespace

void RefineStaffEnds(const CRunLengthImage& image, StaffTable& table)
{
    bool hasBlackMargin = false;
    for (StaffRecord& staff : table.staves) {
        StaffEndRefiner refiner(image, staff);
        refiner.Refine();
        // The search has to run for each staff, as it also moves the end; the flag must not cut it
        // short.
        hasBlackMargin |= refiner.FindRightEndRange(0);
    }
    // A second loop is needed because the black margin may first show at the lowest staff. A zero
    // in the range marks a staff that has none yet.
    for (StaffRecord& staff : table.staves)
        if (hasBlackMargin && staff.rightEndRange[0] == 0)
            StaffEndRefiner(image, staff).FindRightEndRange(2 * image.Scale().sixth);
}

void SplitSystemAtGap(const CRunLengthImage& image, StaffTable& table)
{
    for (const StaffRange& system : table.Systems()) {
        const std::optional<Span> gap = FindGapInSystem(image, table[system.first], table[system.end - 1]);
        if (!gap || table.Count() + system.Count() > MostStavesOnPage)
            continue;
        std::vector<StaffRecord> rightParts;
        for (int index = system.first; index < system.end; ++index) {
            using namespace SideGroup;
            StaffRecord& staff = table[index];
            const bool isFirst = index == system.first, isLast = index + 1 == system.end;
            // The right part is taken first, since the staff is then overwritten by its left part
            // and loses its old end.
            rightParts.push_back(PartOfStaff(staff, gap->end, staff.xEnd));
            rightParts.back().sideGroupFlags =
                RightPart | (isFirst ? FirstOfRightPart : 0) | (isLast ? LastOfRightPart : 0);
            staff = PartOfStaff(staff, staff.xStart, gap->first);
            staff.sideGroupFlags = LeftPart | (isFirst ? FirstOfLeftPart : 0) | (isLast ? LastOfLeftPart : 0);
        }
        // Inserted only after the loop, so its indices stay valid. For staves 2 and 3, the right
        // parts become 4 and 5, and the former 4 becomes 6.
        table.staves.insert(table.staves.begin() + system.end, rightParts.begin(), rightParts.end());
        // The insertion has shifted the staves of later systems, so their ranges no longer fit;
        // one system is split per call.
        return;
    }
}

} // namespace vx
