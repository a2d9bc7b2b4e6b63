/*
 * Measures the shape of the ink in a rectangle. The constructor goes over the black pixels twice,
 * first for their number and centre, then for the moments about that centre, and Invariants
 * combines those on demand.
 */
#include "Recognition/detection/RectMoments.h"

#include <cmath>

namespace vx {

RectMoments::RectMoments(const CRunLengthImage& image, const CRect& rect)
{
    const auto forEachPixel = [&](auto visit) {
        for (int y = rect.top; y < rect.bottom; ++y)
            image.ForEachBlackRunOfRow(y, rect.left, rect.right, [&](const Run& run) {
                // Runs are cut to the rectangle, so ink beyond its sides does not count.
                for (int x = std::max(run.start, rect.left); x < std::min(run.end, rect.right); ++x)
                    visit(x, y);
            });
    };
    double sumX = 0, sumY = 0;
    forEachPixel([&](int x, int y) { ++blackCount, sumX += x, sumY += y; });
    if (blackCount == 0 || rect.Width() < 2 || rect.Height() < 2)
        return;

    const double radius = std::hypot(rect.Width(), rect.Height()) / 2;
    forEachPixel([&](int column, int row) {
        // Half the diagonal is the unit: in a rectangle of 30 by 40 it is 25, so a pixel 5 columns
        // right of the centre has x = 0.2.
        const double x = (column - sumX / blackCount) / radius, y = (row - sumY / blackCount) / radius;
        const double xPowers[] = {1, x, x * x, x * x * x}, yPowers[] = {1, y, y * y, y * y * y};
        for (int p = 0; p <= 3; ++p)
            for (int q = 0; p + q <= 3; ++q)
                central[p][q] += xPowers[p] * yPowers[q] / blackCount;
    });
}

std::array<double, 6> RectMoments::Invariants() const
{
    const auto& m = central;
    const double stretch = m[2][0] - m[0][2];
    const double a = m[3][0] + m[1][2], b = m[0][3] + m[2][1];
    const double c = m[3][0] - 3 * m[1][2], d = 3 * m[2][1] - m[0][3];
    // The roots of the last two drop the sign, so they do not tell a glyph from its mirror image.
    return {m[2][0] + m[0][2],
            std::hypot(stretch, 2 * m[1][1]),
            std::hypot(c, d),
            std::hypot(a, b),
            std::sqrt(std::abs(a * c * (a * a - 3 * b * b) + b * d * (3 * a * a - b * b))),
            std::sqrt(std::abs(stretch * (a * a - b * b) + 4 * m[1][1] * a * b))};
}

} // namespace vx
