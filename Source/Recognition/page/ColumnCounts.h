#pragma once

#include "Recognition/page/RunLengthImage.h"

namespace vx {

/// The ink of a small part of a page, added up along its columns: the ink of any stretch takes one subtraction. For
/// places at which thousands of stretches are tried.
class ColumnCounts
{
public:
    ColumnCounts(const CRunLengthImage& image, const CRect& part); ///< Keeps what of the part lies on the page.

    bool Covers(const CRect& box) const;
    int BlackCount(int x, int top, int bottom) const { return Above(x, bottom) - Above(x, top); }

private:
    int Above(int x, int y) const { return sums[(x - area.left) * (area.Height() + 1) + y - area.top]; }

    CRect area;
    std::vector<std::uint16_t> sums; ///< for each column, of the pixels above each row, and of all
};

} // namespace vx
