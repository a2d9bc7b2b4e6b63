#include "Recognition/detection/NormalizedPictureInterface.h"

#include "Recognition/detection/RoundFeature.h"

#include <cmath>

namespace vx {

int CNormalizedPictureInterface::GetPixel(int x, int y) const
{
    return normalized ? GetGridPixel(grid, x, y) : GetRawPixel(x, y);
}

void CNormalizedPictureInterface::Attach(const CImage* newImage, const CRect& box, int x, int y)
{
    SetRectangle(newImage, x, y, box.Width(), box.Height());
    TrimRows();
    FillGrid();
}

void CNormalizedPictureInterface::AttachScaled(const CImage* newImage, const CRect& box, int x, int y)
{
    SetRectangle(newImage, x, y, box.Width(), box.Height());
    StretchTo(grid);
}

bool CNormalizedPictureInterface::Prepare()
{
    FillGrid();
    return true;
}

void CNormalizedPictureInterface::TrimRows()
{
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
    bottom = top + below;
    top += above;
}

void CNormalizedPictureInterface::FillGrid()
{
    const int width = RawWidth(), height = RawHeight();
    double ink = 0, sumX = 0, sumY = 0;
    for (int x = 0; x < width; ++x)
        for (int y = 0; y < height; ++y)
            if (GetRawPixel(x, y) == 1) {
                ++ink;
                sumX += x;
                sumY += y;
            }
    inkDensity = ink / (double(width) * height);
    const int centreX = ink > 0 ? RoundFeature(sumX / ink) : 0;
    const int centreY = ink > 0 ? RoundFeature(sumY / ink) : 0;

    int farthest = 0; // squared
    for (int x = 0; x < width; ++x)
        for (int y = 0; y < height; ++y)
            if (GetRawPixel(x, y) == 1)
                farthest = std::max(farthest, (centreX - x) * (centreX - x) + (centreY - y) * (centreY - y));

    const double scale = (2 * std::floor(std::sqrt(farthest)) + 2) / GlyphGridSize;
    std::array<int, GlyphGridSize> offsets; // from the centre
    for (int i = 0; i < GlyphGridSize; ++i)
        offsets[i] = RoundFeature((i - GlyphGridSize / 2) * scale);
    for (int x = 0; x < GlyphGridSize; ++x)
        for (int y = 0; y < GlyphGridSize; ++y)
            grid[x][y] = GetRawPixel(centreX + offsets[x], centreY + offsets[y]) == 1;
}

} // namespace vx
