/*
 * Paints outlines and bars onto a page of ink coverage and turns that page into the picture a
 * scanner might give. Fill, FillBold and Stroke put shapes on the sloping page and add their ink
 * through Cover, so overlapping shapes build up without overflow. Scan works on a copy in floating
 * point: ink spreads, is blurred and mottled, then gets noise, is turned into shades of paper and
 * ink and is sprinkled with specks. The canvas itself is left as it was, so one page can be
 * scanned several times with different Wear. All chance comes from the Random that is passed in,
 * so the order of the draws is part of the result.
 */
#include "Canvas.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BBOX_H
#include FT_IMAGE_H
#include FT_OUTLINE_H

#include <cmath>

namespace vx::training {

namespace {

// Lent to AddSpans for the length of one rendering; the ink still belongs to the Canvas.
struct Target
{
    std::uint8_t* ink;
    int width;
};

// Multiplies what is left bare instead of adding ink, so the result stays within 255. Two covers
// of 128 give 255 - 127 * 127 / 255 = 192, and a full pixel stays full.
void Cover(std::uint8_t& pixel, int coverage) { pixel = std::uint8_t(255 - (255 - pixel) * (255 - coverage) / 255); }

// FreeType calls this with the spans of a scan line. There is no check of bounds, because Fill has
// the spans clipped to the canvas; y is used as the row, counted from the top.
void AddSpans(int y, int count, const FT_Span* spans, void* user)
{
    const Target& target = *static_cast<Target*>(user);
    for (int i = 0; i < count; ++i) {
        std::uint8_t* pixel = target.ink + std::size_t(y) * target.width + spans[i].x;
        for (int n = 0; n < spans[i].len; ++n, ++pixel)
            Cover(*pixel, spans[i].coverage);
    }
}

/// A library holds the rasteriser's memory, so each thread has its own.
FT_Library Rasteriser()
{
    thread_local FT_Library library = nullptr;
    if (!library)
        FT_Init_FreeType(&library);
    return library;
}

/// Mixes every pixel with the darkest (or lightest) of its neighbours: ink creeps by part of a pixel.
void Spread(std::vector<float>& page, int width, double amount)
{
    // Neighbours are read from this copy. Read from the page, ink that had just crept would creep
    // on along the loop.
    const std::vector<float> source = page;
    const float share = float(std::abs(amount));
    const auto mix = [&](auto stronger) {
        // Leaves out the first and last row, which have no neighbour above or below.
        for (std::size_t i = width; i + width < page.size(); ++i) {
            const float* pixel = &source[i];
            const float strongest =
                stronger(stronger(stronger(pixel[-1], pixel[1]), stronger(pixel[-width], pixel[width])), *pixel);
            // With an amount of 0.6, a bare pixel beside full ink rises to 153. With -0.4, a full
            // pixel beside bare paper falls to 153. The amount must stay within one pixel either
            // way, as just the nearest neighbours are seen.
            page[i] = *pixel + share * (strongest - *pixel);
        }
    };
    if (amount < 0)
        mix([](float a, float b) { return a < b ? a : b; });
    else
        mix([](float a, float b) { return a > b ? a : b; });
}

void Blur(std::vector<float>& page, int width, double sigma)
{
    // Gaussian weights at distances of one and two pixels. Dividing by their sum keeps the amount
    // of ink; a sigma of 1 gives about 0.40, 0.24 and 0.05.
    const float side = float(std::exp(-0.5 / (sigma * sigma))), far = float(std::exp(-2 / (sigma * sigma)));
    const float all = 1 + 2 * side + 2 * far;
    const float weights[] = {1 / all, side / all, far / all};
    // Once along the rows and once down the columns, which together make a blur in both
    // directions. The second pass has to start from the result of the first, hence a new copy each
    // time.
    for (int step : {1, width}) {
        const std::vector<float> source = page;
        for (std::size_t i = 2 * step; i + 2 * step < source.size(); ++i)
            page[i] = weights[0] * source[i] + weights[1] * (source[i - step] + source[i + step]) +
                      weights[2] * (source[i - 2 * step] + source[i + 2 * step]);
    }
}

/// Adds clouds of a size to all that is not bare paper.
void Mottle(std::vector<float>& page, int width, int cell, double amount, Random& random)
{
    // Two more than fit, because the last pixels also need the corner beyond them: with width 100
    // and cell 24, x = 99 lies between corners 4 and 5.
    const int height = int(page.size()) / width, columns = width / cell + 2;
    std::vector<float> corners(std::size_t(columns) * (height / cell + 2));
    for (float& corner : corners)
        corner = float(random.Between(-255, 255) * amount);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (float& ink = page[std::size_t(y) * width + x]; ink > 8) {
                // The four corners around the pixel are mixed by its place between them, so shade
                // changes gradually. The sum may leave 0 to 255; Scan clamps at its end.
                const float* above = &corners[std::size_t(y / cell) * columns + x / cell];
                const float right = float(x % cell) / float(cell), down = float(y % cell) / float(cell);
                const auto across = [&](const float* row) { return row[0] + right * (row[1] - row[0]); };
                ink += across(above) + down * (across(above + columns) - across(above));
            }
}

} // namespace

Wear Wear::Chosen(double size, Random& random)
{
    Wear wear{};
    // Small print creeps less: a size of 10 gives -0.21 to 0.35 pixels. The limit of 0.8 keeps the
    // share that Spread mixes in below one.
    wear.spread = random.Chance(0.3) ? 0 : random.Between(-0.6, 1) * std::min(0.8, 0.035 * size);
    wear.blur = random.Between(0.2, std::min(1.0, 0.3 + 0.04 * size));
    wear.grey = random.Chance(0.2);
    wear.threshold = random.Between(0.35, 0.65);
    wear.noise = random.Chance(0.5) ? random.Between(0, 0.12) : 0;
    wear.specks = random.Chance(0.3) ? random.Between(0, 6) : 0;
    wear.ragged = random.Chance(0.45) ? random.Between(0.05, 0.35) : 0;
    wear.uneven = random.Chance(0.35) ? random.Between(0.05, 0.3) : 0;
    if (wear.ragged > 0) // edges fray only as far as they are soft
        wear.blur = std::min(wear.blur + 0.02 * size, 1.4);
    return wear;
}

Wear Wear::OfConverter(Random& random)
{
    // Everything starts at zero, so Scan leaves out spreading, mottling, noise and specks and
    // gives pure black and white.
    Wear wear{};
    wear.blur = 0.2; // too little to matter
    // At 0.01 the limit is 2.55 of 255, so nearly any touch of ink turns a pixel black.
    wear.threshold = random.Chance(0.5) ? 0.01 : random.Between(0.01, 0.5);
    return wear;
}

Box Canvas::Fill(const Outline& shape, const Transform& place)
{
    std::vector<FT_Vector> points;
    points.reserve(shape.points.size());
    for (const Point& point : shape.points) {
        const Point p = OnPage(place(point));
        // FreeType counts in 64ths of a pixel: 1.5 becomes 96.
        points.push_back({FT_Pos(std::lround(p.x * 64)), FT_Pos(std::lround(p.y * 64))});
    }
    // The counts are shorts, which limits a shape to 32767 points. The casts are there because
    // FreeType's struct has no const; tags and contours are lent, not copied.
    FT_Outline outline{short(shape.contours.size()),
                       short(points.size()),
                       points.data(),
                       const_cast<char*>(shape.tags.data()),
                       const_cast<short*>(shape.contours.data()),
                       0};
    FT_BBox box{0, 0, 0, 0};
    // The exact box of the curves, not of their control points. It is not cut to the canvas, so it
    // may reach beyond the page.
    FT_Outline_Get_BBox(&outline, &box);

    Target target{ink.data(), width};
    FT_Raster_Params how{};
    // DIRECT sends spans to AddSpans instead of filling a bitmap, and CLIP makes FreeType heed
    // clip_box, without which a shape over the edge would write outside the ink.
    how.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
    how.gray_spans = AddSpans;
    how.user = &target;
    how.clip_box = {0, 0, width, height};
    FT_Outline_Render(Rasteriser(), &outline, &how);
    return {box.xMin / 64.0, box.yMin / 64.0, box.xMax / 64.0, box.yMax / 64.0};
}

Box Canvas::FillBold(const Outline& shape, Transform place, double boldness)
{
    if (boldness <= 0)
        return Fill(shape, place);
    Box box;
    const Point middle{place.e, place.f};
    // Four fills, each half the boldness away from the middle, so a boldness of 2 makes the shape
    // two pixels wider and higher. place is a copy and may be changed.
    for (const Point shift : {Point{-0.5, 0}, {0.5, 0}, {0, -0.5}, {0, 0.5}}) {
        place.e = middle.x + shift.x * boldness;
        place.f = middle.y + shift.y * boldness;
        box = box.Union(Fill(shape, place));
    }
    return box;
}

Box Canvas::Stroke(Point from, Point to, double thickness)
{
    // The loop runs from left to right and needs from on the left. Sloping the page leaves x
    // alone, so the order still holds after it.
    if (to.x < from.x)
        std::swap(from, to);
    from = OnPage(from), to = OnPage(to);
    // The lower limit avoids dividing by zero. A bar without any width gets no ink anyway, as its
    // share of each pixel is zero.
    const double rise = (to.y - from.y) / std::max(1e-9, to.x - from.x);
    // How much of a pixel lies between low and high: 2.25 to 4 covers 0.75 of pixel 2.
    auto shared = [](double low, double high, int pixel) {
        return std::max(0.0, std::min(high, pixel + 1.0) - std::max(low, double(pixel)));
    };
    for (int x = std::max(0, int(from.x)); x < std::min<double>(width, to.x); ++x) {
        const double top = from.y + rise * (std::clamp(x + 0.5, from.x, to.x) - from.x) - thickness / 2;
        const double across = 255 * shared(from.x, to.x, x);
        // A top of 3.5 and a thickness of 2 cover rows 3, 4 and 5 by a half, one and a half.
        for (int y = std::max(0, int(top)); y < std::min<double>(height, top + thickness); ++y)
            Cover(ink[std::size_t(y) * width + x], int(across * shared(top, top + thickness, y)));
    }
    return {from.x, std::min(from.y, to.y) - thickness / 2, to.x, std::max(from.y, to.y) + thickness / 2};
}

void Canvas::Erase(const Box& box)
{
    // Whole pixels: from 2.7 to 5.2, pixels 2, 3 and 4 are cleared. The box is taken as it lies on
    // the page, without adding the slope.
    for (int y = std::max(0, int(box.top)); y < std::min(height, int(box.bottom)); ++y)
        for (int x = std::max(0, int(box.left)); x < std::min(width, int(box.right)); ++x)
            ink[std::size_t(y) * width + x] = 0;
}

trevakin::Image Canvas::Scan(const Wear& wear, Random& random) const
{
    std::vector<float> page(ink.begin(), ink.end());
    if (wear.spread != 0)
        Spread(page, width, wear.spread);
    Blur(page, width, wear.blur);
    // Clouds of three pixels fray the edges; those of 24 below make whole places darker or
    // lighter.
    if (wear.ragged > 0)
        Mottle(page, width, 3, wear.ragged, random);
    if (wear.uneven > 0)
        Mottle(page, width, 24, wear.uneven, random);

    trevakin::Image image{width, height, 1, std::vector<std::uint8_t>(page.size())};
    const float paper = float(random.Between(225, 255)), depth = float(random.Between(0.75, 1));
    const float threshold = float(wear.threshold * 255);
    if (wear.noise > 0) {
        std::uint32_t state = random.Below(1 << 30);
        const float step = float(wear.noise * 255 / (1 << 23));
        for (float& value : page) {
            // Unsigned arithmetic wraps round by intention. The lowest eight bits are dropped
            // because they repeat soonest in such a generator; the rest, less 2^23, gives noise on
            // both sides of zero, up to 30.6 for a noise of 0.12.
            state = state * 1664525 + 1013904223;
            value += step * float(int(state >> 8) - (1 << 23));
        }
    }
    for (std::size_t i = 0; i < page.size(); ++i) {
        // Ink is high on the page but dark in the image, so it is turned round here: grey paper of
        // 240 with full ink at depth 0.8 gives 36.
        const float shade = wear.grey ? paper - page[i] * depth : page[i] > threshold ? 0.0F : 255.0F;
        image.pixels[i] = std::uint8_t(int(std::clamp(shade, 0.0F, 255.0F)));
    }
    for (int count = int(wear.specks * double(page.size()) / 10000); count > 0; --count) {
        // The last columns and rows are left out as starting places, so that a speck of two by two
        // pixels fits.
        const int x = random.Below(width - 2), y = random.Below(height - 2), size = random.Whole(1, 2);
        const std::uint8_t shade = random.Chance(0.7) ? 0 : 255;
        for (int n = 0; n < size * size; ++n)
            image.Row(y + n / size)[x + n % size] = shade;
    }
    return image;
}

} // namespace vx::training
