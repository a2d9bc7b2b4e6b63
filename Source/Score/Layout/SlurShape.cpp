/*
 * Fits a cubic curve over obstacles by turning each into a linear condition on the heights of the
 * curve's points, then raising the bend and, where that meets a limit, the ends. The x of the
 * control points is fixed first, so that the weights at an obstacle stay constant while heights
 * are sought. ShapeSlur and ShapeHalfSlur repeat this when the result meets a sign;
 * ClearsObstacles and CrossesSign test given points with the same weights. While shaping, heights
 * change sign for a slur below, so that larger means further outwards.
 */
#include "Score/Layout/SlurShape.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vx {

namespace {

constexpr double Step = HeightOfStep;
constexpr double FirstHead = 0.03; // of the length; nearer to its ends nothing lies under a slur
constexpr double PriceOfLift = 2;  // as many steps of bend
constexpr double OpenEnd = 0.6;    // of the bend: where a half runs out, outwards from its other end

/// The longer a slur is, the higher it may arch before its ends leave their notes.
double StrongestBend(double length, int32_t staffSpace)
{
    // Grows from 5 steps to 9 at 8 spaces, stays there up to 16, then gains a step for every 4
    // spaces until 56 give 19. It is never less than UsualSlurBend, so this limit cannot flatten
    // the bend that a shape starts with.
    const double spaces = length / staffSpace;
    return Step * (std::min(5 + spaces / 2, 9.0) + std::clamp(spaces - 16, 0.0, 40.0) / 4);
}

/// How much each of the four points counts at one place of the curve.
struct Weights
{
    double start;
    double first;
    double second;
    double end;
};

/// The control points lie so far inwards from the ends.
Weights WeightsAt(double x, double length, double firstX, double secondX)
{
    // The x of the curve as a polynomial in t; secondX counts backwards from the end. For length
    // 100 and both at 25 it is 75t + 75t^2 - 50t^3, which gives 50 at t = 0.5.
    const double linear = 3 * firstX;
    const double quadratic = 3 * (length - secondX) - 2 * linear;
    const double cubic = length - linear - quadratic;
    double before = 0;
    double behind = 1;
    double t = 0;
    // Halving finds the t for this x to within 1/4096. That needs an x that grows with t, so
    // callers keep each control point from passing the middle.
    for (int halving = 0; halving < 12; ++halving) {
        t = (before + behind) / 2;
        (((cubic * t + quadratic) * t + linear) * t < x ? before : behind) = t;
    }
    const double rest = 1 - t;
    return {rest * rest * rest, 3 * rest * rest * t, 3 * rest * t * t, t * t * t};
}

struct Constraint
{
    Weights weights;
    double height; ///< outwards
};

std::vector<Constraint> MakeConstraints(double length, double firstX, double secondX, int outwards,
                                        const std::vector<SlurObstacle>& obstacles)
{
    std::vector<Constraint> constraints;
    for (const SlurObstacle& obstacle : obstacles) {
        // Near an end the control points weigh almost nothing, and a small lack of height would
        // demand an enormous bend. In a slur of 1000, an obstacle at 10 therefore counts as if at
        // 30.
        const double x = std::clamp(obstacle.x, FirstHead * length, (1 - FirstHead) * length);
        constraints.push_back({WeightsAt(x, length, firstX, secondX), outwards * obstacle.height});
    }
    return constraints;
}

/// Shapes a curve anew until no sign is left that it runs through: those that it met became obstacles.
template <class Shape, class Crosses>
auto ShapePastSigns(bool below, std::vector<SlurObstacle> obstacles, std::vector<SlurSign> signs, const Shape& shape,
                    const Crosses& crosses)
{
    // This ends because each round returns or drops at least one sign. A dropped sign is not
    // tested again: its two outer corners stay in the list as obstacles, and the shape starts over
    // with them.
    for (;;) {
        const auto points = shape(obstacles);
        const auto crossed =
            std::partition(signs.begin(), signs.end(), [&](const SlurSign& sign) { return !crosses(points, sign); });
        if (crossed == signs.end())
            return points;
        for (auto sign = crossed; sign != signs.end(); ++sign) {
            for (const double x : {sign->left, sign->right})
                obstacles.push_back({x, below ? sign->bottom : sign->top});
        }
        signs.erase(crossed, signs.end());
    }
}

std::array<CPoint, 4> ShapeOverObstacles(double length, int32_t staffSpace, bool below, int32_t start, int32_t end,
                                         const std::vector<SlurObstacle>& obstacles)
{
    constexpr int Rounds = 12;
    const int outwards = below ? -1 : 1;
    const double controlX = length / 4;
    const std::vector<Constraint> constraints = MakeConstraints(length, controlX, controlX, outwards, obstacles);

    double startHeight = outwards * start;
    double endHeight = outwards * end;
    // The end that lies further inside bends more, or a steep slur would have a hollow.
    const double rise = endHeight - startHeight;
    // If the end lies 40 further out than the start, the first bend gets 20 more and the second
    // nothing. The limits grow alike, so a steep slur keeps as much room to bend as a level one.
    double firstBend = UsualSlurBend(length, staffSpace) + std::max(rise, 0.0) / 2;
    double secondBend = UsualSlurBend(length, staffSpace) + std::max(-rise, 0.0) / 2;
    const double strongest = StrongestBend(length, staffSpace);
    const double strongestFirst = strongest + std::max(rise, 0.0) / 2;
    const double strongestSecond = strongest + std::max(-rise, 0.0) / 2;
    // Negative where the curve passes with room to spare. A control point's height counts from its
    // own end, so the end's height carries the weight of both.
    const auto lackingAt = [&](const Constraint& constraint) {
        const Weights& w = constraint.weights;
        return constraint.height - (w.start + w.first) * startHeight - (w.second + w.end) * endHeight -
               w.first * firstBend - w.second * secondBend;
    };
    // Each obstacle in turn pushes at the points by which it is moved most; a few rounds satisfy them all.
    for (int round = 0; round < Rounds; ++round) {
        for (const Constraint& constraint : constraints) {
            const Weights& w = constraint.weights;
            // Sharing the push by weight closes the gap exactly, unless a limit cuts it. In the
            // middle both weights are 0.375: if 9 is lacking, the push is 9 / 0.28125 = 32, each
            // bend grows by 12, and the curve rises by 2 * 0.375 * 12 = 9.
            const double push = lackingAt(constraint) / (w.first * w.first + w.second * w.second);
            if (push > 0) {
                firstBend = std::min(firstBend + push * w.first, strongestFirst);
                secondBend = std::min(secondBend + push * w.second, strongestSecond);
            }
        }
    }
    // What the limited bends could not clear moves the ends, and their control points with them.
    // This has to come second, or ends would leave their notes where more bend suffices.
    for (int round = 0; round < Rounds; ++round) {
        for (const Constraint& constraint : constraints) {
            const double atStart = constraint.weights.start + constraint.weights.first;
            const double atEnd = constraint.weights.second + constraint.weights.end;
            const double push = lackingAt(constraint) / (atStart * atStart + atEnd * atEnd);
            if (push > 0) {
                startHeight += push * atStart;
                endHeight += push * atEnd;
            }
        }
    }
    const auto height = [&](double outwardHeight) {
        return outwards * static_cast<int32_t>(std::lround(outwardHeight));
    };
    const auto x = static_cast<int32_t>(controlX);
    return {CPoint(0, height(startHeight)), CPoint(x, height(firstBend)), CPoint(x, height(secondBend)),
            CPoint(0, height(endHeight))};
}

SlurEnd ShapeHalfOverObstacles(double length, int32_t staffSpace, bool below, int32_t height,
                               const std::vector<SlurObstacle>& obstacles)
{
    const int outwards = below ? -1 : 1;
    const double controlX = length / 4;
    const std::vector<Constraint> constraints = MakeConstraints(length, controlX, controlX, outwards, obstacles);
    // HalfOfSlur puts both control points at the full bend and the open end at 0.6 of it, so the
    // curve stands above its end by the bend times this share.
    const auto shareOfBend = [](const Weights& w) { return w.first + w.second + OpenEnd * w.end; };
    double endHeight = outwards * height;
    const auto findBend = [&](double end) {
        double bend = UsualSlurBend(length, staffSpace);
        for (const Constraint& constraint : constraints)
            bend = std::max(bend, (constraint.height - end) / shareOfBend(constraint.weights));
        return bend;
    };
    // What rises right behind the first note would bend all of the slur far up: rather its end leaves that note a
    // little.
    double bend = findBend(endHeight);
    double price = bend;
    // If a lift of 3 steps brings a bend of 20 down to 10, the price falls from 20 to 10 + 2 * 3 =
    // 16. The search then stops at a lift of 8 at the latest, which alone would cost as much.
    for (double lift = Step / 2; lift < price / PriceOfLift; lift += Step / 2) {
        const double flatter = findBend(outwards * height + lift);
        if (flatter + PriceOfLift * lift < price) {
            price = flatter + PriceOfLift * lift;
            endHeight = outwards * height + lift;
            bend = flatter;
        }
    }
    // What stands so far beyond its note is on another staff: rather than leave the note, the slur bends all the way.
    constexpr double AnotherStaff = 10 * Step;
    const double strongest = StrongestBend(length, staffSpace);
    // With a limit of 9 steps, a bend of 15 is cut to 9 and the loop below moves the end out for
    // the rest, while a bend of 25 stays.
    if (bend < strongest + AnotherStaff)
        bend = std::min(bend, strongest);
    for (const Constraint& constraint : constraints)
        endHeight = std::max(endHeight, constraint.height - bend * shareOfBend(constraint.weights));
    return {CPoint(0, outwards * static_cast<int32_t>(std::lround(endHeight))),
            CPoint(static_cast<int32_t>(controlX), outwards * static_cast<int32_t>(std::lround(bend)))};
}

} // namespace

double UsualSlurBend(double length, int32_t staffSpace)
{
    return std::clamp(Step + 0.15 * Step * length / staffSpace, 1.25 * Step, 5 * Step);
}

std::array<CPoint, 4> ShapeSlur(double length, int32_t staffSpace, bool below, int32_t start, int32_t end,
                                const std::vector<SlurObstacle>& obstacles, const std::vector<SlurSign>& signs)
{
    return ShapePastSigns(
        below, obstacles, signs,
        [&](const std::vector<SlurObstacle>& all) {
            return ShapeOverObstacles(length, staffSpace, below, start, end, all);
        },
        [&](const std::array<CPoint, 4>& points, const SlurSign& sign) { return CrossesSign(points, length, sign); });
}

std::array<CPoint, 4> HalfOfSlur(const std::array<CPoint, 4>& points, bool first, double length)
{
    const CPoint end(0, points[first ? 0 : 3].y);
    const CPoint bend = points[first ? 1 : 2];
    // A half can be much shorter than the slur that its control point was made for, and the two
    // control points could pass each other. In a half of 300, one at 250 moves to 100.
    const auto x = std::min(bend.x, static_cast<int32_t>(length / 3));
    const auto rise = static_cast<int32_t>(bend.y * OpenEnd);
    const CPoint openEnd(0, end.y + rise);
    const CPoint control(x, bend.y);
    // Its y counts from the open end; less the rise, it is level with the other control point.
    // With the end at 10 and a bend of 20, the open end lies at 22 and both control points at 30.
    const CPoint openControl(x, bend.y - rise);
    return first ? std::array<CPoint, 4>{end, control, openControl, openEnd}
                 : std::array<CPoint, 4>{openEnd, openControl, control, end};
}

SlurEnd ShapeHalfSlur(double length, int32_t staffSpace, bool below, int32_t height,
                      const std::vector<SlurObstacle>& obstacles, const std::vector<SlurSign>& signs)
{
    return ShapePastSigns(
        below, obstacles, signs,
        [&](const std::vector<SlurObstacle>& all) {
            return ShapeHalfOverObstacles(length, staffSpace, below, height, all);
        },
        [&](const SlurEnd& end, const SlurSign& sign) {
            // The test needs the whole arc of the half. HalfOfSlur reads just the first two points
            // here, so the others may stay empty.
            return CrossesSign(HalfOfSlur({end.end, end.control, {}, {}}, true, length), length, sign);
        });
}

double SlurHeightAt(const std::array<CPoint, 4>& points, double length, double x)
{
    // A control point beyond the middle counts as if it were there, which keeps x growing along
    // the curve as WeightsAt needs.
    const double half = length / 2;
    const Weights w = WeightsAt(x, length, std::min<double>(points[1].x, half), std::min<double>(points[2].x, half));
    return (w.start + w.first) * points[0].y + w.first * points[1].y + (w.second + w.end) * points[3].y +
           w.second * points[2].y;
}

bool ClearsObstacles(const std::array<CPoint, 4>& points, double length, bool below,
                     const std::vector<SlurObstacle>& obstacles)
{
    const int outwards = below ? -1 : 1;
    const double half = length / 2;
    const std::vector<Constraint> constraints = MakeConstraints(
        length, std::min<double>(points[1].x, half), std::min<double>(points[2].x, half), outwards, obstacles);
    return std::all_of(constraints.begin(), constraints.end(), [&](const Constraint& constraint) {
        const Weights& w = constraint.weights;
        const double reached = (w.start + w.first) * points[0].y + w.first * points[1].y +
                               (w.second + w.end) * points[3].y + w.second * points[2].y;
        return outwards * reached >= constraint.height;
    });
}

bool CrossesSign(const std::array<CPoint, 4>& points, double length, const SlurSign& sign)
{
    constexpr int Parts = 4;
    // A sign wholly beside the slur leaves no width between left and right: no sample is taken,
    // and the result is false.
    const double left = std::max(sign.left, 0.0);
    const double right = std::min(sign.right, length);
    double lowest = std::numeric_limits<double>::max();
    double highest = std::numeric_limits<double>::lowest();
    for (int part = 0; left < right && part <= Parts; ++part) {
        const double height = SlurHeightAt(points, length, left + (right - left) * part / Parts);
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
    }
    // The curve misses the sign if all five samples lie at or above its top, or all at or below
    // its bottom. A steep one that leaps from under it to over it between two samples still counts
    // as crossing.
    return lowest < sign.top && highest > sign.bottom;
}

} // namespace vx
