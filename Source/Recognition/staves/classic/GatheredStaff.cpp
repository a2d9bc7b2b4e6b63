#include "Recognition/staves/classic/GatheredStaff.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace vx {

namespace {

constexpr int LinesOfStaff = 5;
constexpr int LinesWithSpares = 7; // one more on each side, in case a beam or ledger lines were taken for a line
constexpr int MostRounds = 5;      // of each way to find an end
constexpr int MostTracingSteps = 9;
constexpr size_t MostPoints = 18;
// By how much a continuation may turn away from its line, in 1024ths. A short one may be the start of a beam or a slur.
constexpr int SharpestShortTurn = 15;
constexpr int SharpestLongTurn = 63;

// In spacings of the lines
constexpr int RoomBesideEnd = 4; // on each side: what is looked at around an end is more than a clef is wide
constexpr int RoomAroundStaff = 2;
constexpr int CutAtWrongEnd = 16; // more than the name of an instrument is long

} // namespace

GatheredStaff::GatheredStaff(const CRunLengthImage& image, const std::deque<LineCandidate>& found, int spacing)
    : image(image), dpi(image.Scale().dpi), unit(image.Scale().unit), sixth(image.Scale().sixth), spacing(spacing)
{
    for (const LineCandidate& candidate : found) {
        Line& line = lines.emplace_back();
        line.gathered = {candidate.left, CPoint(candidate.span.first, candidate.bestRow),
                         CPoint(candidate.span.end, candidate.bestRow), candidate.right};
        line.points.assign(line.gathered.begin(), line.gathered.end());
    }
}

void GatheredStaff::Refine()
{
    TrimAndExtendLines(true);
    TraceStaffLines(Left);
    TraceStaffLines(Right);
    TrimAndExtendLines(false);
    const Reach left = ReachStaveEnds(false, Left);
    TraceStaffLines(Left);
    const Reach right = ReachStaveEnds(false, Right);
    TraceStaffLines(Right);
    SettleEnd(Left, left);
    SettleEnd(Right, right);
}

void GatheredStaff::SettleEnd(Side side, Reach reached)
{
    for (const bool improve : {false, true}) {
        for (int round = 0; round < MostRounds && reached == Reach::Moved; ++round) {
            const int before = EndsOf(side).main.x;
            if (!improve)
                TraceStaffLines(side);
            reached = ReachStaveEnds(improve, side);
            EndStatistics(side);
            if (EndsOf(side).main.x == before)
                break;
        }
        reached = Reach::Moved;
    }
}

// The lines

int GatheredStaff::Line::RowAt(int x) const
{
    const auto next = std::find_if(points.begin(), points.end(), [=](CPoint point) { return point.x >= x; });
    if (next == points.begin() || next == points.end())
        return (next == points.begin() ? points.front() : points.back()).y;
    const CPoint before = next[-1];
    return before.y + (x - before.x) * (next->y - before.y) / (next->x - before.x);
}

void GatheredStaff::Line::CutBack(Side side)
{
    while (side == Left && points.size() > 2 && points[1].x < gathered[1].x)
        points.pop_front();
    while (side == Right && points.size() > 2 && points.end()[-2].x > gathered[2].x)
        points.pop_back();
}

/// Where the new end lies in another row, what has been traced since the line was gathered has led to another one.
void GatheredStaff::Line::MoveEnd(Side side, CPoint end, int spacing)
{
    if (std::abs(end.y - End(side).y) > (spacing - 1) / 2)
        CutBack(side);
    while (points.size() > 2 && ((side == Left ? points[1] : points.end()[-2]).x - end.x) * side >= 0)
        side == Left ? points.pop_front() : points.pop_back();
    End(side) = end;
}

void GatheredStaff::EndStatistics(Side side)
{
    const int tolerance = (unit + 1) / 2 + 1;
    Ends& ends = EndsOf(side);
    ends.main = ends.second = {side == Left ? LargestPageSide : 0, 0, 0};
    for (int index = 0; index < LineCount(); ++index) {
        const End end{lines[index].End(side).x, 1, index};
        if (ends.main.count > 0 && std::abs(end.x - ends.main.x) < tolerance) {
            ++ends.main.count;
        }
        else if (ends.second.count > 0 && std::abs(end.x - ends.second.x) < tolerance) {
            ++ends.second.count;
        }
        else if (ends.main.count == 0 || (end.x - ends.main.x) * side > 0) {
            ends.second = ends.main;
            ends.main = end;
        }
        else if ((end.x - ends.second.x) * side > 0) {
            ends.second = end;
        }
    }
}

void GatheredStaff::TrimAndExtendLines(bool extend)
{
    while (LineCount() > LinesOfStaff)
        InkOf(lines.front()) < InkOf(lines.back()) ? lines.pop_front() : lines.pop_back();
    for (bool grows = extend; grows && LineCount() < LinesWithSpares;) {
        const bool hasRoomAbove = lines.front().gathered[1].y > spacing + unit;
        const bool hasRoomBelow = lines.back().gathered[1].y + spacing < image.Height() - unit;
        if (hasRoomAbove)
            lines.push_front(Extrapolated(lines.front(), -spacing));
        if (hasRoomBelow)
            lines.push_back(Extrapolated(lines.back(), spacing));
        grows = hasRoomAbove || hasRoomBelow;
    }
    EndStatistics(Left);
    EndStatistics(Right);
}

/// The columns in which a line is printed. A row of ledger lines can reach farther than a faint staff line, but most of
/// it is paper.
int GatheredStaff::InkOf(const Line& line) const
{
    int columns = 0;
    for (int x = line.points.front().x; x < line.points.back().x; ++x) {
        const int row = line.RowAt(x);
        columns += image.ColumnBlackCount(x, row - 1, row + 2) > 0;
    }
    return columns;
}

/// A short piece beside a line. Tracing makes it long if there really is a line.
GatheredStaff::Line GatheredStaff::Extrapolated(const Line& source, int shift) const
{
    const int middle = image.Width() / 2, y = source.gathered[1].y + shift;
    Line line;
    line.gathered = {CPoint(middle - 2 * spacing, y), CPoint(middle - spacing, y), CPoint(middle + spacing, y),
                     CPoint(middle + 2 * spacing, y)};
    line.points.assign(line.gathered.begin(), line.gathered.end());
    return line;
}

void GatheredStaff::TraceStaffLines(Side side)
{
    for (Line& line : lines)
        for (int step = 0; step < MostTracingSteps; ++step) {
            const std::optional<CPoint> next = FindContinuation(line, side);
            if (!next)
                break;
            if (std::abs(next->x - line.End(side).x) <= sixth || line.points.size() >= MostPoints)
                line.End(side) = *next;
            else
                side == Left ? line.points.push_front(*next) : line.points.push_back(*next);
        }
    EndStatistics(side);
}

/// A slanted line is a stair of runs. It is climbed upwards and downwards, and the way that leads farther is taken.
std::optional<CPoint> GatheredStaff::FindContinuation(const Line& line, Side side) const
{
    const CPoint end = side == Left ? line.points.front() : line.points.back();
    const int slope = SlopeBetween(line.points.front(), line.points.back());
    const int highestStair = dpi / 32 - dpi / 128; // a third of a usual spacing: beyond half of it is the next line
    const int mostBeside = unit / 2;               // The end may lie just above or below the ink of its line.
    CPoint farthest = end;
    for (const int rowStep : {-1, +1}) {
        int x = end.x;
        for (int rows = 0; rows <= highestStair; ++rows) {
            const int y = end.y + rows * rowStep;
            const Run run = BridgedRunAt(image, side == Left ? x - 1 : x, y);
            if (!run.black && rows > mostBeside)
                break;
            if (!run.black)
                continue;
            x = side == Left ? run.start : run.end;
            const int reach = (x - end.x) * side, turn = std::abs(SlopeBetween(end, {x, y}) - slope);
            if ((x - farthest.x) * side > 0 && turn < (reach > 2 * sixth ? SharpestLongTurn : SharpestShortTurn))
                farthest = {x, y};
        }
    }
    return farthest != end ? std::optional(farthest) : std::nullopt;
}

// The ends

/// Brings all lines to the end of the outermost one, if they can be seen there.
GatheredStaff::Reach GatheredStaff::ReachStaveEnds(bool improve, Side side)
{
    const int mainLine = EndsOf(side).main.line;
    const CPoint end = lines[mainLine].End(side);
    Rect16 window = AroundEnd(side, RoomAroundStaff * spacing);
    const std::optional<int> gap = improve ? ImproveEnds(window, side) : std::nullopt;
    if (!improve) // mostly inside the staff
        window = window.Moved({-RoomBesideEnd / 2 * spacing * side, 0});
    window = image.Clipped(window);

    const std::vector<Sighting> seen = FindLinesAtEnd(window, mainLine, end.y);
    int seenCount = 0, shortest = window.Width(), sum = 0;
    for (const Sighting& line : seen)
        if (line.peak > 0) {
            ++seenCount;
            shortest = std::min(shortest, line.peak);
            sum += line.peak;
        }
    const int inkOfTwoLines = unit + unit / 2;
    if (improve && image.Columns(window).min > inkOfTwoLines) // The staff goes on through the whole window.
        shortest = window.Width();
    if (improve && side == Left && seenCount < LinesOfStaff && !gap) {
        CutBackLeftEnd();
        return Reach::Moved;
    }
    const int halfWindow = (std::min(2 * RoomBesideEnd * spacing, window.Width()) + 1) / 2;
    const int mayBeHidden = side == Left ? 2 : 0; // by the brace, the clef and the signature
    const bool isAtEdgeOfPage = side == Left ? window.left <= unit : window.right + unit >= image.Width();
    if (sum / LineCount() < halfWindow || (!improve && isAtEdgeOfPage) || seenCount < LineCount() - mayBeHidden)
        return Reach::Final;

    // The lengths of the lines in the window are a second opinion on where they end.
    const int byLengths = side == Left ? window.right - shortest : window.left + shortest;
    int x = gap.value_or(end.x);
    const bool agree = std::abs(x - byLengths) <= unit;
    if (!agree && !gap)
        x = side == Left ? std::min(x, byLengths) : std::max(x, byLengths);
    for (int index = 0; index < LineCount(); ++index)
        lines[index].MoveEnd(side, {x, seen[index].peak > 0 ? seen[index].row : lines[index].End(side).y}, spacing);
    return gap ? Reach::Final : Reach::Moved;
}

/// The rows of the staff with some more above and below them, in the columns around its main end.
Rect16 GatheredStaff::AroundEnd(Side side, int rim)
{
    const int mainLine = EndsOf(side).main.line, beside = RoomBesideEnd * spacing;
    const CPoint end = lines[mainLine].End(side);
    const int top = end.y - spacing * mainLine, bottom = top + spacing * (LineCount() - 1);
    return {end.x - beside, top - rim, end.x + beside, bottom + rim};
}

/// Looks for the first empty column, outwards from a little inside the staff. The window gets the rows of the staff,
/// and moves so that it is mostly inside of this column.
std::optional<int> GatheredStaff::ImproveEnds(Rect16& window, Side side)
{
    const int inkOfLine = unit;
    window = AroundEnd(side, spacing / 4); // Signs above and below the staff would fill the gap.
    const Profile columns = image.Columns(window);
    window.top -= spacing;
    window.bottom += spacing;
    if (columns.min >= inkOfLine)
        return std::nullopt;

    const int endX = window.Center().x;
    int x = side == Left ? endX + spacing - 1 : endX - spacing;
    while (columns[x - window.left] >= std::max(inkOfLine, 2)) // Single pixels are dirt.
        x += side;
    if (side == Left)
        ++x;
    const int outside = RoomBesideEnd / 2 * spacing, width = 2 * RoomBesideEnd * spacing;
    window.left = side == Left ? x - outside : x + outside - width;
    window.right = window.left + width;
    return x;
}

/// From the main line outwards, each where its neighbour lets it be expected.
std::vector<GatheredStaff::Sighting> GatheredStaff::FindLinesAtEnd(const Rect16& window, int mainLine,
                                                                   int mainRow) const
{
    const Profile rows = image.Rows(window);
    std::vector<Sighting> seen(lines.size());
    for (const int direction : {-1, +1}) {
        int expected = mainRow;
        for (int index = mainLine; index >= 0 && index < LineCount(); index += direction) {
            seen[index] = FindLineInProfile(rows, expected - window.top);
            seen[index].row += window.top;
            expected = (seen[index].peak > 0 ? seen[index].row : expected) + direction * spacing;
        }
    }
    return seen;
}

/// The dark rows that are nearest to a row. What counts as dark is lowered step by step until there are some.
GatheredStaff::Sighting GatheredStaff::FindLineInProfile(const Profile& rows, int start) const
{
    // A line has nearly as much ink as the darkest row, as its end may be frayed, and half a spacing more than the
    // average one. A brace or a barline in the window darkens all rows.
    const int frayed = unit < 3 ? 4 : 2 * unit, step = std::max(spacing / 2, 1);
    const int lightest = rows.mean - rows.min / 4 + spacing / 2;
    for (int level = rows.max - frayed; level > lightest; level -= step)
        for (int distance = 0; distance < spacing / 2; ++distance)
            for (const int row : {start + distance, start - distance})
                if (rows[row] > level) {
                    const Span line = rows.Widened({row, row + 1}, level + 1);
                    if (line.Length() > spacing)
                        return {}; // a black area
                    return {(line.first + line.end) / 2, rows.Max(line)};
                }
    return {};
}

/// A line has been followed into the name of the instrument, or the shadow of the binding.
void GatheredStaff::CutBackLeftEnd()
{
    Line& line = lines[leftEnds.main.line];
    const int cut = CutAtWrongEnd * spacing, length = line.points[1].x - line.points[0].x;
    if (length > cut + spacing)
        line.points.front() = {line.points[0].x + cut, line.RowAt(line.points[0].x + cut)};
    else if (length > cut && line.points.size() > 2)
        line.points.pop_front();
}

// The result

std::optional<StaffRecord> GatheredStaff::MakeRecord() const
{
    StaffRecord record;
    record.space = spacing;
    record.xStart = leftEnds.MostAgreed();
    record.xEnd = rightEnds.MostAgreed();
    const int width = record.xEnd - record.xStart;
    if (width < image.Width() / 8 || LineCount() < LinesOfStaff)
        return std::nullopt;

    // The more its lines bend, the more segments; they crowd towards the ends, where a page of a book curls.
    size_t mostPoints = 0;
    for (const Line& line : lines)
        mostPoints = std::max(mostPoints, line.points.size());
    const int perSide = std::clamp(int(mostPoints) / 2, 1, EvenStaffSegments / 2);
    record.segmentCount = 2 * perSide + 1;
    for (int index = 0; index < record.segmentCount; ++index) {
        const int fromEnd = std::min(index, 2 * perSide - index);
        const int distance = fromEnd == 0 ? 0 : width >> (perSide - fromEnd + 1);
        StaffSegment& segment = record.segments[index];
        segment.x = index <= perSide ? record.xStart + distance : record.xEnd - distance;
        segment.lineCount = LineCount();
        segment.spacing = spacing;
        for (int line = 0; line < LineCount(); ++line) {
            segment.lineY[line] = lines[line].RowAt(segment.x);
            if (line > 0 && segment.lineY[line] - segment.lineY[line - 1] < std::min((spacing + 1) / 2, 2 * unit))
                return std::nullopt;
        }
    }
    return IsBlackArea(record) ? std::nullopt : std::optional(record);
}

bool GatheredStaff::IsBlackArea(const StaffRecord& record) const
{
    constexpr int LeastBlackPerMille = 900;
    int blackPlaces = 0;
    for (int index = 1; index < record.segmentCount; ++index) {
        const StaffSegment &left = record.segments[index - 1], &right = record.segments[index];
        const Rect16 area = image.Clipped({left.x, left.Top(), right.x, right.Bottom()});
        blackPlaces += image.BlackPerMille(RectToXYWH(area)) > LeastBlackPerMille;
    }
    return blackPlaces >= std::max(record.segmentCount - 4, 1);
}

} // namespace vx
