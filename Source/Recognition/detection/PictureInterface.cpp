#include "Recognition/detection/PictureInterface.h"

#include "Recognition/detection/RoundFeature.h"

namespace vx {

void CPictureInterface::SetRectangle(const CImage* newImage, int x, int y, int width, int height)
{
    image = newImage;
    left = x;
    top = y;
    right = x + width - 1;
    bottom = y + height - 1;
}

int CPictureInterface::GetRawPixel(int x, int y) const
{
    x += left;
    y += top;
    const bool inRectangle = x >= left && x <= right && y >= top && y <= bottom;
    if (!image || !inRectangle || x < 0 || y < 0 || x >= image->Width() || y >= image->Height())
        return -1;
    return image->GetPixel(x, y) != 0;
}

int CPictureInterface::GetGridPixel(const GlyphGrid& grid, int x, int y)
{
    const bool inside = x >= 0 && x < GlyphGridSize && y >= 0 && y < GlyphGridSize;
    return inside ? grid[x][y] : -1;
}

void CPictureInterface::StretchTo(GlyphGrid& grid) const
{
    const double stepX = RawWidth() / double(GlyphGridSize), stepY = RawHeight() / double(GlyphGridSize);
    std::array<int, GlyphGridSize> rows;
    for (int y = 0; y < GlyphGridSize; ++y)
        rows[y] = RoundFeature(stepY * y);
    for (int x = 0; x < GlyphGridSize; ++x) {
        const int column = RoundFeature(stepX * x);
        for (int y = 0; y < GlyphGridSize; ++y)
            grid[x][y] = GetRawPixel(column, rows[y]) != 0;
    }
}

} // namespace vx
