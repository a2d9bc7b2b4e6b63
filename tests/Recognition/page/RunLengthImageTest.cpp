/*
 * Draws small pages in memory and checks what is measured on their black and white runs: single
 * runs, lists of runs, ink profiles, traced strokes and grown boxes. The expected values come from
 * the drawn pixels themselves or from figures that can be worked out by hand. Other tests feed
 * plain numbers to curve fitting, segment geometry and fuzzy scoring, and the last two check the
 * resolution and the black rims of a scanned page.
 */
#include "Recognition/DrawnPage.h"
#include "Recognition/page/FuzzyScore.h"
#include "Recognition/page/PagePreparation.h"

#include <gmock/gmock.h>

#include <random>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

TEST(RunLengthImage, AgreesWithThePixelsAtAnyWidth)
{
    // The standard fixes the sequence of mt19937 for a given seed, so a failure comes back with
    // the same pixels.
    std::mt19937 random(1);
    for (const int width : {1, 7, 31, 32, 33, 64, 100}) {
        Rows rows(9, std::string(width, '.'));
        // Two times in three a pixel copies its left neighbour, which makes runs of many lengths
        // instead of mere noise.
        for (std::string& row : rows)
            for (int x = 0; x < width; ++x)
                row[x] = x > 0 && random() % 3 ? row[x - 1] : ".#"[random() % 2];
        DrawnPage page(rows);
        const CRunLengthImage& image = page.Runs();
        Profile across, down;
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < width; ++x) {
                const char other = rows[y][x] == '#' ? '.' : '#';
                // Without the other colour on the left, rfind gives npos and adding 1 wraps it to
                // 0; without it on the right, npos is cut to the width. Runs are half open: in
                // "##.." the pixel at 1 has start 0 and end 2.
                const int start = int(rows[y].rfind(other, x) + 1),
                          end = int(std::min<size_t>(rows[y].find(other, x), width));
                ASSERT_THAT(image.RowRunAt(x, y), FieldsAre(start, end, other == '.'))
                    << width << ": " << x << ", " << y;
                ASSERT_EQ(image.ColumnRunAt(x, y).black, other == '.');

                const Rect16 rest(x, y, width, 9);
                ASSERT_EQ(image.RowProfile(rest, across)[0], std::count(rows[y].begin() + x, rows[y].end(), '#'));
                // Rows and columns of one rectangle hold the same ink, so the two totals must
                // agree.
                ASSERT_EQ(image.ColumnProfile(rest, down).total, across.total);
            }
    }
}

TEST(RunLengthImage, HasNothingOutsideThePage)
{
    DrawnPage page({"###", "##."});
    const CRunLengthImage& image = page.Runs();
    EXPECT_THAT(image.RowRunAt(0, -1), FieldsAre(0, 0, false));
    EXPECT_THAT(image.RowRunAt(-1, 0), FieldsAre(0, 0, false));
    EXPECT_THAT(image.RowRunAt(3, 0), FieldsAre(3, 3, false));
    EXPECT_THAT(image.RowProfile({0, 0, 3, 2}), FieldsAre(2, 3, 3, 5));
    Profile profile;
    // One row too many empties the whole profile, even for the two rows that are on the page.
    EXPECT_THAT(image.RowProfile({0, 0, 3, 3}, profile).counts, ElementsAre(0, 0, 0));

    Rect16 rect(0, 0, 1, 1);
    // The left edge would become -1 and is held at 0; the result tells that the box was cut.
    EXPECT_FALSE(image.InflateAndClip(rect, 1, 0));
    EXPECT_EQ(rect, Rect16(0, 0, 2, 1));
}

TEST(RunLengthImage, ListsRunsThatMeetRanges)
{
    DrawnPage page({"##..#..###", "#.........", "..........", "#........."});
    const CRunLengthImage& image = page.Runs();
    std::vector<Interval> runs;
    // The black runs are 0 to 1, 4 to 4 and 7 to 9, ends included. The last two ranges meet the
    // same run, which is listed once.
    EXPECT_TRUE(image.RowRunList({{1, 2}, {7, 7}, {9, 9}}, 0, RunKind::Black, runs));
    EXPECT_THAT(runs, ElementsAre(FieldsAre(0, 1), FieldsAre(7, 9)));
    EXPECT_FALSE(image.RowRunList({{0, 9}}, 0, RunKind::White, runs, 3));

    runs.clear();
    // Row 2 is paper here, and the runs beside it count because of the last argument. The first
    // covers rows 0 to 1 but is cut to the given rectangle, which begins at row 1.
    image.ColumnRunList({{2, 2}}, 0, RunKind::Black, runs, {0, 1, 10, 3}, true);
    EXPECT_THAT(runs, ElementsAre(FieldsAre(1, 1), FieldsAre(3, 3)));
}

TEST(RunLengthImage, MeasuresASlantedBand)
{
    DrawnPage page({"#...", "##..", ".###", "..#."});
    Profile columns;
    // The band is two rows high and sinks one row per column: column 0 takes rows 0 and 1, column
    // 2 takes rows 2 and 3.
    EXPECT_EQ(page.Runs().BandProfile({0, 0, 3, 3, 2}, columns), 6);
    EXPECT_THAT(columns.counts, ElementsAre(2, 2, 2, 0));
    EXPECT_EQ(page.Runs().BandProfile({0, 0, 10000, 0, 1}, columns), -1);
}

TEST(StrokeTracing, FollowsStepsOfOneLineAndBridgesOneGap)
{
    DrawnPage level(600, 30), upright(30, 600);
    for (const CRect& piece : {CRect(10, 9, 130, 10), CRect(110, 10, 250, 11), CRect(253, 10, 300, 11),
                               CRect(280, 11, 400, 12), CRect(380, 14, 500, 15)}) {
        level.Fill(piece);
        upright.Fill({piece.top, piece.left, piece.bottom, piece.right});
    }
    // Columns 250 to 252 are blank: a limit of 4 bridges them, the 3 used for the upright page
    // does not. The trace ends at 400 because the last piece lies three rows lower.
    EXPECT_THAT(level.Runs().TraceHorizontalStroke({150, 0, 160, 30}, 4), FieldsAre(CPoint(10, 9), CPoint(400, 11)));
    EXPECT_THAT(upright.Runs().TraceVerticalStroke({0, 150, 30, 160}, 3), FieldsAre(CPoint(9, 10), CPoint(10, 250)));
    EXPECT_THAT(level.Runs().TraceHorizontalStroke({0, 20, 600, 30}, 4), FieldsAre(CPoint(), CPoint()));
}

TEST(StrokeTracing, GrowsBoxesOverWhatTouchesThem)
{
    DrawnPage page({"........", ".#####.#", "..###...", "..#.#...", "...#....", "........"});
    const CRunLengthImage& image = page.Runs();
    Rect16 box(3, 1, 3, 1);
    image.GrowBoxHorizontally(box);
    EXPECT_EQ(box, Rect16(1, 1, 5, 1));
    image.GrowBoxDown(box, 2);
    EXPECT_EQ(box.bottom, 3);
    EXPECT_TRUE(image.GrowBoxLimited(box, 5));
    EXPECT_EQ(box, Rect16(1, 1, 5, 4));
    EXPECT_FALSE(image.GrowBoxLimited(box = {1, 1, 1, 1}, 2));
}

TEST(Profile, FindsTheInkOfBareStaffLines)
{
    Profile columns;
    for (const auto& [ink, often] : {std::pair(0, 500), {10, 100}, {11, 20}, {30, 60}, {80, 5}})
        columns.counts.insert(columns.counts.end(), often, ink);
    EXPECT_EQ(HistogramPeakValue(columns, 90, 20), 11);
    columns.counts.assign(3, 60); // too few for the level to sink by an eighth
    EXPECT_NEAR(HistogramPeakValue(columns, 90, 20), 60, 1);
}

TEST(Profile, FitsCurvesUpToTheFirstZero)
{
    std::vector<int> values;
    for (int i = 0; i < 60; ++i)
        values.push_back(i < 40 ? i * i + 3 * i : 0);
    const CurveFit parabola = FitParabola(values, 4);
    EXPECT_EQ(parabola.points, 40);
    EXPECT_NEAR(parabola.a, 1, 1e-6);
    EXPECT_NEAR(parabola.b, 3, 1e-6);
    // Over 0 to 39 the best line through i * i has the slope 39, and 3 * i adds 3.
    EXPECT_NEAR(FitLine(values, 4).b, 42, 1e-6);
    values[7] = 0;
    EXPECT_EQ(FitLine(values, 4).points, 0);
}

TEST(RectGeometry, TellsWhetherLinesMeet)
{
    CPoint meeting;
    EXPECT_TRUE(SegmentsIntersect({5, 0}, {5, 10}, {10, 4}, {0, 4}, nullptr, &meeting));
    EXPECT_EQ(meeting, CPoint(5, 4));
    // The lines cross at 4.5, 4.5, and the fractions are dropped.
    EXPECT_TRUE(SegmentsIntersect({0, 0}, {10, 10}, {0, 9}, {9, 0}, nullptr, &meeting));
    EXPECT_EQ(meeting, CPoint(4, 4));
    EXPECT_TRUE(SegmentsIntersect({0, 3}, {10, 3}, {2, 3}, {5, 3}));
    EXPECT_FALSE(SegmentsIntersect({0, 0}, {10, 10}, {0, 1}, {9, 10}));
    // A segment that lies wholly inside does not cross the outline.
    EXPECT_FALSE(IntersectsSegment({0, 0, 10, 10}, {2, 2}, {7, 5}));
    EXPECT_TRUE(IntersectsSegment({0, 0, 10, 10}, {2, 2}, {17, 5}));
    EXPECT_EQ(HorizontalGap({0, 0, 10, 1}, {10, 0, 5, 1}), 1);
}

TEST(FuzzyScore, WeighsTheRampsOfTrapezoids)
{
    // The ramps rise from 0 to 4 and fall from 6 to 10. The values 1, 4, 8 and 11 score 0.25, 1,
    // 0.5 and 0; weighted by 1, 2, 4 and 1 that is 0.25 + 2 + 2 + 0, over a weight of 8.
    EXPECT_DOUBLE_EQ(FuzzyScore({{1, 0, 10, 4, 6, 1}, {2, 0, 10, 4, 6, 4}, {4, 0, 10, 4, 6, 8}, {1, 0, 10, 4, 6, 11}}),
                     4.25 / 8);
    EXPECT_EQ(FuzzyScore({}), 0);
}

TEST(PagePreparation, ReadsBothKindsOfResolutionField)
{
    // A metre has 39.37 inches, so 11811 gives 300 and 7874 gives 200. 11700 would be about 297
    // and still counts as 300, as do zero and negative fields.
    for (const auto& [field, dpi] : {std::pair(11811, 300), {11700, 300}, {7874, 200}, {0, 300}, {-5, 300}}) {
        DibHeader dib;
        dib.xPixelsPerMeter = dib.yPixelsPerMeter = field;
        EXPECT_EQ(ResolutionOfPage(dib), dpi) << field;
    }
}

TEST(PagePreparation, OnlyTheBlackBesideThePageBecomesPaper)
{
    const CRect rim(380, 0, 400, 1000);
    DrawnPage page(400, 1000);
    page.Staff(0, 400, 300);     // its lines lead into the black
    page.Fill({0, 500, 3, 600}); // the first barline of a page that was cut off there
    page.Erase(rim);
    // The expected rows are taken while the rim is blank, before it is filled with black.
    const Rows printed = RowsOf(page.bitmap);
    page.Fill(rim);
    EraseBlackRims(page.bitmap);
    EXPECT_TRUE(RowsOf(page.bitmap) == printed);
}

} // namespace
} // namespace vx
