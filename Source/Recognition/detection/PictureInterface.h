#pragma once

#include "ImageEditor/Image.h"

#include <array>
#include <cstdint>

namespace vx {

/// What a glyph looks like in the one size that the classifiers know: its columns, with a set bit for ink and the top
/// in the lowest one.
constexpr int GlyphGridSize = 64;
using GlyphGrid = std::array<std::uint64_t, GlyphGridSize>;

/// One rectangle of a bilevel image, as the glyph classifiers read it. The image stays the caller's and must outlive
/// every read; its pixels may change meanwhile, but not its size.
class CPictureInterface
{
public:
    virtual ~CPictureInterface() = default;

    /// Brings the view up to date after the image has changed.
    virtual bool Prepare() { return true; }

    /// 1 for ink, 0 for white, -1 where there is no pixel.
    virtual int GetPixel(int x, int y) const { return GetRawPixel(x, y); }

    // One less than the columns and rows that the rectangle spans, and at least 1: the classifiers' training left out
    // the last column and row, so everything else has to.
    virtual int Width() const { return RawWidth(); }
    virtual int Height() const { return RawHeight(); }

    // The rectangle in the image, both ends inclusive
    int Left() const { return left; }
    int Top() const { return top; }
    int Right() const { return right; }
    int Bottom() const { return bottom; }

protected:
    void SetRectangle(const CImage* image, int x, int y, int width, int height);
    int GetRawPixel(int x, int y) const
    {
        x += left;
        y += top;
        const bool inRectangle = x >= left && x <= right && y >= top && y <= bottom;
        return inRectangle && onImage.Contains({x, y}) ? topRow[y * rowStep + x / 8U] >> (7 - x % 8U) & 1 : -1;
    }
    int RawWidth() const { return std::max(1, right - left); }
    int RawHeight() const { return std::max(1, bottom - top); }

    int left = 0, top = 0, right = 0, bottom = 0;

private:
    CRect onImage; ///< all of its pixels
    const std::uint8_t* topRow = nullptr;
    std::ptrdiff_t rowStep = 0;
};

/// A picture that can also be seen on the grid.
class GridPicture : public CPictureInterface
{
public:
    /// Chooses what all reading operations show: the grid, or the image as it is.
    void SetNormalized(bool value) { normalized = value; }
    const GlyphGrid& Grid() const { return grid; }

    int GetPixel(int x, int y) const override;
    int Width() const override { return normalized ? GlyphGridSize : RawWidth(); }
    int Height() const override { return normalized ? GlyphGridSize : RawHeight(); }

protected:
    /// Fits the whole rectangle to the grid, whatever its proportions. Places without a pixel count as ink.
    void Stretch();

    GlyphGrid grid{};

private:
    bool normalized = true;
};

} // namespace vx
