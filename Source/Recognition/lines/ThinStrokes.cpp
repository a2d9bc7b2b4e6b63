#include "Recognition/lines/ThinStrokes.h"

#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cmath>

namespace vx {

namespace {

using Point = ThinStroke::Point;

// In spaces
constexpr double ThickestStroke = 0.42; // a beam is thicker
constexpr double CourseLength = 0.7;    // the last piece of a stroke, which tells where it goes on
constexpr double WidestBreak = 0.45;    // in the print
constexpr double WidestCover = 1.2;     // a stem or a barline
constexpr double LongestOnLine = 2;     // where a staff line holds all of it
constexpr double NarrowestStroke = 0.55;
constexpr double WidestTopInLine = 6; // of an arc
constexpr int ReachOfLines = 3;       // outside a staff; the next one is farther away
constexpr int StartsInSpace = 4;
constexpr int SmallRegion = 8;       // spaces; there each column may be a start
constexpr int ColumnsForLines = 100; // in which the lines of the staff are measured

constexpr double SteepestSlope = 2.5, FlattestArm = 0.04;

// Behind something that has hidden it
constexpr int ColumnsToConfirm = 3;
constexpr int HiddenForSeen = 3;     // columns for each that has to confirm it
constexpr double SharpestTurn = 0.6; // radians

/// A straight line through some of the points of a stroke.
struct Course
{
    double YAt(int column) const { return y + slope * (column - x); }

    double x = 0;
    double y = 0;
    double slope = 0;
};

/// Of the last ones before an index.
Course CourseOf(const std::vector<Point>& points, size_t end, size_t count)
{
    count = std::min(count, end);
    const auto first = points.begin() + (end - count), last = points.begin() + end;
    Course course;
    for (auto point = first; point != last; ++point)
        course.x += double(point->x) / count, course.y += point->y / count;
    double spread = 0, rise = 0;
    for (auto point = first; point != last; ++point)
        spread += std::pow(point->x - course.x, 2), rise += (point->x - course.x) * (point->y - course.y);
    course.slope = spread > 0 ? rise / spread : 0;
    return course;
}

/// The lines of a staff, with the edges that they have in print.
class PrintedLines
{
public:
    explicit PrintedLines(const StaffGauge& staff) : staff(staff), edges(staff.params.LineCount())
    {
        const StaffRecord& record = *staff.params.record;
        const int step = std::max(1, (record.xEnd - record.xStart) / ColumnsForLines);
        for (size_t i = 0; i < edges.size(); ++i) {
            std::vector<int> tops, bottoms;
            for (int x = record.xStart; x < record.xEnd; x += step) {
                const int row = staff.params.LinesAt(x).lineY[i];
                if (const Run run = staff.image.ColumnRunAt(x, row);
                    run.black && run.Length() <= ThickestStroke * staff.space)
                    tops.push_back(run.start - row), bottoms.push_back(run.end - 1 - row);
            }
            edges[i] = {MedianOf(tops), MedianOf(bottoms)};
        }
    }

    /// The row of the line that some rows of a column meet; -1 when they are clear of the lines.
    int LineIn(Interval rows, int x) const { return staff.TouchesStaffLine(rows, x); }

    /// The rows of that line.
    Interval EdgesOf(int line, int x) const
    {
        const StaffSegment lines = staff.params.LinesAt(x);
        const Interval own = edges[std::find(lines.lineY.begin(), lines.lineY.end(), line) - lines.lineY.begin()];
        return {line + own.first, line + own.last};
    }

    const StaffGauge staff;

private:
    static int MedianOf(std::vector<int>& values)
    {
        const auto middle = values.begin() + values.size() / 2;
        std::nth_element(values.begin(), middle, values.end());
        return values.empty() ? 0 : *middle;
    }

    std::vector<Interval> edges; ///< of each line, from the row where it should be
};

class StrokeFollower
{
public:
    StrokeFollower(const StaffGauge& staff, const CRect& region)
        : staff(staff), image(staff.image), region(region), visited(image.Width()),
          courseLength(std::max(4, int(CourseLength * staff.space))), ownLines(staff)
    {}

    std::vector<ThinStroke> FindAll()
    {
        std::vector<ThinStroke> strokes;
        const bool isSmall = region.Width() < SmallRegion * staff.space;
        for (int x = region.left; x < region.right; x += isSmall ? 1 : std::max(1, staff.space / StartsInSpace))
            image.ForEachBlackRunOfColumn(x, region.top, region.bottom, [&](const Run& run) {
                if (!IsFree(x, run, 1) || IsVisited(x, run))
                    return;
                staff.set.StopIfCancelled();
                if (ThinStroke stroke = FollowBothWays(x, run); stroke.Width() >= NarrowestStroke * staff.space)
                    strokes.push_back(std::move(stroke));
            });
        JoinOverLines(strokes);
        return strokes;
    }

private:
    enum class Column
    {
        Free,    ///< the stroke alone
        Joined,  ///< with a line, or with another thin stroke
        OnLine,  ///< a staff line, which may hold it
        Covered, ///< something thick
        Empty
    };

    /// The top of a flat arc may lie in a line of the staff, and leave two strokes that lead into it from the same
    /// side.
    void JoinOverLines(std::vector<ThinStroke>& strokes) const
    {
        for (size_t i = 0; i < strokes.size(); ++i)
            for (size_t k = 0; k < strokes.size(); ++k)
                if (i != k && AreArmsOfArc(strokes[i], strokes[k])) {
                    ThinStroke& left = strokes[i];
                    left.points.insert(left.points.end(), strokes[k].points.begin(), strokes[k].points.end());
                    left.covered += strokes[k].covered;
                    strokes.erase(strokes.begin() + k);
                    i -= k < i;
                    break;
                }
    }

    /// Whether the arc that goes on from one stroke and comes back in the other stays within one line between them.
    bool AreArmsOfArc(const ThinStroke& left, const ThinStroke& right) const
    {
        const Point from = left.points.back(), to = right.points.front();
        const int gap = to.x - from.x;
        if (gap <= 0 || gap > WidestTopInLine * staff.space || std::abs(from.y - to.y) > staff.line + 1)
            return false;
        const auto lineAt = [&](Point end) {
            const int y = int(std::lround(end.y)), reach = left.thickness / 2 + staff.line;
            return LinesNear(end.x, y).LineIn({y - reach, y + reach}, end.x);
        };
        const int line = lineAt(from);
        if (line < 0 || std::abs(lineAt(to) - line) > staff.line)
            return false;
        const size_t count = std::min<size_t>(right.points.size(), courseLength);
        const double slope = CourseOf(left.points, left.points.size(), courseLength).slope,
                     slopeBehind = CourseOf(right.points, count, count).slope;
        const double rise = gap * (slope - slopeBehind) / 8; // of the parabola that joins them
        return slope * slopeBehind < 0 && std::min(std::abs(slope), std::abs(slopeBehind)) >= FlattestArm &&
               std::abs(from.y + rise - line) <= left.thickness / 2. + staff.line && left.Bulge() * rise >= 0 &&
               right.Bulge() * rise >= 0;
    }

    /// A slur may lead through the lines of the next staff.
    const PrintedLines& LinesNear(int x, int y) const
    {
        const StaffSegment own = staff.params.LinesAt(x);
        const int reach = ReachOfLines * staff.space;
        if (y >= own.OuterTop() - reach && y <= own.OuterBottom() + reach)
            return ownLines;
        if (!otherLines) {
            otherLines.emplace();
            for (const int direction : {-1, 1})
                if (const std::optional<StaffGauge> other = staff.Neighbour(direction, region.Center().x))
                    otherLines->emplace_back(*other);
        }
        for (const PrintedLines& other : *otherLines)
            if (y >= other.staff.TopAt(x) - staff.space && y <= other.staff.BottomAt(x) + staff.space)
                return other;
        return ownLines;
    }

    static double MiddleOf(const Run& run) { return (run.start + run.end - 1) / 2.; }
    bool IsOnLine(int x, const Run& run) const
    {
        return LinesNear(x, run.start).LineIn({run.start, run.end - 1}, x) >= 0;
    }
    bool IsFree(int x, const Run& run, double slope) const
    {
        return run.black && run.Length() <= ThickestStroke * staff.space * std::hypot(1, slope) && !IsOnLine(x, run);
    }
    bool IsVisited(int x, const Run& run) const
    {
        return std::count(visited[x].begin(), visited[x].end(), run.start) > 0;
    }

    /// The black run of a column that is nearest to a row; a white one when there is none within the reach.
    Run RunNear(int x, double y, double reach) const
    {
        const Run run = image.ColumnRunAt(x, int(std::lround(y)));
        if (run.black || run.Length() == 0)
            return run;
        const double above = y - (run.start - 1), below = run.end - y;
        return std::min(above, below) > reach ? run : image.ColumnRunAt(x, above < below ? run.start - 1 : run.end);
    }

    ThinStroke FollowBothWays(int x, const Run& start)
    {
        ThinStroke stroke{{{x, MiddleOf(start)}}};
        lengths.assign(1, start.Length());

        // A few columns on both sides give it its first direction.
        for (const int dx : {-1, 1}) {
            Run run = start;
            for (int step = 1; step <= 2; ++step) {
                run = RunNear(x + step * dx, MiddleOf(run), run.Length() / 2. + 1);
                if (!IsFree(x + step * dx, run, 1) || std::abs(run.Length() - start.Length()) > 2)
                    return {{stroke.points.front()}};
                stroke.points.push_back({x + step * dx, MiddleOf(run)});
            }
        }
        std::sort(stroke.points.begin(), stroke.points.end(), [](Point a, Point b) { return a.x < b.x; });
        Follow(stroke, 1, start.Length());
        std::reverse(stroke.points.begin(), stroke.points.end());
        Follow(stroke, -1, start.Length());
        std::reverse(stroke.points.begin(), stroke.points.end());

        std::nth_element(lengths.begin(), lengths.begin() + lengths.size() / 2, lengths.end());
        stroke.thickness = lengths[lengths.size() / 2];
        Visit(stroke.points);
        return stroke;
    }

    /// Also in the columns that were passed over, so that none of them starts the same stroke again.
    void Visit(const std::vector<Point>& points)
    {
        for (size_t i = 1; i < points.size(); ++i) {
            const Point from = points[i - 1], to = points[i];
            for (int x = i == 1 ? from.x : from.x + 1; x <= to.x; ++x)
                visited[x].push_back(RunNear(x, from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x), 2).start);
        }
    }

    /// Appends the points up to the end of the stroke. The thickness is that of its last columns.
    void Follow(ThinStroke& stroke, int dx, double thickness)
    {
        std::vector<Point>& points = stroke.points;
        size_t confirmed = points.size();
        int empty = 0, covered = 0, onLine = 0;
        for (int x = points.back().x + dx; x >= 0 && x < image.Width(); x += dx) {
            const Course course = CourseOf(points, points.size(), courseLength);
            const int unseen = std::abs(x - points.back().x) - 1;
            const double bend = BendBeyond(points, course, x);
            const double straightened = unseen > 0 ? bend / 2 : 0; // where it is hidden, it may bend less
            const double tolerance =
                (1.2 + staff.space / 40. + unseen / 6.) * std::hypot(1, course.slope) + std::abs(straightened);
            double y = course.YAt(x) + bend - straightened;
            const Run run = RunNear(x, y, tolerance);
            const Column column = Classify(x, run, course.slope, thickness, tolerance, y);
            if (column == Column::Free || column == Column::Joined) {
                const bool goesOn = confirmed == points.size() && unseen == 0;
                points.push_back({x, y});
                if (column == Column::Free) {
                    thickness += (run.Length() - thickness) / 4;
                    lengths.push_back(int(run.Length() / std::hypot(1, course.slope) + 0.5));
                }
                if (!goesOn && TurnsBehind(points, confirmed))
                    break;
                if (goesOn || IsConfirmed(points, confirmed)) {
                    stroke.covered += empty + covered;
                    confirmed = points.size();
                    empty = covered = onLine = 0;
                }
            }
            else
                ++(column == Column::Empty ? empty : column == Column::Covered ? covered : onLine);
            if (empty > WidestBreak * staff.space || covered > WidestCover * staff.space ||
                onLine > LongestOnLine * staff.space || (empty > 1 && covered + onLine > 2 * empty + staff.line) ||
                std::abs(course.slope) > SteepestSlope)
                break;
        }
        points.resize(confirmed);
    }

    /// How far an arc leaves the straight course of its last piece at a column, if it bends on as before.
    double BendBeyond(const std::vector<Point>& points, const Course& course, int x) const
    {
        if (2 * points.size() < size_t(3 * courseLength))
            return 0;
        const Course before = CourseOf(points, points.size() - courseLength, courseLength);
        const double bend = (course.slope - before.slope) / (course.x - before.x), away = x - course.x;
        return bend * (away * away - courseLength * courseLength / 12.) / 2;
    }

    /// Whether that many columns, most of them in a row, have shown the stroke again behind the points that are
    /// certain.
    static bool IsSeenAgain(const std::vector<Point>& points, size_t certain, int columns)
    {
        return points.size() >= certain + columns &&
               std::abs(points.back().x - points[points.size() - columns].x) < columns + ColumnsToConfirm;
    }

    static bool IsConfirmed(const std::vector<Point>& points, size_t certain)
    {
        const int hidden = std::abs(points.back().x - points[certain - 1].x) - int(points.size() - certain);
        return IsSeenAgain(points, certain, std::max(ColumnsToConfirm, hidden / HiddenForSeen));
    }

    /// Whether what has come up behind the certain points runs another way than they do. Behind the head at which an
    /// arc has ended, that is the head's ledger line.
    bool TurnsBehind(const std::vector<Point>& points, size_t certain) const
    {
        if (!IsSeenAgain(points, certain, ColumnsToConfirm))
            return false;
        const Course before = CourseOf(points, certain, courseLength),
                     behind = CourseOf(points, points.size(), ColumnsToConfirm);
        return std::abs(std::atan(behind.slope) - std::atan(before.slope)) > SharpestTurn;
    }

    /// Moves the expected row to where the stroke is seen.
    Column Classify(int x, const Run& run, double slope, double thickness, double tolerance, double& y) const
    {
        if (!run.black)
            return Column::Empty;
        const PrintedLines& lines = LinesNear(x, run.start);
        const int line = lines.LineIn({run.start, run.end - 1}, x);
        const bool onLine = line >= 0;
        int above = 0, below = 0; // how far it stands out from the line
        if (onLine) {
            const Interval edges = lines.EdgesOf(line, x);
            above = edges.first - run.start, below = run.end - 1 - edges.last;
            if (above + below <= 1)
                return Column::OnLine;
        }
        if (!onLine && run.Length() <= thickness + 2 && IsFree(x, run, slope)) {
            if (std::abs(MiddleOf(run) - y) > tolerance)
                return Column::Empty;
            y = MiddleOf(run);
            return Column::Free;
        }
        if (run.Length() > 2 * thickness + staff.line + 1)
            return Column::Covered;

        // One of the two edges is its own. With a line of the staff it is the one that stands out farther, and where it
        // crosses the line both are.
        const double upper = run.start + (thickness - 1) / 2, lower = run.end - (thickness + 1) / 2;
        double nearer = std::abs(upper - y) < std::abs(lower - y) ? upper : lower;
        if (onLine && above != below) {
            const double crossing = std::clamp(std::min(above, below) / 2., 0., 1.);
            nearer = (above > below ? upper : lower) * (1 - crossing) + MiddleOf(run) * crossing;
        }
        if (std::abs(nearer - y) > tolerance)
            return Column::Covered;
        y = nearer;
        return Column::Joined;
    }

    const StaffGauge& staff;
    const CRunLengthImage& image;
    const CRect region;
    std::vector<std::vector<int>> visited; ///< for each column, the starts of the runs that a stroke has taken
    const int courseLength;
    PrintedLines ownLines;
    mutable std::optional<std::vector<PrintedLines>> otherLines; ///< of the staves above and below
    std::vector<int> lengths; ///< the thickness in each free column of the stroke that is being followed
};

} // namespace

ArcSegment ThinStroke::Chord() const
{
    const auto rounded = [](Point point) { return CPoint(point.x, int(std::lround(point.y))); };
    return {rounded(points.front()), rounded(points.back())};
}

double ThinStroke::Bulge() const
{
    const Point first = points.front(), last = points.back();
    const double slope = (last.y - first.y) / std::max(1, last.x - first.x);
    double bulge = 0;
    for (const Point& point : points)
        if (const double off = point.y - first.y - slope * (point.x - first.x); std::abs(off) > std::abs(bulge))
            bulge = off;
    return bulge / std::hypot(1, slope);
}

double ThinStroke::Dent() const
{
    const double side = Bulge() > 0 ? 1 : -1;
    const auto beyond = [side](Point point, Point from, Point to) {
        const double slope = (to.y - from.y) / (to.x - from.x);
        return side * (point.y - from.y - slope * (point.x - from.x)) / std::hypot(1, slope);
    };
    std::vector<size_t> hull;
    for (size_t i = 0; i < points.size(); ++i) {
        while (hull.size() >= 2 && beyond(points[hull.back()], points[hull[hull.size() - 2]], points[i]) <= 0)
            hull.pop_back();
        hull.push_back(i);
    }
    double dent = 0;
    for (size_t k = 1; k < hull.size(); ++k)
        for (size_t i = hull[k - 1] + 1; i < hull[k]; ++i)
            dent = std::max(dent, -beyond(points[i], points[hull[k - 1]], points[hull[k]]));
    return dent;
}

bool ThinStroke::Passes(CPoint point, int tolerance) const
{
    const auto next = std::lower_bound(points.begin(), points.end(), point.x, [](Point a, int x) { return a.x < x; });
    if (next == points.end() || point.x < points.front().x)
        return false;
    const Point before = next->x > point.x ? *(next - 1) : *next; // It may be hidden there.
    const double share = next->x > before.x ? double(point.x - before.x) / (next->x - before.x) : 0;
    return std::abs(before.y + share * (next->y - before.y) - point.y) <= tolerance;
}

std::vector<ThinStroke> FindThinStrokes(const StaffGauge& staff, const CRect& region)
{
    return StrokeFollower(staff, region).FindAll();
}

} // namespace vx
