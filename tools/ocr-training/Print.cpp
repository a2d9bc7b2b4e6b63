/*
 * Lays out shapes in ems and turns them into a black and white scan with the flaws of print. The
 * constructor draws one distortion, the Add methods place shapes in the undistorted layout and
 * widen the extent, and Placement shifts the result inside the margin. Scan and InScan both rely
 * on Placement, so they agree on where a box lies, provided no shape is added between the two
 * calls.
 */
#include "Print.h"

#include "symbol-training/Canvas.h"

#include <cmath>

namespace vx::training {

namespace {

constexpr int Margin = 8;                     // pixels
constexpr double MostTurn = 1.5 * M_PI / 180; // radians
constexpr double MostShear = 0.03, MostStretch = 0.08;
constexpr double MostBend = 0.025, MostBoldness = 0.06; // ems
constexpr double MostBlot = 2;                          // pixels
constexpr double MostRaggedness = 0.02;                 // the share of the pixels along the edges that are flipped

/// A gentle bend across a glyph, in ems.
struct Wave
{
    // The frequency is in radians an em: at 5 a wave is about 1.26 ems long, at 14 about 0.45.
    explicit Wave(Random& random)
        : height(random.Between(0, MostBend)), frequency(random.Between(5, 14)), phase(random.Between(0, 2 * M_PI))
    {}
    double operator()(double along) const { return height * std::sin(frequency * along + phase); }

    double height, frequency, phase;
};

Box Transformed(const Box& box, const Transform& transform)
{
    Box result;
    for (double x : {box.left, box.right})
        for (double y : {box.top, box.bottom}) {
            const Point corner = transform({x, y});
            result = result.Union({corner.x, corner.y, corner.x, corner.y});
        }
    return result;
}

/// Small print is blurred less: nobody could read it otherwise. A page that was never on paper is not blurred at all,
/// and keeps hairlines of a single pixel.
Wear ChosenWear(double size, Random& random)
{
    Wear wear{};
    // The upper limit grows with the print: 0.63 at 20 pixels, and 1.2 from 54 pixels on.
    wear.blur = random.Chance(0.35) ? 0.1 : random.Between(0.4, std::min(1.2, 0.3 + size / 60));
    wear.threshold = random.Between(0.35, 0.65);
    wear.spread = random.Chance(0.6) ? random.Between(-0.5, 1) * std::min(1.0, size / 50) : 0;
    return wear;
}

} // namespace

Print::Print(double size, Random& random) : size(size), random(random)
{
    const double turn = random.Between(-MostTurn, MostTurn), shear = random.Between(-MostShear, MostShear);
    const double stretch = random.Around(1, MostStretch);
    // The turn enters the two mixed terms with opposite signs, and its cosine is taken as 1, which
    // is close enough: at 1.5 degrees it is 0.9997. The last two numbers shift the print by a
    // fraction of a pixel, so that edges fall differently on the grid.
    distortion = {size * stretch, size * (shear - turn), size * turn, size, random.Between(0, 1), random.Between(0, 1)};
}

void Print::Add(const Outline& shape, Point at, double scale)
{
    Outline& placed = shapes.emplace_back(shape);
    for (Point& point : placed.points)
        point = {at.x + scale * point.x, at.y + scale * point.y};
    placed.FindBox();
    extent = extent.Union(placed.box);
}

void Print::AddRedrawn(Outline shape)
{
    const Wave xByX(random), xByY(random), yByX(random), yByY(random);
    // Both new coordinates come from the old point, and neither moves by more than 0.025 x 1.5 =
    // 0.0375 ems.
    for (Point& point : shape.points)
        point = {point.x + xByX(point.x) + xByY(point.y) / 2, point.y + yByX(point.x) / 2 + yByY(point.y)};
    Add(shape);
}

void Print::AddBar(const Box& bar)
{
    Add(Outline::Polygon({{bar.left, bar.top}, {bar.right, bar.top}, {bar.right, bar.bottom}, {bar.left, bar.bottom}}));
}

Transform Print::Placement() const
{
    const Box box = Transformed(extent, distortion);
    Transform place = distortion;
    // Takes off whole pixels, so the fraction from the constructor survives: a left edge at 12.7
    // moves to 8.7.
    place.e += Margin - std::floor(box.left);
    place.f += Margin - std::floor(box.top);
    return place;
}

CRect Print::InScan(const Box& box) const
{
    const Box placed = Transformed(box, Placement());
    return {int(placed.left + 0.5), int(placed.top + 0.5), int(placed.right + 0.5), int(placed.bottom + 0.5)};
}

CImage Print::Scan() const
{
    const CRect all = InScan(extent);
    Canvas canvas(all.right + Margin, all.bottom + Margin, 0);
    // Old plates print heavy stems beside fine hairlines; too much ink makes both heavier.
    const double wider = random.Chance(0.35) ? random.Between(0, MostBoldness) * size : 0;
    const double higher = random.Chance(0.4) ? std::min(wider, MostBlot) : 0;
    // Boldness comes from filling the shapes again at shifted places, up to half the extra width
    // to either side. Without any, both loops start at 1 and run once, with a shift of zero.
    for (int x = wider > 0 ? -1 : 1; x <= 1; ++x)
        for (int y = higher > 0 ? -1 : 1; y <= 1; y += 2) {
            Transform place = Placement();
            place.e += x * wider / 2;
            place.f += y * higher / 2;
            for (const Outline& shape : shapes)
                canvas.Fill(shape, place);
        }
    const trevakin::Image page = canvas.Scan(ChosenWear(size, random), random);

    const double raggedness = random.Between(0, MostRaggedness);
    CImage image(page.width, page.height);
    for (int y = 1; y + 1 < page.height; ++y)
        for (int x = 1; x + 1 < page.width; ++x) {
            const uint8_t* pixel = page.Row(y) + x;
            const bool isEdge = pixel[-1] != *pixel || pixel[1] != *pixel || pixel[-page.width] != *pixel ||
                                pixel[page.width] != *pixel;
            // A zero in the page is ink. On an edge the second comparison may turn ink into paper
            // or paper into ink; elsewhere the pixel stays as it is.
            image.SetPixel(x, y, (*pixel == 0) != (isEdge && random.Chance(raggedness)));
        }
    return image;
}

CRect InkBox(const CImage& image)
{
    CRect box;
    for (int y = 0; y < image.Height(); ++y)
        for (int x = 0; x < image.Width(); ++x)
            if (image.GetPixel(x, y))
                box.UnionWith({x, y, x + 1, y + 1});
    return box;
}

} // namespace vx::training
