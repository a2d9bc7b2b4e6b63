/*
 * Checks point and rectangle arithmetic with fixed numbers. A rectangle holds four edges, of which
 * right and bottom lie outside it, and the result of one call often feeds the next.
 */
#include "Framework/Core/Geometry.h"

#include <gtest/gtest.h>

namespace vx {

// GoogleTest finds this by argument lookup and prints the edges when a comparison fails.
void PrintTo(const CRect& rect, std::ostream* out)
{
    *out << '(' << rect.left << ", " << rect.top << ", " << rect.right << ", " << rect.bottom << ')';
}

TEST(Geometry, PackedPointsKeepTheirSigns)
{
    // The low 16 bits are x and the high 16 bits y, each read as signed: FFFF above 0001 is y -1
    // and x 1.
    EXPECT_EQ(CPoint::FromPacked(0xFFFF0001), CPoint(1, -1));
    EXPECT_EQ(CPoint::FromPacked(0x0002FFFF), CPoint(-1, 2));
}

TEST(Geometry, RectanglesGoToQtAndBackByTheirSize)
{
    const CRect rect = CRect::FromQRect(QRect(10, 20, 30, 40));
    EXPECT_EQ(rect, CRect(10, 20, 40, 60));
    EXPECT_EQ(rect.ToQRect(), QRect(10, 20, 30, 40));
}

TEST(Geometry, RightAndBottomLieOutside)
{
    const CRect rect(0, 0, 10, 10);
    EXPECT_TRUE(rect.Contains({0, 0}));
    EXPECT_TRUE(rect.Contains({9, 9}));
    EXPECT_FALSE(rect.Contains({10, 5}));
    EXPECT_FALSE(rect.Contains({5, 10}));
    // Half of -3 is cut towards zero, and so is half of 1.
    EXPECT_EQ(CRect(-3, 0, 0, 1).Center(), CPoint(-1, 0));
}

TEST(Geometry, RectanglesMoveAndGrow)
{
    CRect rect(10, 20, 0, 0);
    rect.Normalize();
    EXPECT_EQ(rect, CRect(0, 0, 10, 20));
    // From (0, 0, 10, 20) this goes to (5, 6, 15, 26), then (6, 7, 16, 27) and, keeping its width,
    // (0, 7, 10, 27).
    rect.PlaceAt(5, 6);
    rect.Offset(1, 1);
    rect.PlaceLeft(0);
    EXPECT_EQ(rect, CRect(0, 7, 10, 27));
    rect.Grow(1, 2, 3, 4);
    EXPECT_EQ(rect, CRect(-1, 5, 13, 31));
    rect.Shrink(1, 5);
    EXPECT_EQ(rect, CRect(0, 10, 12, 26));
}

TEST(Geometry, Intersects)
{
    const struct
    {
        CRect a, b, common;
        bool meets;
    } cases[] = {
        {{0, 0, 10, 10}, {5, 5, 20, 20}, {5, 5, 10, 10}, true},
        {{0, 0, 10, 10}, {2, 3, 4, 5}, {2, 3, 4, 5}, true},
        {{0, 0, 10, 10}, {10, 0, 20, 10}, {}, false},
        {{0, 0, 10, 10}, {0, 20, 10, 30}, {}, false},
        {{0, 0, 10, 10}, {2, 5, 8, 5}, {2, 5, 8, 5}, true}, // a line lies in the rectangle
        {{0, 0, 10, 10}, {2, 10, 8, 10}, {}, false},        // and below it
    };
    for (const auto& [a, b, common, meets] : cases) {
        // Starts off non-null, so a miss must really clear it.
        CRect result(1, 1, 1, 1);
        EXPECT_EQ(result.Intersect(a, b), meets);
        EXPECT_EQ(result, common);
        result = b;
        EXPECT_EQ(result.IntersectWith(a), meets);
        EXPECT_EQ(result, common);
    }
}

TEST(Geometry, UnitesAndSubtracts)
{
    CRect rect;
    EXPECT_TRUE(rect.UnionWith({1, 2, 3, 4}));
    EXPECT_EQ(rect, CRect(1, 2, 3, 4));
    EXPECT_TRUE(rect.UnionWith({0, 3, 2, 9}));
    EXPECT_EQ(rect, CRect(0, 2, 3, 9));
    // Zero width counts as empty, and two empty rectangles leave a null one.
    EXPECT_FALSE(rect.Union({5, 5, 5, 9}, {}));
    EXPECT_TRUE(rect.IsNull());

    EXPECT_TRUE(rect.Subtract({0, 0, 10, 10}, {5, 0, 10, 10}));
    EXPECT_EQ(rect, CRect(0, 0, 4, 10));
    EXPECT_FALSE(rect.Subtract({0, 0, 10, 10}, {0, 0, 10, 10}));
    EXPECT_EQ(rect, CRect(0, 0, 4, 10));
}

} // namespace vx
