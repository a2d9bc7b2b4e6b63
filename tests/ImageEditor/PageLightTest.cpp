/*
 * Takes a shadow out of a drawn grey page and compares it with the page drawn in full light, then
 * checks that almost even light changes nothing.
 */
#include "ImageEditor/PageLight.h"

#include "ImageEditor/Pictures.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

constexpr int Paper = 200, Ink = 50;

/// Paper with a beam and thin lines, as light as the function says at each column, in percent.
template <class Light>
Levels LitPage(Light light)
{
    Levels page(64, std::vector<int>(160));
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 160; ++x)
            page[y][x] = (y % 16 == 5 || (y > 30 && y < 37) ? Ink : Paper) * light(x) / 100;
    return page;
}

TEST(PageLight, AShadowIsTakenFromThePageWithItsInk)
{
    // Column 0 has 30 percent of the light and the columns from 70 on have all of it, so paper at
    // the left, 60, is nearly as dark as ink elsewhere, 50.
    ToolkitImage grey = GreyPicture(LitPage([](int x) { return std::min(100, 30 + x); }));
    TakeShadowsFromPage(grey);
    const Levels page = LevelsOf(grey), even = LitPage([](int) { return 100; });
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 160; ++x)
            ASSERT_NEAR(page[y][x], even[y][x], Paper / 6) << x << ", " << y;
}

TEST(PageLight, WhatIsLitEvenlyStaysAsItIs)
{
    const Levels page = LitPage([](int x) { return 100 - x / 20; });
    ToolkitImage grey = GreyPicture(page);
    TakeShadowsFromPage(grey);
    EXPECT_EQ(LevelsOf(grey), page);
}

} // namespace
} // namespace vx
