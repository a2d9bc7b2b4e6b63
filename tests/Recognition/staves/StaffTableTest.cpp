/*
 * Checks the arithmetic of staff records and the detection of staves on drawn pages. Records
 * changed by hand test steps, interpolation and skew without reading an image. The detector tests
 * draw staves whose lines are hidden, broken or short, some beside strokes that resemble them, and
 * compare the resulting table with the drawing. One test hands a single line straight to the
 * tracer.
 */
#include "Recognition/DrawnPage.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"
#include "Recognition/staves/StaffTracer.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

StaffTable Detect(DrawnPage& page)
{
    const CRunLengthImage& image = page.Runs();
    CStaffDetector detector(image, StaffMetrics::Of(image));
    StaffTable table;
    // No grouping follows, and a failed detection gives an empty table, which the tests' counts
    // then catch.
    if (detector.Detect())
        detector.FillStaffTable(table);
    return table;
}

TEST(StaffTable, CountsStepsBeyondTheStaff)
{
    const StaffSegment lines{0, 5, {100, 120, 141, 160, 180}, 20};
    // Two steps make one line space, and beyond the staff its pattern repeats after 8 steps, 80
    // pixels away. Step -4 is step 4 moved up, 141 - 80 = 61, and step 12 is the same moved down,
    // 221. Step 3 lies midway between 120 and 141, rounded down to 130.
    for (const auto& [step, y] :
         {std::pair(0, 100), {3, 130}, {8, 180}, {-1, 90}, {-4, 61}, {-10, 0}, {12, 221}, {17, 270}}) {
        EXPECT_EQ(StaffStepY(lines, step), y);
        EXPECT_EQ(NearestStaffStep(lines, y + 2), step);
    }
}

TEST(StaffTable, InterpolatesBetweenSegments)
{
    // The page can be tiny because just the returned record matters. Halfway from 100 to 103 gives
    // 101 after rounding down, and beyond the right end the last value holds.
    StaffRecord staff = DrawnPage(10, 10).Staff(100, 300, 100);
    staff.segments[1].lineY[0] = 103;
    EXPECT_EQ(StaffLinesAt(staff, 200).Top(), 101);
    EXPECT_EQ(StaffLinesAt(staff, 900).Top(), 103);
}

TEST(StaffTable, IsAskewOnlyWhenNearlyAllStavesAre)
{
    const auto skewOf = [](std::initializer_list<int> drops) {
        StaffTable table;
        for (const int drop : drops) {
            table.staves.push_back(DrawnPage(10, 10).Staff(0, 2000, 100));
            table.staves.back().segments[1].lineY[0] += drop;
        }
        return EstimatePageSkew(table, PageScale(300));
    };
    // The result is the run per pixel of drop, averaged over the staves: 2000 / 20 = 100 and 2000
    // / 40 = 50 give 75. Drops of 15 give 0. One level staff among five is passed over, but one of
    // four that leans the other way makes the result 0.
    EXPECT_EQ(skewOf({15, 15, 15}), 0);
    EXPECT_EQ(skewOf({20, 40}), 75);
    EXPECT_EQ(skewOf({-20, -20, -20, -20, 0}), -100);
    EXPECT_EQ(skewOf({-20, -20, -20, 20}), 0);
}

TEST(StaffDetector, FindsAStaffWhoseLinesAreHiddenByBeams)
{
    DrawnPage page(1600, 500);
    page.Staff(100, 1500, 200);
    // Each beam hides one line over a stretch of its own, so the other four stay visible beside
    // it.
    for (int line = 0; line < 5; ++line)
        page.Fill({200 + line * 250, 192 + line * 20, 430 + line * 250, 204 + line * 20});
    for (int x = 300; x < 1300; x += 50) // ledger lines
        page.Fill({x, 179, x + 32, 181});
    const StaffTable table = Detect(page);
    ASSERT_EQ(table.Count(), 1);
    EXPECT_EQ(table[0].LineCount(), 5);
    EXPECT_NEAR(table[0].xStart, 100, 2);
    EXPECT_NEAR(table[0].xEnd, 1500, 2);
    for (int x = 100; x < 1500; x += 50)
        for (int line = 0; line < 5; ++line)
            EXPECT_NEAR(StaffLinesAt(table[0], x).lineY[line], 200 + 20 * line, 1);
}

TEST(StaffDetector, TellsAStaffOfOneLineFromAHairpinThatIsNearlyAsLong)
{
    // The stroke from 100 to 2200 is as long as the staves and counts as one; from 190 to 2110 it
    // has about nine tenths of their length and does not.
    for (const auto& [left, staves] : {std::pair(100, 3), {190, 2}}) {
        DrawnPage page(2300, 600);
        for (const int top : {100, 400})
            page.Staff(100, 2200, top);
        page.Fill({left, 289, 2300 - left, 291});
        for (int x = 300; x < 2000; x += 200) // stems, or the points of other hairpins
            page.Fill({x, 270, x + 3, 290});
        EXPECT_EQ(Detect(page).Count(), staves) << left;
    }
}

TEST(StaffDetector, TakesNoPedalLineForAStaffWhereEachStaffHasABrokenLine)
{
    DrawnPage page(2700, 800);
    for (const int top : {100, 350}) {
        page.Staff(100, 2600, top);
        page.Erase({1300, top + 78, 1600, top + 82});
    }
    page.Fill({380, 540, 2560, 542});
    for (const int end : {380, 2558})
        page.Fill({end, 515, end + 2, 540});
    page.Fill({1340, 700, 1360, 720}); // the number of the page
    const StaffTable table = Detect(page);
    ASSERT_EQ(table.Count(), 2);
    EXPECT_EQ(table[0].LineCount(), 5);
    EXPECT_EQ(table[1].LineCount(), 5);
}

TEST(StaffDetector, FindsStavesWhoseLinesShowOnlyBetweenTheGroupsOfShortNotes)
{
    DrawnPage page(2300, 900);
    const int tops[] = {200, 450, 700};
    for (const int top : tops) {
        page.Staff(100, 2200, top);
        // Just the two upper staves get beams. The groups leave openings of 30 pixels, and their
        // beams lie 16 apart against 20 for the lines, so following them would give wrong heights.
        for (int start = 130; start < 2200 && top < 700; start += 500)
            for (const int beam : {18, 34, 50}) // evenly spaced like lines, but closer
                page.Fill({start, top + beam, std::min(start + 470, 2190), top + beam + 10});
    }
    const StaffTable table = Detect(page);
    ASSERT_EQ(table.Count(), 3);
    for (int staff = 0; staff < 3; ++staff) {
        EXPECT_NEAR(table[staff].xEnd, 2200, 2);
        for (int x = 100; x < 2200; x += 50)
            for (int line = 0; line < 5; ++line)
                EXPECT_NEAR(StaffLinesAt(table[staff], x).lineY[line], tops[staff] + 20 * line, 2);
    }
}

TEST(StaffTracer, FollowsAStaffToBothEndsFromALineThatStraysIntoABeamInItsMiddle)
{
    DrawnPage page(2400, 500);
    page.Staff(100, 2300, 200);
    page.Fill({1000, 187, 1400, 194});
    DetectedLine line;
    line.segments = {{100, 199, 1000, 201},
                     {1000, 187, 1100, 194},
                     {1100, 187, 1300, 194},
                     {1300, 187, 1400, 194},
                     {1400, 199, 2300, 201}};
    // The segments were set by hand, so the bounds have to be brought up to date before the line
    // is traced.
    line.UpdateBounds();

    const CRunLengthImage& image = page.Runs();
    const std::vector<DetectedLine> staff = StaffTracer(image, StaffMetrics::Of(image)).Trace(line);
    ASSERT_EQ(staff.size(), 5u);
    EXPECT_NEAR(staff[0].bounds.left, 100, 2);
    EXPECT_NEAR(staff[0].bounds.right, 2300, 2);
}

TEST(StaffDetector, FindsTheShortStaffOfALastNote)
{
    DrawnPage page(2600, 800);
    page.Staff(100, 2500, 200);
    page.Staff(100, 320, 500);
    page.Head({230, 540});
    page.Fill({100, 640, 320, 642}); // a stroke by itself is as long
    const StaffTable table = Detect(page);
    ASSERT_EQ(table.Count(), 2);
    EXPECT_EQ(table[1].LineCount(), 5);
    EXPECT_NEAR(table[1].xEnd, 320, 2);
}

TEST(StaffDetector, FindsATablatureWhoseLinesAllStopForNumbersOfTwoDigits)
{
    DrawnPage page(1600, 600);
    page.Staff(100, 1500, 200, 40, 6);
    // The six lines break at the same places for 65 pixels, and the staff must still be one record
    // from 100 to 1500.
    for (const int x : {240, 700, 1000, 1300})
        for (int line = 0; line < 6; ++line) {
            const int y = 200 + 40 * line;
            page.Erase({x, y - 1, x + 65, y + 1});
            for (const int digit : {x + 10, x + 38})
                page.Fill({digit, y - 14, digit + 6, y + 14});
        }
    const StaffTable table = Detect(page);
    ASSERT_EQ(table.Count(), 1);
    EXPECT_EQ(table[0].LineCount(), 6);
    EXPECT_NEAR(table[0].xStart, 100, 2);
    EXPECT_NEAR(table[0].xEnd, 1500, 2);
}

TEST(StaffDetector, ListsTheLeftPartOfASplitSystemFirst)
{
    DrawnPage page(2000, 600);
    for (const int top : {100, 350}) {
        page.Staff(100, 900, top);
        page.Staff(1100, 1900, top);
    }
    std::vector<int> flags;
    for (const StaffRecord& staff : Detect(page).staves)
        flags.push_back(staff.sideGroupFlags);
    // The second pair has the bits of the first four places higher: 0x03 becomes 0x30 and 0x05
    // becomes 0x50.
    EXPECT_THAT(flags, testing::ElementsAre(0x03, 0x05, 0x30, 0x50));
}

} // namespace
} // namespace vx
