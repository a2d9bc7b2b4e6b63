/*
 * Draws a digit with an upright stroke on either side and checks that IsNarrowBracket takes them
 * for a bracket when both strokes are shifted the same way, up or down, and not when they are
 * level with the digit or shifted apart.
 */
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

TEST(NarrowBracket, HasHooksThatReachNearerToItsChordThanItsDigit)
{
    DrawnPage page{200, 200};
    StaffTable table;
    const CRect digit(100, 100, 114, 124);
    page.Fill(digit);
    const struct
    {
        int left, right; ///< the tops of the strokes beside it
        bool isBracket;
    } cases[] = {{111, 112, true}, {93, 92, true}, {100, 100, false}, {111, 93, false}, {100, 112, false}};
    for (const auto& [left, right, isBracket] : cases) {
        const CRect strokes[] = {{90, left, 92, left + 19}, {122, right, 124, right + 19}};
        for (const CRect& stroke : strokes)
            page.Fill(stroke);
        const CLocMgrSet set{page.Runs(), table};
        EXPECT_EQ(IsNarrowBracket(set, BoundsOf(digit, BoundsOf(strokes[0], strokes[1]))), isBracket)
            << left << ' ' << right;
        // The cases share one page, so strokes left here would join those of the next case.
        for (const CRect& stroke : strokes)
            page.Erase(stroke);
    }
}

} // namespace
} // namespace vx
