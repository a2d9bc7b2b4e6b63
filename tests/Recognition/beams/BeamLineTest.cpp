/*
 * Draws beams, staff lines, stems and slurs pixel by pixel and checks what the beam code makes of
 * them. The cases go from tracing and joining a single beam to counting the lines of a beam at a
 * stem. The staff parameters are built from the ink on the page, so each test draws first, then
 * calls Build, then traces or counts.
 */
#include "Recognition/beams/BeamLine.h"

#include "Recognition/DrawnPage.h"
#include "Recognition/beams/BeamBandTracer.h"
#include "Recognition/beams/StemBeams.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

class Beams : public testing::Test
{
protected:
    /// From (100, top) to the right, a row lower every five columns.
    void DrawBeam(int top, int thickness, int right = 250)
    {
        // The division drops the remainder, which makes steps: for top 100 the beam starts at row
        // 100 and its last column, 249, at row 129.
        for (int x = 100; x < right; ++x)
            page.Fill({x, top + (x - 100) / 5, x + 1, top + (x - 100) / 5 + thickness});
        staff.Build(record, page.Runs(), NoteheadSizePair::Of(record), 0);
    }

    DrawnPage page{500, 400};
    // Needs page, so it must stay declared after it.
    const StaffRecord record = page.Staff(10, 490, 250);
    StaveParams staff;
};

TEST_F(Beams, AreTracedBothWaysFromAStemAndJoined)
{
    DrawBeam(100, 10);
    // Both traces start from the same point in the middle of the beam, where its top row is 100 +
    // 75 / 5 = 115, and go to opposite sides of the page.
    const BeamLine left = TraceBeam({175, 115}, 0, 300, staff), right = TraceBeam({175, 115}, 499, 300, staff);
    const BeamLine whole = JoinBeamHalves(left, right);
    ASSERT_TRUE(whole.valid);
    EXPECT_NEAR(whole.x1, 100, 1);
    EXPECT_NEAR(whole.x2, 249, 1);
    EXPECT_NEAR(whole.y2, 129, 1);
    EXPECT_NEAR(whole.slope, 0.2, 0.03);
    EXPECT_EQ(whole.thickness, 10);
    // Tracing also feeds the beam's thickness into the staff parameters, so later traces depend on
    // earlier ones.
    EXPECT_EQ(staff.beamThickness.Mean(), 10) << "it was 9 before";
    EXPECT_FALSE(TraceBeam({400, 250}, 499, 390, staff).valid) << "a staff line is no beam";
}

TEST_F(Beams, AreThickerThanTheThickestLineOfACoarseStaff)
{
    constexpr int Space = 8, Top = 100;
    StaffRecord coarse = page.Staff(10, 490, Top, Space);
    // Takes a row from three of the five lines. They keep one row and the other two keep two,
    // hence the sum of 3 + 4 = 7 below.
    for (const int line : {0, 2, 4})
        page.Erase({10, Top + line * Space - 1, 490, Top + line * Space});
    coarse.lineSum = 7;
    // The beam has three rows, just one more than the thickest line.
    page.Fill({100, 60, 200, 63});
    staff.Build(coarse, page.Runs(), NoteheadSizePair::Of(coarse), 0);
    EXPECT_TRUE(TraceBeam({100, 60}, 499, 390, staff).valid);
    EXPECT_FALSE(TraceBeam({100, Top + Space}, 499, 390, staff).valid) << "two rows, where others have one";
}

/// Its columns are longer than it is thick.
TEST_F(Beams, AreThickerThanASteepSlur)
{
    for (const int thickness : {8, 12}) {
        // Both strokes use the same place, so the earlier one has to go first.
        page.Erase({90, 40, 210, 170});
        // The stroke rises six rows in five columns. Measured across it, 8 rows are only about 5
        // thick and 12 rows about 7.7, and only the latter is to pass as a beam.
        for (int x = 100; x < 200; ++x)
            page.Fill({x, 160 - (x - 100) * 6 / 5, x + 1, 160 - (x - 100) * 6 / 5 + thickness});
        staff.Build(record, page.Runs(), NoteheadSizePair::Of(record), 0);
        EXPECT_EQ(TraceBeam({100, 162}, 499, 390, staff).valid, thickness == 12);
    }
}

TEST_F(Beams, AreThickerThanALineThatIsFarThickerThanTheOthers)
{
    constexpr int Space = 12, Top = 100;
    StaffRecord uneven = page.Staff(10, 490, Top, Space);
    page.Fill({10, Top + Space - 1, 490, Top + Space + 2});
    uneven.lineSum = 10;
    // Five rows, against at least three of the thickened line.
    page.Fill({100, 60, 200, 65});
    staff.Build(uneven, page.Runs(), NoteheadSizePair::Of(uneven), 0);
    EXPECT_TRUE(TraceBeam({100, 62}, 499, 390, staff).valid);
    EXPECT_FALSE(TraceBeam({100, Top + Space}, 499, 390, staff).valid);
}

/// There the edge of the line is ragged, so that it is nearly as thick as the thinnest beam.
TEST_F(Beams, DoNotGoOnAlongTheStaffLineInWhichTheyLie)
{
    constexpr int Space = 16, Top = 100, Left = 100, Right = 180;
    StaffRecord record = page.Staff(10, 490, Top, Space);
    record.lineSum = 15;
    // Adds a row to each of the five lines, which makes three rows each and the sum of 15.
    for (int line = 0; line < 5; ++line)
        page.Fill({10, Top + line * Space + 1, 490, Top + line * Space + 2});
    // One more row for 28 columns beyond the beam: the ragged edge that could lead the trace on to
    // column 208 instead of 180.
    page.Fill({Right, Top + 2, Right + 28, Top + 3});
    page.Fill({Left, Top - 3, Right, Top + 6});
    const CRect stem(Right - 4, Top - 3, Right, Top + 70);
    page.Fill(stem);
    staff.Build(record, page.Runs(), NoteheadSizePair::Of(record), 0);
    // Set after Build, so that the measured value doesn't replace it.
    staff.lineInk = 3 * Space;
    const BeamLine beam = BeamBandTracer(stem, staff, staff.MinBeamRun()).TraceBothEnds()[CLocStem::Upper];
    ASSERT_TRUE(beam.valid);
    EXPECT_NEAR(beam.x2, Right, 2);
}

TEST_F(Beams, CountLinesThatHaveRunIntoEachOther)
{
    // The 22 rows are taken for two lines of 11, and the negative thickness marks them as run
    // together. After Normalize, y1 is 110, the last row of the upper half.
    DrawBeam(100, 22);
    BeamLine line = TraceBeam({100, 121}, 499, 0, staff);
    EXPECT_EQ(line.lineCount, 2);
    EXPECT_EQ(line.thickness, -11);
    line.Normalize();
    EXPECT_EQ(line.y1, 110);
}

TEST_F(Beams, MergeOnlyAcrossInk)
{
    DrawBeam(100, 10, 200);
    BeamLine first = BeamLine::FromPoints({100, 100}, {140, 108}, 10);
    // The gaps of 10 and 16 columns are both below the 20 passed in. The first is inked, but the
    // beam ends at column 199, so the second is blank.
    EXPECT_TRUE(first.TryMerge(BeamLine::FromPoints({150, 110}, {199, 120}, 10), 20, staff));
    EXPECT_EQ(first.x2, 199);
    EXPECT_FALSE(first.TryMerge(BeamLine::FromPoints({215, 123}, {250, 130}, 10), 20, staff));
}

TEST_F(Beams, FindTheirSecondLine)
{
    DrawBeam(100, 10);
    // At column 100 the first beam fills rows 100 to 109, above the rows searched. The second
    // starts at row 116, within them.
    BeamRows rows{114, 124};
    EXPECT_FALSE(FindSlantedBand(page.Runs(), rows, 100, 120, 0.2));
    DrawBeam(116, 10);
    EXPECT_TRUE(FindSlantedBand(page.Runs(), rows, 100, 120, 0.2));
    EXPECT_NEAR(rows.outer, 116, 2);
}

TEST_F(Beams, HaveShortAndRoundStubsAtSingleNotes)
{
    // Each number is how many columns a row falls short on the left. The stub is 13 columns wide
    // only in its seventh row, and two blank rows part it from the beam.
    constexpr int Thickness = 13, Insets[] = {8, 4, 3, 2, 2, 1, 0, 1, 2, 2, 3, 3, 4}; // of the rows of a stub
    CLocStem stem;
    stem.stemRect = {200, 190, 203, 313};
    page.Fill(stem.stemRect);
    page.Fill({100, 313 - Thickness, 203, 313});
    int y = 285;
    for (const int inset : Insets)
        page.Fill({187 + inset, y, 200, y + 1}), ++y;
    staff.Build(record, page.Runs(), NoteheadSizePair::Of(record), 0);
    // The beam has to be attached before its inner lines are counted, since the count starts from
    // the stem's end.
    AttachBeam(stem, CLocStem::Lower, 313 - Thickness, {100, 203}, Thickness, 0, 400);
    CountInnerBeamLines(stem, CLocStem::Lower, staff);
    EXPECT_EQ(stem.ends[CLocStem::Lower].beams[StemEnd::Left], 2);
}

TEST_F(Beams, TakeNoStrokeAcrossAStemForASecondLine)
{
    constexpr int Thickness = 9, Arm = 14;
    // The slope of the beam, and a line of the staff that touches the end of the stroke
    for (const auto& [slope, hasLine] : {std::pair{0.1, false}, {-0.1, false}, {-0.1, true}}) {
        // A new page for each case, so that strokes don't pile up.
        DrawnPage drawn{500, 400};
        const StaffRecord lines = drawn.Staff(10, 490, 250);
        CLocStem stem;
        stem.stemRect = {200, 200, 203, 300};
        drawn.Fill(stem.stemRect);
        for (int x = 100; x < 203; ++x) {
            const int y = 300 - Thickness + int(std::lround(slope * (x - 200)));
            drawn.Fill({x, y, x + 1, y + Thickness});
        }
        // The stroke reaches 14 columns to both sides of the stem and rises a row every three
        // columns, from row 281 to 272. That is much steeper than the beam, so the count must stay
        // 1.
        for (int x = 201 - Arm; x < 203 + Arm; ++x) {
            const int y = 277 - (x - 201) / 3;
            drawn.Fill({x, y, x + 1, y + Thickness});
        }
        // This line ends where the stroke begins and shares rows 281 to 283 with it, which makes
        // the stroke look longer.
        if (hasLine)
            drawn.Fill({100, 280, 201 - Arm, 284});
        staff.Build(lines, drawn.Runs(), NoteheadSizePair::Of(lines), 0);
        AttachBeam(stem, CLocStem::Lower, 300 - Thickness, {100, 203}, Thickness, slope, 400);
        CountInnerBeamLines(stem, CLocStem::Lower, staff);
        EXPECT_EQ(stem.ends[CLocStem::Lower].beams[StemEnd::Left], 1) << slope << hasLine;
    }
}

TEST_F(Beams, BetweenTwoHeavyLinesOfTheStaffHaveNoSecondLine)
{
    constexpr int Thickness = 14;
    // Builds the staff again on each call because the ink has changed, and takes a new stem so
    // that no earlier count remains.
    const auto countLines = [&] {
        staff.Build(record, page.Runs(), NoteheadSizePair::Of(record), 0);
        CLocStem stem;
        stem.stemRect = {200, 220, 203, 313};
        AttachBeam(stem, CLocStem::Lower, 313 - Thickness, {100, 300}, Thickness, 0, 400);
        CountInnerBeamLines(stem, CLocStem::Lower, staff);
        return stem.ends[CLocStem::Lower].LineCount();
    };
    page.Fill({200, 220, 203, 313});
    page.Fill({10, 287, 490, 292});
    page.Fill({10, 308, 490, 313});
    // The beam's rows 294 to 307 run into the lower line. The upper line lies two blank rows above
    // and must not count as a second beam.
    page.Fill({100, 294, 300, 308});
    EXPECT_EQ(countLines(), 1);
    // Now a real second beam covers the upper line, with row 293 left blank between the two.
    page.Fill({100, 281, 300, 293});
    EXPECT_EQ(countLines(), 2);
}

} // namespace
} // namespace vx
