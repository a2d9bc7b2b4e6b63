/*
 * Reads one rectangle of an image by coordinates that start at its own corner. SetRectangle stores
 * the bounds and where the rows lie, Stretch samples them into 64 column words, and GetPixel
 * answers from those words or from the image.
 */
#include "Recognition/detection/PictureInterface.h"

#include "Recognition/detection/RoundFeature.h"

namespace vx {

void CPictureInterface::SetRectangle(const CImage* image, int x, int y, int width, int height)
{
    // With no image this stays empty, so reads give -1 and never touch the row pointer.
    onImage = {};
    if (image != nullptr && !image->IsEmpty()) {
        onImage = {0, 0, image->Width(), image->Height()};
        topRow = image->RowPointer(0);
        rowStep = image->RowStep();
    }
    left = x;
    top = y;
    right = x + width - 1;
    bottom = y + height - 1;
}

int GridPicture::GetPixel(int x, int y) const
{
    if (!normalized)
        return GetRawPixel(x, y);
    const bool inside = x >= 0 && x < GlyphGridSize && y >= 0 && y < GlyphGridSize;
    return inside ? int(grid[x] >> y & 1) : -1;
}

void GridPicture::Stretch()
{
    const double stepX = RawWidth() / double(GlyphGridSize), stepY = RawHeight() / double(GlyphGridSize);
    std::array<int, GlyphGridSize> rows;
    for (int y = 0; y < GlyphGridSize; ++y)
        rows[y] = RoundFeature(stepY * y);
    for (int x = 0; x < GlyphGridSize; ++x) {
        // Halves go down: at a raw width of 32 the step is 0.5, so grid columns 0 and 1 both read
        // column 0.
        const int column = RoundFeature(stepX * x);
        grid[x] = 0;
        for (int y = 0; y < GlyphGridSize; ++y)
            grid[x] |= std::uint64_t(GetRawPixel(column, rows[y]) != 0) << y;
    }
}

} // namespace vx
