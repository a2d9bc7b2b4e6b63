/*
 * Checks how a drawing context turns score positions into device dots and back, how it chooses
 * colours, line thickness and page places, and how blocks of text are measured and edited. Some
 * tests take a Sheet, which brings a context together with a device context and an image whose ink
 * can be measured. Others fill a bare ScoreDrawContext in a fixed order: scale, page layout, page,
 * staff lines, then the questions. Positions are relative to the current staff, so that has to be
 * chosen before a conversion.
 */
#include "Framework/GDI/Bitmap.h"
#include "Framework/GuiTest.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Drawing/Sheet.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Drawing/TextDataDrawer.h"

#include <tuple>

using namespace vx;

using DrawContextTest = GuiTest;

// The last argument is the chunk's own colour, which shows only with DrawInOwnColour. DrawBlack
// and DrawAsBackground prevail over DrawSelected, and voice 7 is drawn in black like voice -1.
TEST_F(DrawContextTest, ChoosesColoursByStateAndVoice)
{
    struct Case
    {
        int voice;
        int flags;
        uint32_t colour;
    };
    constexpr Case cases[] = {
        {-1, 0, 0xAAAAAA},
        {-1, DrawActive, 0x000000},
        {1, DrawActive, 0x0000CC},
        {1, 0, 0xAAAAEE},
        {1, DrawBlack | DrawSelected, 0x000000},
        {1, DrawSelected | DrawHighlighted, 0x1FCD63},
        {2, DrawActive | DrawHidden, 0x99FF99},
        {2, DrawSelected | DrawHidden, 0x6DA4F4},
        {2, DrawActive | DrawInOwnColour, 0x123456},
        {2, DrawActive | DrawAsSlur | DrawHidden, 0xA44142},
        {2, DrawAsBackground | DrawSelected, 0xFFFFFF},
        {7, DrawActive, 0x000000},
    };
    Sheet sheet(1, 10);
    for (const Case& each : cases)
        EXPECT_EQ(sheet.context.ColorForFlags(each.voice, each.flags, 0x123456), each.colour)
            << each.voice << ", " << each.flags;
    // Without colours by voice the hidden note is grey, no longer the 0x99FF99 of voice 2 above.
    sheet.context.SetColourByIndex(false);
    EXPECT_EQ(sheet.context.ColorForFlags(2, DrawActive | DrawHidden), 0x999999u);
}

TEST_F(DrawContextTest, GivesTheDeviceContextItsToolsBack)
{
    Sheet sheet(1, 10);
    sheet.dc.SetTextColour(7);
    {
        const ChunkColour outer(sheet.context, DrawActive, 1);
        {
            const ChunkColour inner(sheet.context, DrawSelected);
        }
        EXPECT_EQ(sheet.dc.GetTextColour(), 0x0000CCu);
    }
    // This colour is never popped: Detach has to undo whatever is still pushed and bring back the
    // 7 set before the first colour.
    sheet.context.PushColour(5);
    sheet.context.Detach();
    EXPECT_EQ(sheet.dc.GetTextColour(), 7u);
    EXPECT_EQ(sheet.dc.GetCurrentPen(), nullptr);
    EXPECT_EQ(sheet.dc.GetCurrentBrush(), nullptr);
}

// Pages start 3600 from the edges with 1371 between them: in a row 3600 + 1000 + 1371 = 5971. In
// pairs the taller page sets the next row, 3600 + 3000 + 1371 = 7971, and page 2 ends its row
// early, so page 3 goes below it. Row mode ignores that mark.
TEST_F(DrawContextTest, LaysPagesOnTheCanvas)
{
    struct Case
    {
        PageFlowMode mode;
        std::vector<CPoint> origins;
    };
    // The pages are 1000 wide; the second is 3000 high and the others 2000; the third ends its row.
    const Case cases[] = {
        {PageFlowMode::Row, {{3600, 3600}, {5971, 3600}, {8342, 3600}, {10713, 3600}}},
        {PageFlowMode::Column, {{3600, 3600}, {3600, 6971}, {3600, 11342}, {3600, 14713}}},
        {PageFlowMode::Pairs, {{3600, 3600}, {5971, 3600}, {3600, 7971}, {3600, 11342}}},
        {PageFlowMode::Stacked, {{}, {}, {}, {}}},
    };
    const CETextStyleMgr styles;
    ScoreDrawContext context(styles);
    for (const Case& each : cases) {
        context.ResetPageLayout(each.mode);
        std::vector<CPoint> origins;
        for (int page = 0; page < 4; ++page) {
            context.AddPage(Token<ScorePage>(page), {1000, page == 1 ? 3000 : 2000, 0, 0, 0, 0, 0, page == 2});
            origins.push_back(context.GetPageOrigin(page));
        }
        EXPECT_EQ(origins, each.origins) << int(each.mode);
        // Stacked pages all lie at the origin, and the first one that contains the point is the
        // answer.
        EXPECT_EQ(context.PageAtPoint(origins[3]), each.mode == PageFlowMode::Stacked ? 0 : 3);
        EXPECT_EQ(context.PageAtPoint(origins[0] + CSize(1000, 0)), -1);
    }
    // Stacked is the last mode of the loop, so the canvas is just as large as the widest and the
    // tallest page, with no margins.
    EXPECT_EQ(context.GetCanvasExtents(), CSize(1000, 3000));
    EXPECT_TRUE(context.GetPageRectWithShadow(4).IsNull());
}

TEST_F(DrawContextTest, AScanFillsItsPageHoweverCoarseItIs)
{
    for (const int share : {1, 2, 7}) {
        Sheet sheet(ScaleOfZoom(100), 20);
        const QSize page = sheet.image.size(), scan = page / share;
        const std::vector<uint8_t> black(size_t(scan.width()) * scan.height(), 0);
        CBitmap bitmap;
        ASSERT_TRUE(bitmap.CreateFromGray8(scan.width(), scan.height(), black.data(), black.size()));
        DrawPageImage(sheet.context, bitmap);
        const QSize ink = InkBox(sheet.image).size();
        // One dot of the scan covers about share dots of the page, so the ink may miss the edge by
        // that much.
        EXPECT_NEAR(ink.width(), page.width(), share) << share;
        EXPECT_NEAR(ink.height(), page.height(), share) << share;
    }
}

TEST_F(DrawContextTest, TypicalSpacingLeavesOutTheExtremes)
{
    const CETextStyleMgr styles;
    ScoreDrawContext context(styles);
    context.SetScale(1);
    // At scale 1 a hundred units make one dot, hence the factor. Resetting the layout drops the
    // staves of the previous call, and the typical spacing must be computed after the last staff
    // is added.
    const auto typicalOf = [&](std::initializer_list<int> spacings) {
        context.ResetPageLayout(PageFlowMode::Row);
        context.AddPage(Token<ScorePage>(0), {});
        StaffLinePlacement placement;
        for (const int spacing : spacings) {
            placement.lineSpacing = spacing * 100;
            context.AddStaffLine(Token<StaffLine>(placement.staffNumber++), placement);
        }
        context.ComputeTypicalLineSpacing();
        return context.GetTypicalLineSpacing();
    };
    EXPECT_EQ(typicalOf({10, 12, 12, 20}), 12);
    EXPECT_EQ(typicalOf({14, 10}), 10);
    EXPECT_EQ(typicalOf({12, 9, 12}), 12);
    // Two dots are the least, even for a spacing of one.
    EXPECT_EQ(typicalOf({1}), 2);
}

// The largest staff decides, but never makes lines thicker than normal: half-size staves alone
// give 6 dots, one full-size staff among them gives 12, and double size still 12. At 96 dots per
// inch the result would fall below one dot and is raised to 1.
TEST_F(DrawContextTest, LinesAreThinnerWhereAllStavesAreSmall)
{
    const CETextStyleMgr styles;
    ScoreDrawContext context(styles);
    const auto thicknessFor = [&](double dotsPerInch, std::initializer_list<int> spacings) {
        context.SetScale(dotsPerInch * 100 / UnitsPerInch);
        context.ResetPageLayout(PageFlowMode::Row);
        context.AddPage(Token<ScorePage>(0), {});
        StaffLinePlacement placement;
        for (const int spacing : spacings) {
            placement.lineSpacing = spacing;
            context.AddStaffLine(Token<StaffLine>(placement.staffNumber++), placement);
        }
        EXPECT_NEAR(context.StrokeForStaves(3 * 90), 3 * context.ThinStroke(), 2) << "the thick line at the end";
        return context.ThinStroke();
    };
    EXPECT_EQ(thicknessFor(1200, {Space}), 12);
    EXPECT_EQ(thicknessFor(1200, {Space / 2, Space / 2}), 6);
    EXPECT_EQ(thicknessFor(1200, {Space / 2, Space}), 12) << "a barline joins both";
    EXPECT_EQ(thicknessFor(1200, {2 * Space}), 12);
    EXPECT_EQ(thicknessFor(96, {Space / 2}), 1);
}

// Staff 1 is the ossia, and its neighbours announce it with ossiasBelow and ossiasAbove. The staff
// below staff 0 is therefore staff 2, and the staff above staff 2 is staff 0.
TEST_F(DrawContextTest, NotesAcrossStavesPassOverAnOssia)
{
    const CETextStyleMgr styles;
    ScoreDrawContext context(styles);
    context.SetScale(1);
    context.ResetPageLayout(PageFlowMode::Row);
    context.AddPage(Token<ScorePage>(0), {});
    for (int staff = 0; staff < 3; ++staff) {
        StaffLinePlacement placement;
        placement.staffNumber = staff;
        placement.lineSpacing = 1000;
        placement.spaceAbove = placement.spaceBelow = 6000;
        placement.isFirst = staff == 0;
        placement.isLast = staff == 2;
        placement.partiallyVisible = staff == 1;
        placement.ossiasBelow = staff == 0;
        placement.ossiasAbove = staff == 2;
        context.AddStaffLine(Token<StaffLine>(staff), placement);
    }
    const int middle = NotePositionAt(4);
    for (const auto& [from, to, flag] : {std::tuple(0, 2, PositionOnStaffBelow), {2, 0, PositionOnStaffAbove}}) {
        context.SetCurrentStaff(Token<StaffLine>(to));
        const int y = context.DeviceYOfPosition(middle);
        context.SetCurrentStaff(Token<StaffLine>(from));
        // Exchanges the staff flag and keeps the step, so the same line is named from the other
        // staff.
        const int across = middle - PositionOnOwnStaff + flag;
        EXPECT_EQ(context.DeviceYOfPosition(across), y) << from;
        EXPECT_EQ(context.PositionOfDeviceY(y, true), across) << from;
    }
}

TEST_F(DrawContextTest, FindsThePositionThatItDrawsAtEachY)
{
    for (const double zoom : {50., 100., 113., 377.}) {
        Sheet sheet(ScaleOfZoom(zoom), 10, 3);
        // The middle one of three staves, so that both neighbours exist.
        sheet.UseStaff(1);
        const ScoreDrawContext& context = sheet.context;
        for (int step = -8; step <= 16; ++step) {
            const int position = NotePositionAt(step);
            const int y = context.DeviceYOfPosition(position);
            EXPECT_EQ(context.PositionOfDeviceY(y, true), position) << zoom << " %, step " << step;
            EXPECT_EQ(context.FinePositionOfDeviceY(y, false), HeightAt(step));
            if (step % 2 == 0) {
                EXPECT_EQ(context.LinePositionOfDeviceY(y + 1), position);
            }
        }
        for (const int neighbour : {PositionOnStaffAbove, PositionOnStaffBelow}) {
            const int middleLine = neighbour + ReferenceStep + 4;
            EXPECT_EQ(context.PositionOfDeviceY(context.DeviceYOfPosition(middleLine), true), middleLine);
        }
        const int justAbove = context.DeviceYOfPosition(NotePositionAt(10));
        // Step 10 was found on its own staff in the loop above; the third argument makes the staff
        // above win for the same y.
        EXPECT_NE(context.PositionOfDeviceY(justAbove, true, PositionOnStaffAbove) & PositionOnStaffAbove, 0);

        const int overStaff = NotePositionAt(10), underOther = PositionOnStaffAbove + ReferenceStep - 2;
        const std::tuple<int, int, int, int> drags[] = {
            // from where to where, the staves of the player, and where the head comes to stand
            {underOther, overStaff, 0, overStaff},
            {overStaff, underOther, PositionOnStaffAbove, underOther},
        };
        // Heights are positions times HeightOfStep, hence the conversions. The head may change to
        // the staff above only if hands contains that staff.
        for (const auto& [from, to, hands, wanted] : drags) {
            const int y = context.DeviceYOfPosition(to);
            EXPECT_EQ(context.HeightOfDraggedHead(y, from * HeightOfStep, hands) / HeightOfStep, wanted) << zoom;
        }
        // With hands at 0 the head keeps to its own staff, even at a y that lies right under the
        // staff above.
        const int high = context.DeviceYOfPosition(underOther);
        EXPECT_EQ(StaffFlagOf(context.HeightOfDraggedHead(high, overStaff * HeightOfStep, 0) / HeightOfStep),
                  PositionOnOwnStaff)
            << "a high note below another player";
    }
}

TEST_F(DrawContextTest, TextsStandWhereTheyArePrinted)
{
    for (const double zoom : {75., 100., 113.}) {
        Sheet sheet(ScaleOfZoom(zoom), 10, 3);
        sheet.UseStaff(1);
        ScoreDrawContext& context = sheet.context;
        // Not used again by name, but it has to stay in scope while the context converts the
        // heights below.
        const PrintedHeights heights(context, true);
        for (const int step : {-80, -30, -6, -2, 12, 27, 60}) {
            const int y = context.DeviceYOfFinePosition(HeightAt(step));
            EXPECT_NEAR(y, context.DeviceYOfFinePositionExact(HeightAt(step)), 1.5) << zoom << " %, step " << step;
            EXPECT_NEAR(context.FinePositionOfDeviceY(y, false), HeightAt(step), HeightOfStep / 2);
        }
    }
}

// With a single staff both neighbours are missing. The top line of the one above, step 8, falls on
// the upper edge of this staff's space, and the lowest line of the one below on the lower edge.
TEST_F(DrawContextTest, BeyondTheOuterStavesTheirSpaceCountsOnce)
{
    const Sheet sheet(2, 10);
    const StaffLineRecord& staff = sheet.context.GetStaffRecord();
    EXPECT_EQ(sheet.context.DeviceYOfFinePosition(HeightFromStaffAbove + (ReferenceStep + 8) * HeightOfStep),
              staff.y - staff.spaceAbove);
    EXPECT_EQ(sheet.context.DeviceYOfPosition(PositionOnStaffBelow + ReferenceStep),
              staff.BottomY() + staff.spaceBelow);
}

TEST_F(DrawContextTest, DrawsNothingOnAStaffLineThatIsNotRegistered)
{
    Sheet sheet(2, 10);
    sheet.UseStaff(5);
    DrawNoteHead(sheet.context, 1000, duration::Quarter, NotePositionAt(0), 0, 0);
    DrawMeasureStaffLines(sheet.context, {5, ReferenceStep, 0, 3000});
    DrawBarline(sheet.context, 1, false, false);
    EXPECT_TRUE(InkBox(sheet.image).isNull());
}

TEST_F(DrawContextTest, TextsAreMeasuredAndHitAlikeAtAnyScale)
{
    CETextStyleMgr styles;
    styles.styles[0].font.height = -16;
    TextData text("Müßiggang", 99);
    text.AppendLine("ist");
    text.AppendLine("");
    const CTextDataDrawer small(text, styles, 1);
    const CTextDataDrawer large(text, styles, 100);
    EXPECT_EQ(small.GetHeight(), 45);
    EXPECT_NEAR(small.GetMaxLineWidth(), large.GetMaxLineWidth() / 100.0, 0.6);

    // A point exactly on the border still belongs to the character that ends there, index 1; one
    // dot further begins index 2. By the same rule x = 0 lies before the first character and gives
    // -1.
    const int afterTwo = large.MeasurePrefix(0, 2);
    EXPECT_EQ(large.HitTest(afterTwo, 0).column, 1);
    EXPECT_EQ(large.HitTest(afterTwo + 1, 0).column, 2);
    EXPECT_EQ(large.HitTest(0, 0).column, -1);
    // Three lines make 45 dots at scale 1, about 15 each, so 1524 at scale 100 is in the second
    // line. Far to its right the column is the length of "ist", 3.
    const CTextDataDrawer::Place behindSecondLine = large.HitTest(90000, 1524);
    EXPECT_EQ(behindSecondLine.line, 1);
    EXPECT_EQ(behindSecondLine.column, 3);
}

TEST(TextDataTest, IsTypedIntoAtAnyPlace)
{
    using Lines = std::vector<std::u32string>;
    TextData text("añb", 0);
    text.InsertChar(99, 0, U'𝄞');
    text.SplitLine(2, 0);
    text.SplitLine(0, 0);
    EXPECT_EQ(text.lines, (Lines{U"", U"añ", U"b𝄞"}));
    text.DeleteChar(2, 1);
    text.DeleteChar(-1, 2);
    text.JoinWithNext(1);
    text.JoinWithNext(1);
    text.InsertChar(0, 5, U'x');
    EXPECT_EQ(text.lines, (Lines{U"", U"añ𝄞"}));
}
