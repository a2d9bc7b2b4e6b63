#include "Recognition/marks/MeasureRepeatDetector.h"

namespace vx {

namespace {

constexpr double LeastRepeatScore = 0.62, SureRepeatScore = 0.81;
constexpr double MostOverhang = 0.15; // of two spaces, beyond the second and the fourth line
constexpr double LeastRise = 0.12;    // by its width, from the ink at its bottom to that at its top

} // namespace

/// The black runs of a row within the box.
struct CMeasureRepeatDetector::Row
{
    int count = 0;
    Run first, last;
};

/// Scores the rows of one space from the top down: a staff line, then stroke and dot, then the next line.
class CMeasureRepeatDetector::Half
{
public:
    Half(const CRect& box, int space, bool dotIsLeft)
        : box(box), leastDotSteps(std::max(2, space / 7)), leastDotRows(std::max(3, space / 5)), dotIsLeft(dotIsLeft)
    {}

    void Add(const Row& row)
    {
        const bool touchesLeft = row.count == 1 && row.first.start <= box.left,
                   touchesRight = row.count == 1 && row.first.end >= box.right, isLine = touchesLeft && touchesRight;
        const Run &newStroke = dotIsLeft ? row.last : row.first, &newDot = dotIsLeft ? row.first : row.last;
        if (phase == Phase::Line) {
            sum += isLine ? 1 : touchesLeft || touchesRight || row.count >= 2 ? 0.25 : 0;
            return;
        }
        if (phase == Phase::Start) {
            sum += row.count == 0 ? 0 : row.count <= 2 ? 1 : 0.25;
            phase = row.count > 2 || isLine ? Phase::Start : Phase::Pattern;
        }
        else {
            const double moves = row.count == 0 ? 0 : StrokeScore(newStroke);
            sum += hadDot ? (moves + ScoreStep(row.count, newDot)) / 2 : moves;
            phase = isLine && dotRows > 0 ? Phase::Line : Phase::Pattern;
        }
        hadDot = row.count >= 2;
        dotRows += hadDot;
        stroke = row.count > 0 ? newStroke : stroke;
        dot = hadDot ? newDot : dot;
    }

    double Sum() const { return phase == Phase::Line && dotRows >= leastDotRows ? sum : sum / 2; }

private:
    enum class Phase
    {
        Start,
        Pattern,
        Line
    };

    static bool FollowsOn(const Run& run, const Run& before)
    {
        return before.start < run.Middle() && run.Middle() < before.end;
    }
    static double EdgeScore(int move, double ofNoMove) { return move > 0 ? 0.25 : move == 0 ? ofNoMove : 0; }

    /// It moves to the left.
    double StrokeScore(const Run& run) const
    {
        return 0.5 * FollowsOn(run, stroke) + EdgeScore(stroke.start - run.start, 0.125) +
               EdgeScore(stroke.end - run.end, 0.125);
    }

    /// A dot first widens, while the steps count up, and then narrows, while they count down from -1.
    double ScoreStep(int runs, const Run& run)
    {
        if (runs == 0)
            return steps <= -leastDotSteps;
        const int left = dot.start - run.start, right = run.end - dot.end; // outwards
        const bool narrows = std::min(left, right) < 0;
        if (steps >= leastDotSteps && narrows)
            steps = -1;
        const int sense = steps > 0 ? 1 : -1;
        const double ofNoMove = std::abs(steps) >= leastDotSteps ? 0.25 : 0.125;
        if (sense > 0 && narrows)
            steps = -1;
        else if (std::min(sense * left, sense * right) >= 0 && left + right != 0)
            steps += sense;
        return 0.25 * (runs == 2) + 0.25 * FollowsOn(run, dot) + EdgeScore(sense * left, ofNoMove) +
               EdgeScore(sense * right, ofNoMove);
    }

    const CRect box;
    const int leastDotSteps, leastDotRows;
    const bool dotIsLeft;
    Phase phase = Phase::Start;
    Run stroke, dot; // in the row before
    bool hadDot = false;
    int dotRows = 0, steps = 1;
    double sum = 0;
};

bool CMeasureRepeatDetector::Detect()
{
    if (lines.lineCount != 5)
        return false;
    const int overhang = int((lines.lineY[3] - lines.lineY[1]) * MostOverhang);
    if (box.top < lines.lineY[1] - overhang || box.bottom > lines.lineY[3] + overhang || !CheckFrame())
        return false;
    if (!Rises())
        return false;
    const double score = ScoreRows();
    doubtful = score < SureRepeatScore;
    return score >= LeastRepeatScore;
}

/// Fits the box to the sign, which fills the two middle spaces.
bool CMeasureRepeatDetector::CheckFrame()
{
    const int upper = lines.lineY[1], lower = lines.lineY[3], space = (lower - upper) / 2;
    const Profile rows = image.Rows({box.left, upper, box.right, lower});
    const int lineInk = int(box.Width() * 0.9);
    if (space <= 0 || rows.min >= lineInk)
        return false;
    box.top = upper + rows.Widened({0, 0}, lineInk).end;
    box.bottom = upper + rows.LastBelow(lineInk);
    box.left = EdgeOfInk(box.left, -1, 1);
    box.right = EdgeOfInk(box.right, +1, 0);
    return box.Width() > 0.75 * space && box.Height() > space && box.top < upper + space / 2 &&
           box.bottom > lower - space / 2;
}

/// The last column before half a space of columns that hold the same: the middle line alone.
int CMeasureRepeatDetector::EdgeOfInk(int edge, int direction, int tolerance) const
{
    const auto inkAt = [&](int x) { return image.BlackCount(CRect(x, box.top, x + 1, box.bottom)); };
    const int halfSpace = (lines.lineY[3] - lines.lineY[1]) / 4;
    for (int x = edge + direction, ink = inkAt(edge); std::abs(x - edge) <= halfSpace + 1; x += direction)
        if (std::abs(inkAt(x) - ink) > tolerance)
            edge = x - direction, ink = inkAt(x);
    return edge;
}

/// Runs and gaps of a pixel or two are noise.
CMeasureRepeatDetector::Row CMeasureRepeatDetector::BlackRunsOfRow(int y) const
{
    const int least = std::max(2, (lines.lineY[3] - lines.lineY[1]) / 20);
    Row row;
    image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
        if (row.count > 0 && run.start - row.last.end < least)
            row.last.end = run.end;
        else if (run.Length() >= least)
            row.last = run, ++row.count;
        if (row.count == 1)
            row.first = row.last;
    });
    return row;
}

/// At the top there is only the right end of its stroke, and the left one at the bottom. Two whole notes above each
/// other are there in the middle.
bool CMeasureRepeatDetector::Rises() const
{
    const auto middleOfInk = [&](int top, int bottom) {
        const Profile ink = image.Columns(image.Clipped({box.left, top, box.right, bottom}));
        double moment = 0;
        for (int x = 0; x < ink.Size(); ++x)
            moment += x * ink[x];
        return ink.total == 0 ? 0 : moment / ink.total;
    };
    const int rows = std::max(1, box.Height() / 8);
    return middleOfInk(box.top, box.top + rows) - middleOfInk(box.bottom - rows, box.bottom) >= LeastRise * box.Width();
}

double CMeasureRepeatDetector::ScoreRows() const
{
    const int height = lines.lineY[3] - lines.lineY[1];
    double sum = 0;
    for (const int line : {1, 2}) {
        Half half(box, height / 2, line == 1);
        for (int y = lines.lineY[line] + 1; y <= lines.lineY[line + 1]; ++y)
            half.Add(BlackRunsOfRow(y));
        sum += half.Sum();
    }
    return sum / height;
}

} // namespace vx
