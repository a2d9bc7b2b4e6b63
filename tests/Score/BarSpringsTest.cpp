// How the width of a bar is shared out between its moments.

#include "Score/Layout/BarSprings.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

using testing::DoubleNear;
using testing::Pointwise;

TEST(BarSprings, WhatASyllableLacksIsSharedOutOverAllNotesUnderIt)
{
    // A half note gets more room than the quarters. The word over the first two notes needs twice what they have.
    const BarSprings bar({{100, 0}, {0, 150}, {0, 100}, {0, 100}}, {{1, 2, 500}, {1, 1, 50}});
    EXPECT_THAT(bar.Solve(1), Pointwise(DoubleNear(0.1), {100.0, 300.0, 200.0, 100.0}));
    EXPECT_THAT(bar.Solve(4), Pointwise(DoubleNear(0.1), {100.0, 600.0, 400.0, 400.0}))
        << "and nothing where it has room";
}

TEST(BarSprings, AWordBetweenTwoEqualNotesDoesNotTearThemFromTheOthers)
{
    // Another staff has a note in the second gap of the second one, with a long word.
    const std::vector<BarSprings::Gap> gaps = {{0, 0}, {0, 100}, {0, 20}, {0, 80}, {0, 100}, {0, 100}};
    const BarSprings::Group notes = {{1, 1}, {2, 3}, {4, 4}};
    EXPECT_THAT(BarSprings(gaps, {{3, 3, 180}}, {notes}).Fit(500),
                Pointwise(DoubleNear(0.5), {0.0, 115.0, 15.0, 180.0, 115.0, 75.0}))
        << "the word keeps its room, and the last gap three quarters of what it had";
    EXPECT_THAT(BarSprings(gaps, {{3, 3, 100}}, {notes}).Fit(420),
                Pointwise(DoubleNear(0.5), {0.0, 100.0, 20.0, 100.0, 100.0, 100.0}))
        << "what nobody sees stays";
}

TEST(BarSprings, FillsAnyWidthThatItsSignsLeave)
{
    const BarSprings bar({{100, 0}, {0, 150}, {0, 100}}, {{1, 1, 80}, {2, 2, 90}});
    for (const double width : {300.0, 500.0, 90000.0})
        EXPECT_NEAR(bar.FindWidth(bar.FindPull(width)), width, width / 1000);
    EXPECT_EQ(bar.FindPull(200), 0) << "too narrow";
    EXPECT_NEAR(bar.FindWidth(0), 270, 0.1);
}

TEST(BarSprings, EqualNotesOfALineStandEquallyFarApartInAllItsBars)
{
    const BarSprings few({{0, 0}, {0, 100}, {0, 100}}, {});
    const BarSprings many({{0, 0}, {0, 100}, {0, 100}, {0, 100}, {0, 100}}, {{1, 1, 300}});
    const double pull = FindCommonPull({&few, &many}, 1300);
    EXPECT_NEAR(few.FindWidth(pull) + many.FindWidth(pull), 1300, 2);
    EXPECT_NEAR(few.Solve(pull)[1], many.Solve(pull)[4], 0.1);
}

} // namespace
} // namespace vx
