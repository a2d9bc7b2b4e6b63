/*
 * Brings a part of an image to the grid in one of two ways. Attach trims nearly empty rows and
 * then samples the glyph around its centre of mass, while AttachScaled stretches the part as it
 * is. Prepare fills the grid again from the present rectangle.
 */
#include "Recognition/detection/NormalizedPictureInterface.h"

#include "Recognition/detection/RoundFeature.h"

#include <cmath>
#include <vector>

namespace vx {

void CNormalizedPictureInterface::Attach(const CImage* newImage, const CRect& box, int x, int y)
{
    SetRectangle(newImage, x, y, box.Width(), box.Height());
    TrimRows();
    FillGrid();
}

void CNormalizedPictureInterface::AttachScaled(const CImage* newImage, const CRect& box, int x, int y)
{
    SetRectangle(newImage, x, y, box.Width(), box.Height());
    Stretch();
}

bool CNormalizedPictureInterface::Prepare()
{
    FillGrid();
    return true;
}

void CNormalizedPictureInterface::TrimRows()
{
    // A row may hold a few stray pixels and still count as empty: up to 2 when right and left
    // differ by 20, and never more than 3.
    const int specks = std::min(3, RoundFeature(0.1 * (right - left)));
    auto isEmptyRow = [&](int row) {
        int ink = 0;
        for (int x = 0; x <= right - left; ++x)
            ink += GetRawPixel(x, row) == 1;
        return ink <= specks;
    };
    const int height = bottom - top;
    int above = 0, below = height;
    while (above < height && isEmptyRow(above))
        ++above;
    while (below >= 0 && isEmptyRow(below))
        --below;
    // The bottom comes first, because it is counted from the old top.
    bottom = top + below;
    top += above;
}

void CNormalizedPictureInterface::FillGrid()
{
    struct InkOfRow
    {
        int y, first, last;
    };
    std::vector<InkOfRow> rows;
    const int width = RawWidth(), height = RawHeight();
    double ink = 0, sumX = 0, sumY = 0;
    for (int y = 0; y < height; ++y) {
        InkOfRow row{y, width, -1};
        int inRow = 0, sumInRow = 0;
        for (int x = 0; x < width; ++x)
            if (GetRawPixel(x, y) == 1) {
                ++inRow;
                sumInRow += x;
                row.first = std::min(row.first, x);
                row.last = x;
            }
        if (inRow == 0)
            continue;
        rows.push_back(row);
        ink += inRow;
        sumX += sumInRow;
        sumY += double(inRow) * y;
    }
    inkDensity = ink / (double(width) * height);
    const int centreX = ink > 0 ? RoundFeature(sumX / ink) : 0;
    const int centreY = ink > 0 ? RoundFeature(sumY / ink) : 0;

    int farthest = 0; // squared
    // In a row, the pixel farthest from the centre is the first or the last one, so the others
    // need not be kept.
    for (const InkOfRow& row : rows)
        for (const int x : {row.first, row.last})
            farthest = std::max(farthest, (centreX - x) * (centreX - x) + (centreY - row.y) * (centreY - row.y));

    // The grid spans twice the largest distance plus 2: for a squared distance of 400 that is 42
    // pixels, so the farthest ink still fits on either side.
    const double scale = (2 * std::floor(std::sqrt(farthest)) + 2) / GlyphGridSize;
    std::array<int, GlyphGridSize> offsets; // from the centre
    for (int i = 0; i < GlyphGridSize; ++i)
        offsets[i] = RoundFeature((i - GlyphGridSize / 2) * scale);
    for (int x = 0; x < GlyphGridSize; ++x) {
        grid[x] = 0;
        // Each column of the grid is one word, with row y in bit y.
        for (int y = 0; y < GlyphGridSize; ++y)
            grid[x] |= std::uint64_t(GetRawPixel(centreX + offsets[x], centreY + offsets[y]) == 1) << y;
    }
}

} // namespace vx
