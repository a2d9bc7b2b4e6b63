/*
 * Finds ledger lines by the ink of their rows, in a narrow area, along a stretch of staff or for a
 * single head. FindLinesBeside walks up and down from the outer staff lines, from one peak of the
 * row profile to the next, and fills in a row where a line is missing. ScanLedgerLines slides a
 * box along the staff to find the first line outside it, searches further out from what it has
 * found, and groups the results into stacks. HasLedgerLinesTo computes where the lines for a head
 * must be and only tests for ink there.
 */
#include "Recognition/notes/LedgerLines.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/staves/StaffZones.h"

#include <cmath>

namespace vx {

namespace {

constexpr int LeastLedgerInk = 701; // per mille of two rows

/// The row profile of an area, of which only the peaks that may be lines are left.
const Profile& LinePeaks(const CRect& area, const StaveParams& staff)
{
    // The result refers to storage of this thread, which the next call overwrites, so it must be
    // used up before then.
    thread_local Profile rows, peaks;
    staff.image->RowProfile(area, rows);
    peaks.counts.assign(rows.Size(), 0);
    const int width = area.Width();
    for (Span plateau; (plateau.first = plateau.end) < rows.Size();) {
        const int ink = rows[plateau.first];
        while (plateau.end < rows.Size() && rows[plateau.end] == ink)
            ++plateau.end;
        // Only a plateau with less ink on both sides is a peak; one on a slope belongs to
        // something thicker or to a neighbouring peak.
        if (rows[plateau.first - 1] >= ink || rows[plateau.end] >= ink)
            continue;
        const bool isThin = rows.Widened(plateau, width / 2 + 1).Length() < (2 * staff.LineSum() + 6) / 5;
        // Thin peaks may have gaps. In an area 24 pixels wide a peak needs 20 pixels of ink, but a
        // thin one gets 4 added and so needs only 16. The whole plateau is then marked by its
        // middle row.
        if (ink + (isThin ? (width + 3) / 6 : 0) >= (5 * width + 3) / 6)
            peaks.counts[(plateau.first + plateau.end - 1) / 2] = ink;
    }
    return peaks;
}

/// A stretch of a ledger line.
struct LedgerSegment
{
    CRect box;
    int row = 0;
    int referenceRow = 0; ///< of the line before it
};

// Segments are appended line by line from the staff outwards, and both the extension and the
// grouping depend on that order.
class LedgerScan
{
public:
    LedgerScan(const CRunLengthImage& image, const StaffLocData& staff, bool above)
        : image(image), staff(staff.context), above(above), space(staff.context.Space()), width((3 * space + 1) / 2),
          neighbour(NeighbourStaff(staff.owner.Staves(), staff.staffIndex, above ? -1 : 1))
    {}

    void TraceFirstLedgerRow(Span columns)
    {
        for (int x = columns.first; x <= columns.end - width; x += 2) {
            const StaffSegment lines = staff.LinesAt(x);
            // Steps count from the top line, two to each line. With five lines the bottom one is
            // step 8, so the first ledger line below is step 10.
            Take(DarkRowsInBox(x, StaffStepY(lines, above ? -2 : 2 * lines.lineCount),
                               above ? lines.Top() : lines.Bottom()),
                 0);
        }
    }

    void ExtendLedgerLines()
    {
        constexpr size_t MostSegments = 2000; // in a black area they would multiply with every line
        // The list grows during the loop, so lines found here are searched from in their turn,
        // until nothing new is added or the limit is reached.
        for (size_t i = 0; i < std::min(segments.size(), MostSegments); ++i) {
            // A copy, because Take may append to the vector and move its elements.
            const LedgerSegment inner = segments[i];
            // Keeps Take from lengthening a segment that was there before this one was searched
            // from.
            const size_t known = segments.size();
            // The next line is expected as far out as this one is from the line before: with rows
            // 80 and 100, at 60. It must be at least half a space further out, or the same line
            // could be found again and again.
            for (int x = inner.box.left; x + width <= inner.box.right; x += 2)
                if (const LedgerSegment next = DarkRowsInBox(x, 2 * inner.row - inner.referenceRow, inner.row);
                    (above ? inner.row - next.row : next.row - inner.row) >= (space + 1) / 2 && !ReachesNeighbour(next))
                    Take(next, known);
        }
    }

    std::vector<LedgerStack> GroupLedgerSegments() const
    {
        std::vector<LedgerStack> stacks;
        // Segments nearer to the staff come first, so the front of each stack is its innermost
        // line, from which ForEachLedgerPlace counts its steps.
        for (const LedgerSegment& segment : segments) {
            const XYWHRect line{segment.box.left, segment.row, segment.box.Width(), 1};
            const auto isInLine = [&](const XYWHRect& other) { return HorizontalOverlap(line, other) > 0; };
            const auto stack = std::find_if(stacks.begin(), stacks.end(), [&](const LedgerStack& lines) {
                return std::any_of(lines.begin(), lines.end(), isInLine);
            });
            (stack == stacks.end() ? stacks.emplace_back() : *stack).push_back(line);
        }
        return stacks;
    }

private:
    LedgerSegment DarkRowsInBox(int x, int y, int referenceRow)
    {
        const int reach = (space + 2) / 4;
        const CRect box = image.Clipped({x, y - reach, x + width, y + reach + 1});
        image.RowProfile(box, rows);
        LedgerSegment segment{{}, 0, referenceRow};
        int count = 0;
        // Ink is summed over two rows, so a line that slants a little or lies between rows still
        // counts. In a box 30 pixels wide, 43 of 60 pixels are enough and 42 are not.
        for (int i = 0; i + 1 < rows.Size(); ++i)
            if (PerMille(rows[i] + rows[i + 1], 2 * box.Width()) >= LeastLedgerInk) {
                segment.box.UnionWith({box.left, box.top + i, box.right, box.top + i + 2});
                segment.row += box.top + i, ++count;
            }
        // The mean of the upper rows of all dark pairs. If there were none, the row is 0 and the
        // box stays empty, by which Take rejects it.
        segment.row /= std::max(count, 1);
        return segment;
    }

    bool ReachesNeighbour(const LedgerSegment& segment) const
    {
        // Without a staff on that side, only the ink and the edge of the image end the search.
        if (!neighbour)
            return false;
        const StaffSegment lines = StaffLinesAt(*neighbour, segment.box.Center().x);
        return above ? segment.row <= lines.Bottom() : segment.row >= lines.Top();
    }

    /// It lengthens the last segment, unless that is among so many that are complete.
    void Take(const LedgerSegment& found, size_t complete)
    {
        if (found.box.IsEmpty())
            return;
        // Boxes follow each other in steps of 2 pixels, so those on one line overlap and merge; a
        // gap in the ink starts a new segment.
        if (segments.size() == complete || !RectsOverlap(segments.back().box, found.box))
            return segments.push_back(found);
        LedgerSegment& current = segments.back();
        current.box.UnionWith(found.box);
        // Later finds weigh more in this running mean, so the row follows a slanting line towards
        // its right end.
        current.row = (current.row + found.row + 1) / 2;
        current.referenceRow = (current.referenceRow + found.referenceRow + 1) / 2;
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const bool above;
    const int space, width;
    const StaffRecord* const neighbour;
    Profile rows;
    std::vector<LedgerSegment> segments;
};

} // namespace

LinesBeside FindLinesBeside(CRect area, const StaffSegment& lines, const StaveParams& staff,
                            const std::array<CRect, 2>& beams)
{
    LinesBeside found;
    // Height is divided by the number of gaps, so a staff of one line has to use the space
    // instead.
    const int gap = lines.lineCount > 1 ? (lines.Height() + 2) / (lines.lineCount - 1) : staff.Space();
    if (area.Width() < 4 || area.Height() < 4 || gap < 3)
        return found;
    // An area wholly above or below the staff is stretched to a quarter of a gap from its outer
    // line, so the walk can start there without taking in the line itself.
    area.top = std::min(area.top, lines.Bottom() + gap / 4);
    area.bottom = std::max(area.bottom, lines.Top() - gap / 4);
    area = staff.image->Clipped(area);
    const Profile& peaks = LinePeaks(area, staff);

    // Returns how many rows it has added.
    const auto walk = [&](int row, int direction) {
        const int before = found.rows.Count();
        for (int step = gap; !found.rows.IsFull();) { // old engravers set ledger lines further apart
            // With a gap of 20, the next line is sought 14 to 30 rows from the last one.
            const int near = row + direction * ((3 * gap + 2) / 4 - 1), far = row + direction * (3 * gap / 2);
            const Span window{std::max(std::min(near, far), area.top) - area.top,
                              std::min(std::max(near, far) + 1, area.bottom) - area.top};
            if (window.IsEmpty())
                break;
            const bool isThere = peaks.Max(window) > 0;
            // A missing line is put at the distance of the previous step, which is kept between
            // one gap and a third more, 20 to 26 for a gap of 20.
            const int next = isThere ? area.top + peaks.IndexOfMax(window) : row + direction * step;
            step = std::clamp(std::abs(next - row), gap, 4 * gap / 3);
            row = next;
            const auto holdsIt = [&](const CRect& beam) {
                return !beam.IsEmpty() && row >= beam.top && row <= beam.bottom;
            };
            // A row within a beam still goes into rows and leads the walk on; it is only not
            // counted as a ledger line.
            if (isThere && std::none_of(beams.begin(), beams.end(), holdsIt)) {
                ++found.ledgerCount;
                found.extent.UnionWith({area.left, row, area.right, row + 1});
            }
            if (row >= area.top && row < area.bottom)
                found.rows.Add(row);
        }
        return found.rows.Count() - before;
    };

    // Each row upwards is two positions higher. The walk adds the nearest row first, so its rows
    // are turned round before the staff lines and those below follow.
    found.topPosition = MiddlePosition + lines.lineCount - 1 + 2 * walk(lines.Top(), -1);
    std::reverse(found.rows.begin(), found.rows.end());
    for (int i = 0; i < lines.lineCount; ++i)
        if (lines.lineY[i] < area.top)
            found.topPosition -= 2;
        else if (lines.lineY[i] < area.bottom)
            found.rows.Add(lines.lineY[i]);
    walk(lines.Bottom(), +1);
    return found;
}

bool HasLedgerLinesTo(const CRect& head, const StaveParams& staff)
{
    const int space = staff.Space(), reach = std::max(space / 8, 1);
    const auto hasInkAt = [&](int x, int y) {
        for (int row = y - reach; row <= y + reach; ++row)
            if (staff.image->RowRunAt(x, row).black)
                return true;
        return false;
    };
    const StaffSegment lines = staff.LinesAt(head.Center().x);
    const int y = head.Center().y, direction = y < lines.Top() ? -1 : 1,
              last = direction < 0 ? lines.Top() : lines.Bottom();
    const double gap = lines.lineCount > 1 ? lines.Height() / (lines.lineCount - 1.) : space;
    // The quarter space of tolerance includes a line through the middle of the head. With gap and
    // space 20, a head 38 rows outside needs two lines and one 30 rows outside needs one; within
    // the staff the loop does not run.
    for (int number = 1; number * gap < direction * (y - last) + space / 4; ++number) {
        const int line = last + direction * int(std::lround(number * gap));
        // Ink is sought just outside both edges, because the head itself would hide a missing
        // line.
        if (!hasInkAt(head.left - space / 6, line) || !hasInkAt(head.right + space / 6, line))
            return false;
    }
    return true;
}

std::vector<LedgerStack> ScanLedgerLines(const CRunLengthImage& image, const StaffLocData& staff, Span columns,
                                         bool above)
{
    LedgerScan scan(image, staff, above);
    // The first row must be traced before the extension, which starts only from segments already
    // found.
    scan.TraceFirstLedgerRow(columns);
    scan.ExtendLedgerLines();
    return scan.GroupLedgerSegments();
}

} // namespace vx
