#pragma once

#include "Recognition/neural/NetworkImage.h"
#include "Recognition/page/RunLengthImage.h"

#include <optional>

namespace vx {

class CImage;

/// Finds the pixels of one value that hang together, also at their corners, in a grey image that it does not own.
class RegionFill
{
public:
    explicit RegionFill(const trevakin::Image& image) : image(image), rows(image.height) {}

    /// The box around the region of the seed, within an area or else the whole image. All 0 when the seed lies outside
    /// that, or the region grows beyond a size limit that is not 0.
    XYWHRect Fill(CPoint seed, CSize sizeLimit = {}, const XYWHRect& area = {});

    const trevakin::Image& Image() const { return image; }

private:
    struct Entry
    {
        int row;
        Interval run;
    };

    Interval RunAt(CPoint point) const;
    void AddRun(int row, Interval run);
    void ScanNeighbourRow(const Entry& entry, int direction);

    const trevakin::Image& image;
    CRect bounds;                            ///< of the search
    std::vector<std::vector<Interval>> rows; ///< the runs taken so far
    std::vector<Entry> queue;
};

/// Ink that hangs together.
struct InkPiece
{
    CRect rect;
    int area = 0; ///< its pixels
};
/// All pieces of a bilevel image, with 0 for ink and 255 for paper.
std::vector<InkPiece> FindInkPieces(const trevakin::Image& image);
/// The side of the largest black square in a part of such an image.
int ThicknessOfInk(const trevakin::Image& image, const CRect& part);

// The first pixel of value 0 in the part of a box that lies in the image
std::optional<CPoint> FindZeroFromTop(const trevakin::Image& image, const XYWHRect& box);
std::optional<CPoint> FindZeroFromBottom(const trevakin::Image& image, const XYWHRect& box);
/// From the middle outwards, until the spiral leaves the box for the first time.
std::optional<CPoint> FindZeroSpiral(const trevakin::Image& image, const XYWHRect& box);

/// A part of a page as the linear classifiers want it: its ink is set.
CImage GlyphImage(const CRunLengthImage& page, const CRect& box);

// A bilevel page, or a part of it, with a byte for each pixel: 0 for ink, 255 for paper
trevakin::Image MakePageInkImage(const CRunLengthImage& page);
trevakin::Image MakeInkImage(const CRunLengthImage& page, const CRect& area);

} // namespace vx
