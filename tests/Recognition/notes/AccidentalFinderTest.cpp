/*
 * Draws a worn flat and a slur of the same height on one page, and checks that only the flat is
 * found to have a stem.
 */
#include "Recognition/notes/AccidentalFinder.h"

#include "Recognition/DrawnPage.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

TEST(AccidentalFinder, AFlatHasAStemAndASlurBeforeAChordIsBentAllTheWay)
{
    constexpr int Height = 50;
    DrawnPage page(400, 300);
    const CRect flat(100, 100, 118, 100 + Height), slur(200, 100, 226, 100 + Height);
    page.Fill({flat.left, flat.top, flat.left + 3, flat.bottom});
    page.Erase({flat.left, 120, flat.left + 3, 126}); // worn through
    page.Fill({flat.left, flat.bottom - 22, flat.right, flat.bottom - 19});
    page.Fill({slur.left, 130, slur.right, 132}); // a line of the staff
    for (int row = 0; row < Height; ++row) {
        // The curve starts 10 pixels in, touches the left edge at row 20 and is 21 pixels in at
        // row 49, so no column holds ink over the full height.
        const int x = slur.left + (row - 20) * (row - 20) / 40;
        page.Fill({x, slur.top + row, x + 4, slur.top + row + 1});
    }
    EXPECT_TRUE(HasStemOfFlat(page.Runs(), flat));
    EXPECT_FALSE(HasStemOfFlat(page.Runs(), slur));
}

} // namespace
} // namespace vx
