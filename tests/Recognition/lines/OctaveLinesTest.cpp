/*
 * Checks how octave lines lying between two staves are given to one of them or dropped. Each case
 * builds a fresh set over a drawn page, sets up the staff geometry, adds one line under staff 0
 * and lets FilterLines decide.
 */
#include "Recognition/DrawnPage.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

TEST(OctaveLines, BetweenTwoSystemsBelongToTheLowerOneUnlessTheyArePlainlyNearerToTheUpper)
{
    DrawnPage page{1000, 800};
    StaffTable table;
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 400)};
    const int middle = (table[0].First().Bottom() + table[1].First().Top()) / 2;
    // The first two lines lie at one height, 20 above the middle, so the hook alone moves the
    // result from staff 1 to staff 0.
    const struct
    {
        int y;
        OctaveLineRecogniser::Hook hook;
        int staff;
    } cases[] = {
        {middle - 20, OctaveLineRecogniser::None, 1},
        {middle - 20, OctaveLineRecogniser::Up, 0},
        {table[0].First().Bottom() + 10, OctaveLineRecogniser::None, 0},
    };
    for (const auto& [y, hook, staff] : cases) {
        CLocMgrSet set{page.Runs(), table};
        set.SetUpStaffGeometry();
        set.octaveLines.Add(0, {200, y, 900, y + 10}, hook);
        set.octaveLines.FilterLines();
        ASSERT_EQ(set.octaveLines.GetCount(), 1) << y;
        EXPECT_EQ(set.octaveLines.GetAt(0).staff, staff) << y;
    }
}

TEST(OctaveLines, WhoseHookPointsAwayStayWhereNoOtherStaffIsInReach)
{
    DrawnPage page{1000, 800};
    StaffTable table;
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 440)};
    const int height = table[1].First().Height(), top = table[1].First().Top();
    // With its hook down, the line stays at 2.25 staff heights above the lower staff and goes at
    // 1.75.
    const struct
    {
        int y, count;
    } cases[] = {{top - 9 * height / 4, 1}, {top - 7 * height / 4, 0}};
    for (const auto& [y, count] : cases) {
        CLocMgrSet set{page.Runs(), table};
        set.SetUpStaffGeometry();
        set.octaveLines.Add(0, {200, y, 260, y + 10}, OctaveLineRecogniser::Down);
        set.octaveLines.FilterLines();
        EXPECT_EQ(set.octaveLines.GetCount(), count) << y;
    }
}

} // namespace
} // namespace vx
