/*
 * Builds filled outlines of music symbols and digits from polygons, with proportions drawn at
 * random. CutPunch chooses a cutter by glyph and WriteDigit follows a table of pen strokes; both
 * add contour after contour to a Punch, whose Finished works out the box and gives the shape away.
 * Overlapping pieces are not merged: they lie over each other and count as one black area because
 * they turn the same way. Bent takes another path and moves the points of an outline that exists
 * already. In the finished shapes y runs downwards, so a negative y is higher up.
 */
#include "Punches.h"

#include <cmath>

namespace vx::training {

namespace {

constexpr double Degree = 3.14159265358979 / 180;

/// A point of a stroke, and how thick the stroke is there.
struct Nib
{
    double x, y, width;
};

// Gathers the contours of one shape. Ovals, lines, curves and bars all end in Fill, which is where
// the direction of each contour is settled. Use one Punch for one shape, since Finished moves the
// outline out of it.
class Punch
{
public:
    void Fill(std::vector<Point> corners, bool isHole = false)
    {
        // Contours that turn the same way add up; one that turns the other way cuts a hole.
        double area = 0;
        // Twice the signed area by the shoelace formula. With y downwards the square (0,0), (1,0),
        // (1,1), (0,1) gives +2, so black parts are kept positive and holes negative, whichever
        // way round the caller listed the corners.
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const Point a = corners[i], b = corners[(i + 1) % corners.size()];
            area += a.x * b.y - b.x * a.y;
        }
        if ((area < 0) != isHole)
            std::reverse(corners.begin(), corners.end());
        const Outline part = Outline::Polygon(corners);
        shape.points.insert(shape.points.end(), part.points.begin(), part.points.end());
        shape.tags.insert(shape.tags.end(), part.tags.begin(), part.tags.end());
        // The new contour ends at the last point added so far, so this has to follow the insertion
        // of the points. The index is a short, which limits a shape to 32768 points.
        shape.contours.push_back(short(shape.points.size() - 1));
    }

    /// Its long axis rises to the right by so many degrees.
    void Oval(Point centre, double radiusX, double radiusY, double rise = 0, bool isHole = false)
    {
        std::vector<Point> corners;
        // Steps of 15 degrees make a polygon of 24 corners. The sine of the rise is subtracted
        // from y because y runs downwards: at angle 0 the corner lies to the right of the centre
        // and above it.
        for (int angle = 0; angle < 360; angle += 15) {
            const double x = radiusX * std::cos(angle * Degree), y = radiusY * std::sin(angle * Degree);
            corners.push_back({centre.x + x * std::cos(rise * Degree) + y * std::sin(rise * Degree),
                               centre.y - x * std::sin(rise * Degree) + y * std::cos(rise * Degree)});
        }
        Fill(corners, isHole);
    }

    void Line(Nib from, Nib to)
    {
        // The lower limit keeps a stroke between two equal points from dividing by zero; its
        // corners then coincide and add no area.
        const double length = std::max(std::hypot(to.x - from.x, to.y - from.y), 1e-9);
        // Half a unit at right angles to the stroke, so that multiplying by a width gives the
        // distance from the middle to either edge. For a stroke straight down it is (-0.5, 0), and
        // a width of 0.2 puts the edges 0.1 to each side. Each end has its own width, so strokes
        // may taper.
        const Point across{(from.y - to.y) / length / 2, (to.x - from.x) / length / 2};
        Fill({{from.x + across.x * from.width, from.y + across.y * from.width},
              {to.x + across.x * to.width, to.y + across.y * to.width},
              {to.x - across.x * to.width, to.y - across.y * to.width},
              {from.x - across.x * from.width, from.y - across.y * from.width}});
    }

    /// A smooth stroke through the nibs.
    void Curve(const std::vector<Nib>& nibs)
    {
        // A Catmull-Rom spline: each span between two nibs also looks at the nib before and the
        // one after, and passes exactly through its own two. Clamping the index repeats the first
        // and last nib where there is no neighbour. There must be at least one nib; a single one
        // draws nothing.
        constexpr int Steps = 5;
        const auto at = [&](int index) { return nibs[std::clamp(index, 0, int(nibs.size()) - 1)]; };
        Nib last = nibs.front();
        for (int index = 0; index + 1 < int(nibs.size()); ++index)
            for (int step = 1; step <= Steps; ++step) {
                const double t = double(step) / Steps;
                const auto between = [&](double Nib::*value) {
                    const double a = at(index - 1).*value, b = at(index).*value, c = at(index + 1).*value,
                                 d = at(index + 2).*value;
                    // At t = 0 this is b and at t = 1 it is c, so spans join without a gap. The
                    // width runs through the same formula as the place and swells as smoothly.
                    return b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2;
                };
                const Nib next{between(&Nib::x), between(&Nib::y), between(&Nib::width)};
                Line(last, next);
                // A disc at the start of every piece fills the notch on the outside of a bend. The
                // very end of the curve gets none, so a caller that wants it round has to add one.
                Oval({last.x, last.y}, last.width / 2, last.width / 2);
                last = next;
            }
    }

    /// With upright ends, like the bars of a sharp.
    void Bar(double left, double right, double y, double rise, double thickness)
    {
        // The left end is lowered and the right end lifted by half the rise. The thickness is
        // measured straight up and down, not across the slant, which is what keeps the ends
        // upright.
        Fill({{left, y + rise / 2 - thickness / 2},
              {right, y - rise / 2 - thickness / 2},
              {right, y - rise / 2 + thickness / 2},
              {left, y + rise / 2 + thickness / 2}});
    }

    Outline Finished()
    {
        // Fill does not keep the box up to date, so it is found here once all contours are in.
        shape.FindBox();
        return std::move(shape);
    }

private:
    Outline shape;
};

void CutHead(Punch& punch, Glyph glyph, Random& random)
{
    // Whole heads come in two forms, this one in 45 of 100 cases. The chance is drawn for whole
    // heads alone, because the glyph is tested first.
    if (glyph == Glyph::WholeHead && random.Chance(0.45)) { // a large ring, thinnest at its sides
        const double width = random.Between(0.72, 0.95), height = random.Between(0.58, 0.74);
        punch.Oval({}, width, height);
        // The hole takes little off the width and much off the height. With a ring of 0.8 by 0.6,
        // a hole of 0.7 by 0.3 leaves 0.1 of black at the sides and 0.3 above and below.
        punch.Oval({}, width - random.Between(0.05, 0.14), height * random.Between(0.42, 0.72), random.Between(-6, 12),
                   true);
        return;
    }
    if (glyph == Glyph::WholeHead) {
        punch.Oval({}, random.Between(0.68, 0.92), 0.53, random.Between(0, 8));
        // A rise of 80 to 145 degrees sets the hole upright or tips it over to the left, against
        // the slight rise of the head around it.
        punch.Oval({}, random.Between(0.38, 0.47), random.Between(0.2, 0.34), random.Between(80, 145), true);
        return;
    }
    // Solid and hollow heads share this outer oval; a solid one stops there. The ordinary hole of
    // a hollow head turns with the head, give or take a few degrees, while the broad pen's hole
    // has a steeper slant of its own.
    const double length = random.Between(0.6, 0.76), rise = random.Between(10, 38);
    punch.Oval({}, length, random.Between(0.42, 0.52), rise);
    if (glyph == Glyph::HollowHead && random.Chance(0.3)) // as a broad pen writes it
        punch.Oval({}, random.Between(0.34, 0.46), random.Between(0.15, 0.28), random.Between(35, 75), true);
    else if (glyph == Glyph::HollowHead)
        punch.Oval({}, length * random.Between(0.7, 0.88), random.Between(0.14, 0.33), rise + random.Between(-8, 14),
                   true);
}

void CutSharp(Punch& punch, Random& random)
{
    const double apart = random.Between(0.15, 0.26), hair = random.Between(0.07, 0.16),
                 step = random.Between(0.04, 0.14);
    const double reach = apart + random.Between(0.15, 0.34), rise = random.Between(0.1, 0.5);
    const double thickness = random.Between(0.2, 0.44), toBar = random.Between(0.42, 0.56);
    const double leg = random.Chance(0.25) ? random.Between(0.75, 1.2) : 1.35; // some end just beyond the bars
    // One loop variable serves two directions: -1 is the left upright and the upper bar, +1 the
    // right upright and the lower bar. The right upright stands higher by twice the step, in
    // keeping with the bars that rise to the right.
    for (const int side : {-1, +1}) {
        punch.Line({side * apart, -leg - side * step, hair}, {side * apart, leg - side * step, hair});
        punch.Bar(-reach, reach, side * toBar, rise, thickness);
    }
}

void CutNatural(Punch& punch, Random& random)
{
    const double apart = random.Between(0.18, 0.33), hair = random.Between(0.07, 0.16);
    const double rise = random.Between(0.08, 0.32), thickness = random.Between(0.14, 0.42),
                 toBar = random.Between(0.38, 0.78);
    for (const int side : {-1, +1}) {
        // Each upright ends exactly at the outer corner of the bar farther from its start. With
        // toBar 0.5, thickness 0.3 and rise 0.2, the left one runs from -1.5 down to 0.75, which
        // is where the lower bar's left end stops. The right one is the same turned upside down.
        punch.Line({side * apart, side * 1.5, hair}, {side * apart, -side * (toBar + (thickness + rise) / 2), hair});
        punch.Bar(-apart, apart, side * toBar, rise, thickness);
    }
}

void CutFlat(Punch& punch, Random& random)
{
    const double hair = random.Between(0.07, 0.17), belly = random.Between(0.45, 0.78),
                 fat = random.Between(0.14, 0.33);
    const double top = random.Between(-0.48, -0.3);
    punch.Line({0, -1.9, hair * random.Between(0.9, 1.5)}, {0, 0.6, hair});
    // The bowl is a stroke that leaves the stem and returns to it, so the white inside needs no
    // hole. Both ends lie at x = 0, within the stem, and leave no gap.
    punch.Curve({{0, top + 0.25, hair},
                 {belly * 0.55, top, fat * 0.7},
                 {belly, top + random.Between(0.15, 0.35), fat},
                 {belly * random.Between(0.5, 0.75), 0.25, fat * 0.7},
                 {0, 0.56, hair}});
}

void CutDoubleSharp(Punch& punch, Random& random)
{
    const double waist = random.Between(0.1, 0.24), tip = random.Between(0.1, 0.2);
    for (const int x : {-1, +1})
        for (const int y : {-1, +1}) {
            punch.Line({0, 0, waist}, {0.36 * x, 0.36 * y, waist});
            // With no rise and a thickness of twice the tip, the bar is a square. Its outer edges
            // stay at 0.52 whatever the tip: a tip of 0.1 spans 0.32 to 0.52, one of 0.2 spans
            // 0.12 to 0.52.
            punch.Bar(x * (0.52 - tip) - tip, x * (0.52 - tip) + tip, y * (0.52 - tip), 0, 2 * tip);
        }
}

void CutQuarterRest(Punch& punch, Random& random)
{
    const auto near = [&](double x, double y, double width) {
        return Nib{x + random.Between(-0.1, 0.1), y + random.Between(-0.1, 0.1), width};
    };
    const double wide = random.Between(0.3, 0.52), hair = random.Between(0.08, 0.2), fat = random.Between(0.3, 0.58);
    // These three nibs are shifted once and then shared by the strokes that meet in them. Calling
    // near again for each stroke would pull the joints apart.
    const Nib upper = near(wide, -0.75, hair), lower = near(-wide * 0.5, -0.05, hair), knee = near(wide, 0.75, hair);
    punch.Line(near(-wide * 0.6, -1.45, hair), upper);
    punch.Curve({upper, {(upper.x + lower.x) / 2, (upper.y + lower.y) / 2, fat}, lower});
    punch.Line(lower, knee);
    punch.Curve({knee, near(-wide * 0.4, 0.6, fat * 0.7), near(-wide * 0.7, 0.95, fat * 0.6), near(0, 1.45, hair)});
}

/// Knobs a space apart hang on a slanted stroke.
void CutFlaggedRest(Punch& punch, int knobs, Random& random)
{
    const double lean = random.Between(0.16, 0.4), hair = random.Between(0.08, 0.18), height = knobs + 0.9;
    const double radius = random.Between(0.2, 0.34), reach = random.Between(0.55, 0.95),
                 sag = random.Between(0.3, 0.55);
    punch.Line({0, 0.05, hair}, {-lean * height, height, hair * random.Between(1, 1.6)});
    for (int knob = 0; knob < knobs; ++knob) {
        // Where the slanted stroke is at this knob's height, as it moves left by lean for each
        // space down. The top of the disc lies at the same height, and the sagging curve ties the
        // two together.
        const double x = -lean * knob;
        punch.Oval({x - reach, knob + radius}, radius, radius);
        punch.Curve(
            {{x - reach, knob + sag, hair * 1.5}, {x - reach * 0.45, knob + sag, hair * 1.2}, {x, knob + 0.05, hair}});
    }
}

void CutFlags(Punch& punch, int count, double height, Random& random)
{
    const double hair = random.Between(0.07, 0.14), fat = random.Between(0.2, 0.45), out = random.Between(0.7, 1.15);
    // The length is chosen so that the last flag ends at the full height. With height 3, three
    // flags and a pitch of 0.7 it is 1.6: the last flag starts at 1.4 and ends at 3. The flags
    // before it are cut to 0.8 of that.
    const double pitch = random.Between(0.62, 0.85), length = height - (count - 1) * pitch;
    const double belly = random.Between(0.55, 0.75), curl = random.Between(0.35, 0.95);
    for (int flag = 0; flag < count; ++flag) {
        const double top = flag * pitch;
        const double reach = flag + 1 < count ? length * 0.8 : length;
        punch.Fill({{0, top}, {hair, top}, {out * 0.3, top + reach * 0.25}, {0, top + reach * 0.3}});
        // The first nib sits half its width from x = 0, so the thick start of the flag touches the
        // stem's side without crossing it.
        punch.Curve({{fat / 2, top + reach * 0.2, fat},
                     {out * 0.6, top + reach * 0.4, fat * 0.8},
                     {out, top + reach * belly, hair * 1.3},
                     {out * (flag + 1 < count ? 0.95 : curl), top + reach, hair}});
    }
}

using Stroke = std::vector<Point>;

/// A digit as somebody writes it with a pen, on a line at 0 and as high as 1. Many leave out some strokes, such as the
/// foot of a 1 and the bar of a 7.
struct WrittenDigit
{
    int digit;
    std::vector<Stroke> strokes, optional;
};
// Here y runs upwards, and WriteDigit turns it over. Several rows for one digit are different ways
// to write it; a new form only needs a new row. Every digit from 0 to 9 must keep at least one.
const WrittenDigit WrittenDigits[] = {
    {0, {{{0.3, 1}, {0.06, 0.75}, {0.03, 0.33}, {0.25, 0}, {0.5, 0.25}, {0.54, 0.7}, {0.3, 1}}}, {}},
    {1, {{{0, 0.74}, {0.24, 1}}, {{0.24, 1}, {0.22, 0}}}, {{{0, 0}, {0.46, 0}}}},
    {2,
     {{{0.03, 0.76}, {0.15, 0.97}, {0.4, 0.94}, {0.44, 0.7}, {0.24, 0.34}, {0, 0.02}}, {{0, 0.02}, {0.5, 0.03}}},
     {}},
    {3,
     {{{0.03, 0.9}, {0.25, 1}, {0.42, 0.8}, {0.18, 0.55}}, {{0.18, 0.55}, {0.47, 0.34}, {0.34, 0.04}, {0, 0.08}}},
     {}},
    {3,
     {{{0.03, 0.98}, {0.45, 0.98}},
      {{0.45, 0.98}, {0.2, 0.58}},
      {{0.2, 0.58}, {0.46, 0.42}, {0.36, 0.04}, {0.05, 0.03}}},
     {{{0.02, 0.78}, {0.03, 0.98}}, {{0.05, 0.03}, {0.02, 0.18}}}},
    {4, {{{0.16, 1}, {0, 0.38}}, {{0, 0.38}, {0.56, 0.4}}, {{0.4, 0.75}, {0.36, 0}}}, {}},
    {4, {{{0.34, 1}, {0, 0.36}}, {{0, 0.36}, {0.56, 0.36}}, {{0.38, 0.9}, {0.36, 0}}}, {}},
    {5,
     {{{0.1, 1}, {0.48, 0.98}},
      {{0.1, 1}, {0.06, 0.58}},
      {{0.06, 0.58}, {0.3, 0.64}, {0.48, 0.37}, {0.3, 0.03}, {0, 0.07}}},
     {}},
    {6, {{{0.4, 1}, {0.12, 0.7}, {0.03, 0.3}, {0.22, 0}, {0.46, 0.2}, {0.34, 0.48}, {0.06, 0.34}}}, {}},
    {7,
     {{{0, 0.95}, {0.25, 0.98}, {0.48, 0.95}}, {{0.48, 0.95}, {0.3, 0.55}, {0.18, 0}}},
     {{{0.1, 0.5}, {0.42, 0.53}}}},
    {7, {{{0, 0.97}, {0.46, 0.97}}, {{0.46, 0.97}, {0.36, 0.5}, {0.32, 0}}, {{0, 0.97}, {0.02, 0.7}}}, {}},
    {8,
     {{{0.45, 0.88},
       {0.24, 1},
       {0.08, 0.8},
       {0.25, 0.55},
       {0.46, 0.28},
       {0.25, 0},
       {0.03, 0.22},
       {0.2, 0.52},
       {0.42, 0.85}}},
     {}},
    {9, {{{0.42, 0.8}, {0.2, 1}, {0.03, 0.77}, {0.18, 0.52}, {0.42, 0.72}}, {{0.44, 0.9}, {0.4, 0.4}, {0.28, 0}}}, {}},
};

// The digit must be from 0 to 9, or there is no form to pick from. The reference points into the
// table and stays valid.
const WrittenDigit& ChosenForm(int digit, Random& random)
{
    std::vector<const WrittenDigit*> forms;
    for (const WrittenDigit& form : WrittenDigits)
        if (form.digit == digit)
            forms.push_back(&form);
    return *random.Pick(forms);
}

} // namespace

Outline WriteDigit(int digit, double pen, Random& random)
{
    const auto waver = [&] { return random.Between(-0.045, 0.045); };
    const double lean = random.Between(0, 0.2), width = random.Between(0.75, 1.1);
    Punch punch;
    const auto write = [&](const Stroke& stroke) {
        std::vector<Nib> nibs;
        // Lean pushes a point to the right by its height above the line: with width 1 and lean
        // 0.1, (0.24, 1) lands at (0.34, -1) before wavering. Each point wavers by itself, so
        // strokes that share a point in the table may miss each other slightly.
        for (const Point& point : stroke)
            nibs.push_back({width * point.x + lean * point.y + waver(), waver() - point.y, pen});
        punch.Curve(nibs);
        // Curve leaves its last end square, so the pen's round end is added here.
        punch.Oval({nibs.back().x, nibs.back().y}, pen / 2, pen / 2);
    };
    const WrittenDigit& form = ChosenForm(digit, random);
    for (const Stroke& stroke : form.strokes)
        write(stroke);
    for (const Stroke& stroke : form.optional)
        if (random.Chance(0.5))
            write(stroke);
    return punch.Finished();
}

std::optional<Outline> CutPunch(Glyph glyph, Random& random)
{
    Punch punch;
    // The comparisons rely on the order of Glyph: heads come up to WholeHead, and rests and flags
    // stand in rows by their number of knobs or flags. EighthRest thus gives 1 knob and the next
    // rest 2.
    if (glyph <= Glyph::WholeHead)
        CutHead(punch, glyph, random);
    else if (glyph == Glyph::Sharp)
        CutSharp(punch, random);
    else if (glyph == Glyph::Flat)
        CutFlat(punch, random);
    else if (glyph == Glyph::Natural)
        CutNatural(punch, random);
    else if (glyph == Glyph::DoubleSharp)
        CutDoubleSharp(punch, random);
    else if (glyph == Glyph::QuarterRest)
        CutQuarterRest(punch, random);
    else if (glyph >= Glyph::EighthRest && glyph <= Glyph::HundredTwentyEighthRest)
        CutFlaggedRest(punch, int(glyph) - int(Glyph::EighthRest) + 1, random);
    else if (glyph >= Glyph::Flag1 && glyph <= Glyph::Flag5)
        CutFlags(punch, int(glyph) - int(Glyph::Flag1) + 1, SizeOf(glyph).height, random);
    else
        return std::nullopt;
    return punch.Finished();
}

Outline Bent(Outline shape, bool keepsLeftEdge, Random& random)
{
    // A copy of the old box, as all points must be measured against the same frame while they
    // move. Its width and height must not be zero. Control points are moved like points on the
    // curve.
    const Box box = shape.box;
    const auto amount = [&](double most) { return random.Between(-most, most); };
    const double widen = amount(0.16), lean = amount(0.12), bow = amount(0.3), taper = amount(0.3), sink = amount(0.2);
    for (Point& point : shape.points) {
        const double u = (point.x - box.Centre().x) / box.Width(), v = (point.y - box.Centre().y) / box.Height();
        // At the left edge u is -0.5, so the first form moves nothing there and flags stay on
        // their stems. In the other form a widen of 0.16 shifts both sides outwards by 0.08 of the
        // width.
        const double aside =
            keepsLeftEdge ? (u + 0.5) * (widen + taper * v) : u * (widen + taper * v) + lean * v + bow * v * v;
        point.x += aside * box.Width();
        // Nothing moves at the top and bottom, where v * v is 0.25. The middle moves most, by up
        // to 0.05 of the height.
        point.y += sink * (0.25 - v * v) * box.Height();
    }
    shape.FindBox();
    return shape;
}

} // namespace vx::training
