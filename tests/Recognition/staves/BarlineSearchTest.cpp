#include "Recognition/staves/BarlineSearch.h"

#include "Recognition/DrawnPage.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

StaffTable FindSystems(const CRunLengthImage& image)
{
    CStaffDetector detector(image, StaffMetrics::Of(image));
    EXPECT_TRUE(detector.Detect());
    StaffTable table;
    detector.FillStaffTable(table);
    GroupStaves(image, table);
    return table;
}

std::vector<BarlineStyle> ReadBarlines(DrawnPage& page)
{
    const CRunLengthImage& image = page.Runs();
    StaffTable table = FindSystems(image);
    PageBarlines strokes = FindBarlines(image, table);
    std::vector<BarlineStyle> styles;
    for (const TypedBarline& barline : TypeSystemBarlines(table, image.Scale(), strokes.onStaves))
        styles.push_back(barline.style);
    return styles;
}

TEST(BarlineSearch, FindsTheLinesThatCloseASystemOrASectionWhenOnlyTheyStopAtItsGap)
{
    DrawnPage page(1800, 700);
    for (const int x : {100, 600, 1100, 1500})
        page.Fill({x, 199, x + 3, 481});
    for (const int top : {200, 400}) {
        page.Staff(100, 1700, top);
        for (const int x : {800, 811, 1300, 1679}) // a double barline, a stem on both staves, and the end
            page.Fill({x, top - 1, x + 3, top + 81});
        page.Fill({1690, top - 1, 1700, top + 81});
    }
    EXPECT_THAT(ReadBarlines(page),
                testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Double, BarlineStyle::Single,
                                     BarlineStyle::Single, BarlineStyle::Final));
}

TEST(BarlineSearch, AThickLineThatIsWornOnOneStaffStillClosesItsRepeat)
{
    DrawnPage page(1800, 700);
    for (const auto& [top, width] : {std::pair(200, 10), {400, 8}}) {
        page.Staff(100, 1700, top);
        for (const int y : {top + 30, top + 50})
            page.Fill({1670, y - 3, 1676, y + 3});
        for (const int x : {100, 600, 1100, 1681})
            page.Fill({x, top - 1, x + 5, top + 81});
        page.Fill({1691, top - 1, 1691 + width, top + 81});
    }
    page.Fill({100, 199, 105, 481});
    EXPECT_THAT(ReadBarlines(page),
                testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Single, BarlineStyle::EndRepeat));
}

/// The thick line begins closer behind the thin one than the lines of two staves may lie apart.
TEST(BarlineSearch, FindsBothLinesThatCloseTheRepeatOfAQuartet)
{
    DrawnPage page(1800, 1100);
    for (const int top : {200, 400, 600, 800}) {
        page.Staff(100, 1700, top);
        for (const int y : {top + 30, top + 50})
            page.Fill({1676, y - 3, 1682, y + 3});
    }
    for (const CRect& line : {CRect(100, 199, 103, 881), CRect(600, 199, 603, 881), CRect(1687, 199, 1690, 881),
                              CRect(1692, 199, 1700, 881)})
        page.Fill(line);
    EXPECT_THAT(ReadBarlines(page), testing::ElementsAre(BarlineStyle::Single, BarlineStyle::EndRepeat));
}

TEST(BarlineSearch, ADoubleBarlineOfAPianoMayBePlainInTheLowerStaff)
{
    DrawnPage page(1800, 700);
    page.Fill({100, 199, 103, 481});
    for (const int top : {200, 400}) {
        page.Staff(100, 1700, top);
        for (const int x : {600, 1100, 1697})
            page.Fill({x, top - 1, x + 3, top + 81});
    }
    for (const int x : {1089, 1686})
        page.Fill({x, 199, x + 3, 281});
    EXPECT_THAT(ReadBarlines(page),
                testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Double, BarlineStyle::Double));
}

/// A melody above a piano has a barline of its own.
TEST(StaffGrouping, FollowsAThinOpeningLineThatLeansFromStaffToStaff)
{
    DrawnPage page(1800, 900);
    for (const int top : {200, 400, 600})
        page.Staff(100, 1700, top);
    for (int piece = 0; piece < 12; ++piece)
        page.Fill({100 + piece, 200 + 40 * piece, 101 + piece, 240 + 40 * piece});
    const std::vector<StaffRange> systems = FindSystems(page.Runs()).Systems();
    ASSERT_EQ(systems.size(), 1u);
    EXPECT_EQ(systems[0].Count(), 3);
}

TEST(StaffGrouping, JoinsASystemWhoseOpeningLineIsFaintLikeTheOthersOfItsPage)
{
    for (const bool hasMelody : {false, true}) {
        DrawnPage page(1800, 1500);
        for (const int top : {200, 600, 1000}) {
            for (const int staff : {top, top + 180})
                page.Staff(100, 1700, staff);
            if (top < 1000)
                page.Fill({100, top - 1, 103, top + 261});
            for (const int x : {600, 1100, 1697})
                page.Fill({x, top - 1, x + 3, top + 261});
            if (hasMelody && top == 1000)
                page.Erase({90, top + 90, 1710, top + 170});
        }
        EXPECT_EQ(FindSystems(page.Runs()).Systems().size(), hasMelody ? 4U : 3U);
    }
}

TEST(BarlineSearch, TwoOfFourStavesWithAStemAtTheSamePlaceHaveNoBarlineThere)
{
    DrawnPage page(1800, 1100);
    for (const int top : {200, 400, 600, 800}) {
        page.Staff(100, 1700, top);
        for (const int x : {600, 1100, 1697})
            page.Fill({x, top - 1, x + 3, top + 81});
        if (top < 600)
            page.Fill({850, top - 1, 853, top + 81});
    }
    page.Fill({100, 199, 103, 881});
    const CRunLengthImage& image = page.Runs();
    StaffTable table = FindSystems(image);
    ASSERT_EQ(table.Systems().size(), 1U);
    EXPECT_EQ(FindBarlines(image, table).onStaves[0].size(), 4U);
}

TEST(BarlineSearch, TheStemsOfTwoHandsInOneLineAreNoBarline)
{
    DrawnPage page(1800, 700);
    for (const int top : {200, 430})
        page.Staff(100, 1700, top);
    for (const int x : {100, 600, 1100, 1697})
        page.Fill({x, 199, x + 3, 511});
    const auto drawChord = [&](const std::vector<int>& heads, int bottom) {
        for (const int y : heads)
            page.Head({863, y});
        page.Fill({850, heads.front(), 853, bottom});
        page.Fill({760, bottom - 10, 853, bottom}); // the beam
    };
    drawChord({180}, 300);
    drawChord({340, 360, 380, 400}, 540);
    for (const int ledger : {180, 350, 370, 390, 410})
        page.Fill({842, ledger - 1, 883, ledger + 1});
    const CRunLengthImage& image = page.Runs();
    StaffTable table = FindSystems(image);
    EXPECT_EQ(FindBarlines(image, table).onStaves[0].size(), 4U);
}

TEST(BarlineSearch, FindsTheDottedAndTheDashedLineThatCrossAllStaves)
{
    DrawnPage page(1800, 900);
    page.Fill({100, 199, 103, 681});
    for (const int top : {200, 400, 600}) {
        page.Staff(100, 1700, top);
        for (const int x : {900, 1697})
            page.Fill({x, top - 1, x + 3, top + 81});
        for (int y = top + 2; y < top + 80; y += 7)
            page.Fill({500, y, 503, y + 3});
        for (int y = top + 5; y < top + 80; y += 20)
            if (top != 400 || y != top + 25) // as where a dash falls on a line
                page.Fill({1300, y, 1303, y + 10});
        for (int y = top + 10; y < top + 80; y += 20) { // large dots, and those of a chord
            page.Fill({1100, y - 5, 1110, y + 5});
            page.Fill({1488, y - 6, 1512, y + 6});
            page.Fill({1523, y - 4, 1531, y + 4});
        }
        if (top == 200) // dots on one staff only
            for (int y = top + 2; y < top + 80; y += 7)
                page.Fill({700, y, 703, y + 3});
    }
    const CRunLengthImage& image = page.Runs();
    StaffTable table = FindSystems(image);
    std::vector<int> places;
    const PageBarlines barlines = FindBarlines(image, table);
    for (const BarlineEntry& barline : barlines.onStaves[0])
        places.push_back(barline.x0 / 10);
    EXPECT_THAT(places, testing::ElementsAre(10, 50, 90, 110, 130, 169));
}

} // namespace
} // namespace vx
