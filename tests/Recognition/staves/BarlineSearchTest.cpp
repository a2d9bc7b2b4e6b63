/*
 * Draws small pages out of filled rectangles and checks which barlines are read back from them. A
 * page passes through staff detection, the filling of the staff table and the grouping into
 * systems, and then through the barline search, which works on that grouped table. The tests
 * compare the typed styles, the rough places of the strokes, or the systems alone. The last test
 * needs no page and feeds stroke widths straight to the clustering.
 */
#include "Recognition/staves/BarlineSearch.h"

#include "Recognition/DrawnPage.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"

#include <gmock/gmock.h>

#include <initializer_list>

namespace vx {
namespace {

/// Each with thin barlines of its own.
void DrawStaves(DrawnPage& page, std::initializer_list<int> tops, std::initializer_list<int> barlines = {})
{
    for (const int top : tops) {
        page.Staff(100, 1700, top);
        // Staff lines lie 20 apart and are 2 thick, so these strokes run from the upper edge of
        // the first line to the lower edge of the fifth, 199 to 281 for a staff at 200, and leave
        // the gap between staves white.
        for (const int x : barlines)
            page.Fill({x, top - 1, x + 3, top + 81});
    }
}

// One stroke runs through the gaps from the first staff to the last. With the same top given twice
// it stays on one staff.
void DrawLinesAcross(DrawnPage& page, int firstTop, int lastTop, std::initializer_list<int> barlines)
{
    for (const int x : barlines)
        page.Fill({x, firstTop - 1, x + 3, lastTop + 81});
}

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
    // The opening line at the left edge gets no entry here, although the search itself reports it:
    // the tests draw one at 100, and their lists of styles begin with the line at 600.
    for (const TypedBarline& barline : TypeSystemBarlines(table, image.Scale(), strokes.onStaves))
        styles.push_back(barline.style);
    return styles;
}

/// In tens of pixels
std::vector<int> PlacesOfLinesOnFirstStaff(DrawnPage& page)
{
    const CRunLengthImage& image = page.Runs();
    StaffTable table = FindSystems(image);
    const PageBarlines barlines = FindBarlines(image, table);
    std::vector<int> places;
    // The division drops the last digit, so a line at 1697 counts as 169. A line at 100 that is
    // found one pixel further left would already give 9.
    for (const BarlineEntry& barline : barlines.onStaves[0])
        places.push_back(barline.x0 / 10);
    return places;
}

// The lines at 600, 1100 and 1500 cross the gap. The pair at 800 and 811 and the thin and thick
// pair at 1679 and 1690 stop at it and still count, but the lone stroke at 1300 must yield no
// entry.
TEST(BarlineSearch, FindsTheLinesThatCloseASystemOrASectionWhenOnlyTheyStopAtItsGap)
{
    DrawnPage page(1800, 700);
    DrawLinesAcross(page, 200, 400, {100, 600, 1100, 1500});
    DrawStaves(page, {200, 400}, {800, 811, 1300, 1679}); // a double barline, a stem on both staves, and the end
    for (const int top : {200, 400})
        page.Fill({1690, top - 1, 1700, top + 81});
    EXPECT_THAT(ReadBarlines(page),
                testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Double, BarlineStyle::Single,
                                     BarlineStyle::Single, BarlineStyle::Final));
}

TEST(BarlineSearch, AThickLineThatIsWornOnOneStaffStillClosesItsRepeat)
{
    DrawnPage page(1800, 700);
    // The closing stroke is 10 wide on the upper staff and 8 on the lower, against 5 for the thin
    // lines, and must still make one end repeat with the dots. These strokes stop at the gap; the
    // one at 100, drawn last, joins the staves.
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
    DrawStaves(page, {200, 400, 600, 800});
    for (const int top : {200, 400, 600, 800})
        for (const int y : {top + 30, top + 50})
            page.Fill({1676, y - 3, 1682, y + 3});
    DrawLinesAcross(page, 200, 800, {100, 600, 1687});
    page.Fill({1692, 199, 1700, 881});
    EXPECT_THAT(ReadBarlines(page), testing::ElementsAre(BarlineStyle::Single, BarlineStyle::EndRepeat));
}

TEST(BarlineSearch, FindsTheThinLineOfARepeatThatNearlyTouchesTheFrayedThickOne)
{
    DrawnPage page(1800, 700);
    DrawStaves(page, {200, 400});
    DrawLinesAcross(page, 200, 400, {100, 600, 1100, 1697});
    page.Fill({1106, 199, 1116, 481});
    // The fray covers two rows in five of columns 1104 and 1105, so in those rows just column 1103
    // stays white between the two lines. The plain line at 1697 ends the staves and is not among
    // the expected styles.
    for (int y = 199; y < 481; y += 5)
        page.Fill({1104, y, 1106, y + 2});
    for (const int top : {200, 400})
        for (const int y : {top + 30, top + 50})
            page.Fill({1089, y - 3, 1095, y + 3});
    EXPECT_THAT(ReadBarlines(page), testing::ElementsAre(BarlineStyle::Single, BarlineStyle::EndRepeat));
}

TEST(BarlineSearch, ADoubleBarlineOfAPianoMayBePlainInTheLowerStaff)
{
    DrawnPage page(1800, 700);
    DrawLinesAcross(page, 200, 400, {100});
    DrawStaves(page, {200, 400}, {600, 1100, 1697});
    DrawLinesAcross(page, 200, 200, {1089, 1686});
    EXPECT_THAT(ReadBarlines(page),
                testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Double, BarlineStyle::Double));
}

TEST(BarlineSearch, AFinalBarlineUnderDoubleOnesRepeatsNothing)
{
    for (const int thin : {1676, 1678}) { // so far before the thick line, or as near as to the next staff's first line
        SCOPED_TRACE(thin);
        DrawnPage page(1800, 900);
        DrawLinesAcross(page, 200, 600, {100, 600, 1100});
        // The upper staves have thin lines at 1685 and 1697, the lowest a thin one at 1676 or 1678
        // and a thick one from 1688. Together they show more than two places, but must read as one
        // final barline.
        DrawStaves(page, {200, 400}, {1685, 1697});
        DrawStaves(page, {600}, {thin});
        page.Fill({1688, 599, 1699, 681});
        EXPECT_THAT(ReadBarlines(page),
                    testing::ElementsAre(BarlineStyle::Single, BarlineStyle::Single, BarlineStyle::Final));
    }
}

TEST(StaffGrouping, FollowsAThinOpeningLineThatLeansFromStaffToStaff)
{
    DrawnPage page(1800, 900);
    DrawStaves(page, {200, 400, 600});
    // Twelve pieces, each 40 high and one pixel further right than the last, lead from 200 down to
    // 680. The gaps between the staves are 120 high, so no single piece spans one, and the line
    // has to be followed sideways.
    for (int piece = 0; piece < 12; ++piece)
        page.Fill({100 + piece, 200 + 40 * piece, 101 + piece, 240 + 40 * piece});
    const std::vector<StaffRange> systems = FindSystems(page.Runs()).Systems();
    ASSERT_EQ(systems.size(), 1u);
    EXPECT_EQ(systems[0].Count(), 3);
}

/// A melody above a piano has barlines of its own.
TEST(StaffGrouping, JoinsASystemWhoseOpeningLineIsFaintLikeTheOthersOfItsPage)
{
    for (const bool hasMelody : {false, true}) {
        DrawnPage page(1800, 1500);
        for (const int top : {200, 600, 1000}) {
            DrawStaves(page, {top, top + 180});
            DrawLinesAcross(page, top, top + 180, {600, 1100, 1697});
            if (top < 1000)
                DrawLinesAcross(page, top, top + 180, {100});
            if (hasMelody && top == 1000)
                page.Erase({90, top + 90, 1710, top + 170});
        }
        EXPECT_EQ(FindSystems(page.Runs()).Systems().size(), hasMelody ? 4U : 3U);
    }
}

TEST(BarlineSearch, TwoOfFourStavesWithAStemAtTheSamePlaceHaveNoBarlineThere)
{
    DrawnPage page(1800, 1100);
    DrawStaves(page, {200, 400}, {600, 850, 1100, 1697});
    DrawStaves(page, {600, 800}, {600, 1100, 1697});
    DrawLinesAcross(page, 200, 800, {100});
    EXPECT_EQ(FindSystems(page.Runs()).Systems().size(), 1U);
    EXPECT_THAT(PlacesOfLinesOnFirstStaff(page), testing::ElementsAre(10, 60, 110, 169));
}

TEST(BarlineSearch, TheStemsOfTwoHandsInOneLineAreNoBarline)
{
    DrawnPage page(1800, 700);
    DrawStaves(page, {200, 430});
    DrawLinesAcross(page, 200, 430, {100, 600, 1100, 1697});
    const auto drawChord = [&](const std::vector<int>& heads, int bottom) {
        for (const int y : heads)
            page.Head({863, y});
        // The stem starts at the first head, so heads are listed from the top down. Both stems
        // stand at 850 and cover their staves from top to bottom, 180 to 300 over the upper and
        // 340 to 540 over the lower, with a white break of 40 between them.
        page.Fill({850, heads.front(), 853, bottom});
        page.Fill({760, bottom - 10, 853, bottom}); // the beam
    };
    drawChord({180}, 300);
    drawChord({340, 360, 380, 400}, 540);
    for (const int ledger : {180, 350, 370, 390, 410})
        page.Fill({842, ledger - 1, 883, ledger + 1});
    EXPECT_THAT(PlacesOfLinesOnFirstStaff(page), testing::ElementsAre(10, 60, 110, 169));
}

TEST(BarlineSearch, FindsTheDottedAndTheDashedLineThatCrossAllStaves)
{
    DrawnPage page(1800, 900);
    DrawLinesAcross(page, 200, 600, {100});
    DrawStaves(page, {200, 400, 600}, {900, 1697});
    for (const int top : {200, 400, 600}) {
        for (int y = top + 2; y < top + 80; y += 7)
            page.Fill({500, y, 503, y + 3});
        // One of the four dashes on the middle staff is left out, and the line at 1300 must still
        // be found.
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
    EXPECT_THAT(PlacesOfLinesOnFirstStaff(page), testing::ElementsAre(10, 50, 90, 110, 130, 169));
}

TEST(BarlineWidths, AWornLineMakesTheOthersNotThick)
{
    const auto typeOf = [](const std::vector<int>& widths) {
        BarlineTable barlines(1);
        // Widths count relative to each other: the single 2 does not make the 6s thick, while a 12
        // is thick beside 4s, even as one of two. The strokes enter as thin, so a thick one comes
        // from the clustering.
        for (const int width : widths) {
            const int x = 100 * int(barlines[0].size());
            barlines[0].push_back({x, 0, x + width, 100, StrokeKind::Thin});
        }
        ClusterBarlineWidths({0, 1}, 7, barlines);
        std::vector<bool> thick;
        for (const BarlineEntry& line : barlines[0])
            thick.push_back(line.Is(StrokeKind::Thick));
        return thick;
    };
    EXPECT_EQ(typeOf({6, 6, 2, 6, 6, 6}), std::vector<bool>(6));
    EXPECT_EQ(typeOf({4, 4, 4, 12}), std::vector<bool>({false, false, false, true}));
    EXPECT_EQ(typeOf({12, 4}), std::vector<bool>({true, false}));
}

} // namespace
} // namespace vx
