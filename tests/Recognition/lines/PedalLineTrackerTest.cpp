/*
 * Draws a long line with hooks and notches under a staff and asks the pedal line tracker to follow
 * it from a small piece. Each test adds its ink first and then calls Detect, which builds the
 * staff data from the page as it is at that moment.
 */
#include "Recognition/lines/PedalLineTracker.h"

#include "Recognition/DrawnPage.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

/// A line from 300 to 1500, below a staff.
class PedalLine : public testing::Test
{
protected:
    static constexpr int Row = 300;

    PedalLine() { page.Fill({300, Row, 1500, Row + 2}); }

    void Hook(int x, int height = -20) { page.Fill({x, Row + std::min(height, 0), x + 2, Row + std::max(height, 2)}); }
    // Cuts 20 pixels out of the line and draws two slopes that start at x - 11 and x + 9 and meet
    // at x - 1, 20 rows higher.
    void Notch(int x)
    {
        page.Erase({x - 10, Row, x + 10, Row + 2});
        for (int rise = 0; rise <= 20; ++rise)
            for (const int side : {x - 11 + rise / 2, x + 9 - rise / 2})
                page.Fill({side, Row - rise, side + 2, Row - rise + 1});
    }
    std::optional<CPedalLineTracker> Detect(int x, int row = Row)
    {
        staff.Build(record, page.Runs(), {}, 40);
        CPedalLineTracker tracker(staff);
        return tracker.Detect({x - 50, row - 20, x + 50, row + 1}) ? std::optional(tracker) : std::nullopt;
    }

    DrawnPage page{1800, 400};
    const StaffRecord record = page.Staff(100, 1700, 100);
    StaveParams staff;
};

TEST_F(PedalLine, IsFollowedOverItsNotchesFromAnyPiece)
{
    Hook(300), Notch(700), Notch(1100), Hook(1498);
    for (const int x : {500, 900, 1300}) {
        const auto line = Detect(x);
        ASSERT_TRUE(line);
        EXPECT_EQ(line->box, CRect(300, Row - 20, 1500, Row + 2));
        EXPECT_THAT(line->gaps, testing::ElementsAre(700, 1100));
    }
}

TEST_F(PedalLine, NeedsAHookThatPointsUpAndAPlaceBelowTheStaff)
{
    EXPECT_FALSE(Detect(900)) << "the extender of a syllable";
    Hook(1498);
    EXPECT_TRUE(Detect(900));
    // A positive height draws downwards from the line, so the left end now hooks away from the
    // staff.
    Hook(300, 20);
    EXPECT_FALSE(Detect(900));

    page.Fill({300, 60, 1500, 62});
    page.Fill({300, 40, 302, 62});
    EXPECT_FALSE(Detect(900, 60));
}

TEST_F(PedalLine, IsLongerThanTheHookOfATripletAndHasNoBarlineAtItsEnd)
{
    Hook(1498, -200);
    EXPECT_FALSE(Detect(900));
    // Both ends hook upwards here, but 50 pixels are too short.
    page.Fill({300, 350, 350, 352});
    for (const int x : {300, 348})
        page.Fill({x, 335, x + 2, 352});
    EXPECT_FALSE(Detect(325, 350));
}

} // namespace
} // namespace vx
