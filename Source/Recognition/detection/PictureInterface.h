#pragma once

#include "ImageEditor/Image.h"

#include <array>

namespace vx {

/// What a glyph looks like in the one size that the classifiers know: 1 for ink. Addressed [x][y].
constexpr int GlyphGridSize = 64;
using GlyphGrid = std::array<std::array<int, GlyphGridSize>, GlyphGridSize>;

/// One rectangle of a bilevel image, as the glyph classifiers read it. The image stays the caller's and must outlive
/// every read.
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

    int PixelAt(CPoint point) const { return GetPixel(point.x, point.y); }

protected:
    void SetRectangle(const CImage* newImage, int x, int y, int width, int height);
    int GetRawPixel(int x, int y) const;
    static int GetGridPixel(const GlyphGrid& grid, int x, int y);
    /// Fits the whole rectangle to the grid, whatever its proportions. Places without a pixel count as ink.
    void StretchTo(GlyphGrid& grid) const;
    int RawWidth() const { return std::max(1, right - left); }
    int RawHeight() const { return std::max(1, bottom - top); }

    const CImage* image = nullptr;
    int left = 0, top = 0, right = 0, bottom = 0;
};

/// Pixels of one value in a row. At a place without a pixel the value is -1 and the length 0.
struct PixelRun
{
    int value;
    CPoint first;
    CPoint end; // just past the last pixel
    int length;
};

/// The run through a point of a picture, along a step and back.
template <class Picture>
PixelRun RunThrough(const Picture& picture, CPoint point, CSize step)
{
    PixelRun run{picture.PixelAt(point), point, point, 0};
    if (run.value == -1)
        return run;
    for (; picture.PixelAt(run.end) == run.value; run.end += step)
        ++run.length;
    for (; picture.PixelAt(run.first - step) == run.value; run.first -= step)
        ++run.length;
    return run;
}

} // namespace vx
