/*
 * Decides whether a box above a staff holds a chord diagram, and reads its fingering. Read finds
 * the fret lines and strings as dense rows and columns, evens them out and refuses what looks like
 * beams; then it reads dots, bars, the marks above the nut and at last a barre above the grid. The
 * steps hand on their results through strings, frets, nutTop and diagram, so their order matters.
 * The lists are filled but not cleared, so a reader serves for one box and one call.
 * DistanceClusters, also defined here, supplies the usual distance by which lines are dropped or
 * added.
 */
#include "Recognition/marks/ChordDiagramReader.h"

#include "Recognition/staves/StaffZones.h"

namespace vx {

namespace {

constexpr size_t MostClusters = 20;
constexpr size_t MostStringsOrRows = 15; // what a chord can hold
constexpr size_t FewestFretLines = 4, FewestStrings = 4, UsualStrings = 6;
constexpr int LeastFretDistancePercent = 70; // of that of the strings, and of the other frets
constexpr int ThickestFretPercent = 30;      // of the distance of the strings
constexpr int DarkestGridPerMille = 500;

/// The strings, or the fret lines, in their order: the columns or rows of the page that each of them takes.
using GridLines = std::vector<Span>;

int CentreOf(Span line) { return (line.first + line.end) / 2; }
Span MovedBy(Span span, int distance) { return {span.first + distance, span.end + distance}; }

// Needs at least two lines, since the winning cluster is read without a check. Among clusters with
// equally many members the larger distance wins.
int UsualDistance(const GridLines& lines, int u, int space)
{
    DistanceClusters clusters(u);
    for (size_t i = 1; i < lines.size(); ++i) {
        clusters.Add(CentreOf(lines[i]) - CentreOf(lines[i - 1]));
        // A stray line splits the distance between two true ones, so their sum is counted as well
        // while it is below one and a half spaces.
        if (i > 1 && 2 * (CentreOf(lines[i]) - CentreOf(lines[i - 2])) < 3 * space)
            clusters.Add(CentreOf(lines[i]) - CentreOf(lines[i - 2]));
    }
    return std::max_element(clusters.all.begin(), clusters.all.end(),
                            [](const auto& a, const auto& b) {
                                return std::pair(a.members, a.value) < std::pair(b.members, b.value);
                            })
        ->value;
}

/// Rows of dots and marks pass for lines, and faint lines are missed. There must be three lines at least.
void RegularizeLines(GridLines& lines, int u, int space)
{
    const int usual = UsualDistance(lines, u, space);
    const auto distance = [&](size_t from, size_t to) { return lines[to].first - lines[from].first; };
    // With a usual distance of 20, lines at 0, 7, 14 and 34 lose the first two, and the grid
    // starts at 14.
    if (std::max(distance(0, 1), distance(1, 2)) <= usual / 2 && distance(0, 2) <= 3 * usual / 4)
        lines.erase(lines.begin(), lines.begin() + 2);
    for (size_t i = 1; i + 1 < lines.size(); ++i) {
        // Drops a line whose neighbours are at the usual distance without it. With 20 as usual,
        // lines at 0, 9 and 20 give a lack of 9 and an error of 0, so 9 goes. The index steps
        // back, so that the line which moves into its place is tested too.
        const int lack = usual - std::max(distance(i - 1, i), distance(i, i + 1));
        const int error = std::abs(distance(i - 1, i + 1) - usual);
        if ((lack > u && error < u) || (lack > 0 && lack >= error))
            lines.erase(lines.begin() + i--);
    }
    // A gap of about two distances gets a line in its middle: between 0 and 40 one at 20, from
    // which the next pass measures on.
    for (size_t i = 1; i < lines.size(); ++i)
        if (std::abs(distance(i - 1, i) - 2 * usual) < std::min((usual + 1) / 2, 2 * u))
            lines.insert(lines.begin() + i,
                         {(lines[i - 1].first + lines[i].first) / 2, (lines[i - 1].end + lines[i].end) / 2});
}

class DiagramReader
{
public:
    DiagramReader(const CRunLengthImage& image, const StaffRecord& staff, const CRect& box, int spacing)
        : image(image), staff(staff), box(box), spacing(spacing), u(image.Scale().unit),
          space((staff.First().Height() + 2) / 4)
    {}

    std::optional<ChordDiagram> Read(const StaffRecord* staffAbove)
    {
        FindFretLines();
        // The strings are found anew within the box. The profile counts from the box's left edge,
        // so they are moved to columns of the page.
        for (const Span string : image.Columns(box).StretchesAtLeast(MostOf(box.Height()) + 1))
            strings.push_back(MovedBy(string, box.left));
        if (!IsGrid(staffAbove))
            return std::nullopt;
        // IsGrid has assured four lines each way, which the division in here and the first three
        // lines in RegularizeLines depend on.
        AddFaintLastFret();
        RegularizeLines(strings, u, space);
        RegularizeLines(frets, u, space);
        // Evening out may have removed or added lines, so the counts are tested again. The upper
        // limit also lets both fit into one byte below.
        if (strings.size() < FewestStrings || strings.size() > MostStringsOrRows || frets.size() < FewestFretLines ||
            frets.size() > MostStringsOrRows || LooksLikeBeams())
            return std::nullopt;

        diagram.box = {strings.front().first, frets.front().first, strings.back().end, frets.back().end};
        diagram.chord.ResetDiagram();
        // Six strings and five fret lines give 0x65.
        diagram.chord.stringsAndRows = uint8_t(strings.size() << 4 | frets.size());
        ReadFingerDots();
        // Bars come before the marks above, because they give their strings a row, and only
        // strings still in row 0 are searched above the nut.
        FindBarsInRows();
        for (size_t string = 0; string < strings.size(); ++string)
            if (RowOf(string) == 0)
                ReadMarkAbove(string);
        // Asked before the barre above is looked for, so that an arc over an empty grid does not
        // make it a chord.
        if (!HasAnyMark())
            return std::nullopt;
        FindBarAbove();
        return diagram;
    }

private:
    // About five eighths: 80 gives 80 - 10 - 20 = 50.
    static int MostOf(int length) { return length - length / 8 - length / 4; }
    int RowOf(size_t string) const { return diagram.chord.GetStringFret(string).row; }

    // The grid

    void FindFretLines()
    {
        const Profile rows = image.Rows(box);
        const int threshold = std::max(rows.mean + (rows.max - rows.mean) / 4, MostOf(box.Width()));
        GridLines found = rows.StretchesAtLeast(threshold);
        while (found.size() > 1 && found[1].end <= found[0].first + 2 * u) { // the nut may be a double line
            found[0].end = found[1].end;
            found.erase(found.begin() + 1);
        }
        for (Span line : found) {
            // The first line that is kept is the nut. One refused as too thick leaves frets empty,
            // and the next line takes the part.
            const bool isNut = frets.empty();
            if (!isNut && line.Length() > std::max(space / 2, 2 * u)) {
                // A fret line that has run together with other ink is cut down to the rows from
                // its densest one on.
                const int peak = rows.IndexOfMax(line);
                const Span densest = rows.Widened({peak, peak + 1}, rows[peak] - (rows[peak] + 4) / 8 + 1);
                line = {peak, std::min(densest.end, line.end)};
            }
            // With a space of 20 and u of 3, the nut may be 19 rows thick, but a fret line only 8.
            if (line.Length() < (isNut ? space : std::min(space / 8 + space / 2, 3 * u)) &&
                (isNut || !IsRowOfDots(rows, line, 3 * threshold / 4)))
                frets.push_back(MovedBy(line, box.top));
        }
        // The distances between the frets count from the lower edge of a thick nut.
        if (frets.size() > 1 && frets[0].Length() > frets[1].Length()) {
            // The true top is kept for the search above the nut, which would otherwise start
            // inside it. A nut from 100 to 108 over a line of 2 rows now starts at 106.
            nutTop = frets[0].first;
            frets[0].first = frets[0].end - frets[1].Length();
        }
        else if (!frets.empty()) {
            nutTop = frets[0].first;
        }
    }

    /// A line has sharp edges; dots fade on both sides.
    bool IsRowOfDots(const Profile& rows, Span line, int fringe) const
    {
        const Span faded = rows.Widened(line, fringe);
        const int above = line.first - faded.first, below = faded.end - line.end;
        // With u of 4, a line of 3 rows that fades over 4 rows on each side counts as dots: 4 > 2
        // and 8 >= 7.
        return std::min(above, below) > u / 2 && above + below >= line.Length() + u;
    }

    bool IsGrid(const StaffRecord* staffAbove) const
    {
        if (frets.size() < FewestFretLines || strings.size() < FewestStrings ||
            frets.back().end > StaffLineY(staff.First(), 1) ||
            (staffAbove != nullptr && frets.front().first < StaffLineY(staffAbove->First(), 3)))
            return false;
        if (strings.size() > UsualStrings)
            return strings.back().end - strings.front().first < 2 * staff.First().Height();
        const auto gap = [&](size_t i) { return strings[i + 1].first - strings[i].first; };
        // Five or six strings pass. With just four, the second gap may exceed the first by less
        // than half a spacing: for a spacing of 20, gaps of 20 and 31 fail.
        return strings.size() > FewestStrings || gap(1) - gap(0) < spacing / 2;
    }

    /// Three or four beams cross their stems like frets, but are thicker, closer together or less even.
    bool LooksLikeBeams() const
    {
        int closest = box.Height(), widest = 0;
        for (size_t i = 1; i < frets.size(); ++i) {
            closest = std::min(closest, frets[i].first - frets[i - 1].first);
            widest = std::max(widest, frets[i].first - frets[i - 1].first);
        }
        // With a spacing of 20, a last line of 7 rows is too thick, and distances of 20 and 30 are
        // too uneven, since 20 is less than 70 percent of 30.
        return 100 * frets.back().Length() > ThickestFretPercent * spacing ||
               100 * closest < LeastFretDistancePercent * std::max(spacing, widest) ||
               image.BlackPerMille(RectToXYWH(box)) > DarkestGridPerMille;
    }

    /// Most strings go on to it below the last line that was found. Some printers let them end between two frets.
    void AddFaintLastFret()
    {
        // Copied, because push_back below may move the elements of the list.
        const Span last = frets.back();
        const int lines = int(frets.size()), count = int(strings.size());
        const int distance = (last.end - frets.front().end + lines / 2) / (lines - 1);
        int longer = 0, sum = 0;
        for (const Span string : strings) {
            const int end = image.TraceVerticalStroke({string.first, last.first, string.end, last.end}, 0).last.y;
            // A string counts as going on when it reaches three quarters of the mean fret distance
            // below the last line.
            if (const int overhang = end - CentreOf(last); 4 * overhang >= 3 * distance)
                ++longer, sum += overhang;
        }
        // Of six strings five must go on, of four all. The new line lies at their mean end.
        if (longer > 0 && longer >= count + 1 - (count + 2) / 4)
            frets.push_back(MovedBy(last, RoundedMean(sum, longer)));
    }

    // What is on it

    /// The columns of the ink across a string in the middle of a row, which counts from 1.
    Span InkAcross(Span string, size_t row) const
    {
        const Span upper = frets[row - 1], lower = frets[row];
        const bool isRoomy = lower.first - upper.end > 2 * u;
        const Span rows = isRoomy ? Span{upper.end, lower.first} : Span{upper.first, lower.end};
        // Keeps away from the fret lines, whose ink would count as a dot: of 20 rows between them,
        // the outer 5 on each side are left out unless u asks for more.
        const int margin = std::max(isRoomy ? (u + 1) / 2 : u, (rows.Length() + 2) / 4);
        const StrokeEnds ends =
            image.TraceHorizontalStroke({string.first, rows.first + margin, string.end, rows.end - margin}, 0);
        return {ends.first.x, ends.last.x};
    }

    /// Ink across a string that is wider than this is a dot.
    int WidestBareString(int pitch) const
    {
        int sum = 0;
        for (const Span string : strings)
            sum += string.Length();
        const int count = int(strings.size()), thickness = (sum + (count + 2) / 2) / count;
        int dots = 0, widths = 0;
        for (const Span string : strings)
            for (size_t row = 1; row < frets.size(); ++row)
                if (const int width = InkAcross(string, row).Length();
                    width >= thickness + (thickness + 1) / 2 && width < pitch)
                    ++dots, widths += width;
        // With several dots, a third of their mean width is the least that counts as bare. Strings
        // 2 wide with two dots of 12 give a bare width of 4 and a limit of 7; without dots the
        // limit is 4.
        const int bare = dots > 1 ? std::max(thickness, (2 * widths + 3 * dots + 1) / 2 / (3 * dots)) : thickness;
        return bare + (bare + 1) / 2 + 1;
    }

    void ReadFingerDots()
    {
        const int count = int(strings.size());
        const int pitch = (strings.back().end - strings.front().first + (count + 2) / 2) / (count - 1);
        const int widestBare = WidestBareString(pitch), reach = 3 * pitch / 4;
        for (size_t i = 0; i < strings.size(); ++i) {
            int widest = widestBare;
            for (size_t row = 1; row < frets.size(); ++row) {
                const Span ink = InkAcross(strings[i], row);
                // Ink that reaches three quarters of the way to a neighbour is no dot but perhaps
                // a bar, which FindBarsInRows looks for.
                const bool isDot = strings[i].first - ink.first < reach && ink.end - strings[i].end < reach;
                // A string keeps one finger, that of its widest ink; of equal widths the upper row
                // stays.
                if (isDot && ink.Length() > widest)
                    widest = ink.Length(), diagram.chord.SetStringFret(i, int(row), CGuitarChunkData::Finger);
            }
        }
    }

    void ReadMarkAbove(size_t string)
    {
        const CRect region =
            image.Clipped({strings[string].first - u, nutTop - u - spacing, strings[string].end + u, nutTop});
        const Profile rows = image.Rows(region);
        // Counts the rows of ink that rise from the nut without a break. More than u of them are a
        // mark that touches it, too joined up to be traced on its own.
        const int touching = rows.Size() - 1 - rows.LastBelow(1);
        if (touching > u)
            return diagram.chord.SetStringFret(string, 0, CGuitarChunkData::Finger);

        int lowest = rows.Size() - 1 - touching;
        while (lowest >= 0 && rows[lowest] == 0)
            --lowest;
        // Ink in the top quarter alone is too far from the nut to be its mark. This also catches a
        // region without ink, where lowest is -1.
        if (lowest < (rows.Size() + 2) / 4)
            return;
        const CRect mark = TraceMarkAbove({region.left, region.top + lowest, region.right, region.top + lowest + 1});
        // A mark beside an inner string may belong to its neighbour, so it must cover the string;
        // an outermost string takes one that stands off.
        const bool isOuter = string == 0 || string + 1 == strings.size();
        const bool coversString = mark.left <= strings[string].first && mark.right >= strings[string].end;
        if (mark.IsEmpty() || !(coversString || isOuter))
            return;
        // The arms of a cross meet in its centre, while the centre of a ring is white.
        const bool isCross = image.IsBlack(mark.Center().x, mark.Center().y);
        diagram.chord.SetStringFret(string, 0, isCross ? CGuitarChunkData::Muted : CGuitarChunkData::Finger);
        diagram.box.top = std::min(diagram.box.top, mark.top);
    }

    /// The box of the ring or cross that has ink in a row; empty when that is something larger.
    CRect TraceMarkAbove(const CRect& row) const
    {
        const int limit = 3 * spacing / 2;
        // The caller passes a row that has ink, so there is a first stretch.
        const Span inked = image.Columns(row).StretchesAtLeast(1).front();
        CRect mark(row.left + inked.first, row.top, row.left + inked.end - 1, row.top);
        // Grows the box until a pass leaves it unchanged. Here right and bottom are the last
        // pixels themselves; the result adds 1 to each.
        for (CRect before; mark != before;)
            if (before = mark; !image.GrowBoxLimited(mark, limit))
                return {};
        if (mark.Height() < spacing / 3)
            return {};
        return {mark.left, mark.top, mark.right + 1, mark.bottom + 1};
    }

    /// An empty grid is a table.
    bool HasAnyMark() const
    {
        return std::any_of(diagram.chord.strings.begin(), diagram.chord.strings.end(),
                           [](auto entry) { return entry != 0; });
    }

    // The barre

    /// A bar or an arc that crosses three strings or more between two frets.
    void FindBarsInRows()
    {
        for (size_t row = 1; row < frets.size(); ++row) {
            const auto leadsOn = [&](size_t string) {
                const CRect cell(strings[string].end, frets[row - 1].end + 1, strings[string + 1].first,
                                 frets[row].first - 1);
                // At least two pixels in each column between the strings, so that a thin trace of
                // ink does not join them.
                return !cell.IsEmpty() && image.ColumnProfile(cell).min > 1;
            };
            // Each run of joined strings is taken once: if string 1 leads on to 2 and 2 to 3,
            // strings 1 to 3 get one barre and the search resumes at 4.
            for (size_t first = 0, last = 0; first < strings.size(); first = ++last) {
                while (last + 1 < strings.size() && leadsOn(last))
                    ++last;
                if (last >= first + 2)
                    SetBarre(first, last, int(row));
            }
        }
    }

    /// An arc or a bracket above the grid, whose ends turn down.
    void FindBarAbove()
    {
        const CRect band(diagram.box.left, nutTop - u - 3 * spacing / 2, diagram.box.right, nutTop - 1);
        const StrokeEnds level = image.TraceHorizontalStroke(image.Clipped(band), 0);
        const CPoint apex((level.first.x + level.last.x) / 2, (level.first.y + level.last.y) / 2);
        const Run bar = image.ColumnRunAt(apex.x, apex.y);
        // The level part must span seven eighths of a spacing and be no thicker than 2 u at its
        // middle.
        if (level.last.x - level.first.x < spacing - spacing / 8 || !bar.black || bar.Length() > 2 * u)
            return;
        const CPoint left = EndOfBar(apex.x, bar, -1), right = EndOfBar(apex.x, bar, +1);
        const size_t first = NearestString(left.x), last = NearestString(right.x);
        // Rows count downwards, so both ends must lie below the underside of the middle. A flat
        // line fails here.
        if (std::min(left.y, right.y) - bar.end < (u + 1) / 2 || first == last)
            return;
        // It presses the lowest row that has a dot, and all strings under it that are not pressed higher up.
        int row = 0;
        // For strings with rows 0, 2, 3 and 2 the barre is in row 2: the first string is raised to
        // it and the third keeps its 3. Without dots it is in row 1.
        for (size_t string = first; string <= last; ++string)
            if (RowOf(string) > 0 && (row == 0 || RowOf(string) < row))
                row = RowOf(string);
        SetBarre(first, last, std::max(row, 1));
        diagram.box.top = std::min(diagram.box.top, bar.start);
    }

    /// Where it ends, or dips into the grid.
    CPoint EndOfBar(int x, Run run, int direction) const
    {
        for (;; x += direction) {
            Run next;
            // Looks one row beyond the present run, so that a sloping arc is followed. Where
            // several runs touch it, the last one reported is taken.
            image.ForEachBlackRunOfColumn(x + direction, run.start - 1, run.end + 1,
                                          [&](const Run& met) { next = met; });
            if (!next.black || next.start >= nutTop || x < box.left - spacing || x > box.right + spacing)
                return {x, run.end};
            run = next;
        }
    }

    void SetBarre(size_t first, size_t last, int row)
    {
        diagram.chord.SetBarre(first, row);
        diagram.chord.SetBarreEnd(first, last);
        // Strings already pressed in this row or a higher-numbered one keep their finger.
        for (size_t string = first; string <= last; ++string)
            if (RowOf(string) < row)
                diagram.chord.SetStringFret(string, row, CGuitarChunkData::Finger);
    }

    size_t NearestString(int x) const
    {
        const auto isNearer = [x](Span a, Span b) { return std::abs(CentreOf(a) - x) < std::abs(CentreOf(b) - x); };
        return std::min_element(strings.begin(), strings.end(), isNearer) - strings.begin();
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const CRect box;
    const int spacing, u, space;
    GridLines strings, frets;
    int nutTop = 0;
    ChordDiagram diagram;
};

} // namespace

void DistanceClusters::Add(int distance)
{
    // The first cluster within tolerance takes the distance, even if a later one is nearer, so
    // results depend on the order of adding.
    for (Cluster& cluster : all)
        if (std::abs(cluster.value - distance) <= tolerance) {
            // The value follows the mean: 20 with two members and a new 22 become 21 with three.
            cluster.value = RoundedMean(cluster.value * cluster.members + distance, cluster.members + 1);
            ++cluster.members;
            return;
        }
    // Once the list is full, a distance that fits no cluster is dropped.
    if (all.size() < MostClusters)
        all.push_back({distance, 1});
}

std::optional<ChordDiagram> ReadChordDiagram(const CRunLengthImage& image, const StaffTable& staves, int staff,
                                             const CRect& box, int spacing)
{
    // The finder cuts the box off above the staff, which can leave nothing of it.
    if (box.IsEmpty())
        return std::nullopt;
    return DiagramReader(image, staves[staff], box, spacing).Read(NeighbourStaff(staves, staff, -1));
}

} // namespace vx
