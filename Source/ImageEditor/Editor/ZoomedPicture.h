#pragma once

#include "Framework/Core/Geometry.h"
#include "ImageEditor/ToolkitImage.h"

class QPainter;

namespace vx {

/// Draws a bilevel or grey image at a zoom. Below 100 % it keeps the reduced image, in which each pixel is the mean of
/// those that it stands for. From there on it keeps nothing, and enlarges only what is to be seen: a whole page at
/// 400 % would take gigabytes.
class ZoomedPicture
{
public:
    /// Call it whenever the image has changed. A zoom above 100 % is a multiple of that.
    void Update(const ToolkitImage& image, int zoomPercent);
    CSize GetSize() const { return size; }

    /// Draws at least what lies within `needed`. The image is the one of the last update.
    void Draw(QPainter& painter, const ToolkitImage& image, CPoint place, CRect needed) const;

private:
    ToolkitImage reduced;
    int magnification = 1;
    CSize size;
};

} // namespace vx
