// Needs the staves grouped into systems; leaves the strokes that are barlines, on the staves and in the gaps between
// them. Where barlines cross the gaps, those strokes lead the way: there are no stems to mistake for them. Elsewhere
// each staff is scanned, and its neighbours must agree.

#include "Recognition/staves/BarlineSearch.h"

#include "Recognition/staves/RunClassifiers.h"
#include "Recognition/staves/StrokeTests.h"
#include "Recognition/staves/SystemGeometry.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int UsualLineCount = 5;
constexpr int NearestToDottedLine = 3; // spaces to another barline

class BarlineSearch
{
public:
    BarlineSearch(const CRunLengthImage& image, StaffTable& table)
        : image(image), table(table),
          u(image.Scale().unit), barlines{BarlineTable(table.Count()), BarlineTable(table.Count())}
    {}

    PageBarlines Run()
    {
        for (StaffRecord& staff : table.staves)
            MeasureLineSum(staff);
        for (const StaffRange& system : table.Systems())
            SearchSystem(system);
        for (int i = 0; i < table.Count(); ++i)
            FindRepeats(image, table[i], barlines.onStaves[i]);
        FindMarginStructures(image, table);
        return std::move(barlines);
    }

private:
    void SearchSystem(const StaffRange& system)
    {
        for (int lower = system.first + 1; lower < system.end; ++lower)
            if (table[lower].linkFlags & StaffLink::Above)
                ScanGap(table[lower - 1], table[lower], barlines.inGaps[lower]);
        BuildSystemBarlines(image, table, system, barlines);
        if (!(table[system.first].barlineLinks & StaffLink::Line)) {
            for (int i = system.first; i < system.end; ++i)
                barlines.onStaves[i] = ScanStaff(table[i]);
            AlignSystemBarlines(image, table, system, barlines.onStaves);
        }
        else {
            AddClosingLines(system);
        }
        AddDottedLines(system);
        ClusterBarlineWidths(system, u, barlines.onStaves);
    }

    /// A dotted or dashed barline parts a bar, or announces a new key. It must cross all staves of the system. On a few
    /// of them a slur may hide some of it, or the dashes may fall so that a space has no gap.
    void AddDottedLines(const StaffRange& system)
    {
        const SystemGeometry geometry(table, system, u);
        std::vector<BarlineRow> dotted;
        std::vector<int> columns; // as they would meet the first staff
        for (int i = system.first; i < system.end; ++i)
            for (const BarlineEntry& stroke : dotted.emplace_back(DottedLines(table[i])))
                columns.push_back(stroke.x0 - geometry.Shift(i, stroke.x0));
        std::sort(columns.begin(), columns.end());
        for (const int column : columns) {
            BarlineRow line;
            int plain = 0;
            for (int i = system.first; i < system.end; ++i) {
                const int x = column + geometry.Shift(i, column);
                const auto isThere = [&](const BarlineEntry& other) { return std::abs(other.x0 - x) <= 2 * u; };
                const auto isNear = [&](const BarlineEntry& other) {
                    return std::abs(other.x0 - x) < NearestToDottedLine * table[i].space;
                };
                const BarlineRow &known = barlines.onStaves[i], &row = dotted[i - system.first];
                const auto found = std::find_if(row.begin(), row.end(), isThere);
                const BarlineEntry stroke = found == row.end() ? DottedLineAt(table[i], x) : *found;
                if (stroke.kind == StrokeKind::None || std::any_of(known.begin(), known.end(), isNear))
                    break;
                plain += found != row.end();
                line.push_back(stroke);
            }
            if (int(line.size()) < system.Count() || 2 * plain < std::max(system.Count(), 3))
                continue;
            for (int i = system.first; i < system.end; ++i) {
                BarlineRow& known = barlines.onStaves[i];
                const BarlineEntry& stroke = line[i - system.first];
                const auto isBehind = [&](const BarlineEntry& other) { return other.x0 > stroke.x0; };
                known.insert(std::find_if(known.begin(), known.end(), isBehind), stroke);
            }
        }
    }

    /// What is left of one on a staff, where others show it; of kind None when there is too little, or something else.
    BarlineEntry DottedLineAt(const StaffRecord& staff, int x) const
    {
        constexpr int LeastInked = 20, MostOther = 15; // per cent of the rows
        const Rect16 band = StaffBand(staff);
        const BarlineEntry stroke{x, band.top, x + u, band.bottom, StrokeKind::Thin | StrokeKind::Dotted};
        const StrokeRows rows = StrokeRows::Of(image, staff, stroke);
        const bool isThere = rows.inkedPercent >= LeastInked && rows.inkedPercent - rows.barePercent <= MostOther &&
                             rows.width <= std::max(4, staff.space * 3 / 5);
        return isThere ? stroke : BarlineEntry();
    }

    /// The columns of dots or dashes in every space of a staff, with nothing but its lines beside them.
    BarlineRow DottedLines(const StaffRecord& staff)
    {
        BarlineRow row;
        if (staff.LineCount() != UsualLineCount)
            return row;
        const int s = staff.space, widest = std::max(4, s * 3 / 5), room = s / 3;
        const Rect16 band = StaffBand(staff);
        image.ColumnProfile(band, columns);
        const int bare = staff.lineSum + std::max(1, s / 3); // thick lines are uneven
        for (const ColumnRun& run : ColumnRuns(band, staff.lineSum + s / 2)) {
            const auto isBare = [&](int from, int to) {
                for (int x = std::max(0, from - band.left); x < std::min(to - band.left, columns.Size()); ++x)
                    if (columns[x] > bare)
                        return false;
                return true;
            };
            // The dots of a chord that fills the staff
            const auto isBehindHeads = [&] {
                const auto heads = columns.StretchesAtLeast(staff.lineSum + 2 * s);
                return std::any_of(heads.begin(), heads.end(), [&](const Span& dark) {
                    return dark.Length() >= s / 2 && band.left + dark.end > run.x - s && band.left + dark.end <= run.x;
                });
            };
            if (run.width <= widest && run.x > staff.xStart + 4 * s && run.End() < staff.xEnd - 2 * s &&
                isBare(run.x - room, run.x - 1) && isBare(run.End() + 1, run.End() + room) && IsDotted(staff, run) &&
                !isBehindHeads())
                row.push_back({run.x, band.top, run.End(), band.bottom, StrokeKind::Thin | StrokeKind::Dotted});
        }
        return row;
    }

    /// Each space holds some ink and some paper.
    bool IsDotted(const StaffRecord& staff, const ColumnRun& run) const
    {
        const StaffSegment lines = StaffLinesAt(staff, run.x);
        const int toSpace = staff.lineSum / lines.lineCount / 2 + 1, x = run.x + run.width / 2;
        const int leastPaper = std::max(2, staff.space / 8);
        for (int i = 0; i + 1 < lines.lineCount; ++i) {
            const int top = lines.lineY[i] + toSpace, bottom = lines.lineY[i + 1] - toSpace + 1;
            int ink = 0;
            image.ForEachBlackRunOfColumn(
                x, top, bottom, [&](const auto& dot) { ink += std::min(dot.end, bottom) - std::max(dot.start, top); });
            if (5 * ink < bottom - top || bottom - top - ink < leastPaper)
                return false;
        }
        return true;
    }

    /// The lines that close a system or a section may stop at the gaps that its other barlines cross. Without those at
    /// the end, the barline before the last bar would pass for it.
    void AddClosingLines(const StaffRange& system)
    {
        BarlineTable closing(table.Count());
        for (int i = system.first; i < system.end; ++i)
            closing[i] = ClosingLines(table[i], barlines.onStaves[i]);
        AlignSystemBarlines(image, table, system, closing);
        for (int i = system.first; i < system.end; ++i) {
            BarlineRow& row = barlines.onStaves[i];
            row.insert(row.end(), closing[i].begin(), closing[i].end());
            std::sort(row.begin(), row.end(), [](auto& a, auto& b) { return a.x0 < b.x0; });
        }
    }

    /// Of the lines on a staff that are not known yet, those at its end and those that stand together. No stems do.
    BarlineRow ClosingLines(const StaffRecord& staff, const BarlineRow& known)
    {
        const BarlineRow row = ScanStaff(staff);
        BarlineRow closing;
        for (size_t first = 0, end; first < row.size(); first = end) {
            end = LastLineOfBarline(row, first, staff) + 1;
            const auto isNear = [&](const BarlineEntry& line) {
                return line.x0 - row[end - 1].x1 < 2 * staff.space && row[first].x0 - line.x1 < 2 * staff.space;
            };
            if ((end - first > 1 || staff.xEnd - row[first].x0 < 2 * staff.space) &&
                std::none_of(known.begin(), known.end(), isNear))
                closing.insert(closing.end(), row.begin() + first, row.begin() + end);
        }
        return closing;
    }

    Rect16 StaffBand(const StaffRecord& staff) const
    {
        return image.Clipped(
            {staff.First().x - 4 * staff.space, std::min(staff.First().OuterTop(), staff.Last().OuterTop()) - u,
             staff.xEnd + 2 * staff.space, std::max(staff.First().OuterBottom(), staff.Last().OuterBottom()) + u});
    }

    void MeasureLineSum(StaffRecord& staff)
    {
        const Rect16 band = StaffBand(staff);
        const int peak = HistogramPeakValue(image.ColumnProfile(band, columns), band.Height(), staff.space);
        staff.lineSum = peak > 0 ? peak : std::max(2, staff.lineSum * staff.LineCount());
    }

    /// The stretches of the band that was measured last whose columns reach the threshold.
    std::vector<ColumnRun> ColumnRuns(const Rect16& band, int threshold) const
    {
        std::vector<ColumnRun> runs;
        for (const Span& dark : columns.StretchesAtLeast(std::max(threshold, 1))) {
            ColumnRun run{band.left + dark.first, dark.Length()};
            if (!runs.empty()) {
                run.previousEnd = runs.back().End();
                runs.back().nextStart = run.x;
            }
            runs.push_back(run);
        }
        return runs;
    }

    Rect16 GapBand(const StaffRecord& upper, const StaffRecord& lower) const
    {
        const auto [highestBottom, lowestBottom] = std::minmax({upper.First().Bottom(), upper.Last().Bottom()});
        const auto [highestTop, lowestTop] = std::minmax({lower.First().Top(), lower.Last().Top()});
        Rect16 band = StaffBand(lower);
        band.top = highestBottom - u;
        band.bottom = lowestTop + u;
        // Stems reach far into the gap: leave out some of its edges.
        const int kept = 4 * lower.space;
        if (image.Scale().IsFine() && highestTop - lowestBottom > 2 * lower.space && band.Height() > kept) {
            band.top += (band.Height() - kept) / 4;
            band.bottom -= (band.Height() - kept) / 4;
        }
        return image.Clipped(band);
    }

    void ScanGap(StaffRecord& upper, StaffRecord& lower, BarlineRow& row)
    {
        const Rect16 band = GapBand(upper, lower);
        image.ColumnProfile(band, columns);
        const int threshold = image.Scale().IsFine() ? band.Height() / 2 : (band.Height() / 2 + columns.mean) / 2;
        for (const ColumnRun& run : ColumnRuns(band, threshold)) {
            if (run.End() <= lower.xStart - u / 2 || int(row.size()) == MostBarlinesInRow)
                continue;
            if (run.x <= lower.xStart + u) {
                // The opening line, which a bracket may touch
                const int width = std::min(run.width, std::max(6, 2 * u));
                const int x = width < run.width ? lower.xStart - width / 2 : run.x;
                row.assign(1, {x, band.top, x + width, band.bottom, StrokeKind::Opening});
            }
            else if (run.width <= WidestFusedBarline(lower)) {
                if (const BarlineEntry stroke = ClassifyGapRun(image, upper, lower, run);
                    stroke.kind != StrokeKind::None && !AreStemsInLine(image, upper, lower, stroke))
                    row.push_back(stroke);
            }
        }
        if (row.size() >= 2) {
            upper.barlineLinks |= StaffLink::Below;
            lower.barlineLinks |= StaffLink::Above;
        }
    }

    BarlineRow ScanStaff(const StaffRecord& staff)
    {
        const Rect16 band = StaffBand(staff);
        image.ColumnProfile(band, columns);
        int threshold = 2 * staff.lineSum - staff.lineSum / 8;
        if (image.Scale().IsFine())
            threshold = std::max(threshold, LeastBarlineInk(staff));

        BarlineRow row;
        const std::vector<ColumnRun> runs = ColumnRuns(band, threshold);
        for (size_t i = 0; i < runs.size(); ++i) {
            const ColumnRun& run = runs[i];
            const bool isInMargin = run.x <= staff.xStart - (u + 2) / 4 - 2 * u;
            if (isInMargin || run.width > WidestFusedBarline(staff) || int(row.size()) == MostBarlinesInRow)
                continue;
            BarlineEntry stroke = Classify(staff, run);
            if (stroke.kind == StrokeKind::None && ((i + 1 < runs.size() && IsWingedRepeat(staff, run, runs[i + 1])) ||
                                                    (i > 0 && IsWingedRepeat(staff, runs[i - 1], run))))
                stroke = LineOf(staff, run);
            if (stroke.kind == StrokeKind::None || (!row.empty() && stroke.x0 - row.back().x0 < u))
                continue;
            if (run.x < staff.xStart + u + u / 2 && stroke.kind != StrokeKind::Short) {
                stroke.kind = StrokeKind::Opening;
                if (run.width > 2 * u)
                    stroke.x0 = staff.xStart, stroke.x1 = staff.xStart + u;
            }
            row.push_back(stroke);
        }
        return row;
    }

    BarlineEntry LineOf(const StaffRecord& staff, const ColumnRun& run) const
    {
        const StaffSegment lines = StaffLinesAt(staff, run.x);
        return {run.x, lines.OuterTop() - u, run.End(), lines.OuterBottom() + u,
                3 * run.width > staff.space ? StrokeKind::Thick : StrokeKind::Thin};
    }

    /// A thick line and a thin one with repeat dots. They may run on out of the staff, into wings that show from afar
    /// where the repeat begins and ends.
    bool IsWingedRepeat(const StaffRecord& staff, const ColumnRun& left, const ColumnRun& right) const
    {
        if (right.x - left.End() >= staff.space || right.End() - left.x > 2 * staff.space)
            return false;
        const BarlineEntry first = LineOf(staff, left), second = LineOf(staff, right);
        const auto isSolid = [&](const BarlineEntry& line) {
            const int height = line.y1 - line.y0 - 2 * u;
            return image.ColumnProfile({line.x0, line.y0 + u, line.x1, line.y1 - u}).max >= height - u;
        };
        const bool opens = 2 * left.width >= 3 * right.width, closes = 2 * right.width >= 3 * left.width;
        return (opens || closes) && isSolid(first) && isSolid(second) &&
               (opens ? HasDotsBehind(image, staff, second) : HasDotsBefore(image, staff, first));
    }

    BarlineEntry Classify(const StaffRecord& staff, const ColumnRun& run) const
    {
        if (!(staff.flags & StaffLink::Both))
            return ClassifyStaffRunAlone(image, staff, run);
        // The line that closes a system may cross gaps that its other barlines do not.
        const bool isClosing = run.IsLast();
        return ClassifyStaffRunInSystem(
            image, staff, run,
            {isClosing && staff.flags & StaffLink::Above, isClosing && staff.flags & StaffLink::Below});
    }

    const CRunLengthImage& image;
    StaffTable& table;
    const int u;
    PageBarlines barlines;
    Profile columns;
};

} // namespace

PageBarlines FindBarlines(const CRunLengthImage& image, StaffTable& table) { return BarlineSearch(image, table).Run(); }

} // namespace vx
