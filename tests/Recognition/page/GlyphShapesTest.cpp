/*
 * Checks the measuring of shapes on small drawn pages: filling and finding connected ink, moments
 * that do not depend on rotation, and the search for round dots.
 */
#include "Recognition/DrawnPage.h"
#include "Recognition/detection/ConvexBlob.h"
#include "Recognition/detection/RectMoments.h"
#include "Recognition/page/RegionFill.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

TEST(RegionFill, GoesAroundCornersUpToItsLimit)
{
    DrawnPage page({"#....#.", ".#..#..", "..##...", ".......", "......#"});
    const trevakin::Image image = MakePageInkImage(page.Runs());
    RegionFill fill(image);
    // The strokes touch just at their corners, yet count as one region 6 wide and 3 high. The lone
    // pixel at the lower right stays out.
    EXPECT_EQ(fill.Fill({0, 0}), (XYWHRect{0, 0, 6, 3}));
    // A region wider than the limit, 6 against 5, gives an empty rectangle instead of a part.
    EXPECT_EQ(fill.Fill({0, 0}, {5, 5}), XYWHRect());
    EXPECT_EQ(fill.Fill({0, 0}, {}, {0, 0, 3, 5}), (XYWHRect{0, 0, 3, 3}));
    EXPECT_EQ(FindZeroFromTop(image, {2, -3, 9, 9}), CPoint(5, 0));
    EXPECT_EQ(FindZeroFromBottom(image, {0, 0, 6, 5}), CPoint(2, 2));
    EXPECT_EQ(FindZeroSpiral(image, {2, 2, 3, 3}), CPoint(2, 2));
    EXPECT_FALSE(FindZeroSpiral(image, {0, 3, 5, 2}));
}

TEST(RectMoments, DoNotChangeWhenTheGlyphIsTurned)
{
    DrawnPage hook({"#...", "#...", "#...", "###."}), turned({"####", "#...", "#...", "...."});
    const RectMoments a(hook.Runs(), {0, 0, 4, 4}), b(turned.Runs(), {0, 0, 4, 4});
    EXPECT_EQ(a.BlackCount(), 6);
    // The columns of the six pixels are 0 four times, 1 and 2: mean 0.5, mean square 5/6, hence
    // the variance 5/6 - 0.25.
    EXPECT_NEAR(a.CentralMoment(2, 0), (5.0 / 6 - 0.25) / 8, 1e-12);
    for (size_t i = 0; i < 6; ++i) {
        EXPECT_GT(a.Invariants()[i], 0);
        EXPECT_NEAR(a.Invariants()[i], b.Invariants()[i], 1e-9);
    }
}

TEST(ConvexBlob, IsADotButNeitherALineNorAStem)
{
    DrawnPage page(100, 60);
    page.Fill({0, 10, 100, 14});
    page.Fill({10, 15, 14, 58});
    // Line and stem are both 4 thick, within 3 to 12, but far too long.
    EXPECT_FALSE(FindConvexBlob(page.Runs(), {0, 0, 100, 60}, {3, 12}));
    // Three overlapping rectangles make a rounded dot of 8 by 8.
    page.Fill({52, 30, 56, 38});
    page.Fill({50, 32, 58, 36});
    page.Fill({51, 31, 57, 37});
    EXPECT_EQ(FindConvexBlob(page.Runs(), {30, 20, 100, 60}, {3, 12}), Rect16(50, 30, 58, 38));
}

} // namespace
} // namespace vx
