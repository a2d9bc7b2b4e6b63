#pragma once

#include "Framework/Core/Geometry.h"

#include <vector>

namespace vx {

// The systems and staves of a page as the score builder has them, in pixels of the page.

struct RecogStaff
{
    /// The height (ScoreUnits.h) of a row of the page, without the flag of a staff.
    int VerticalPosition(int y) const;
    int Space() const { return rect.Height() / 4; } ///< as if it had five lines

    CRect rect;          ///< up to its outer lines; with three lines or fewer, as high as one of five
    int staffNumber = 0; ///< its index on the page
    bool isOssia = false;
    int lineCount = 0;
    int lineSpacing = 1;
    int lyricLineCount = 0; ///< the verses that have been found below it
    int firstLyricY = 0;    ///< the top of the first one
    int lastLyricY = 0;     ///< the top of the last one
};

struct RecogSystem
{
    void Insert(size_t index, const RecogStaff& staff);

    CRect rect;                     ///< holds all its staves
    std::vector<RecogStaff> staves; ///< from the top down
};

} // namespace vx
