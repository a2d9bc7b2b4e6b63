#pragma once

#include "Outline.h"
#include "Random.h"

#include "Recognition/neural/NetworkImage.h"

#include <cstdint>
#include <vector>

namespace vx::training {

/// What printing and scanning do to a page.
struct Wear
{
    double spread; // how far ink has crept outwards, in pixels; negative for thin print
    double blur;   // in pixels
    bool grey;     // else pure black and white
    double threshold;
    double noise;
    double ragged; // how much the edges of the ink fray
    double uneven; // how much darker or lighter one place of the page is than the next
    double specks; // for each 10,000 pixels

    /// Small print would not have been printed with much ink: size is that of a staff space.
    static Wear Chosen(double size, Random& random);
    /// A page that a program has drawn and nobody has printed. Some blacken every pixel that a shape touches.
    static Wear OfConverter(Random& random);
};

/// The page while it is painted: how much ink covers each pixel.
class Canvas
{
public:
    Canvas(int width, int height, double slope) : width(width), height(height), slope(slope), ink(width * height) {}

    /// Fills the shape and answers the box of its ink, both on the sloping page.
    Box Fill(const Outline& shape, const Transform& place = {});
    /// The same, fatter by so many pixels.
    Box FillBold(const Outline& shape, Transform place, double boldness);
    /// A straight bar between two points, cut off upright at both ends. Much faster than an outline when it is long.
    Box Stroke(Point from, Point to, double thickness);
    /// Takes all ink off a rectangle: a broken line, a scratch.
    void Erase(const Box& box);

    /// The page as the scanner gives it.
    trevakin::Image Scan(const Wear& wear, Random& random) const;

    Point OnPage(Point p) const { return {p.x, p.y + slope * p.x}; }
    int Width() const { return width; }
    int Height() const { return height; }

private:
    int width, height;
    double slope; // the lines fall by so much
    std::vector<std::uint8_t> ink;
};

} // namespace vx::training
