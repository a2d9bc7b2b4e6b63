/*
 * Bends drawn staves column by column and checks that the bend is measured and removed, and that a
 * plain slope, one bent staff or an empty page counts as flat.
 */
#include "Recognition/staves/PageBend.h"

#include "Recognition/DrawnPage.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

/// Four staves whose columns lie lower by what a function says.
template <class Function>
DrawnPage BentPage(Function dropOf)
{
    DrawnPage page(2000, 1300);
    for (int staff = 0; staff < 4; ++staff)
        for (int x = 100; x < 1900; ++x)
            page.Staff(x, x + 1, 200 + 250 * staff + dropOf(staff, x));
    return page;
}

PageBend BendOf(DrawnPage& page) { return PageBend::Of(page.Runs(), StaffMetrics::Of(page.Runs())); }

TEST(PageBend, StraightensStavesThatTheSpinePullsAlongInSeveralWays)
{
    // At the right end the staves shift by about -23, -11, 0 and 11 pixels, so no single shift
    // could straighten them.
    DrawnPage page = BentPage([](int staff, int x) { return (staff - 2) * 12 * std::max(0, x - 1500) / 400; });
    const PageBend bend = BendOf(page);
    ASSERT_FALSE(bend.IsFlat());
    ASSERT_EQ(Straighten(page.bitmap, bend), ImageOk);
    const CRunLengthImage& image = page.Runs();
    // The white run above a staff ends at the upper edge of its first line, 199 for the first
    // staff.
    for (int staff = 0; staff < 4; ++staff)
        for (int x = 105; x < 1895; x += 10)
            EXPECT_NEAR(image.ColumnRunAt(x, 190 + 250 * staff).end, 199 + 250 * staff, 2);
}

TEST(PageBend, IsOfThePageAndNotOfAStaff)
{
    DrawnPage askew = BentPage([](int, int x) { return x / 150; });
    EXPECT_TRUE(BendOf(askew).IsFlat());
    DrawnPage oneBent = BentPage([](int staff, int x) { return staff == 1 ? std::max(0, x - 1500) / 16 : 0; });
    EXPECT_TRUE(BendOf(oneBent).IsFlat());
    DrawnPage empty(600, 600);
    EXPECT_TRUE(BendOf(empty).IsFlat());
}

} // namespace
} // namespace vx
