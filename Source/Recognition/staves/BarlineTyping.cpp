// Needs a row of strokes for each staff; makes the rows of a system agree, tells thick lines from thin ones, and puts
// the lines of double and repeat barlines together.

#include "Recognition/staves/BarlineSearch.h"
#include "Recognition/staves/StrokeTests.h"
#include "Recognition/staves/SystemGeometry.h"

#include <climits>

namespace vx {

namespace {

constexpr int LeastInkedPercent = 70, LeastBarePercent = 60; // of a damaged stroke that other staves vouch for
constexpr int LeastBareOfBarline = 50;                       // per cent of the rows, however badly it is printed
constexpr int WidestCourtesySigns = 4;    // staff heights; a longer end of a staff is a bar that lacks its barline
constexpr int NarrowestBar = 3;           // spaces
constexpr double WidestGapOfLines = 0.75; // of one barline, in spaces

struct WidthCluster
{
    int mean = 0;
    int count = 0;
};

std::vector<WidthCluster> ClusterWidths(const StaffRange& system, int u, const BarlineTable& barlines)
{
    const int tolerance = std::clamp((u + 1) / 2, 1, 2);
    std::vector<WidthCluster> clusters;
    for (int i = system.first; i < system.end; ++i)
        for (const BarlineEntry& stroke : barlines[i]) {
            if (stroke.kind == StrokeKind::None || stroke.Is(StrokeKind::Dotted))
                continue;
            const auto alike = std::find_if(clusters.begin(), clusters.end(), [&](const WidthCluster& cluster) {
                return std::abs(cluster.mean - stroke.Width()) < tolerance;
            });
            if (alike == clusters.end())
                clusters.push_back({stroke.Width(), 1});
            else
                *alike = {RoundedMean(alike->mean * alike->count + stroke.Width(), alike->count + 1), alike->count + 1};
        }
    std::stable_sort(clusters.begin(), clusters.end(), [](const auto& a, const auto& b) { return a.count > b.count; });
    return clusters;
}

/// The width between the most frequent one and the next that is clearly another; no limit when all are alike. A thick
/// line has a thin one beside it, so a few that are thinner than most are worn.
int WidestThinLine(const std::vector<WidthCluster>& clusters, int u)
{
    for (const WidthCluster& other : clusters) {
        if (other.mean < clusters[0].mean && 2 * other.count < clusters[0].count)
            continue;
        const auto [thin, thick] = std::minmax(clusters[0].mean, other.mean);
        if (thick - thin > std::clamp(u - (u + 2) / 4, 2, 3) && thick - thin >= thin * 3 / 4)
            return (thin + thick) / 2; // A line that is nearer to the other width isn't thin.
    }
    return INT_MAX;
}

/// How many staves of a system have a property at one index of their rows.
template <class Test>
int CountStaves(const StaffRange& system, const BarlineTable& barlines, size_t index, Test test)
{
    return int(std::count_if(barlines.begin() + system.first, barlines.begin() + system.end,
                             [&](const BarlineRow& row) { return test(row[index]); }));
}

BarlineStyle StyleOfLines(const BarlineEntry& first, const BarlineEntry& last, int lineCount, int space)
{
    const bool dotsBefore = first.Is(StrokeKind::DotsBefore), dotsAfter = last.Is(StrokeKind::DotsAfter);
    if (dotsBefore && dotsAfter)
        return BarlineStyle::EndAndStartRepeat;
    if (first.Is(StrokeKind::Thin) && last.Is(StrokeKind::Thin) && lineCount > 1)
        return lineCount > 2 ? BarlineStyle::EndAndStartRepeat : BarlineStyle::Double;
    if (dotsBefore || dotsAfter)
        return dotsBefore ? BarlineStyle::EndRepeat : BarlineStyle::StartRepeat;
    if (first.Is(StrokeKind::Dotted) && lineCount == 1)
        return BarlineStyle::Dotted;
    if (lineCount == 1) // a very wide one is two that have run into each other
        return first.Width() >= space ? BarlineStyle::Final : BarlineStyle::Single;
    return first.Is(StrokeKind::Thin) ? BarlineStyle::Final : BarlineStyle::Double;
}

class SystemTyping
{
public:
    SystemTyping(const StaffTable& table, const StaffRange& system, const PageScale& scale, BarlineTable& barlines)
        : table(table), system(system), u(scale.unit), barlines(barlines), leader(barlines[system.first]),
          staff(table[system.first]), merged(table.Count())
    {}

    void Run(std::vector<TypedBarline>& typed)
    {
        ShareDots(StrokeKind::DotsBefore);
        ShareDots(StrokeKind::DotsAfter);
        AddOpeningLine();
        for (size_t first = FirstAfterOpening(), end; first < leader.size(); first = end) {
            end = LastLineOfBarline(leader, first, staff) + 1;
            if (HasNumbersBehind(first, end)) {
                typed.push_back({system.first, leader[first].x0 - staff.First().x, BarlineStyle::Single});
                AddBarline(first, first);
                continue;
            }
            BarlineStyle style = StyleOfLines(leader[first], leader[end - 1], int(end - first), staff.space);
            if (IsFinalInLowestStaff(first, end))
                style = BarlineStyle::Final;
            if ((style == BarlineStyle::Single && IsSign(leader[first])) || AreNumbers(first, end) ||
                IsBackOfClef(first, end))
                continue;
            const bool closesSystem = end == leader.size() &&
                                      staff.xEnd - leader[first].x1 < WidestCourtesySigns * staff.Last().OuterHeight();
            if ((style != BarlineStyle::Single && style != BarlineStyle::Dotted) || !closesSystem)
                typed.push_back({system.first, leader[first].x0 - staff.First().x, style});
            AddBarline(first, end - 1);
        }
        for (int i = system.first; i < system.end; ++i)
            barlines[i] = std::move(merged[i]);
    }

private:
    /// Notes and slurs hide dots from some staves, and fake them on hardly any.
    void ShareDots(int dots)
    {
        for (size_t index = 0; index < leader.size(); ++index) {
            const int dotted =
                CountStaves(system, barlines, index, [&](const BarlineEntry& line) { return line.Is(dots); });
            for (int i = system.first; i < system.end; ++i) {
                int& kind = barlines[i][index].kind;
                kind = 2 * dotted >= system.Count() ? kind | dots : kind & ~dots;
            }
        }
    }

    /// Then no gap tells barlines from signs that all staves have at one place.
    bool AreStavesApart() const { return !(staff.barlineLinks & StaffLink::Line); }

    /// On a staff alone, accidentals or digits above each other pass for a line. But no bar is so narrow, and no
    /// thick line stands by itself.
    bool IsSign(const BarlineEntry& line) const
    {
        const bool isThick = line.Is(StrokeKind::Thick);
        const bool isSign = system.Count() == 1 ? IsBehindBarline(line) || (isThick && line.Width() > staff.space / 2)
                                                : AreStavesApart() && isThick && IsBehindBarline(line);
        return isSign && staff.xEnd - line.x1 > staff.space;
    }

    bool IsBehindBarline(const BarlineEntry& line) const
    {
        const BarlineRow& taken = merged[system.first];
        return taken.size() > 1 && line.x0 - taken.back().x1 < NarrowestBar * staff.space;
    }

    /// The numbers of 6/16 make two lines, mostly thick ones, which no barline has.
    bool AreNumbers(size_t first, size_t end) const
    {
        const bool areThick = leader[first].kind == StrokeKind::Thick && leader[end - 1].kind == StrokeKind::Thick;
        return AreStavesApart() && end - first == 2 && (areThick || IsBehindBarline(leader[first])) &&
               staff.xEnd - leader[end - 1].x1 > staff.space;
    }

    /// In tight print they stand as close behind a barline as if they were lines of it.
    bool HasNumbersBehind(size_t first, size_t end) const
    {
        const auto isThick = [](const BarlineEntry& line) { return line.Is(StrokeKind::Thick); };
        return AreStavesApart() && end - first > 1 && !isThick(leader[first]) &&
               leader[first + 1].x0 - leader[first].x1 > WidestGapOfLines * staff.space &&
               std::any_of(leader.begin() + first + 1, leader.begin() + end, isThick) &&
               staff.xEnd - leader[end - 1].x1 > staff.space;
    }

    /// A small C clef begins with a thick and a thin line, and has its barline close behind it.
    bool IsBackOfClef(size_t first, size_t end) const
    {
        return system.Count() == 1 && end - first == 2 && end < leader.size() &&
               2 * leader[first].Width() >= 3 * leader[end - 1].Width() && !leader[end - 1].Is(StrokeKind::DotsAfter) &&
               leader[end].x0 - leader[end - 1].x1 < NarrowestBar * staff.space;
    }

    /// Some print ends a piece with double barlines, and with a final one only there: its thick line then holds the
    /// last line of the others.
    bool IsFinalInLowestStaff(size_t first, size_t end) const
    {
        if (end - first < 2 || leader[first].Is(StrokeKind::DotsBefore) || leader[end - 1].Is(StrokeKind::DotsAfter))
            return false;
        const BarlineEntry &thick = barlines[system.end - 1][end - 2], &last = barlines[system.end - 1][end - 1];
        return last.x0 < thick.x1 && thick.Width() >= 2 * leader[first].Width();
    }

    /// Every staff gets one, printed or not.
    void AddOpeningLine()
    {
        for (int i = system.first; i < system.end; ++i) {
            const StaffSegment& lines = table[i].First();
            merged[i].push_back(
                {lines.x - u, lines.OuterTop() - u, lines.x + 2 * u, lines.OuterBottom() + u, StrokeKind::Opening});
        }
    }

    /// The strokes of a C clef stand close to the start, too.
    size_t FirstAfterOpening() const
    {
        size_t index = 0;
        for (int reach = staff.xStart + std::max(4 * u, staff.space * 5 / 2);
             index < leader.size() && leader[index].x0 < reach; ++index)
            reach = std::max(reach, leader[index].x1 + 3 * u);
        return index;
    }

    void AddBarline(size_t firstLine, size_t lastLine)
    {
        for (int i = system.first; i < system.end; ++i) {
            BarlineEntry barline = barlines[i][firstLine];
            barline.x1 = barlines[i][lastLine].x1;
            if (barline.Width() < 2 * u) { // with its frayed edges
                const int fringe = (2 * u - barline.Width() + 1) / 2;
                barline.x0 -= u + fringe;
                barline.x1 += fringe;
            }
            merged[i].push_back(barline);
        }
    }

    const StaffTable& table;
    const StaffRange system;
    const int u;
    BarlineTable& barlines;
    const BarlineRow& leader; // of the first staff
    const StaffRecord& staff;
    BarlineTable merged;
};

} // namespace

size_t LastLineOfBarline(const BarlineRow& row, size_t first, const StaffRecord& staff)
{
    size_t last = first;
    while (last + 1 < row.size() && row[last + 1].x0 - row[last].x1 < staff.space)
        ++last;
    return last;
}

void AlignSystemBarlines(const CRunLengthImage& image, const StaffTable& table, const StaffRange& system,
                         BarlineTable& barlines)
{
    const int u = image.Scale().unit, count = system.Count();
    const int quorum = std::max((count + count / 4) / 2, std::min(count, 2));
    const SystemGeometry geometry(table, system, u);

    for (size_t index = 0;;) {
        // Where each staff's next stroke would meet the first staff
        const auto placeOn = [&](int staff) {
            const BarlineRow& row = barlines[staff];
            return index < row.size() ? row[index].x0 - geometry.Shift(staff, row[index].x0) : INT_MAX;
        };
        int leftmost = system.first;
        for (int i = system.first; i < system.end; ++i)
            if (placeOn(i) < placeOn(leftmost))
                leftmost = i;
        const int x = placeOn(leftmost);
        if (x == INT_MAX)
            return;
        const auto hasIt = [&](int staff) { return placeOn(staff) < x + 2 * u; };
        const BarlineEntry model = barlines[leftmost][index];
        const auto modelOn = [&](int staff) {
            const StaffSegment lines = StaffLinesAt(table[staff], x);
            const int left = x + geometry.Shift(staff, x);
            return BarlineEntry{left, lines.OuterTop() - u, left + model.Width(), lines.OuterBottom() + u, model.kind};
        };
        const auto hasItDamaged = [&](int staff) {
            const StrokeRows rows = StrokeRows::Of(image, table[staff], modelOn(staff));
            return rows.inkedPercent >= LeastInkedPercent && rows.barePercent >= LeastBarePercent &&
                   rows.width <= model.Width() * 3 / 2 + 2 && !IsStem(image, table[staff], modelOn(staff)) &&
                   !IsChordOfNumbers(image, table[staff], modelOn(staff));
        };
        // Players in unison have a stem at the same place; the others show that there is no line.
        const auto deniesIt = [&](int staff) {
            return StrokeRows::Of(image, table[staff], modelOn(staff)).barePercent < LeastBareOfBarline;
        };
        int agreeing = 0, denying = 0;
        for (int i = system.first; i < system.end; ++i)
            if (hasIt(i) || hasItDamaged(i))
                ++agreeing;
            else
                denying += deniesIt(i);
        // Some print ends a section of a piano with a double barline in the upper staff and a plain one in the lower.
        const auto doublesNextLine = [&] {
            const StaffRecord& upper = table[system.first];
            const BarlineRow &row = barlines[system.first], &below = barlines[system.end - 1];
            if (count != 2 || leftmost != system.first || index + 1 >= row.size() || index >= below.size())
                return false;
            const int next = row[index + 1].x0,
                      shifted = below[index].x0 - geometry.Shift(system.end - 1, below[index].x0);
            return next - row[index].x1 < WidestGapOfLines * upper.space && std::abs(shifted - next) < 2 * u &&
                   !IsStem(image, upper, row[index]);
        };
        const bool isBarline = (agreeing >= quorum && agreeing > denying) || doublesNextLine();
        for (int i = system.first; i < system.end; ++i) {
            BarlineRow& row = barlines[i];
            if (!isBarline && hasIt(i))
                row.erase(row.begin() + index);
            if (isBarline && !hasIt(i))
                row.insert(row.begin() + index, modelOn(i));
        }
        index += isBarline;
    }
}

void ClusterBarlineWidths(const StaffRange& system, int u, BarlineTable& barlines)
{
    const int widestThin = WidestThinLine(ClusterWidths(system, u, barlines), u);
    for (size_t index = 0; index < barlines[system.first].size(); ++index) {
        if (barlines[system.first][index].Is(StrokeKind::Dotted))
            continue;
        const int wide =
            CountStaves(system, barlines, index, [&](const BarlineEntry& line) { return line.Width() > widestThin; });
        for (int i = system.first; i < system.end; ++i)
            barlines[i][index].kind = 2 * wide > system.Count() ? StrokeKind::Thick : StrokeKind::Thin;
    }
}

std::vector<TypedBarline> TypeSystemBarlines(const StaffTable& table, const PageScale& scale, BarlineTable& barlines)
{
    std::vector<TypedBarline> typed;
    for (const StaffRange& system : table.Systems())
        SystemTyping(table, system, scale, barlines).Run(typed);
    return typed;
}

} // namespace vx
