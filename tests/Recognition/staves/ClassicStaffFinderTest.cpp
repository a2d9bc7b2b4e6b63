/*
 * Checks the classic staff finder in two ways. On stored test pages its table must match that of
 * the other detector, first by calling both directly and then by running the recognizer with the
 * option that chooses between them. On drawn pages the expected edges follow from the drawing:
 * bent lines, a black margin, worn lines, gaps and too many staves. A page has to be turned into
 * runs before either finder can read it.
 */
#include "Recognition/staves/classic/ClassicStaffFinder.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/PageRecognizer.h"
#include "Recognition/job/PageImages.h"
#include "Recognition/page/PagePreparation.h"
#include "Recognition/staves/BarlineSearch.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

CRunLengthImage RunsOf(const ToolkitImage& page)
{
    CRunLengthImage image;
    image.Rebuild(PageBitmapInfo::OfDib(page.Header()));
    return image;
}

StaffTable FindClassically(const CRunLengthImage& image)
{
    StaffTable table;
    const bool found = ClassicFindStaves(image, StaffMetrics::Of(image), table);
    EXPECT_EQ(found, table.Count() > 0);
    return table;
}

/// The first staff of its system, and the style.
std::vector<std::pair<int, BarlineStyle>> BarlinesOf(const CRunLengthImage& image, StaffTable table)
{
    // The table is a copy, so the caller's own stays as it was and can be compared further.
    PageBarlines strokes = FindBarlines(image, table);
    std::vector<std::pair<int, BarlineStyle>> barlines;
    for (const TypedBarline& barline : TypeSystemBarlines(table, image.Scale(), strokes.onStaves))
        barlines.emplace_back(barline.staff, barline.style);
    return barlines;
}

TEST(ClassicStaffFinder, AgreesWithTheDetectorOnOrdinaryPages)
{
    for (const char* name : {"melody-small", "melody-large", "piano", "hymn", "choir", "orchestra", "changing",
                             "notes-ledger", "melody.fat-specks", "melody-large.thin-broken"}) {
        SCOPED_TRACE(name);
        const CRunLengthImage image = RunsOf(TestPage(name));
        CStaffDetector detector(image, StaffMetrics::Of(image));
        StaffTable expected;
        ASSERT_TRUE(detector.Detect());
        detector.FillStaffTable(expected);
        GroupStaves(image, expected);

        const StaffTable found = FindClassically(image);
        ASSERT_EQ(found.Count(), expected.Count());
        for (int i = 0; i < found.Count(); ++i) {
            EXPECT_NEAR(found[i].xStart, expected[i].xStart, 1);
            EXPECT_NEAR(found[i].xEnd, expected[i].xEnd, 1);
            EXPECT_NEAR(found[i].First().Top(), expected[i].First().Top(), 1);
            EXPECT_NEAR(found[i].Last().Bottom(), expected[i].Last().Bottom(), 1);
            // The expected table went through GroupStaves and the found one did not, so the
            // classic finder has to set the links between staves itself.
            EXPECT_EQ(found[i].flags & StaffLink::Both, expected[i].flags & StaffLink::Both);
        }
        EXPECT_EQ(BarlinesOf(image, found), BarlinesOf(image, expected));
    }
}

/// As a job finds them, with the resolution corrected and the page straightened.
StaffTable StavesOfPage(const char* name, bool specialStaves)
{
    PageImages images{TestPage(name), {}};
    CPageRecognizer recognizer;
    recognizer.Options().specialStaves = specialStaves;
    CProgressInterface progress;
    RecogPageRequest request;
    StaffTable table;
    // The staves are copied out when a pass ends, and the run is then cancelled, since nothing
    // later is needed. If the callback never runs, the table stays empty.
    recognizer.onPassDone = [&](const char*) {
        table = recognizer.Staves();
        progress.CancelProgress();
    };
    images.Recognize(recognizer, request, progress);
    return table;
}

TEST(ClassicStaffFinder, IsChosenByTheOptionAndAgreesOnBentTurnedAndCutPages)
{
    // The strict difference shows that the option has an effect; if both calls ran the same
    // finder, the comparisons below would pass by themselves.
    EXPECT_LT(StavesOfPage("percussion", false).Count(), StavesOfPage("percussion", true).Count());
    for (const char* name : {"changing.waves-blur-600dpi", "melody-small.turn-blur", "song", "key-changes.turn-blur",
                             "keys-alto.turn-thin"}) {
        SCOPED_TRACE(name);
        const StaffTable found = StavesOfPage(name, false), expected = StavesOfPage(name, true);
        // Two empty tables would agree with each other, so an empty one has to fail here.
        ASSERT_GT(found.Count(), 0);
        ASSERT_EQ(found.Count(), expected.Count());
        for (int i = 0; i < found.Count(); ++i) {
            EXPECT_NEAR(found[i].xStart, expected[i].xStart, 1);
            EXPECT_NEAR(found[i].xEnd, expected[i].xEnd, 1);
        }
    }
}

TEST(ClassicStaffFinder, FollowsLinesThatBendTowardsTheBinding)
{
    constexpr int Space = 20, Drop = Space / 2;
    DrawnPage page(2400, 800);
    for (const int top : {200, 500}) {
        page.Staff(1000, 2200, top, Space);
        // Ten pieces of 80 continue the staff to the left, each one pixel lower: step 1 covers 920
        // to 1000 and step 10 covers 200 to 280. So the staff begins at 200 and lies half a space
        // lower there than at its right end.
        for (int step = 1; step <= Drop; ++step)
            page.Staff(1000 - 80 * step, 1080 - 80 * step, top + step, Space);
    }
    const StaffTable table = FindClassically(RunsOf(page.bitmap));
    ASSERT_EQ(table.Count(), 2);
    EXPECT_NEAR(table[1].xStart, 200, 2);
    EXPECT_NEAR(table[1].First().Top() - table[1].Last().Top(), Drop, 1);
}

TEST(ClassicStaffFinder, EndsAStaffBeforeTheBlackMarginOfTheScan)
{
    DrawnPage page(2400, 800);
    for (const int top : {200, 500})
        page.Staff(200, 2300, top, 20);
    // The black covers the last 20 pixels of the staves, so the expected end is its edge at 2280
    // and not 2300, where the lines were drawn to.
    page.Fill({2280, 0, 2400, 800});
    const StaffTable table = FindClassically(RunsOf(page.bitmap));
    ASSERT_EQ(table.Count(), 2);
    EXPECT_NEAR(table[0].xEnd, 2280, 4);
}

TEST(ClassicStaffFinder, KeepsAWornOuterLineBesideARowOfLedgerLines)
{
    constexpr int Space = 20;
    DrawnPage page(2400, 1000);
    const auto draw = [&](int row, int piece, int hole) {
        page.Erase({200, row - 1, 2200, row + 1});
        for (int x = 200; x < 2200; x += piece + hole)
            page.Fill({x, row - 1, x + piece, row + 1});
    };
    for (const int top : {200, 600}) {
        page.Staff(200, 2200, top, Space);
        const int bottom = top + 4 * Space;
        // The upper staff has its worn line at the bottom and the ledger row above, the lower one
        // the reverse. Taking the ledger row in place of the worn line would move the first line
        // to 180 or to 620.
        draw(top == 200 ? bottom : top, 20, 10);
        draw(top == 200 ? top - Space : bottom + Space, 42, 30);
    }
    const StaffTable table = FindClassically(RunsOf(page.bitmap));
    ASSERT_EQ(table.Count(), 2);
    EXPECT_NEAR(table[0].First().Top(), 200, 1);
    EXPECT_NEAR(table[1].First().Top(), 600, 1);
}

TEST(ClassicStaffFinder, SplitsOnlyTheFirstSystemWithAGap)
{
    DrawnPage page(2400, 1200);
    page.Staff(200, 2200, 200, 20);
    for (const int top : {500, 800}) {
        page.Staff(200, 1140, top, 20);
        page.Staff(1260, 2200, top, 20);
    }
    const StaffTable table = FindClassically(RunsOf(page.bitmap));
    // The whole staff, the two halves of the one at 500 and a single entry for the one at 800 make
    // four, though both lower staves have the same gap from 1140 to 1260.
    ASSERT_EQ(table.Count(), 4);
    EXPECT_NEAR(table[1].xEnd, 1140, 1);
    EXPECT_NEAR(table[2].xStart, 1260, 1);
    EXPECT_TRUE(table[1].sideGroupFlags & SideGroup::LeftPart);
    EXPECT_TRUE(table[2].sideGroupFlags & SideGroup::RightPart);
}

TEST(ClassicStaffFinder, TakesNeitherScrapsNorMoreStavesThanTheTableHolds)
{
    DrawnPage black(2400, 800), narrow(2400, 800), full(1200, 4000);
    black.Fill({0, 0, 2400, 800});
    narrow.Staff(1080, 1320, 200, 20);
    EXPECT_EQ(FindClassically(RunsOf(black.bitmap)).Count(), 0);
    EXPECT_EQ(FindClassically(RunsOf(narrow.bitmap)).Count(), 0);

    // The 38 staves have to exceed MostStavesOnPage, or no overflow arises. The last one begins at
    // 3800 and ends at 3848, inside the page.
    for (int i = 0; i < 38; ++i)
        full.Staff(100, 1100, 100 + i * 100, 12);
    const StaffTable table = FindClassically(RunsOf(full.bitmap));
    EXPECT_EQ(table.Count(), MostStavesOnPage);
    EXPECT_TRUE(table.overflowed);
}

} // namespace
} // namespace vx
