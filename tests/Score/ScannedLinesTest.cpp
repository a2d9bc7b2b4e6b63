// Edits of lines that stand as a scanned page had them.

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/StaffSign.h"
#include "Score/LayoutFixture.h"
#include "Score/WithFonts.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace vx {
namespace {

// Runs edits on a part whose line breaks, bar widths and indents come from recognised pages, and
// checks that what is left keeps that look. SetUp lays out twenty bars as five lines on two pages;
// a test changes some of them and compares the breaks, indents, proportions or distances of the
// lines with what it expects. The cases handed to CheckEach count on the layout that the test has
// prepared, not on what an earlier case left behind.
class ScannedLinesTest : public WithFonts, public LayoutFixture
{
protected:
    static constexpr int BarsPerLine = 4;
    // A staff of 4 staff spaces with 4 above and 4 below it takes 12, so plain lines at this
    // distance have neither a hole nor a squeeze between them.
    static constexpr int32_t LineHeight = 12 * StaffSpace;
    static constexpr int32_t Indent = 2000;

    /// Three lines on a page of 26000 and two on one that is a little wider. The first one is indented.
    void SetUp() override
    {
        BuildPart(1, 5 * BarsPerLine);
        constexpr int32_t WiderBy[] = {0, 30};
        for (const int32_t more : WiderBy)
            Part().pageSetup.AddRecognizedPage(Paper(26000 + more, 4 * LineHeight));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        // Together 26000, so four bars fill a line of the first page exactly. Their differences
        // are what Proportions() can tell from an evenly spaced line.
        constexpr int32_t Widths[BarsPerLine] = {8500, 5000, 4500, 8000};
        for (int i = 0; i < 5 * BarsPerLine; ++i) {
            const int line = i / BarsPerLine;
            const int column = i % BarsPerLine;
            Bar(i).SetWidth(Widths[column] + (column == 0 ? WiderBy[line / 3] - (line == 0 ? Indent : 0) : 0));
            // Positions have a scale of their own: the last note is at 25000 even in a bar that is
            // 4500 wide on the page. XOfPosition() and PositionOfX() convert between the two.
            for (int beat = 0; beat < 4; ++beat)
                AddNote(Measure(0, i), 4000 + beat * 7000, duration::Quarter, 4);
            // All but the first bar of a line are ready to begin the next one.
            const int settings = std::min(line + (column == 0 ? 0 : 1), 4);
            Measure(0, i).SetParam(CMeasure::SpaceAbove, 4 * StaffSpace);
            // Settings 2 and 4 are those of the last line on each page. Page one thus uses 12 + 12
            // + 22 = 46 of its 48 staff spaces and has no room for another line, while page two
            // uses 12 + 22 = 34 and can take one more. Bars 5 to 7 and 13 to 15 have the 14 as
            // well, which matters once one of them begins a line.
            Measure(0, i).SetParam(CMeasure::SpaceBelow, (settings == 2 || settings == 4 ? 14 : 4) * StaffSpace);
        }
        Bar(0).SetParam(CSystem::LeftIndent, Indent);
        // The numbers are the bars of each line, with a stroke between pages. A fatal failure here
        // keeps the test itself from running on a wrong layout.
        ASSERT_EQ(Paginate(), "4 4 4 | 4 4");
    }

    // Bars are numbered as they stand before the deletion, and last is included. Both lambdas copy
    // what they use, check too, because the case outlives the arguments of this call.
    EditCase DeleteBars(const char* name, int first, int last, const std::function<void()>& check)
    {
        return {name,
                [=] {
                    // All bars are marked before any is deleted, so no index shifts during the
                    // loop.
                    for (int bar = first; bar <= last; ++bar)
                        Measure(0, bar).SelectMeasure();
                    Part().DeleteSelection(edit);
                },
                [=] {
                    SCOPED_TRACE(name);
                    Part().Relayout();
                    check();
                }};
    }

    /// Then its bars need two lines.
    void FillWithNotes(int line)
    {
        Part().Relayout();
        // Made while the old notes still stand and run after the last of them is replaced. Keep
        // this order, as the other tests do that call Run().
        PageRefill pages(edit, Part());
        std::vector<CSystem*> bars;
        // The line is a group of four bar indexes, not a line on the page, so a second call still
        // finds its bars after the first has broken a line in two.
        for (int bar = line * BarsPerLine; bar < (line + 1) * BarsPerLine; ++bar) {
            Measure(0, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
            for (int i = 0; i < 6; ++i)
                AddNote(Measure(0, bar), 1000 + i * 5200, duration::Eighth, 4, edit);
            bars.push_back(&Bar(bar));
        }
        pages.Run(bars);
    }

    /// How far the notes of the line stand apart in its bars, times as far as in its last one.
    std::vector<double> Proportions(size_t line)
    {
        std::vector<double> rooms;
        // The last bar gives 1. Ratios stay the same when a whole line is stretched evenly, so a
        // line that lost bars or got an indent can be compared with an untouched one. Without the
        // cast, integer division would turn ratios below 1 into 0.
        for (const CSystem* bar : Line(line).GetBars())
            rooms.push_back(static_cast<double>(bar->GetMeasure(0)->GetContentWidth()) /
                            Line(line).LastBar().GetMeasure(0)->GetContentWidth());
        return rooms;
    }

    /// Two lines at the left and the next ones at the right, on a page that is twice as wide as these. Others begin the
    /// next page, when these are fewer than three.
    void ShowTwoPagesSideBySide(int32_t half, int linesAtRight)
    {
        // A fresh setup drops the two recognised pages from SetUp, or the double page would come
        // third.
        Part().pageSetup = DocumentPageSetup();
        Part().pageSetup.AddRecognizedPage(Paper(2 * half, 4 * LineHeight));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        for (int line = 0; line < 5; ++line) {
            for (int i = 0; i < BarsPerLine; ++i)
                Bar(line * BarsPerLine + i).SetWidth(half / BarsPerLine);
            const bool isAtRight = line >= 2 && line < 2 + linesAtRight;
            CSystem& first = Bar(line * BarsPerLine);
            first.SetParam(isAtRight ? CSystem::LeftIndent : CSystem::RightIndent, half);
            first.SetParam(isAtRight ? CSystem::RightIndent : CSystem::LeftIndent, 0);
            first.SetParam(CSystem::TopOffset, line == 2 ? -2 * LineHeight : 0);
        }
        Part().Relayout();
    }

    // Compares neighbours on the same page, so a page with a single line passes. The number in a
    // failure message counts from the top of that page.
    void ExpectLinesAtEqualDistances()
    {
        for (const auto& page : Part().GetPages()) {
            for (size_t line = 1; line < page->GetLines().size(); ++line)
                EXPECT_EQ(page->GetLines()[line]->GetTop() - page->GetLines()[line - 1]->GetTop(), LineHeight) << line;
        }
    }
};

// A line that changes its place on these pages must also change the room above it: none at the
// top, 4 staff spaces elsewhere. A page has 36 - 4 = 32 staff spaces, which 8 + 12 + 12 use up, so
// a top line that kept its 4 would already be too much.
class FullScannedPages : public LayoutFixture
{
protected:
    static constexpr int32_t LineHeight = 12 * StaffSpace;

    /// Three pages of three lines. The first staff of each begins at the margin, and no other line fits.
    void SetUp() override
    {
        constexpr int LineCount = 9, LinesOfPage = 3;
        constexpr int32_t Width = 26000, Room = 4 * StaffSpace;
        BuildPart(1, 2 * LineCount, Width / 2);
        PageFormat page = Paper(Width, 3 * LineHeight - Room);
        page.topMargin = 14 * UnitsPerMillimetre;
        // The height grows with the top margin, so the room for music stays at 32 staff spaces.
        page.height += page.topMargin - Margin;
        for (int i = 0; i < LineCount / LinesOfPage; ++i)
            Part().pageSetup.AddRecognizedPage(page);
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        for (int bar = 0; bar < 2 * LineCount; ++bar) {
            AddNote(Measure(0, bar), MeasureWidth / 2, duration::Whole, 4);
            // bar / 2 is the line, and its remainder by 3 the place on the page: bars 0 and 1, 6
            // and 7, 12 and 13 are at the top.
            Measure(0, bar).SetParam(CMeasure::SpaceAbove, bar / 2 % LinesOfPage == 0 ? 0 : Room);
            Measure(0, bar).SetParam(CMeasure::SpaceBelow, Room);
        }
        ASSERT_EQ(Paginate(), "2 2 2 | 2 2 2 | 2 2 2");
    }
};

// Bars 2 and 3 are the second line of page one. When they go, bars 6 and 7 leave the top of page
// two and need room above them that they did not have, while the line behind them comes to the top
// and must give up its own.
TEST_F(FullScannedPages, TakeTheLinesThatComeToThemFromTheNextOnes)
{
    for (int bar = 2; bar < 4; ++bar)
        Measure(0, bar).SelectMeasure();
    Part().DeleteSelection(edit);
    EXPECT_EQ(Paginate(), "2 2 2 | 2 2 2 | 2 2");
    for (const SystemLine* line : Part().CollectLines()) {
        const SystemLine* before = line->PreviousLine();
        if (line->IsFirstOnPage())
            EXPECT_EQ(line->FirstStaff()->GetSpaceAbove(), 0);
        else
            EXPECT_EQ(line->GetStaffLineY(*line->FirstStaff()) - before->GetStaffLineY(*before->FirstStaff()),
                      LineHeight);
    }
}

TEST_F(ScannedLinesTest, ABarThatTakesOverARepeatSignGetsRoomForItsDots)
{
    constexpr int32_t HeadAndDots = 3 * StaffSpace;
    AddNote(Measure(0, 2), MeasureWidth - 1500, duration::Eighth, 4);
    Bar(3).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    Part().Paginate(false);
    // The distance on the page from the last event to the right end of the bar. The bar and its
    // event are looked up at each call, as the gap is measured before and after bar 3 goes and
    // leaves its repeat sign to bar 2.
    const auto findGap = [&] {
        const CMeasure& measure = Measure(0, 2);
        return measure.GetSystemWidth() - measure.XOfPosition(measure.CollectVerticalEvents().back()->GetPosition());
    };
    ASSERT_LT(findGap(), HeadAndDots);
    CheckEach({DeleteBars("the last bar of a line", 3, 3, [&] { EXPECT_GT(findGap(), HeadAndDots); })});
}

TEST_F(ScannedLinesTest, CrowdedBarsGetTheirRoomWithinALineThatEndsBeforeTheMargin)
{
    constexpr int32_t FreeAtRight = 150;
    Part().pageSetup = LooseLeaves(26000, 4 * LineHeight);
    Bar(4).SetParam(CSystem::RightIndent, FreeAtRight);
    // Together 25850, which is 26000 less the 150 kept free at the right. The line is full, so the
    // room for the four quarters in each bar of 2000 has to come from the wide bars.
    constexpr int32_t Widths[BarsPerLine] = {13850, 2000, 2000, 8000};
    for (int i = 0; i < BarsPerLine; ++i)
        Bar(4 + i).SetWidth(Widths[i]);
    const std::string lines = Paginate();
    SpaceCrowdedLines(edit, Part());
    EXPECT_EQ(Paginate(), lines);
    EXPECT_GT(Bar(5).GetWidth(), 2 * Widths[1]);
}

TEST_F(ScannedLinesTest, LinesOfADoublePageBeginAtTheMarginOfSmallerPaper)
{
    constexpr int32_t Half = 14000;
    const auto findIndents = [&] {
        std::vector<int32_t> indents;
        for (const SystemLine* line : Part().CollectLines())
            indents.push_back(line->GetLeftIndent());
        return indents;
    };
    ShowTwoPagesSideBySide(Half, 3);
    ASSERT_THAT(findIndents(), testing::ElementsAre(0, 0, Half, Half, Half));
    PageFormat& scan = Part().pageSetup.pages.front();
    scan.width += Half; // a wide margin, as at the edge of a scanner
    // Width and margin grow alike, so the room for music stays 28000 and the lines keep their
    // places. The paper found for it must still be higher than it is wide.
    scan.rightMargin += Half;
    const PageFormat paper = FindPaperWithoutScan(Part()).GetPageFormat(0);
    EXPECT_LT(paper.width, paper.height);
    // The name goes to step 32, which is 12 staff spaces above the top line at step 8, so 14 are
    // enough for it.
    for (int bar = 0; bar < BarsPerLine; ++bar)
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, 14 * StaffSpace);
    Part().Relayout();
    auto& name = AddChunk<CTextChunk>(Measure(0, BarsPerLine - 1), 0);
    name.SetTextData(TextData("Anna Weber", 0));
    name.SetPitch(HeightAt(32));
    const auto findBox = [&](const char* words) {
        for (const PlacedText& placed : FindHead(*Part().FirstPage()))
            if (placed.text->GetTextData().OnOneLine() == words)
                return placed.box;
        return CRect();
    };
    // What the right edge of the name lacks to the right end of the left half. It is added to x
    // and then turned into a position, since a position is not a distance on the page.
    const int32_t aside = Margin + Half - findBox("Anna Weber").right;
    name.SetPosition(name.GetMeasure()->PositionOfX(name.GetLinearX() + aside));
    ASSERT_NEAR(findBox("Anna Weber").right, Margin + Half, StaffSpace / 4);
    std::vector<CTextChunk*> feet; // of both halves
    for (const size_t line : {1, 4}) {
        CTextChunk& foot = *feet.emplace_back(&AddChunk<CTextChunk>(Line(line).FirstStaff()->FirstMeasure(), 9000));
        foot.SetTextData(TextData(line == 1 ? "Copyright 1900" : "Copyright 1901", 0));
        // From the top line of the staff down to the bottom margin. A staff space has two steps
        // and the top line is step 8, so 5 staff spaces would give step 8 - 10 = -2.
        const int32_t below =
            Line(line).GetPage().GetFormat().height - Margin - Line(line).GetStaffLineY(*Line(line).FirstStaff());
        foot.SetPitch(HeightAt(8 - 2 * below / StaffSpace));
    }
    constexpr int32_t Wider = 6000;
    Part().SetPageSetupWithUndo(edit, LooseLeaves(Half + Wider, 4 * LineHeight), true);
    EXPECT_THAT(findIndents(), testing::Each(0)) << Breaks();
    std::string texts;
    for (const SystemLine* line : Part().CollectLines()) {
        for (const PlacedText& placed : FindPlacedTexts(line->FirstStaff(), IsAnyText))
            texts += placed.text->GetTextData().OnOneLine().ToStdString() +
                     (BelongsToPage(*placed.text) ? " at the edge, " : ", ");
    }
    EXPECT_EQ(texts, "Anna Weber at the edge, Copyright 1900 at the edge, ");
    EXPECT_NEAR(findBox("Anna Weber").right, Margin + Half + Wider, 2 * StaffSpace) << "as far at the right as before";
}

TEST_F(ScannedLinesTest, TheHalvesOfADoublePageKeepToTheirSidesWhenLinesGo)
{
    constexpr int32_t Half = 14000;
    // Takes away the 14 below some lines, so that every line is 12 high and the rows of both
    // halves are level.
    for (int bar = 0; bar < 5 * BarsPerLine; ++bar)
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, 4 * StaffSpace);
    ShowTwoPagesSideBySide(Half, 2);
    ASSERT_EQ(Paginate(), "4 4 4 4 | 4");
    // The inner lambda copies wanted, because the reference ends with this call and the check runs
    // later.
    const auto expectLines = [&](const std::vector<int>& wanted) { // their places from the top of their page
        return [&, wanted] {
            std::vector<int> places;
            // Half a line is added so that the division rounds to the nearest row: 11 staff spaces
            // below the margin give (11 + 6) / 12 = 1, and 5 give 0.
            for (const SystemLine* line : Part().CollectLines())
                places.push_back((line->GetContentTop() - Margin + LineHeight / 2) / LineHeight);
            EXPECT_EQ(places, wanted) << Breaks();
        };
    };
    expectLines({0, 1, 0, 1, 0})();
    CheckEach({DeleteBars("the first line at the left", 0, 3, expectLines({0, 0, 1, 0})),
               DeleteBars("all lines at the left", 0, 7, expectLines({0, 0, 0})),
               DeleteBars("the first line at the right", 8, 11, expectLines({0, 1, 0, 0})),
               DeleteBars("all lines at the right", 8, 15, expectLines({0, 1, 2}))});

    // Their bars fit into one line of a smaller page.
    for (int bar = 4; bar < 8; ++bar)
        Bar(bar).SetParam(CSystem::RightIndent, 0);
    const auto choosePaper = [&] { Part().SetPageSetupWithUndo(edit, LooseLeaves(Half, 8 * LineHeight), true); };
    CheckEach({{"smaller paper", choosePaper, [&] {
                    // Every bar is asked, not just those that begin a line, since an indent left
                    // in a bar could show once a line begins there.
                    for (const auto& bar : Manager().GetSystems())
                        EXPECT_EQ(bar->GetParam(CSystem::LeftIndent), 0) << bar->GetIndex();
                }}});
}

TEST_F(ScannedLinesTest, WhatIsLeftStandsAsBefore)
{
    const std::vector<double> before = Proportions(1);
    // firstColumn is the number of bars gone from the front: after bar 4 is deleted, the three
    // that are left are compared with before[1] to before[3].
    const auto expectProportions = [&](size_t line, size_t firstColumn) {
        const std::vector<double> now = Proportions(line);
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_NEAR(now[i], before[i + firstColumn], 0.02) << i;
    };
    CheckEach({
        DeleteBars("the first bar of all", 0, 0,
                   [&] {
                       EXPECT_EQ(Breaks(), "3 4 4 | 4 4");
                       // The indent was set in bar 0, which is gone, so the next bar has to take
                       // it over. The three bars had 17500 and now fill 24000 in the same
                       // proportions.
                       EXPECT_EQ(Line(0).GetLeftIndent(), Indent);
                       expectProportions(0, 1);
                   }),
        DeleteBars("the first bar of a line", 4, 4,
                   [&] {
                       EXPECT_EQ(Breaks(), "4 3 4 | 4 4");
                       expectProportions(1, 1);
                       ExpectLinesAtEqualDistances();
                   }),
        DeleteBars("a whole line", 4, 7,
                   [&] {
                       // Four lines of 12 staff spaces take all 48 of a page. The old third line
                       // no longer ends its page, and its 14 below would put the next one at a
                       // distance of 22.
                       EXPECT_EQ(Breaks(), "4 4 4 4");
                       ExpectLinesAtEqualDistances();
                   }),
        DeleteBars("the first line", 0, 3,
                   [&] {
                       EXPECT_EQ(Breaks(), "4 4 4 4");
                       EXPECT_EQ(Line(0).GetLeftIndent(), Indent);
                       expectProportions(0, 0);
                   }),
        DeleteBars("the first line and some of the next", 0, 5,
                   [&] {
                       for (size_t line = 0; line < Part().CollectLines().size(); ++line)
                           EXPECT_EQ(Line(line).GetLeftIndent(), line == 0 ? Indent : 0) << line << ": " << Breaks();
                   }),
    });
}

TEST_F(ScannedLinesTest, OnlyTheFirstLineStaysIndentedWhenBarsComeBeforeIt)
{
    CheckEach({{"five bars",
                [&] {
                    PageRefill pages(edit, Part());
                    for (int i = 0; i < 5; ++i) {
                        // Each bar goes in front of the one inserted before it, so Bar(1) is the
                        // bar that was first until now. The layout is handed on this way from the
                        // indented bar that began the part.
                        CSystem& bar = *Manager().InsertSystemWithUndo(edit, 0, true);
                        Bar(1).CopyLayoutTo(edit, bar, true, false);
                    }
                    pages.Run();
                },
                [&] {
                    Part().Relayout();
                    for (size_t line = 0; line < Part().CollectLines().size(); ++line)
                        EXPECT_EQ(Line(line).GetLeftIndent(), line == 0 ? Indent : 0) << line << ": " << Breaks();
                }}});
}

TEST_F(ScannedLinesTest, NewLinesStandBelowTheLastOneWhileItsPageHasRoom)
{
    CheckEach({{"new bars",
                [&] {
                    PageRefill pages(edit, Part());
                    for (int i = 0; i < BarsPerLine; ++i) {
                        CSystem& bar = *Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), true);
                        Bar(4 * BarsPerLine + i).CopyLayoutTo(edit, bar, true, false);
                    }
                    pages.Run();
                },
                [&] {
                    Part().Relayout();
                    // Page two now has twelve bars in four lines, which fit its 48 staff spaces if
                    // they stand 12 apart. The 14 below the old last line cannot stay between
                    // them.
                    EXPECT_EQ(Breaks(), "4 4 4 | 4 2 2 4");
                    ExpectLinesAtEqualDistances();
                }}});
}

TEST_F(ScannedLinesTest, ALineThatBreaksInTwoLeavesNoHoleBehindIt)
{
    FillWithNotes(3);
    ASSERT_EQ(Paginate(), "4 4 4 | 2 2 4");
    EXPECT_LE(Line(5).GetTop() - Line(4).GetTop(), LineHeight);
}

TEST_F(ScannedLinesTest, LinesKeepTheirBarsOnANarrowerPage)
{
    constexpr int32_t Width = 23000;
    Part().pageSetup.pages.back() = Paper(Width, 4 * LineHeight);
    for (int bar = 3 * BarsPerLine; bar < 5 * BarsPerLine; ++bar)
        Bar(bar).SetWidth(Width / BarsPerLine);
    ASSERT_EQ(Paginate(), "4 4 4 | 4 4");
    FillWithNotes(1);
    FillWithNotes(2);
    // Page one is full with four lines, so bars 10 and 11 go to page two. The lines of four bars
    // behind them stay whole at a width of 23000.
    EXPECT_EQ(Paginate(), "4 2 2 2 | 2 4 4");
}

TEST_F(ScannedLinesTest, ABarThatNoLongerFitsItsLineStaysOnThePage)
{
    for (int bar = 4 * BarsPerLine; bar < 5 * BarsPerLine; ++bar) {
        Measure(0, bar).DeleteChunksByTag(building, tags::VerticalEvent);
        for (int i = 0; i < 8; ++i)
            AddNote(Measure(0, bar), 1000 + i * 3900, duration::Eighth, 4);
        // The selection is what marks these bars for RespaceMarkedBars() below.
        Measure(0, bar).SelectMeasure();
    }
    document.SetPageBool(setting::ConstrainBarWidths, false);
    Part().Relayout();
    ScorePass(building, Part()).RespaceMarkedBars();
    // Bars 12 to 15 and three single bars make the four lines that page two can hold, and bar 19
    // goes on to a new page.
    EXPECT_EQ(Paginate(), "4 4 4 | 4 1 1 1 | 1");
    ExpectLinesAtEqualDistances();
}

TEST_F(ScannedLinesTest, NoLineIsAloneOnOtherPaperForWantOfALittleRoom)
{
    DocumentPageSetup setup = Part().pageSetup;
    setup.mode = DocumentPageSetup::LooseLeaf;
    // Five lines of 12 need 60 staff spaces and this paper has 57. The missing 3 have to come out
    // of the room between the lines, or the last one would get a page of its own.
    setup.SetTemplate(DocumentPageSetup::SingleTemplate, Paper(26000, 5 * LineHeight - 3 * StaffSpace));
    Part().SetPageSetupWithUndo(building, setup, true);
    EXPECT_EQ(Part().GetPageCount(), 1) << Breaks();
}

TEST_F(ScannedLinesTest, ACorrectionLeavesTheLineAsItWasPrinted)
{
    constexpr int NotesOfBar = 7; // as near to each other as in an old song book
    for (int bar = 4; bar < 8; ++bar) {
        Measure(0, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
        Measure(0, bar).SetParam(CMeasure::LineSpacing, 400);
        for (int i = 0; i < NotesOfBar; ++i)
            AddNote(Measure(0, bar), 1000 + i * 31000 / NotesOfBar, i < 6 ? duration::Eighth : duration::Sixteenth, 4);
    }
    // The proportions must be those of the refilled bars, so the part is laid out before they are
    // taken.
    Part().Relayout();
    const std::vector<double> before = Proportions(1);
    CheckEach({{"a quarter for an eighth",
                [&] {
                    CDurationChunk& chord = *Measure(0, 5).CollectVerticalEvents().at(2)->CollectVoices().at(0);
                    ChangeValueWithUndo(edit, chord, duration::Quarter, 0);
                    SpaceEditedBar(edit, Bar(5));
                },
                [&] {
                    Part().Relayout();
                    EXPECT_EQ(Breaks(), "4 4 4 | 4 4");
                    const std::vector<double> now = Proportions(1);
                    for (size_t i = 0; i < now.size(); ++i)
                        EXPECT_NEAR(now[i], before[i], 0.05) << i;
                }}});
}

TEST_F(ScannedLinesTest, NewAccidentalsStandBesideTheNotesBeforeThem)
{
    constexpr int NotesOfBar = 8;
    constexpr int32_t SmallSpace = 340;
    for (int bar = 4; bar < 8; ++bar) {
        Measure(0, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
        Measure(0, bar).SetParam(CMeasure::LineSpacing, SmallSpace);
        for (int i = 0; i < NotesOfBar; ++i)
            AddNote(Measure(0, bar), 2000 + i * 30000 / NotesOfBar, duration::Eighth, 4);
    }
    Part().Relayout();
    // Distance on the page from the second to the third note. The events are collected at each
    // call because the spacing may have moved them.
    const auto gapBefore = [&](int bar) {
        const auto events = Measure(0, bar).CollectVerticalEvents();
        return Measure(0, bar).XOfPosition(events[2]->GetPosition()) -
               Measure(0, bar).XOfPosition(events[1]->GetPosition());
    };
    for (const int bar : {5, 6}) { // Neither has room to lend.
        CVerticalEventChunk& event = *Measure(0, bar).CollectVerticalEvents().at(2);
        static_cast<CNoteChunk*>(event.CollectNotes().front())->SetAccidentalWithUndo(edit, CNoteChunk::Natural);
        SpaceEditedBar(edit, Bar(bar));
        EXPECT_GE(gapBefore(bar), 2 * SmallSpace) << bar;
    }
    Part().Relayout();
    EXPECT_EQ(Breaks(), "4 4 4 | 4 4");
}

// The next test deletes the same three bars with their notes, and there bar 16 must get company.
// Here they are empty, and bar 16 stays alone in its line.
TEST_F(ScannedLinesTest, AnEmptyBarAtTheEndGoesWithoutATrace)
{
    for (int bar = 17; bar < 20; ++bar)
        Measure(0, bar).DeleteChunksByTag(edit, tags::VerticalEvent);
    CheckEach({DeleteBars("the empty bars of the last line", 17, 19, [&] { EXPECT_EQ(Breaks(), "4 4 4 | 4 1"); })});
}

TEST_F(ScannedLinesTest, ALineThatHasLostMostBarsGetsSomeOfItsNeighbours)
{
    // Leaves bar 3, 4, 15 or 16 over, so it is once the last and once the first of its line on
    // either page.
    for (const int first : {0, 5, 12, 17}) {
        CheckEach({DeleteBars("three bars", first, first + 2, [&] {
            for (const SystemLine* line : Part().CollectLines())
                EXPECT_GT(line->GetColumns().size(), 1U) << first << ": " << Breaks();
        })});
    }
}

TEST_F(ScannedLinesTest, ANewStaffStandsNearItsNeighbourInEachLine)
{
    for (const int index : {0, 1}) {
        CheckEach({{"a second staff", [&] { Part().InsertStaffWithUndo(edit, index, CStaff::Normal, &Staff(0)); },
                    [&] {
                        Part().Relayout();
                        for (const SystemLine* line : Part().CollectLines()) {
                            const auto& staves = line->GetStaffLines();
                            ASSERT_EQ(staves.size(), 2U);
                            // Measured from top line to top line. The old staff is 4 high, so 14
                            // staff spaces left between the two would already make 18.
                            EXPECT_LT(line->GetStaffLineY(*staves[1]) - line->GetStaffLineY(*staves[0]),
                                      15 * StaffSpace);
                        }
                    }}});
    }
}

TEST_F(ScannedLinesTest, FingersStandBeyondTheBowingOfTheirChordInTheirOrder)
{
    const CVerticalEventChunk& chord = *Measure(0, 5).CollectVerticalEvents()[2];
    const auto put = [&](const char* words, int32_t height) {
        CTextChunk& text = *CTextChunk::Insert(building, Measure(0, 5), chord.GetPosition());
        text.SetTextDataWithUndo(building, {words, 0});
        // ReachOfText() is relative to the pitch, so this puts the lower edge of the text at
        // height. Pitches grow upwards.
        text.SetPitch(height - ReachOfText(text).bottom);
        return &text;
    };
    const int32_t edge = FindEdge(chord, false);
    // From the chord upwards come 2, 3 and arco, at 1, 5 and 7 steps. The 4 is a digit too, but 40
    // steps are 20 staff spaces, and there it must stay.
    const CTextChunk *outer = put("3", edge + Steps(5)), *inner = put("2", edge + Steps(1)),
                     *words = put("arco", edge + Steps(7)), *title = put("4", edge + Steps(40));
    const std::vector<int32_t> printed = {inner->GetPitch(), outer->GetPitch(), title->GetPitch()};
    const auto heights = [&] { return std::vector{inner->GetPitch(), outer->GetPitch(), title->GetPitch()}; };
    MoveFingersOffMarks(Manager());
    EXPECT_EQ(heights(), printed) << "There is no mark in their way.";

    CStemChunk& stem = *chord.CollectStems().front();
    stem.SetArticulations(stem.GetArticulations().With(ArticulationKind::DownBow, true));
    Part().Paginate(false);
    MoveFingersOffMarks(Manager());
    EXPECT_EQ(StandsBelow(*inner, chord), false);
    EXPECT_GT(FindFingerings(chord, false).size(), 1U);
    // The edge is asked for again, as the old value dates from before the bow mark. Each text must
    // then begin no lower than the one under it ends, and arco has to make way although it is no
    // finger.
    EXPECT_GE(inner->GetPitch() + ReachOfText(*inner).bottom, FindEdge(chord, false));
    EXPECT_GE(outer->GetPitch() + ReachOfText(*outer).bottom, inner->GetPitch() + ReachOfText(*inner).top);
    EXPECT_GE(words->GetPitch() + ReachOfText(*words).bottom, outer->GetPitch() + ReachOfText(*outer).top);
    EXPECT_EQ(title->GetPitch(), printed.back());
}

TEST_F(ScannedLinesTest, MusicThatGrowsLeavesTheCopyrightItsPlace)
{
    for (int bar = 0; bar < 2 * BarsPerLine; ++bar)
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, 7 * StaffSpace);
    CTextChunk& text = *CTextChunk::Insert(building, Measure(0, 2 * BarsPerLine), 4000);
    text.SetTextDataWithUndo(building, {"Copyright 1890", 0});
    text.SetPitchWithUndo(building, HeightAt(-9));
    Part().Relayout();
    const ScorePage& page = *Part().FirstPage();
    ASSERT_EQ(FindFoot(page).size(), 1U);
    const int32_t top = FindFoot(page).front().box.top;
    edit.BeginOperation(undo::Transpose);
    // Made before the first note moves and run after the last, inside the same operation as the
    // notes.
    LayoutRenewal renewal(Part());
    for (int bar = 0; bar < 3 * BarsPerLine; ++bar) {
        for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
            static_cast<CNoteChunk*>(event->CollectNotes().front())
                ->SetPositionWithUndo(edit, NotePositionAt(15), true);
    }
    renewal.Run(edit);
    edit.EndOperation();
    EXPECT_EQ(Paginate(), "4 4 4 | 4 4");
    ASSERT_EQ(FindFoot(*Part().FirstPage()).size(), 1U);
    EXPECT_NEAR(FindFoot(*Part().FirstPage()).front().box.top, top, StaffSpace / 2);
    const SystemLine& last = Line(2);
    EXPECT_LE(last.GetStaffLineY(*last.LastStaff()) + last.LastStaff()->GetHeight() + 2 * StaffSpace, top);
}

TEST_F(ScannedLinesTest, LargerWordsDoNotBringTheLinesOfAFullPageTogether)
{
    // What the words lack below their staff, the next one has above it.
    constexpr int32_t RoomAbove = 9 * StaffSpace, RoomBelow = 5 * StaffSpace;
    for (int bar = 0; bar < 5 * BarsPerLine; ++bar) {
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, RoomAbove);
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, RoomBelow);
        for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents()) {
            for (int verse = 0; verse < 4; ++verse)
                event->SetLyricTextWithUndo(building, verse, "I", ' ');
        }
    }
    // 9 + 4 + 5 = 18 staff spaces from staff to staff. The pages below are exactly three times as
    // high, so there is nothing to spare.
    constexpr int32_t Distance = RoomAbove + 4 * StaffSpace + RoomBelow;
    Part().pageSetup = {};
    for (int page = 0; page < 2; ++page)
        Part().pageSetup.AddRecognizedPage(Paper(26030, 3 * Distance));
    Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
    ASSERT_EQ(Paginate(), "4 4 4 | 4 4");
    PageRefill lines(edit, Part());
    // A reference into the style, so the assignment makes the verses of the whole score half as
    // large again.
    int32_t& letters = score.textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    letters = letters * 3 / 2;
    lines.Run({&Bar(0)});
    for (const SystemLine* line : Part().CollectLines()) {
        if (line->IsFirstOnPage())
            continue;
        const SystemLine& above = *line->PreviousLine();
        EXPECT_GE(line->GetStaffLineY(*line->FirstStaff()) - above.GetStaffLineY(*above.FirstStaff()), Distance);
    }
}

TEST_F(ScannedLinesTest, ADynamicFollowsNotesThatWithdraw)
{
    CMeasure& measure = Measure(0, 1);
    auto* low = static_cast<CNoteChunk*>(measure.CollectVerticalEvents()[0]->CollectNotes().front());
    low->SetPositionWithUndo(building, NotePositionAt(-8), true);
    CMeasureChunk& forte = *CSimpleMeasureChunk::InsertWithUndo(building, measure, tags::Dynamic, CDynaSymbolChunk::F,
                                                                measure.CollectVerticalEvents()[0]->GetPosition());
    const auto placeUnder = [&](int32_t nearer) {
        // The sign gets the place that RunForNewSigns() finds for it and is then shifted, by a
        // staff space down for Steps(-2) or half of one up for Steps(1).
        forte.SetPitchWithUndo(building, HeightAt(-12));
        LayoutRenewal(Part()).RunForNewSigns(building);
        forte.SetPitchWithUndo(building, forte.GetPitch() + nearer);
    };
    for (const int32_t nearer : {Steps(-2), 0, Steps(1)}) { // than the program has it
        placeUnder(nearer);
        const int32_t before = forte.GetPitch();
        edit.BeginOperation(undo::Transpose);
        LayoutRenewal renewal(Part());
        low->SetPositionWithUndo(edit, NotePositionAt(4), true);
        renewal.Run(edit);
        // The note has risen by twelve steps, from -8 to 4, and the sign must come up by at least
        // half of that, wherever it stood.
        EXPECT_GE(forte.GetPitch(), before + Steps(6)) << nearer;
        edit.EndOperation();
        // Brings the note back to step -8, or the next round would have nothing that withdraws.
        history.Undo();
    }
}

TEST_F(ScannedLinesTest, SignsStayAtTheirNotesWhenBarsGetMuchWider)
{
    const CVerticalEventChunk& third = *Measure(0, 1).CollectVerticalEvents()[2];
    const int32_t head = Measure(0, 1).GetLayoutClearance();
    CTextChunk& finger = *CTextChunk::Insert(building, Measure(0, 1), third.GetPosition() + head * 2 / 5);
    finger.SetTextDataWithUndo(building, {"3", 0});
    ASSERT_EQ(FindFingeredEvent(finger), &third);
    const CMeasureChunk& forte = *CSimpleMeasureChunk::InsertWithUndo(
        building, Measure(0, 1), tags::Dynamic, CDynaSymbolChunk::F, third.GetPosition() - head * 2 / 5);
    const auto findHeads = [&](const CMeasureChunk& sign) {
        // Divides by the clearance as it is now, not by head: the same difference of positions is
        // a longer way on the page in a wider bar.
        return static_cast<double>(sign.GetPosition() - third.GetPosition()) / Measure(0, 1).GetLayoutClearance();
    };
    const auto check = [&] {
        Part().Relayout();
        EXPECT_EQ(FindFingeredEvent(finger), &third);
        EXPECT_NEAR(findHeads(finger), 0.4, 0.05);
        EXPECT_NEAR(findHeads(forte), -0.4, 0.05);
    };
    // Bar 1 goes from a width of 5000 to a line of its own, about five times as wide.
    CheckEach({{"one bar in each line", [&] { PageRefill(edit, Part()).SetBarsPerLine(0, 19, 1); }, check},
               {"larger", [&] { score.ScaleWithUndo(edit, 150); }, check}});
}

} // namespace
} // namespace vx
