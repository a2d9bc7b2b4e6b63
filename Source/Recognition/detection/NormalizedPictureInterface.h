#pragma once

#include "Recognition/detection/PictureInterface.h"

namespace vx {

/// A glyph that can also be seen normalised: on a grid of one size, its centre of mass in the middle, as large as fits.
class CNormalizedPictureInterface : public GridPicture
{
public:
    /// Shows the part of the image at (x, y) that is as large as the box. Rows without a glyph's ink above and below
    /// are cut off first.
    virtual void Attach(const CImage* newImage, const CRect& box, int x, int y);
    /// The same part, whole and stretched to the grid.
    virtual void AttachScaled(const CImage* newImage, const CRect& box, int x, int y);
    bool Prepare() override;

    /// The share of ink in the glyph's rectangle.
    double InkDensity() const { return inkDensity; }

private:
    void TrimRows();
    void FillGrid();

    double inkDensity = 0;
};

} // namespace vx
