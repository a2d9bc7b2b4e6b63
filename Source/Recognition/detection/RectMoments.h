#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <array>

namespace vx {

/// How the ink in a rectangle is spread, in numbers that depend neither on the size of the glyph nor on its turn.
class RectMoments
{
public:
    RectMoments(const CRunLengthImage& image, const CRect& rect);

    int BlackCount() const { return blackCount; }
    /// The mean of x^p y^q over the ink, from its centre of gravity and in halves of the diagonal; p + q is 2 or 3.
    double CentralMoment(int p, int q) const { return central[p][q]; }
    /// Six combinations of the moments; all 0 for a rectangle without ink, or of a single row or column.
    std::array<double, 6> Invariants() const;

private:
    int blackCount = 0;
    double central[4][4] = {};
};

} // namespace vx
