// A slur passes over whatever lies under it.

#include "Score/Layout/SlurShape.h"

#include "Score/ScoreUnits.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

namespace vx {
namespace {

constexpr int32_t Space = 600;

TEST(SlurShape, KeepsClearOfHighAndLowNotesAnywhereUnderIt)
{
    // The fixed seed makes each run repeatable, so the run number in a failure message is enough
    // to find the same slur again. Odd runs lie below the notes, even ones above.
    std::mt19937 random(3);
    for (int run = 0; run < 500; ++run) {
        const bool below = run % 2 != 0;
        const double length = 3000 + random() % 60000;
        // The cast comes before the subtraction because the generator's numbers are unsigned, and
        // a 2 less 4 would wrap round. Heights run from step -4 to step 11.
        const auto anyHeight = [&] { return HeightAt(static_cast<int>(random() % 16) - 4); };
        std::vector<SlurObstacle> notes;
        for (size_t count = random() % 12; count > 0; --count)
            notes.push_back({length * (random() % 1000) / 1000, static_cast<double>(anyHeight())});
        const std::array<CPoint, 4> slur = ShapeSlur(length, Space, below, anyHeight(), anyHeight(), notes);
        // The slur was shaped with the true heights. Each note now gives way by half a step on the
        // side of the slur, so the check allows that much closeness and no more.
        for (SlurObstacle& note : notes)
            note.height += below ? HeightOfStep / 2 : -HeightOfStep / 2;
        EXPECT_TRUE(ClearsObstacles(slur, length, below, notes)) << run;
        // A control point is counted from its end of the slur, with y growing upwards, so its sign
        // alone tells to which side the arc bends.
        EXPECT_EQ(slur[1].y < 0, below) << run;
    }
}

TEST(SlurShape, PassesOverTheSignsThatItWouldRunThrough)
{
    std::mt19937 random(7);
    int countMet = 0;
    for (int run = 0; run < 300; ++run) {
        const bool below = run % 2 != 0;
        const double length = 5000 + random() % 40000;
        std::vector<SlurSign> signs;
        for (size_t count = 1 + random() % 3; count > 0; --count) {
            // A sign starts between 10 and 84 percent of the length. Even in the shortest slur,
            // 5000 long, it ends by 4200 + 600 = 4800 and so stays short of the end.
            const double left = length * (10 + random() % 75) / 100;
            const auto bottom = static_cast<double>(HeightAt(static_cast<int>(random() % 12)));
            signs.push_back({left, left + Space, bottom + 4 * HeightOfStep, bottom});
        }
        const int32_t start = HeightAt(static_cast<int>(random() % 12));
        const int32_t end = HeightAt(static_cast<int>(random() % 12));
        const std::array<CPoint, 4> plain = ShapeSlur(length, Space, below, start, end, {});
        const std::array<CPoint, 4> slur = ShapeSlur(length, Space, below, start, end, {}, signs);
        const auto meets = [&](const std::array<CPoint, 4>& points) {
            // The sign is taken by value: trimming its outer edge by half a step must not last,
            // since the same signs are tested against both slurs.
            return std::any_of(signs.begin(), signs.end(), [&](SlurSign sign) {
                (below ? sign.bottom : sign.top) += below ? HeightOfStep / 2 : -HeightOfStep / 2;
                return CrossesSign(points, length, sign);
            });
        };
        countMet += meets(plain);
        EXPECT_FALSE(meets(slur)) << run;
    }
    // Without this the test could pass on signs that no slur would have touched. More than 50 of
    // the 300 plain slurs must run into one.
    EXPECT_GT(countMet, 50);
}

TEST(SlurShape, IsAsFlatAsUsualWhenNothingIsInItsWay)
{
    for (const double length : {3000.0, 40000.0}) {
        const std::array<CPoint, 4> slur = ShapeSlur(length, Space, false, HeightAt(9), HeightAt(7), {});
        EXPECT_EQ(slur[0].y, HeightAt(9));
        EXPECT_EQ(slur[3].y, HeightAt(7));
        // The tolerance of 1 leaves room for rounding to whole units.
        EXPECT_NEAR(slur[1].y, UsualSlurBend(length, Space), 1);
    }
}

TEST(SlurShape, EachHalfOverTheEndOfALineIsAnArcOfItsOwn)
{
    std::mt19937 random(5);
    for (int run = 0; run < 200; ++run) {
        const bool below = run % 2 != 0;
        const int outwards = below ? -1 : 1;
        const double length = 2000 + random() % 30000;
        std::vector<SlurObstacle> notes;
        for (size_t count = random() % 8; count > 0; --count)
            notes.push_back({length * (random() % 1000) / 1000, static_cast<double>(HeightAt(random() % 12))});
        const SlurEnd start = ShapeHalfSlur(length, Space, below, HeightAt(below ? -1 : 9), notes);
        // Just the first end and its control are filled in, because this half is built without
        // anything from the second end.
        const std::array<CPoint, 4> half = HalfOfSlur({start.end, start.control, {}, {}}, true, length);
        // Multiplying by the direction lets one comparison serve both sides: below the staff the
        // arc must end lower than it began.
        EXPECT_GT(outwards * (half[3].y - half[0].y), 0) << "it rises from its note, and does not come back";
        for (SlurObstacle& note : notes)
            note.height += below ? HeightOfStep / 2 : -HeightOfStep / 2;
        EXPECT_TRUE(ClearsObstacles(half, length, below, notes)) << run;
    }
}

TEST(SlurShape, ANoteRightBehindTheFirstOneDoesNotBendTheWholeHalf)
{
    // The note stands at 42000 / 30 = 1400, four steps above the start. Clearing so near an
    // obstacle with the control point alone would lift the arc over its whole length, hence the
    // limit of one and a half usual bends.
    constexpr double Length = 70 * Space;
    const SlurEnd half = ShapeHalfSlur(Length, Space, false, HeightAt(4), {{Length / 30, double(HeightAt(8))}});
    EXPECT_LT(half.control.y, 1.5 * UsualSlurBend(Length, Space));
}

} // namespace
} // namespace vx
