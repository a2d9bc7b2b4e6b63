#pragma once

#include "symbol-training/Outline.h"
#include "symbol-training/Random.h"

#include "ImageEditor/Image.h"

namespace vx::training {

/// A few shapes as a press prints them and a scanner sees them: a little askew, too thin or too fat, ragged.
class Print
{
public:
    /// The size is that of an em, in pixels. Shapes are measured in ems.
    Print(double size, Random& random);

    void Add(const Outline& shape, Point at = {}, double scale = 1);
    void AddRedrawn(Outline shape); ///< in slightly other proportions, as another face might have it
    void AddBar(const Box& bar);
    const Box& Extent() const { return extent; }
    double Pixel() const { return 1 / size; }

    /// With its ink set, and a margin around it.
    CImage Scan() const;
    /// Where a box of the print lies in the scan.
    CRect InScan(const Box& box) const;

private:
    Transform Placement() const;

    const double size;
    Random& random;
    Transform distortion;
    std::vector<Outline> shapes;
    Box extent;
};

/// The box of all ink; empty when there is none.
CRect InkBox(const CImage& image);

} // namespace vx::training
