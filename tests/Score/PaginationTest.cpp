// Bars into lines, and lines into pages.

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/FormerLines.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/FormerPages.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/LayoutFixture.h"
#include "Score/StaffBracketing.h"
#include "Score/WithFonts.h"

#include <array>
#include <random>

namespace vx {
namespace {

// Pagination is checked mostly by strings that list the bars of each line, with "|" between pages:
// "4 4 | 2" is a page of two lines with four bars each, then a page with one line of two bars. The
// preparations go through the transaction `building`, while changes that are to be taken back go
// through `edit`, often as a case of CheckEach with a name, a change and a check.
class PaginationTest : public LayoutFixture
{
protected:
    static constexpr int32_t StaffHeight = 4 * StaffSpace;
    // This is the height of a line with one staff whose spaces have the default size. Tests
    // multiply it to get pages that hold a known number of lines, so it holds only for parts with
    // a single staff whose spacing nobody has touched.
    static constexpr int32_t LineHeight = StaffHeight + 2 * CMeasure::DefaultSpace;

    // The break belongs to the barline at the left of the bar, so SetBreak(2, BreakPage) makes bar
    // 2 the first of a page. The value is set directly, without a transaction, and nothing is laid
    // out until the next Paginate or Relayout.
    void SetBreak(int bar, int32_t kind)
    {
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, kind);
    }
    // A line is as high as the space above the staff, the staff and the space below it. The first
    // two are taken as the defaults here, and the space below gets the rest. That is right only
    // for a line with one staff that has its default space above.
    void SetLineHeight(int bar, int32_t height)
    {
        // With a height of LineHeight this gives exactly DefaultSpace again. A height under
        // StaffHeight + DefaultSpace would make the space negative.
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, height - StaffHeight - CMeasure::DefaultSpace);
    }

    // Most tests fill bars while they prepare the music. Those that add notes within a step that
    // is undone later must pass `edit` to the other overload, or the undo would not cover the
    // notes.
    void AddFourQuarters(CMeasure& measure) { AddFourQuarters(measure, building); }
    static void AddFourQuarters(CMeasure& measure, CEditTransaction& transaction)
    {
        // The quarters stand at 4000, 11000, 18000 and 25000, all at the same step, so that bars
        // filled this way ask for the same room.
        for (int beat = 0; beat < 4; ++beat)
            AddNote(measure, 4000 + beat * 7000, duration::Quarter, 4, transaction);
    }

    // The result holds indices, not bars. Two lists can be compared after an insertion or deletion
    // only for the bars before that place, since the indices behind it shift.
    std::vector<int> FirstBarsOfLines()
    {
        std::vector<int> bars;
        for (const SystemLine* line : Part().CollectLines())
            bars.push_back(line->FirstBar().GetIndex());
        return bars;
    }
};

TEST_F(PaginationTest, NoBarIsLeftAloneBehindANewPageBreak)
{
    // The break is set before the last bar of the second line. Without a refill, that bar would
    // stand alone at the head of the new page, followed by lines that begin where they did before.
    constexpr int BarCount = 24;
    BuildPart(1, BarCount);
    Part().pageSetup = LooseLeaves(66000, 90000);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    // The lines are chosen first, and the bars are spaced within them afterwards, so that the
    // second line can serve as the measure of a usual one.
    RefillAllLines(building, Part());
    Part().Relayout();
    for (int bar = 0; bar < BarCount; ++bar)
        SpaceNaturally(building, Bar(bar));
    const size_t usual = Line(1).GetColumns().size();
    // With two bars to a line, the check at the end would accept a single bar as well, since 1 + 1
    // is not less than 2. The test says something only with three or more.
    ASSERT_GT(usual, 2u);
    const int last = Line(1).LastBar().GetIndex();
    CheckEach({{"before the last bar of a line",
                [&] { SetLayoutBreakWithUndo(edit, Part(), *Bar(last).GetStartBarline(), CBarlineChunk::BreakPage); },
                [&] {
                    Part().Relayout();
                    ASSERT_EQ(Part().GetPages().size(), 2u);
                    const SystemLine& first = *Part().GetPages()[1]->GetLines().front();
                    EXPECT_EQ(first.FirstBar().GetIndex(), last);
                    // The new line may have one bar less than a usual one, but no fewer.
                    EXPECT_GE(first.GetColumns().size() + 1, usual) << Breaks();
                }}});
}

/// As when larger staves need other lines than those that the pages held before.
TEST_F(PaginationTest, APageWithRoomForMoreLinesThanBeforeIsNotCrammedForYetMore)
{
    constexpr int32_t Width = 66000;
    constexpr int BarCount = 12;
    BuildPart(1, BarCount, Width);
    Part().pageSetup = LooseLeaves(Width, 40000);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    // The first call settles the lines, then the symbol heights change the distances, and only the
    // second call gives the pages that the test takes as usual.
    Paginate();
    PlaceSymbolHeights(Part(), {});
    const std::string usual = Paginate();
    const size_t count = Part().GetPages()[0]->GetLines().size();
    // Two lines are subtracted from this count below, so there must be enough of them to leave a
    // believable former page.
    ASSERT_GT(count, 4U) << usual;
    // The last argument says how the lines were spread before: two fewer on the first page than it
    // has room for, one on the next and a large number after that. The pages must come out as
    // without this history, so the first one may not be squeezed to make up for the difference.
    PlaceSymbolHeights(Part(), {}, {count - 2, 1, BarCount});
    EXPECT_EQ(Paginate(), usual);
}

TEST_F(PaginationTest, ANewPageBreakLeavesTheLinesBeforeItTogether)
{
    constexpr int BarCount = 300;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    Part().Relayout();
    const size_t linesOfFirstPage = Part().GetPages()[0]->GetLines().size();
    // The second line is pushed down by one staff space at a time until the first page loses a
    // line. The first page is then less full than it could be, and the pages behind it begin
    // elsewhere than the layout had chosen.
    CSystem& second = Line(1).FirstBar();
    while (Part().GetPages()[0]->GetLines().size() == linesOfFirstPage) { // as the user may move it
        second.SetParam(CSystem::TopOffset, second.GetParam(CSystem::TopOffset) + StaffSpace);
        Part().Relayout();
    }
    const size_t pageCount = Part().GetPages().size();
    const std::vector<int> lines = FirstBarsOfLines();
    std::vector<EditCase> edits;
    for (size_t line = linesOfFirstPage + 1; line < lines.size(); ++line) {
        // The bar is captured by value, because the loop variable is gone by the time CheckEach
        // runs the change.
        edits.push_back({"before a line",
                         [&, bar = lines[line]] {
                             SetLayoutBreakWithUndo(edit, Part(), *Bar(bar).GetStartBarline(),
                                                    CBarlineChunk::BreakPage);
                         },
                         [&] {
                             Part().Relayout();
                             // One more page than before is allowed, as the break itself may need
                             // it.
                             EXPECT_LE(Part().GetPages().size(), pageCount + 1) << Breaks();
                             // The last page is exempt, since nothing follows that could fill it.
                             for (const auto& page : Part().GetPages())
                                 EXPECT_TRUE(page->GetLines().size() > 1 || page == Part().GetPages().back())
                                     << "a line is alone before the break: " << Breaks();
                         }});
    }
    CheckEach(edits);
}

TEST_F(PaginationTest, BreaksByWidthAndAsTheBarlinesAsk)
{
    struct Case
    {
        // Name of the case, shown when its expectation fails.
        const char* name;
        // Pairs of a bar and the kind of break at its start barline. The bars that are not listed
        // get the default.
        std::vector<std::pair<int, int32_t>> breaks;
        const char* expected;
    };
    const Case cases[] = {
        {"an exact fit stays", {}, "4 4 | 2"},
        {"a forced break opens a page", {{2, CBarlineChunk::BreakPage}}, "2 | 4 4"},
        {"but not before the first bar", {{0, CBarlineChunk::BreakPage}}, "4 4 | 2"},
        {"bound bars move together", {{4, CBarlineChunk::NeverBreak}}, "3 4 | 3"},
        {"and stay together when they are too wide",
         {{1, CBarlineChunk::NeverBreak},
          {2, CBarlineChunk::NeverBreak},
          {3, CBarlineChunk::NeverBreak},
          {4, CBarlineChunk::NeverBreak}},
         "5 4 | 1"},
    };
    BuildPart(1, 10, 3000);
    Part().pageSetup = LooseLeaves(12000, 2 * LineHeight);
    for (const Case& row : cases) {
        // The cases share one part, so the breaks of the former case have to go first.
        for (int bar = 0; bar < 10; ++bar)
            SetBreak(bar, CBarlineChunk::DefaultBreak);
        for (const auto& [bar, kind] : row.breaks)
            SetBreak(bar, kind);
        EXPECT_EQ(Paginate(), row.expected) << row.name;
    }
}

TEST_F(PaginationTest, ALineThatExactlyFillsThePageStaysOnIt)
{
    BuildPart(1, 3, 12000);
    // The title takes 4572 and the composer 3048, together 7620. Three lines of 30000, 30000 and
    // 23820 make 83820, and with the titles exactly the 91440 of the page.
    Part().pageSetup = LooseLeaves(12000, 91440);
    Part().showTitle = Part().showComposer = true;
    SetLineHeight(0, 30000);
    SetLineHeight(1, 30000);

    SetLineHeight(2, 23820);
    EXPECT_EQ(Paginate(), "1 1 1");
    // The top of the third line shows that both titles and the two lines before it are counted,
    // each once.
    EXPECT_EQ(Line(2).GetTop(), Margin + 4572 + 3048 + 60000);

    // One unit more, and the third line no longer fits. It moves to a page of its own, where it
    // begins at the margin, as the titles stand on the first page only.
    SetLineHeight(2, 23821);
    EXPECT_EQ(Paginate(), "1 1 | 1");
    EXPECT_EQ(Line(2).GetTop(), Margin);
}

TEST_F(PaginationTest, MusicThatGrowsOnAScannedPageTakesFreePaper)
{
    BuildPart(1, 3, 12000);
    // Here the page comes from recognition and its lines stand where the scan had them. Two lines
    // fill the 40000 of the content exactly, and the third bar goes to another page.
    Part().pageSetup.AddRecognizedPage(Paper(12000, 40000));
    Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
    SetLineHeight(1, 40000 - LineHeight); // down to the margin, as recognition leaves it
    EXPECT_EQ(Paginate(), "1 1 | 1");
    // The first line grows by 5000, so the two lines need 45000 on a page of 40000. They stay
    // together nevertheless, because a recognized page may use paper beyond its content area.
    SetLineHeight(0, LineHeight + 5000);
    EXPECT_EQ(Paginate(), "1 1 | 1");
    // Now the first line leaves just the height of a staff, and the second one also has its space
    // above, so its staff would run over. It moves, and the next page takes it together with the
    // third: 40000 - LineHeight and LineHeight fill that page exactly.
    SetLineHeight(0, 40000 - StaffHeight);
    EXPECT_EQ(Paginate(), "1 | 1 1");
}

TEST_F(PaginationTest, ALineTallerThanThePageGivesUpItsSpaces)
{
    BuildPart(2, 1);
    // A line with two staves is 14016 high, so this page lacks 2000.
    Part().pageSetup = LooseLeaves(20000, 14016 - 2000);
    Paginate();
    EXPECT_EQ(Line(0).LastStaff()->GetSpaceBelow(), 1786);
    EXPECT_LE(Line(0).GetHeight(), 12016);
    // The spaces are reduced only in the line as it is laid out. The bar keeps its own value, so
    // the line gets its full spaces back when there is room again.
    EXPECT_EQ(Measure(1, 0).GetParam(CMeasure::SpaceBelow), CMeasure::DefaultSpace);

    // Where the line would not fit even without any space, reducing it brings nothing, and it
    // keeps its full height of 14016 on a page of its own.
    Part().pageSetup = LooseLeaves(20000, 1000); // not even room for the staves
    EXPECT_EQ(Paginate(), "1");
    EXPECT_EQ(Line(0).GetHeight(), 14016);
}

TEST_F(PaginationTest, ALineTakesMoreBarsOnAWiderPage)
{
    BuildPart(1, 8, 3000);
    Part().pageSetup.mode = DocumentPageSetup::Facing;
    // Each page holds one line, so every line takes the width of its own page. The first page uses
    // the left template: 6000 holds two bars of 3000, the right one four, and the two that remain
    // go to a left page again.
    Part().pageSetup.SetTemplate(DocumentPageSetup::LeftTemplate, Paper(6000, LineHeight));
    Part().pageSetup.SetTemplate(DocumentPageSetup::RightTemplate, Paper(12000, LineHeight));
    EXPECT_EQ(Paginate(), "2 | 4 | 2");
    Part().pageSetup.SetTemplate(DocumentPageSetup::LeftTemplate, Paper(12000, LineHeight));
    Part().pageSetup.SetTemplate(DocumentPageSetup::RightTemplate, Paper(6000, LineHeight));
    EXPECT_EQ(Paginate(), "4 | 2 | 2") << "and fewer on a narrower one";
}

TEST_F(PaginationTest, MusicThatLeavesItsScanNamesThePaperOfThat)
{
    // The format of the scan must survive in two forms: as the measures of the page, and as the
    // names of the paper and its orientation, which a page without a scan is described by.
    DocumentPageSetup scan;
    PageFormat page;
    page.SetPaper(PageFormat::A4, PageFormat::Landscape);
    scan.AddRecognizedPage(page);
    scan.mode = DocumentPageSetup::FromRecognition;
    const DocumentPageSetup setup = scan.WithoutScan();
    EXPECT_EQ(setup.GetPageFormat(0).width, page.width);
    EXPECT_EQ(setup.centerPaper, PageFormat::A4);
    EXPECT_EQ(setup.centerOrientation, PageFormat::Landscape);
}

TEST_F(PaginationTest, TheLongViewIsOneLineOnAPageOfItsSize)
{
    BuildPart(1, 30, 3000);
    Part().pageSetup = LooseLeaves(12000, 50000);
    Part().showTitle = true;
    // The indent counts in the length of the long line, while the page break at bar 5 has no
    // effect there.
    Bar(0).SetParam(CSystem::LeftIndent, 700);
    SetBreak(5, CBarlineChunk::BreakPage);
    score.SetViewMode(CScore::LongView);
    EXPECT_EQ(Breaks(), "30");
    // Thirty bars of 3000 and the indent of 700 give 90700. The height is that of the title, 4572,
    // and one line, and both directions get two margins.
    EXPECT_EQ(Part().FirstPage()->GetSize(), CSize(90700 + 2 * Margin, 4572 + LineHeight + 2 * Margin));
    EXPECT_EQ(Bar(7).GetWidth(), 3000);
    // VisitPaper lays the music out for the paper while the function runs, and puts the long view
    // back afterwards. Widths read inside it are those of the paper and must not be used outside.
    Part().VisitPaper([&] { EXPECT_NE(Bar(7).GetWidth(), 3000); });
    EXPECT_EQ(Bar(7).GetWidth(), 3000);
}

TEST_F(PaginationTest, TheLongViewStaysAsItIsWhenSomebodyLooksAtThePaper)
{
    constexpr int BarCount = 30;
    BuildPart(2, BarCount, 3000);
    Part().pageSetup = LooseLeaves(13000, 50000);
    for (int bar = 0; bar < BarCount; ++bar) {
        // Uneven widths and a staff that is hidden in the second half make the paper differ from
        // the long view in widths, positions and visible staves, so that anything left over from
        // the visit would show.
        Bar(bar).SetWidth(2500 + bar % 4 * 400);
        Measure(1, bar).SetVisible(bar < BarCount / 2);
        AddNote(Measure(0, bar), 8000, duration::Whole);
    }
    score.SetViewMode(CScore::LongView);
    // The three values of a bar are its width, where a position within it is drawn, and whether it
    // opens a line. They are compared before and after the visit.
    const auto describe = [&] {
        std::vector<std::array<int32_t, 3>> bars;
        for (int bar = 0; bar < BarCount; ++bar)
            bars.push_back({Bar(bar).GetWidth(), Measure(0, bar).XOfPosition(8000), Bar(bar).OpensLine()});
        return bars;
    };
    const auto before = describe();
    size_t linesOnPaper = 0;
    Part().VisitPaper([&] { linesOnPaper = Part().CollectLines().size(); });
    // The widths add up to 92200, more than seven times the 13000 of the paper. This makes sure
    // that the visit did lay out lines of its own.
    EXPECT_GT(linesOnPaper, 5U);
    EXPECT_EQ(describe(), before);
    EXPECT_EQ(Breaks(), std::to_string(BarCount));
}

TEST_F(PaginationTest, AnOrchestraFitsItsPagesAndKeepsItsLinesOnOtherPaper)
{
    BuildPart(12, 160);
    // The fixed seed gives the same orchestra in every run, so a failure can be repeated.
    std::mt19937 random(7);
    for (const auto& bar : Manager().GetSystems()) {
        // Widths lie between 4000 and 18999 and indents are 0, 1000 or 2000. The staves from a
        // random one between 3 and 11 on are hidden in bars 20 to 39, 60 to 79 and so on, while
        // the first three always stay visible.
        bar->SetWidth(4000 + random() % 15000);
        bar->SetParam(CSystem::LeftIndent, random() % 3 * 1000);
        for (int staff = 3 + random() % 9; staff < 12; ++staff)
            bar->GetMeasure(staff)->SetVisible(bar->GetIndex() / 20 % 2 == 0);
    }
    SetBreak(41, CBarlineChunk::BreakPage);
    // Every second bar from 60 to 98 is bound to the one before it, so none of these may begin a
    // line.
    for (int bar = 60; bar < 100; bar += 2)
        SetBreak(bar, CBarlineChunk::NeverBreak);
    const auto checkPages = [&] {
        for (const auto& page : Part().GetPages()) {
            EXPECT_LE(page->GetUsedHeight(), page->GetContentHeight());
            for (const auto& line : page->GetLines()) {
                const int32_t width = line->GetLeftIndent() + line->FirstStaff()->GetWidth();
                EXPECT_LE(width, page->GetContentWidth());
                // The widths of the bars are whole numbers, so a line may fall short of the margin
                // by up to one unit for each of its columns, but never pass it.
                EXPECT_GE(width, page->GetContentWidth() - static_cast<int>(line->GetColumns().size()));
                EXPECT_FALSE(line->FirstBar().HasNoBreak());
            }
        }
        const SystemLine& forced = *Part().FindSystemLineOfBar(Bar(41));
        EXPECT_TRUE(&forced.FirstBar() == &Bar(41) && forced.IsFirstOnPage());
    };
    Part().pageSetup = LooseLeaves(70000, 180000);
    Paginate();
    checkPages();

    const std::vector<int> before = FirstBarsOfLines();
    // The last argument of SetPageSetupWithUndo keeps the lines. Both widths leave a remainder
    // when they are shared among the bars, and one paper is narrower and one wider than the first
    // of 70000, so bars are both pressed and stretched.
    for (const int32_t width : {50001, 99999}) {
        CheckEach({{"other paper", [&] { Part().SetPageSetupWithUndo(edit, LooseLeaves(width, 80000), true); },
                    [&] {
                        Paginate();
                        EXPECT_EQ(FirstBarsOfLines(), before);
                        checkPages();
                    }}});
    }
    // Without that argument the lines are chosen anew, and the narrower paper needs more of them
    // than the 70000 did.
    Part().SetPageSetupWithUndo(building, LooseLeaves(50001, 80000), false);
    EXPECT_GT(FirstBarsOfLines().size(), before.size());
}

TEST_F(PaginationTest, SetsBarsPerLineAndAppendsLines)
{
    BuildPart(1, 10, 3000);
    Part().pageSetup = LooseLeaves(12001, 90000);
    // The indent leaves 10001 for the first line, room for three bars of 3000, while the later
    // lines hold four.
    Bar(0).SetParam(CSystem::LeftIndent, 2000);
    // The text is captured by value, since the parameter is gone when CheckEach calls the inner
    // function.
    const auto is = [&](const char* breaks) { return [this, breaks] { EXPECT_EQ(Paginate(), breaks); }; };
    // Bars 3 to 9 fall into lines of four and three in the second case, as at their first width.
    // In the third, bar 4 stands inside the line that begins with bar 3, so the pairs start from
    // bar 3: "3 2 2 2 1". The end, 99, lies behind the last bar and means the rest of the music.
    CheckEach({
        {"five", [&] { Part().SetBarsPerLine(edit, 0, 9, 5); }, is("5 5")},
        {"none means one", [&] { Part().SetBarsPerLine(edit, 0, 2, 0); }, is("1 1 1 4 3")},
        {"from inside a line", [&] { Part().SetBarsPerLine(edit, 4, 99, 2); }, is("3 2 2 2 1")},
        {"two lines more",
         [&] {
             Part().SetBarsPerLine(edit, 0, 9, 5);
             Part().AppendLines(edit, 2, 3);
         },
         is("5 5 3 3")},
    });
}

TEST_F(PaginationTest, ALineShowsTheStavesThatAnyOfItsBarsShows)
{
    BuildPart(4, 6, 6000);
    Part().pageSetup = LooseLeaves(12000, 90000);
    using namespace bracketing;
    // The first three staves form one group with a bracket and common barlines. The fourth is
    // outside of it.
    Staff(0).SetBracketing(Bracket.member | Bracket.starts | Barlines.member | Barlines.starts);
    Staff(1).SetBracketing(Bracket.member | Barlines.member);
    Staff(2).SetBracketing(Bracket.member | Bracket.ends | Barlines.member | Barlines.ends);
    // Two bars of 6000 fill a line. The first staff is hidden in bar 0 only, so its first line
    // still shows it because of bar 1.
    Measure(0, 0).SetVisible(false);
    // Bars 2 and 3 show the second and fourth staff, bars 4 and 5 none at all.
    for (int bar = 2; bar < 6; ++bar) {
        for (int staff = 0; staff < 4; ++staff)
            Measure(staff, bar).SetVisible(bar < 4 && staff % 2 == 1);
    }
    Paginate();

    EXPECT_EQ(Line(0).GetStaffLines().size(), 4U);
    ASSERT_EQ(Line(1).GetStaffLines().size(), 2U);
    // The second staff neither starts nor ends the group by its own flags. As the only member in
    // this line it has to do both, or its bracket would be open at both ends.
    EXPECT_EQ(Line(1).FirstStaff()->GetConnectFlags(), Bracket.all | Barlines.all); // all that is left of its group
    EXPECT_FALSE(Measure(2, 3).IsShownInLine());
    ASSERT_EQ(Line(2).GetStaffLines().size(), 1U); // A line never has none.
    // Where all staves are hidden, the line falls back to the first one.
    EXPECT_EQ(Line(2).FirstStaff()->GetStaffIndex(), 0);
}

TEST_F(PaginationTest, BarsOfOneWidthHaveEqualRoomForTheirNotes)
{
    BuildPart(1, 4, 10000);
    Part().pageSetup = LooseLeaves(41000, 90000);
    // The metre and the key take room from two of the bars. All bars have the same width of 10000,
    // and so the line gives them equal room for notes instead of equal widths.
    Bar(0).SetTimeSignatureWithUndo(building, 3, 4);
    Measure(0, 2).SetKeySignatureWithUndo(building, 4, false);
    const auto roomsAre = [&](int32_t width) {
        for (int bar = 0; bar < 4; ++bar)
            EXPECT_NEAR(Measure(0, bar).GetContentWidth(), width, 2) << bar;
    };
    Paginate();
    // Bar 3 has no signature of its own and serves as the measure for the others. The tolerance of
    // 2 covers rounding.
    const int32_t room = Measure(0, 3).GetContentWidth();
    roomsAre(room);
    // Other paper leaves the bars alike.
    Part().SetPageSetupWithUndo(building, LooseLeaves(61000, 90000), true);
    EXPECT_EQ(Paginate(), "4");
    // The line has become 20000 wider, which the four bars share: 5000 more for each.
    roomsAre(room + 5000);

    // One width that differs is enough for the whole line to take the widths literally. The first
    // two bars are then equally wide, although the first one has less room for notes behind its
    // clef and metre.
    Bar(3).SetWidth(Bar(3).GetNominalWidth() - 1000); // now the widths are meant
    Paginate();
    EXPECT_NEAR(Bar(0).GetWidth(), Bar(1).GetWidth(), 1);
}

TEST_F(PaginationTest, SignaturesGetRoomAtBothEndsOfALine)
{
    BuildPart(2, 4, 20000);
    // Two bars fill a line, so bar 2 opens the second one and its signatures are announced at the
    // end of bar 1.
    Part().pageSetup = LooseLeaves(40000, 90000);
    Bar(0).SetTimeSignatureWithUndo(building, 3, 4);
    Bar(2).SetTimeSignatureWithUndo(building, 2, 4);
    Measure(1, 2).SetKeySignatureWithUndo(building, 3, false);
    Bar(2).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Paginate();

    // These are the widths that the layout reserves, in staff spaces: 3/4 before the clef at the
    // head of a line, 1/2 at a bar inside it, 7/2 for a clef, and one for each sign of a key plus
    // a half.
    const int32_t padOfLine = StaffSpace * 3 / 4;
    const int32_t pad = StaffSpace / 2;
    const int32_t clef = StaffSpace * 7 / 2;
    const int32_t key = 3 * StaffSpace + StaffSpace / 2;
    EXPECT_EQ(Bar(0).GetContentLeft(), padOfLine + clef + 2 * StaffSpace);
    // Bar 0 is followed by a bar of the same line, so nothing is announced at its end.
    EXPECT_EQ(Bar(0).GetContentRight(), 0);
    EXPECT_EQ(Bar(1).GetContentLeft(), pad);
    // Only the second staff changes its key, but the room belongs to the whole bar, so that the
    // notes of all staves stay aligned.
    EXPECT_EQ(Bar(1).GetContentRight(), 2 * StaffSpace + key + StaffSpace);
    // In addition to clef, key and metre, the repeat at the head of the line takes three staff
    // spaces.
    EXPECT_EQ(Bar(2).GetContentLeft(), padOfLine + clef + key + 2 * StaffSpace + 3 * StaffSpace);

    document.SetPageInt(setting::ShowClefs, setting::ClefsInFirstLineOnly);
    Paginate();
    EXPECT_EQ(Line(0).GetColumns().front().clefEnd, padOfLine + clef);
    // With clefs in the first line only, the room for the clef is given back at the head of the
    // others and not merely left empty.
    EXPECT_EQ(Line(1).GetColumns().front().clefEnd, padOfLine);
}

TEST_F(PaginationTest, ANewClefStandsBeforeTheNewKeyAndMetre)
{
    BuildPart(2, 2, 20000);
    Part().pageSetup = LooseLeaves(60000, 90000);
    Bar(1).SetTimeSignatureWithUndo(building, 12, 8);
    const CClefChunk& clef = *CClefChunk::Insert(building, Measure(0, 1), 0, CClefChunk::Bass);
    const CKeySignatureChunk& key = Measure(0, 1).SetKeySignatureWithUndo(building, 3, false);
    Paginate();
    // The items have no places until they are made, so this must come after Paginate and before
    // their edges are read.
    Line(0).FirstStaff()->EnsureDisplayItems();
    const HitItem& metre = *Bar(1).GetTimeSignature()->GetFirstHandleItem();
    EXPECT_LT(clef.GetFirstHandleItem()->right, key.GetFirstHandleItem()->left);
    // The new key touches the metre, and the notes begin right where that ends. The order is clef,
    // key, metre, notes.
    EXPECT_EQ(key.GetFirstHandleItem()->right, metre.left);
    EXPECT_EQ(metre.right, metre.left + StaffSpace * 7 / 2); // two digits need more room than one
    EXPECT_EQ(Measure(0, 1).GetDrawnX() + Bar(1).GetContentLeft(), metre.right);

    Bar(1).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Paginate();
    Line(0).FirstStaff()->EnsureDisplayItems();
    // The dots of the repeat take two staff spaces from the barline, and the clef has to make way
    // for them.
    EXPECT_NEAR(clef.GetFirstHandleItem()->left, Measure(0, 1).GetDrawnX() + 2 * StaffSpace, 1) << "behind the dots";
}

TEST_F(PaginationTest, AKeyStandsAsFarBehindAThickBarlineAsBehindAThinOne)
{
    BuildPart(1, 3, 20000);
    // The keys have one and two signs, so their widths differ. The test compares only the places
    // where the keys begin, so this has no influence.
    for (const int bar : {1, 2})
        Measure(0, bar).SetKeySignatureWithUndo(building, bar, false);
    Manager().GetSystem(2)->GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    ASSERT_EQ(Paginate(), "3");
    const std::vector<SystemColumn>& columns = Line(0).GetColumns();
    const int32_t thickness = Line(0).FirstStaff()->GetStaffSpace() / 2;
    // The barline of the repeat is thicker, and the key begins later by half a staff space, which
    // leaves the same gap behind both barlines.
    EXPECT_EQ(columns[2].clefEnd, columns[1].clefEnd + thickness);
}

TEST_F(PaginationTest, NewMusicHasRoomBesideTheSignaturesThatAnnounceTheNextLine)
{
    BuildPart(1, 12);
    for (int bar = 0; bar < 12; ++bar) {
        // The key changes between seven sharps and seven flats at every bar, so wherever a line
        // ends, seven signs have to be announced there.
        Measure(0, bar).SetKeySignatureWithUndo(building, bar % 2 == 0 ? 7 : -7, false);
        AddFourQuarters(Measure(0, bar));
    }
    LayOutNewMusic(building, Part());
    ASSERT_GT(Part().CollectLines().size(), 1U);
    // The last bar of a line loses room to that announcement and the first one to clef and key.
    // Their notes should have the same room nevertheless, to within a staff space.
    for (const SystemLine* line : Part().CollectLines())
        EXPECT_NEAR(line->LastBar().GetMeasure(0)->GetContentWidth(), line->FirstBar().GetMeasure(0)->GetContentWidth(),
                    StaffSpace);
}

TEST_F(PaginationTest, DynamicsKeepClearOfAStaffThatGetsSmaller)
{
    BuildPart(3, 4);
    AddFourQuarters(Measure(0, 1));
    const CMeasureChunk& mark =
        *CSimpleMeasureChunk::InsertWithUndo(building, Measure(0, 1), tags::Dynamic, CDynaSymbolChunk::F, 4000);
    LayOutNewMusic(building, Part());
    const int32_t before = mark.GetPitch();

    // The renewal is made before the change and run after it, so that it can compare the signs
    // with the layout in which they stood before. The same order is used wherever a LayoutRenewal
    // appears.
    LayoutRenewal signs(Part());
    Staff(0).SetLineSpacingRange(building, Staff(0).GetMeasure(0)->GetParam(CMeasure::LineSpacing) / 2, 0, 3);
    signs.RunNearby(building);
    constexpr int32_t HeightOfLetter = 3 * HeightOfStep;
    // The staff shrinks to half its size but the letter does not. The mark therefore has to stand
    // three steps lower to keep clear of the staff.
    EXPECT_NEAR(mark.GetPitch(), before - HeightOfLetter, HeightOfStep / 4) << "It is as large as before.";
}

TEST_F(PaginationTest, AccidentalsStayOffTheNotesBeforeThemInAStaffThatGetsLarger)
{
    BuildPart(1, 4);
    for (int bar = 0; bar < 4; ++bar) {
        AddFourQuarters(Measure(0, bar));
        // The third note of each bar gets the sharp. It needs room towards the second one, which
        // the notes alone would not ask for.
        static_cast<CNoteChunk*>(Measure(0, bar).CollectVerticalEvents()[2]->CollectNotes().front())
            ->SetAccidentalWithUndo(building, CNoteChunk::Sharp);
    }
    LayOutNewMusic(building, Part());
    // Distances are measured in spaces of the staff itself, so that the value gets smaller when
    // the staff grows and the notes stay in their places.
    const auto findRoom = [&](int bar) { // in staff spaces
        const std::vector<CVerticalEventChunk*> notes = Measure(0, bar).CollectVerticalEvents();
        return double(notes[2]->GetLinearX() - notes[1]->GetLinearX()) /
               Measure(0, bar).GetParam(CMeasure::LineSpacing);
    };
    constexpr double HeadAndSharp = 2.2;
    for (int bar = 0; bar < 4; ++bar) {
        const std::vector<CVerticalEventChunk*> notes = Measure(0, bar).CollectVerticalEvents();
        // The third note is put 1.4 * 2.2 = 3.08 staff spaces behind the second. After the staff
        // has grown by a half, the same distance is only about 2.05 of its spaces, less than the
        // 2.2 that a head and a sharp need.
        notes[2]->SetPosition(Measure(0, bar).PositionOfX(
            notes[1]->GetLinearX() + int32_t(1.4 * HeadAndSharp * Measure(0, bar).GetParam(CMeasure::LineSpacing))));
    }
    ASSERT_GE(findRoom(0), HeadAndSharp);
    // The return value says whether anything had to move. While the notes still have room, it must
    // leave them alone.
    EXPECT_FALSE(SpaceCoveredNotes(building, Part(), 0, 3)) << "No staff is larger yet.";
    Staff(0).SetLineSpacingRange(building, Measure(0, 0).GetParam(CMeasure::LineSpacing) * 3 / 2, 0, 3);
    ASSERT_LT(findRoom(0), HeadAndSharp);
    EXPECT_TRUE(SpaceCoveredNotes(building, Part(), 0, 3));
    for (int bar = 0; bar < 4; ++bar)
        EXPECT_GE(findRoom(bar), HeadAndSharp) << bar;
}

TEST_F(PaginationTest, WordsKeepTheirHeightWhenAnotherBarBeginsTheirLine)
{
    BuildPart(2, 8, 8000);
    Part().pageSetup = LooseLeaves(32000, 80000);
    for (int bar = 0; bar < 8; ++bar) {
        AddFourQuarters(Measure(0, bar));
        Measure(0, bar).CollectVerticalEvents().front()->SetLyricTextWithUndo(building, 0, "oh", ' ');
    }
    ASSERT_EQ(Paginate(), "4 4");
    PlaceSymbolHeights(Part(), {}, {});
    const int32_t height = Measure(0, 4).GetParam(CMeasure::BasePosition);
    // Bar 6 stands inside a line here, so this height has no effect yet. It must not come up again
    // when the bar begins a line later.
    Measure(0, 6).SetParam(CMeasure::BasePosition, height - Steps(20)); // It has begun a line once, with low notes.

    LayoutRenewal signs(Part());
    // Six bars of 5333 fill the first line of 32000, and two of 16000 the second. Bar 6 takes the
    // place of bar 4 at the head of the second line.
    for (int bar = 0; bar < 8; ++bar)
        Bar(bar).SetWidth(bar < 6 ? 32000 / 6 : 16000);
    ASSERT_EQ(Paginate(), "6 2");
    signs.RunNearby(building);
    // The words of the new line stand as high as those of the line that began with bar 4, not at
    // the old value that bar 6 still carried.
    EXPECT_NEAR(Measure(0, 6).GetParam(CMeasure::BasePosition), height, Steps(1));
}

TEST_F(PaginationTest, TheLastLineOfNewMusicIsAsFullAsTheOthersAndNotAloneOnAPage)
{
    // The range is wide enough to meet every remainder that the last line and the last page can be
    // left with on such small paper.
    for (int barCount = 20; barCount < 60; ++barCount) {
        BuildPart(1, barCount); // The part goes before those that are there.
        Part().pageSetup = LooseLeaves(26900, 20200);
        for (int bar = 0; bar < barCount; ++bar)
            AddFourQuarters(Measure(0, bar));
        LayOutNewMusic(building, Part());
        const auto& pages = Part().GetPages();
        ASSERT_GT(pages.size(), 1U) << Breaks();
        EXPECT_GT(pages.back()->GetLines().size(), 1U) << barCount << " bars: " << Breaks();
        // A line may have one bar less than the first one, and the last line is no exception.
        for (const SystemLine* line : Part().CollectLines())
            EXPECT_GE(line->GetColumns().size() + 1, Line(0).GetColumns().size()) << barCount << " bars: " << Breaks();
    }
}

TEST_F(PaginationTest, NewBarsBeforeTheFirstOneDoNotEndAsADeletedMovementDid)
{
    BuildPart(1, 6);
    CBarlineChunk& between = *Bar(3).GetStartBarline();
    // This barline ends one movement and begins a repeat in the next. Once the first movement is
    // gone, only the repeat may remain.
    between.SetParam(CBarlineChunk::KindParam, CBarlineChunk::FinalStartRepeat);
    SetBreak(3, CBarlineChunk::BreakPage);
    // The id finds the bar again after others have been put before it, when its index has changed.
    const int32_t first = Bar(3).GetId();
    const auto check = [&](const char* change) {
        Manager().InsertSystemWithUndo(building, 0, true);
        const CBarlineChunk& barline = *Part().FindBarById(first)->GetStartBarline();
        EXPECT_EQ(barline.GetKind(), CBarlineChunk::StartRepeat) << change;
        EXPECT_EQ(barline.GetLayoutBreak(), CBarlineChunk::DefaultBreak) << change;
    };
    // Deleting the movement leaves the bar as the first of the score. The end sign and the page
    // break have no visible effect there, and would come to light only when a bar is inserted
    // before it.
    CSystem::DeleteWithUndo(building, {&Bar(0), &Bar(1), &Bar(2)});
    check("deleted");
    // The bar that check has inserted goes again, so that the bar with the repeat is the first one
    // for the second attempt.
    Manager().GetFirstSystem()->DeleteWithUndo(building);
    // The values are set directly to get the state in which the first bar still has the end of a
    // movement and a break of its own.
    Bar(0).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::FinalStartRepeat);
    SetBreak(0, CBarlineChunk::BreakPage);
    check("as older files have it");
}

TEST_F(PaginationTest, WhereBarsAreDeletedTheOthersFillTheirLineAgain)
{
    constexpr int BarCount = 16;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    // The bar itself is remembered, because all indices shift by one when the first bar goes.
    const CSystem& lastLine = Part().CollectLines().back()->FirstBar();
    Bar(0).GetMeasure(0)->SelectMeasure(); // The second bar gets the clef of the line.
    Part().DeleteSelection(building);
    Paginate();
    ASSERT_EQ(Part().GetSystemManager().GetSystemCount(), BarCount - 1);
    // The last line begins with the same bar as before, so the gap was closed near the place of
    // the deletion and did not run through to the end of the music.
    EXPECT_EQ(&Part().CollectLines().back()->FirstBar(), &lastLine) << Breaks();
    EXPECT_NEAR(Line(0).FirstBar().GetMeasure(0)->GetContentWidth(), Line(0).LastBar().GetMeasure(0)->GetContentWidth(),
                StaffSpace);
}

TEST_F(PaginationTest, ABarThatWasAloneInItsLineSharesThatEvenlyWithItsNewNeighbour)
{
    BuildPart(1, 12);
    for (int bar = 0; bar < 12; ++bar) {
        AddFourQuarters(Measure(0, bar));
        Bar(bar).SetWidth(30000 - 100 * (bar % 2)); // Equal ones share their line by other rules.
    }
    // Bar 3 fills a line alone, and bar 2 has no room beside it, so it is alone too and is
    // stretched to the whole width.
    Bar(3).SetWidth(60000);
    Part().pageSetup = LooseLeaves(60000, 200000);
    // The lines are bars 0 and 1, bar 2, bar 3, and then pairs up to bar 11.
    ASSERT_EQ(Paginate(), "2 1 1 2 2 2 2");
    const auto deleteWideBar = [&] {
        Measure(0, 3).SelectMeasure();
        Part().DeleteSelection(edit);
    };
    const auto check = [&] {
        // Bar 2 now shares its line with the former bar 4, and the later pairs all shift by one,
        // which leaves a single bar at the end.
        ASSERT_EQ(Paginate(), "2 2 2 2 2 1");
        // Bar 2 had been stretched to twice the width of the other. That must not count as its
        // share now, or its notes would get far more room than those beside them.
        EXPECT_NEAR(Measure(0, 2).GetContentWidth(), Measure(0, 3).GetContentWidth(), 3 * StaffSpace);
    };
    CheckEach({{"the bar between them", deleteWideBar, check}});
}

TEST_F(PaginationTest, PagesStayEvenlyFilledWhereBarsComeAndGo)
{
    for (int barCount = 24; barCount < 48; barCount += 5) {
        BuildPart(1, barCount);
        Part().pageSetup = LooseLeaves(28700, 20200);
        for (int bar = 0; bar < barCount; ++bar)
            AddFourQuarters(Measure(0, bar));
        LayOutNewMusic(building, Part());
        // The whole score is stored here, to compare it byte by byte after each undo.
        const Bytes before = Store();
        const size_t usualCount = Line(0).GetColumns().size();
        for (const int change : {-3, -1, 1, 2, 4}) {
            for (const int place : {2, barCount / 2, barCount - 4}) {
                {
                    // The level makes one step of all that happens in this block, so that a single
                    // Undo is enough below. The block must end before that.
                    const EditLevel step(edit, undo::InsertBar);
                    // The refill is made before the bars change, so that it knows the former lines
                    // and pages, and it runs after the last change. The texts are taken out in
                    // between, before any bar comes or goes.
                    PageRefill pages(edit, Part());
                    pages.TakeTextsOut();
                    // For a negative change this loop does nothing, and for a positive one the
                    // next loop does nothing.
                    for (int i = 0; i < change; ++i) {
                        CSystem& added = *Manager().InsertSystemWithUndo(edit, place, false);
                        // The new bar takes its layout from its left neighbour. The places are
                        // never less than 2, so there always is one.
                        Bar(place - 1).CopyLayoutTo(edit, added, true, false);
                        AddFourQuarters(*added.GetMeasure(0), edit);
                    }
                    // The same index is deleted again and again, as the next bar moves up each
                    // time. At most three bars go from the fourth to last place, so one is left
                    // behind them.
                    for (int i = 0; i > change; --i)
                        Bar(place).DeleteWithUndo(edit);
                    pages.Run();
                }
                Paginate();
                const std::string name = std::to_string(change) + " at " + std::to_string(place) + ": " + Breaks();
                EXPECT_GT(Part().GetPages().back()->GetLines().size(), 1U) << name;
                for (const SystemLine* line : Part().CollectLines()) {
                    // Each line stays within one bar of the usual number, wherever the bars came
                    // or went.
                    EXPECT_GE(line->GetColumns().size() + 1, usualCount) << name;
                    EXPECT_LE(line->GetColumns().size(), usualCount + 1) << name;
                }
                history.Undo();
                EXPECT_TRUE(IsStoredAs(before)) << name;
            }
        }
    }
}

TEST_F(PaginationTest, ASongThatEndsWithASingleLineStaysAsItIsWhereAnotherOneIsEdited)
{
    constexpr int BarCount = 40, SecondSong = 16;
    BuildPart(1, BarCount);
    Part().pageSetup = LooseLeaves(28700, 60000);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    SetBreak(SecondSong, CBarlineChunk::BreakPage);
    // Gaps that were used to fill the pages are removed, so that only the heights of the lines
    // decide in the search that follows.
    for (const auto& bar : Manager().GetSystems())
        bar->SetParam(CSystem::TopOffset, 0);
    // The last line of the first song has to begin a page, but not the very first one.
    const auto endsWithSingleLine = [&] {
        const SystemLine& last = *Part().FindSystemLineOfBar(Bar(SecondSong - 1));
        return last.IsFirstOnPage() && last.GetPage().GetIndex() > 0;
    };
    // The paper gets lower by 500 at a time until the first song leaves one line over. The limit
    // of 10000 keeps the search from going on without end, and the assertion behind it tells
    // whether it was successful.
    for (int32_t height = 60000; !endsWithSingleLine() && height > 10000; height -= 500) {
        Part().pageSetup = LooseLeaves(28700, height);
        Paginate();
    }
    ASSERT_TRUE(endsWithSingleLine());
    const std::vector<int> before = FirstBarsOfLines();

    PageRefill pages(edit, Part());
    pages.TakeTextsOut();
    // Both bars go into the second song, at bar 30, so the indices of the first song stay as they
    // are and can be compared.
    for (int bar = 0; bar < 2; ++bar)
        AddFourQuarters(*Manager().InsertSystemWithUndo(edit, BarCount - 10, false)->GetMeasure(0), edit);
    pages.Run();
    const std::vector<int> after = FirstBarsOfLines();
    const auto second = std::find(before.begin(), before.end(), SecondSong);
    // Only the lines before bar 16 are compared. Their single last line looks like one that should
    // be filled up, but nothing in that song was edited.
    EXPECT_EQ(std::vector<int>(after.begin(), std::find(after.begin(), after.end(), SecondSong)),
              std::vector<int>(before.begin(), second))
        << Breaks();
}

TEST_F(PaginationTest, NoBarIsLeftAloneInItsLineForWantOfALittleRoom)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    std::vector<CSystem*> bars;
    for (int bar = 0; bar < BarCount; ++bar) {
        AddFourQuarters(Measure(0, bar));
        bars.push_back(&Bar(bar));
    }
    int32_t width = 60000;
    // Twelve bars need six lines as long as two fit into each. The width goes down by 100 at a
    // time until a seventh line is asked for, so the pairs lack only very little.
    while (LineFiller(building, bars, Paper(width, 60000)).CountNeededLines() <= BarCount / 2)
        width -= 100;
    Part().pageSetup = LooseLeaves(width, 60000);
    // The refill must press the bars together by that little instead of leaving one of them alone.
    RefillLines(building, bars, Paper(width, 60000), BarCount);
    EXPECT_EQ(Paginate(), "2 2 2 2 2 2");
}

TEST_F(PaginationTest, WordsBetweenTheStavesBeginNoPiece)
{
    BuildPart(2, 8);
    Bar(6).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    for (const int staff : {0, 1}) {
        CTextChunk& words = *CTextChunk::Insert(building, Measure(staff, 6), 4000);
        words.SetTextDataWithUndo(building, TextData("Schluss.", CETextStyleMgr::DefaultStyle));
        words.SetPitch(HeightAt(28));
        // The same words at the same height count as the title of a piece above the first staff,
        // but not between the staves.
        EXPECT_EQ(BeginsTitledPiece(Bar(6)), staff == 0);
        // They go again, so that the second pass sees only its own words.
        words.DeleteWithUndo(building);
    }
}

// WithFonts is the first base, so it is set up before the score and taken down after it. The music
// is random, but each test begins with the same seed and therefore always gets the same notes.
class FullPages : public WithFonts, public PaginationTest
{
protected:
    // The result lies between 0 and limit - 1. The limit must not be 0.
    unsigned Below(unsigned limit) { return static_cast<unsigned>(random() % limit); }

    // The page grows with the number of staves: for two of them and the default room it is 6000 +
    // 36000 = 42000 high. Notes and words get random heights, so that the lines differ in what
    // they need above and below. The part comes out already laid out and paginated.
    void BuildMusic(int staffCount, int barCount, int32_t roomOfStaff = 18000)
    {
        BuildPart(staffCount, barCount);
        Part().pageSetup = LooseLeaves(60000, 6000 + roomOfStaff * staffCount);
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                // The notes lie between step -1 and step 9.
                for (int beat = 0; beat < 4; ++beat)
                    AddNote(*measure, 4000 + beat * 7000, duration::Quarter, static_cast<int>(Below(11)) - 1, building);
                // About one bar in four of each staff gets words, at a height between step 11 and
                // step 16.
                if (Below(4) == 0) {
                    CTextChunk& words = *CTextChunk::Insert(building, *measure, 4000);
                    words.SetTextDataWithUndo(building, TextData("dolce", 5));
                    words.SetPitch(HeightAt(11 + static_cast<int>(Below(6))));
                }
            }
        }
        LayOutNewMusic(building, Part());
        Paginate();
    }

    std::mt19937 random;
};

TEST_F(FullPages, AreLeftAloneWhenTheLastLineCannotComeToThem)
{
    constexpr int BarCount = 90;
    for (const int staffCount : {1, 2, 3, 4}) {
        BuildMusic(staffCount, BarCount, 36000);
        // The last two bars get a page of their own. As the break holds them there, taking
        // anything from the pages before would only make those emptier, so SaveLastPage may not
        // change a thing.
        SetBreak(BarCount - 2, CBarlineChunk::BreakPage);
        Part().Relayout();
        const std::string before = Breaks();
        ASSERT_GE(Part().GetPages().front()->GetLines().size(), 3U) << before;
        SaveLastPage(building, Part());
        EXPECT_EQ(Breaks(), before) << staffCount << " staves";
    }
}

TEST_F(FullPages, StayFullAfterSmallEdits)
{
    constexpr int BarCount = 72;
    // The last page may be emptier than that, so the loop in check leaves it out.
    constexpr double LeastShare = 0.6; // of a page before the last one
    for (const int staffCount : {1, 2, 3, 4, 5}) {
        BuildMusic(staffCount, BarCount);
        const size_t pageCount = Part().GetPages().size();
        ASSERT_GT(pageCount, 1U);
        const auto check = [&](const std::string& name) {
            Paginate();
            const auto& pages = Part().GetPages();
            // An edit may save a page but never cost one.
            EXPECT_LE(pages.size(), pageCount) << name;
            // Written as i + 1 < size, so that the last page is left out without subtracting from
            // an unsigned number.
            for (size_t i = 0; i + 1 < pages.size(); ++i)
                EXPECT_GT(pages[i]->GetUsedHeight(), LeastShare * pages[i]->GetContentHeight()) << name << " on " << i;
        };
        for (int bar = 0; bar < BarCount; bar += 7) {
            const std::string name = std::to_string(staffCount) + " staves, bar " + std::to_string(bar);
            {
                // The fermata and the renewal of the signs form one step, which is undone before
                // the next edit, so that every bar is tried on the same music.
                const EditLevel step(edit, undo::InsertFermata);
                LayoutRenewal signs(Part());
                // The fermata goes to the second beat of a random staff, above or below, where it
                // may ask for more height than the line had.
                Measure(static_cast<int>(Below(unsigned(staffCount))), bar)
                    .CollectVerticalEvents()[1]
                    ->CollectVoices()
                    .front()
                    ->SetFermataWithUndo(edit, Below(2) == 0 ? 1 : -1);
                signs.RunNearby(edit);
            }
            check("a fermata, " + name);
            history.Undo();
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
            {
                // The whole bar is selected in all its staves and then deleted, which takes it out
                // of its line.
                const EditLevel step(edit, undo::Properties);
                Part().DeleteSelection(edit);
            }
            check("a bar less, " + name);
            history.Undo();
        }
    }
}

TEST_F(PaginationTest, TheGapsThatFillAPageMakeWayForOtherDistances)
{
    constexpr int BarCount = 40;
    BuildPart(1, BarCount);
    Part().pageSetup = LooseLeaves(30000, 30000);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    const std::string before = Paginate();
    // The top offset of the second line is the share that it got of the free height of the page.
    const int32_t gap = Line(1).FirstBar().GetParam(CSystem::TopOffset);
    // A quarter of the gap is used below, and it has to be a noticeable distance.
    ASSERT_GT(gap, 8);
    // Only the distance between the lines changes, while the spaces above and below the staves are
    // passed on as they are. The call adds to the present value, so the second one comes on top of
    // the first.
    const auto addPadding = [&](int32_t length) {
        Part().SetSpacing(building, Bar(0).GetParam(CSystem::LineSpacing) + length,
                          Measure(0, 0).GetParam(CMeasure::SpaceAbove), Measure(0, 0).GetParam(CMeasure::SpaceBelow));
    };
    // The lines ask for a quarter of the gap more. That comes out of the gaps, which get smaller,
    // and no line has to leave its page.
    addPadding(gap / 4);
    EXPECT_EQ(Paginate(), before);
    EXPECT_LT(Line(1).FirstBar().GetParam(CSystem::TopOffset), gap);
    // Twice the gap is more than there is to give, so the lines spread differently over the pages.
    addPadding(2 * gap);
    EXPECT_NE(Paginate(), before);
}

TEST_F(PaginationTest, ALineBringsNoGapToAPageThatItWouldLeaveHalfEmpty)
{
    constexpr int32_t BarWidth = 8000;
    BuildPart(1, 6, BarWidth);
    // A page holds three lines and half of another, so a gap of up to half a line can be added to
    // one of them.
    Part().pageSetup = LooseLeaves(BarWidth, 3 * LineHeight + LineHeight / 2);
    ASSERT_EQ(Paginate(), "1 1 1 | 1 1 1");
    const auto setGap = [&](int bar, int32_t gap) { Bar(bar).SetParam(CSystem::TopOffset, gap); };

    // Three lines and a quarter are less than three and a half, so the page is full and the gap is
    // left alone.
    setGap(2, LineHeight / 4); // It fits there.
    FillEmptyPages(building, Part());
    EXPECT_EQ(Breaks(), "1 1 1 | 1 1 1");
    EXPECT_EQ(Bar(2).GetParam(CSystem::TopOffset), LineHeight / 4);

    // With a whole line as gap, the first page would need four lines of height. Bar 2 moves to the
    // next page and brings the gap along, so that page has room for only two lines, and the last
    // two need a third page.
    setGap(2, LineHeight);
    ASSERT_EQ(Paginate(), "1 1 | 1 1 | 1 1");
    FillEmptyPages(building, Part());
    // The gap was the only reason for the half empty pages. Without it, there are two full ones
    // again.
    EXPECT_EQ(Breaks(), "1 1 1 | 1 1 1");

    // The break holds bar 2 on the second page. The gap above it goes nevertheless, so that this
    // page takes three lines and one is left for the last.
    setGap(2, LineHeight);
    SetBreak(2, CBarlineChunk::BreakPage);
    FillEmptyPages(building, Part());
    EXPECT_EQ(Breaks(), "1 1 | 1 1 1 | 1") << "The user has ended the first page.";
}

TEST_F(PaginationTest, OneLineThatGetsTooHighForItsPageLeavesTheOthersTogether)
{
    constexpr int Lines = 6, LinesOfPage = 2;
    constexpr int VeryHigh = 34;
    struct Case
    {
        double above, below; ///< Staff spaces: together more than the staves need.
        int step;            ///< of the new notes
    };
    for (const Case& c : {Case{5.5, 5.5, 14}, Case{10, 3, -8}}) {
        BuildPart(1, Lines, 20000); // The part goes before those that are there.
        const auto above = static_cast<int32_t>(c.above * StaffSpace),
                   below = static_cast<int32_t>(c.below * StaffSpace);
        // The page is exactly as high as two lines with the spaces of this case, 30 staff spaces
        // for the first and 34 for the second.
        Part().pageSetup = LooseLeaves(20000, LinesOfPage * (StaffHeight + above + below));
        for (int line = 0; line < Lines; ++line)
            Measure(0, line).SetSpacingWithUndo(building, above, below, StaffSpace);
        ASSERT_EQ(Paginate(), "1 1 | 1 1 | 1 1");
        LayoutRenewal signs(Part());
        for (int line = 0; line < Lines; ++line)
            AddNote(Measure(0, line), 8000, duration::Quarter, line == 0 ? VeryHigh : c.step);
        signs.Run(building);
        // Three pages held the six lines, and one more is allowed: the high line alone, then two,
        // two and one. More would mean that other lines were torn apart as well.
        EXPECT_LE(Part().GetPages().size(), Lines / LinesOfPage + 1U) << Breaks();
    }
}

TEST_F(PaginationTest, StemsUseTheRoomOfTheLinesThatAStaffLacks)
{
    BuildPart(2, 1);
    for (int staff : {0, 1})
        Measure(staff, 0).SetStaffLineCount(1);
    // The room is the sum of the spaces between the two staves, below the upper one and above the
    // lower one.
    const auto findRoom = [&] {
        Part().Relayout();
        PlaceSymbolHeights(Part(), {});
        return Measure(0, 0).GetParam(CMeasure::SpaceBelow) + Measure(1, 0).GetParam(CMeasure::SpaceAbove);
    };
    const int32_t empty = findRoom();
    for (int staff : {0, 1}) { // The stems point to each other, and end three and a half spaces from their lines.
        const CVerticalEventChunk& event = AddNote(Measure(staff, 0), 8000, duration::Quarter, 4);
        static_cast<CStemChunk&>(*event.CollectVoices().front()).SetStemLength(Steps(staff == 0 ? -7 : 7));
    }
    // A staff with one line has free room where the other four would be. The stems reach into
    // that, so the staves need not move apart for them.
    EXPECT_EQ(findRoom(), empty);
}

TEST_F(PaginationTest, WordsMakeRoomForTheNumberOfATripletUnderThem)
{
    BuildPart(2, 1);
    // Both staves get narrow spaces first, so that whatever stands between them has to ask for
    // more.
    for (const int staff : {0, 1})
        Measure(staff, 0).SetSpacingWithUndo(building, 3 * StaffSpace, 3 * StaffSpace, StaffSpace);
    AddNote(Measure(0, 0), 10000, duration::Whole).SetLyricTextWithUndo(building, 0, "thought", ' ');
    for (const int32_t position : {8000, 10000, 12000})
        AddNote(Measure(1, 0), position, duration::Quarter);
    // The ends lie one unit outside of the first and the last note, so that all three belong to
    // the triplet.
    CTupletChunkData& triplet = CreateTuplet(building, {&Measure(1, 0), 7999}, {&Measure(1, 0), 12001});
    std::vector<int32_t> rooms;
    // The number is tried at two heights, first below the lower staff and then above it, where it
    // meets the word of the upper staff. Both ends get the same height, so the bracket is level.
    for (const int32_t height : {HeightAt(-3), HeightAt(14)}) {
        for (const auto end : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
            triplet.SetParam(end, height);
        Paginate();
        rooms.push_back(Line(0).FirstStaff()->GetSpaceBelow());
    }
    // Only the second height brings the number under the word, so only then do the staves have to
    // stand further apart.
    EXPECT_GT(rooms[1], rooms[0]);
}

TEST_F(PaginationTest, LinesThatTheUserHasChosenStayWhereABarIsInserted)
{
    BuildPart(1, 24);
    for (int bar = 0; bar < 24; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    // These lines are the choice of the user. They have fewer bars than they could hold, which a
    // refill must not take as a reason to move bars.
    Part().SetBarsPerLine(building, 0, 23, 3);
    PageRefill pages(building, Part());
    // The new bar is as wide as a whole page. It still goes into the line where it was inserted,
    // which then has four bars, and the other lines keep their three.
    Manager().InsertSystemWithUndo(building, 3, false)->ResizeWithUndo(building, Part().GetPage(0)->GetContentWidth());
    pages.Run();
    EXPECT_EQ(Paginate(), "4 3 3 3 3 3 3 3");

    Measure(0, 5).CollectVerticalEvents().front()->SetLyricTextWithUndo(building, 0, "thoughtfully", ' ');
    // The long word needs more room in bar 5. It has to come from the bars beside it, and none of
    // them may leave the line.
    SpaceEditedBar(building, Bar(5), false);
    EXPECT_EQ(Paginate(), "4 3 3 3 3 3 3 3");
}

TEST_F(PaginationTest, APageThatTheUserEndsLeavesNoBarAloneAndNoGapAboveTheNextPage)
{
    constexpr int32_t Gap = 2000;
    BuildPart(1, 24);
    for (int bar = 0; bar < 24; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    Part().SetBarsPerLine(building, 0, 23, 3);
    // Bar 10 stands inside a line, so its gap has no effect until it begins one.
    Bar(10).SetParam(CSystem::TopOffset, Gap);
    Paginate();
    // The break falls behind the first bar of the third line. That bar would be alone before it,
    // so it joins the second line: "3 4", and the 17 bars that remain begin the next page.
    SetLayoutBreakWithUndo(edit, Part(), *Bar(6).GetEndBarline(), CBarlineChunk::BreakPage);
    EXPECT_EQ(Paginate(), "3 4 | 3 3 3 3 3 2");
    SetLayoutBreakWithUndo(edit, Part(), *Bar(9).GetEndBarline(), CBarlineChunk::BreakPage);
    // Bar 10 now begins a page, and its gap must not push the page down.
    EXPECT_EQ(Bar(10).GetParam(CSystem::TopOffset), 0);
}

TEST_F(PaginationTest, APageBreakGoesWithTheMusicThatFilledThePageBeforeIt)
{
    BuildPart(1, 48);
    for (int bar = 0; bar < 48; ++bar)
        AddFourQuarters(Measure(0, bar));
    // Six lines fit, so the first page with its five lines is nearly full and the second, with
    // two, is short on purpose.
    Part().pageSetup = LooseLeaves(60000, 6 * LineHeight);
    Part().SetBarsPerLine(building, 0, 47, 4);
    SetBreak(20, CBarlineChunk::BreakPage);
    SetBreak(28, CBarlineChunk::BreakPage); // The user wants a page of two lines.
    ASSERT_EQ(Paginate(), "4 4 4 4 4 | 4 4 | 4 4 4 4 4");
    // The lines are laid out before the selection, as the former case may have changed them. The
    // range is copied into the inner function, which runs after this call has returned.
    const auto deleteBars = [&](int first, int last) {
        return [&, first, last] {
            Paginate();
            for (int bar = first; bar <= last; ++bar)
                Measure(0, bar).SelectMeasure();
            Part().DeleteSelection(edit);
        };
    };
    const auto expect = [&](const char* breaks) { return [&, breaks] { EXPECT_EQ(Paginate(), breaks); }; };
    // Without bars 4 to 7 the first page still has four lines and keeps its break. Without bars 4
    // to 15 only two are left, so its break at bar 20 goes and both short pages become one, while
    // the break at bar 28 stays.
    CheckEach({{"a line", deleteBars(4, 7), expect("4 4 4 4 | 4 4 | 4 4 4 4 4")},
               {"most of the first page", deleteBars(4, 15), expect("4 4 4 4 | 4 4 4 4 4")},
               {"behind the short page", deleteBars(40, 47), expect("4 4 4 4 4 | 4 4 | 4 4 4")}});
    // A final barline before bar 20 makes the break the beginning of a movement. It then stays,
    // however little is left before it.
    Bar(20).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    CheckEach({{"most of a movement", deleteBars(4, 15), expect("4 4 | 4 4 | 4 4 4 4 4")}});
}

TEST_F(PaginationTest, APageBreakGoesWhenItWouldLeaveALineAloneThatHasGotNoRoomBeforeIt)
{
    BuildPart(1, 15, 60000);
    // One bar fills a line and five lines a page, so the breaks stand exactly where pages would
    // end anyway.
    Part().pageSetup = LooseLeaves(60000, 5 * LineHeight);
    for (const int bar : {5, 10})
        SetBreak(bar, CBarlineChunk::BreakPage);
    ASSERT_EQ(Paginate(), "1 1 1 1 1 | 1 1 1 1 1 | 1 1 1 1 1");
    // A second staff makes each line about twice as high, and two instead of five fit on a page.
    // With the old breaks, the fifth line of each section would stand alone before one.
    const auto addStaff = [&] {
        EditWholeLines(edit, Part(),
                       [&] { Part().InsertStaffWithUndo(edit, 1, CStaff::Normal, Manager().GetStaff(0)); });
    };
    CheckEach({{"a staff more", addStaff, [&] {
                    Paginate();
                    for (const auto& page : Part().GetPages())
                        EXPECT_TRUE(page->GetLines().size() > 1 || page == Part().GetPages().back()) << Breaks();
                }}});
}

TEST_F(PaginationTest, OnlyTheBreaksBehindFullPagesOfAFileGo)
{
    constexpr int BarCount = 280;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    const std::string pages = Paginate();
    const size_t pageCount = Part().GetPages().size();
    ASSERT_GE(pageCount, 4U);
    // Every page but the first gets a break where it begins anyway, as files have it that store
    // the layout of their program.
    for (size_t page = 1; page < pageCount; ++page)
        SetBreak(Part().GetPages()[page]->GetLines().front()->FirstBar().GetIndex(), CBarlineChunk::BreakPage);
    // The break at the second line of the last page stands behind a page that is not full. Someone
    // must have wanted it, so it is the one that stays.
    const int turn = Part().GetPages().back()->GetLines()[1]->FirstBar().GetIndex();
    SetBreak(turn, CBarlineChunk::BreakPage);
    DropBreaksBehindFullPages(building, Part());
    for (int bar = 0; bar < BarCount; ++bar)
        EXPECT_EQ(Bar(bar).HasForcedBreak(), bar == turn) << bar;
    // Without that last break, the pages are the same as before any was set, so the ones that went
    // were not needed.
    SetBreak(turn, CBarlineChunk::DefaultBreak);
    EXPECT_EQ(Paginate(), pages);
}

/// Players turn there.
TEST_F(PaginationTest, OtherSizesAndPaperLeaveThePageBreaksOfTheUser)
{
    constexpr int BarCount = 60, Turn = 20;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    SetLayoutBreakWithUndo(building, Part(), *Bar(Turn).GetStartBarline(), CBarlineChunk::BreakPage);
    Paginate();
    // The paper of the templates changes and the lines are kept. The setup is copied first,
    // because the call has to see the old one in the part.
    const auto onPaper = [&](int percent) {
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            format.Scale(percent);
        Part().SetPageSetupWithUndo(edit, setup, true);
    };
    const auto check = [&] {
        Paginate();
        // The break must stay and the pages before it must not end with a single line, whatever
        // the sizes do to the number of lines on a page.
        EXPECT_TRUE(Bar(Turn).HasForcedBreak());
        for (const auto& page : Part().GetPages())
            EXPECT_TRUE(page->GetLines().size() > 1 || page == Part().GetPages().back()) << Breaks();
    };
    CheckEach({{"smaller", [&] { score.ScaleWithUndo(edit, 70); }, check},
               {"larger", [&] { score.ScaleWithUndo(edit, 140); }, check},
               {"more bars to a line", [&] { PageRefill(edit, Part()).SetBarsPerLine(0, BarCount - 1, 6); }, check},
               {"large paper", [&] { onPaper(141); }, check},
               {"small paper", [&] { onPaper(71); }, check}});
}

TEST_F(PaginationTest, StavesThatTheUserHasEnlargedStaySoOnOtherPaperAlsoUnderACue)
{
    constexpr int BarCount = 40;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    Part().SetStaffLineSpacing(building, CMeasure::DefaultLineSpacing * 5 / 4);
    // The cue goes in before the first staff, so the staff of the music has the index 1 from here
    // on.
    Part().InsertStaffWithUndo(building, 0, CStaff::OssiaAbove, Manager().GetStaff(0));
    for (CMeasure* measure : Manager().GetStaff(0)->GetMeasures())
        measure->SetParam(CMeasure::LineSpacing, CMeasure::DefaultLineSpacing * 3 / 4);
    Paginate();
    DocumentPageSetup large = Part().pageSetup;
    for (PageFormat& format : large.templates)
        format.Scale(150);
    // On paper half as large again, the staves would have room to grow. The user has chosen their
    // size, so both the staff and the cue keep exactly the one they had.
    Part().SetPageSetupWithUndo(building, large, true);
    EXPECT_EQ(Measure(1, 0).GetParam(CMeasure::LineSpacing), CMeasure::DefaultLineSpacing * 5 / 4);
    EXPECT_EQ(Measure(0, 0).GetParam(CMeasure::LineSpacing), CMeasure::DefaultLineSpacing * 3 / 4);
}

TEST_F(PaginationTest, APageThatBeginsAsBeforeShouldKeepTheNumberOfItsLines)
{
    constexpr int32_t Width = 20000;
    BuildPart(1, 12, Width);
    Part().pageSetup = LooseLeaves(Width, 90000);
    Paginate();
    const std::vector<SystemLine*> lines = Part().CollectLines();
    ASSERT_EQ(lines.size(), 12U);
    // Three pages with three, four and three lines, and the ids of the bars that began them: 0, 3
    // and 7.
    const FormerPages former = {{3, 4, 3}, {Bar(0).GetId(), Bar(3).GetId(), Bar(7).GetId()}};
    struct Case
    {
        const char* name;
        // The lines that are left, as indices into the twelve of the part.
        std::vector<int> lines;
        // How many of them each page should get.
        std::vector<size_t> wanted;
    };
    // The names are bound in the order of the members, so `wanted` is the member `lines` and
    // `counts` is the member `wanted`.
    for (const auto& [name, wanted, counts] :
         {Case{"as many lines", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, {3, 4, 3}},
          Case{"as many, but others", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, {3, 4, 3}},
          Case{"one less on the first page", {0, 2, 3, 4, 5, 6, 7, 8, 9}, {2, 4, 3}},
          Case{"without the first line of the second page", {0, 1, 2, 4, 5, 6, 7, 8, 9}, {3, 3, 3}},
          Case{"without the second page", {0, 1, 2, 7, 8, 9}, {3, 3}},
          Case{"more at the end", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}, {3, 4, 3, 2}},
          Case{"a single one", {5}, {1}}}) {
        std::vector<SystemLine*> now;
        for (const int line : wanted)
            now.push_back(lines[static_cast<size_t>(line)]);
        EXPECT_EQ(former.FindIn(now), counts) << name;
    }
}

TEST_F(PaginationTest, OnlyTheFirstLineIsIndentedWhenBarsComeBeforeAShortPiece)
{
    constexpr int32_t Indent = 6000;
    BuildPart(1, 2);
    for (int bar = 0; bar < 2; ++bar)
        AddFourQuarters(Measure(0, bar));
    Bar(0).SetParam(CSystem::LeftIndent, Indent);
    LayOutNewMusic(building, Part());
    ASSERT_EQ(Part().CollectLines().size(), 1U);
    PageRefill pages(building, Part());
    for (int i = 0; i < 10; ++i) {
        // Each new bar goes before the first one and copies the layout of the bar behind it, the
        // first time that of the indented bar itself. The indent may thus come to many bars, and
        // must remain only at the head of the music.
        CSystem& bar = *Manager().InsertSystemWithUndo(building, 0, true);
        Bar(1).CopyLayoutTo(building, bar, true, false);
        AddFourQuarters(*bar.GetMeasure(0));
    }
    pages.Run();
    Paginate();
    ASSERT_GT(Part().CollectLines().size(), 1U);
    for (size_t line = 0; line < Part().CollectLines().size(); ++line)
        EXPECT_EQ(Line(line).GetLeftIndent(), line == 0 ? Indent : 0) << line;
}

TEST_F(PaginationTest, LinesThatAreFullOfWordsStayWhenTheirBarsAreSpaced)
{
    constexpr int BarCount = 24;
    // The words range from short to very long, so that lines of different fullness are tried, up
    // to those in which the words decide about the width.
    for (const char* word : {"once", "upon", "willow", "thought", "thoughtful", "thoughtfully"}) {
        BuildPart(1, BarCount);
        for (int bar = 0; bar < BarCount; ++bar) {
            AddFourQuarters(Measure(0, bar));
            for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->SetLyricTextWithUndo(building, 0, word, ' ');
        }
        LayOutNewMusic(building, Part());
        const std::string before = Paginate();
        // Spacing must be stable: applied to lines that are already spaced, it may not ask for so
        // much more room that a bar has to move.
        Part().RespaceAllBars(building);
        EXPECT_EQ(Paginate(), before) << word;
    }
}

TEST_F(PaginationTest, BarsThatMayGrowHaveRoomForTheirWordsAtOnceAndInSmallerStaves)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    // Bars may now grow beyond the width that the notes ask for, which the words need here.
    document.SetPageBool(setting::ConstrainBarWidths, false);
    for (int bar = 0; bar < BarCount; ++bar) {
        AddFourQuarters(Measure(0, bar));
        for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
            event->SetLyricTextWithUndo(building, 0, "thoughtfully", ' ');
    }
    const auto checkWords = [&](const std::string& edit) {
        Paginate();
        for (int bar = 0; bar < BarCount; ++bar)
            EXPECT_FALSE(HasCrowdedLyrics(Measure(0, bar), 0)) << edit << ", in " << bar << ": " << Breaks();
    };
    Paginate();
    Part().RespaceAllBars(building);
    checkWords("spaced");
    const auto listWidths = [&] {
        std::vector<int32_t> widths;
        for (const auto& bar : Manager().GetSystems())
            widths.push_back(bar->GetNominalWidth());
        return widths;
    };
    const std::vector<int32_t> widths = listWidths();
    Part().RespaceAllBars(building);
    // A second pass finds the same widths. Otherwise the bars would grow a little with each edit.
    EXPECT_EQ(listWidths(), widths) << "They have all that they need.";
    score.ScaleWithUndo(building, 60);
    checkWords("smaller");
}

TEST_F(PaginationTest, WordsHaveRoomAlsoInBarsThatComeToTheHeadOfALine)
{
    constexpr int BarCount = 24;
    for (const char* word : {"you", "love", "thought", "willows", "thoughtful", "thoughtfully"}) {
        for (const int period : {2, 3, 4, 5}) {
            BuildPart(1, BarCount);
            // The setting is put back for each part, since the former pass has left it switched
            // off.
            document.SetPageBool(setting::ConstrainBarWidths, true);
            Measure(0, 0).SetStartClefWithUndo(building, CClefChunk::Treble);
            Measure(0, 0).SetKeySignatureWithUndo(building, -4, false);
            for (int bar = 0; bar < BarCount; ++bar)
                AddFourQuarters(Measure(0, bar));
            LayOutNewMusic(building, Part());
            Paginate();
            for (int bar = 0; bar < BarCount; ++bar) {
                // Only one bar in each period gets the long word, so the bars that need more room
                // come to different places in their lines, also behind the clef and the four flats
                // at the head.
                for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                    event->SetLyricTextWithUndo(building, 0, bar % period == 0 ? word : "oh", ' ');
                Measure(0, bar).SelectMeasure();
            }
            // Growth is allowed only after the words are in. The respacing therefore has to move
            // bars into other lines, and those that come to the head of one lose room to its
            // signatures.
            document.SetPageBool(setting::ConstrainBarWidths, false);
            ScorePass(building, Part()).RespaceMarkedBars();
            Paginate();
            for (int bar = 0; bar < BarCount; ++bar)
                EXPECT_FALSE(HasCrowdedLyrics(Measure(0, bar), 0)) << word << period << ", " << bar << ": " << Breaks();
        }
    }
}

TEST_F(PaginationTest, WordsNeverTouchWhereverTheyAreTypedAndHoweverLargeTheStavesAre)
{
    constexpr int BarCount = 20;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    const auto checkWords = [&](const std::string& edit) {
        Paginate();
        for (int bar = 0; bar < BarCount; ++bar)
            EXPECT_FALSE(HasCrowdedLyrics(Measure(0, bar), 0)) << edit << ", in " << bar << ": " << Breaks();
    };
    for (int bar = 0; bar < BarCount; bar += 3) {
        // The check follows each single word, as after typing, and not only the finished bar.
        for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents()) {
            event->SetLyricTextWithUndo(building, 0, "thoughtfully", ' ');
            SpaceEditedBar(building, Bar(bar), false);
            checkWords("typed into " + std::to_string(bar));
        }
    }
    {
        // The key with seven sharps takes its room from bar 2 and from the line that announces or
        // repeats it.
        PageRefill pages(building, Part());
        Measure(0, 2).SetKeySignatureWithUndo(building, 7, false);
        pages.Run();
        checkWords("seven sharps");
    }
    // The sizes build on each other: 120, then 90, then 117 per cent of the first.
    for (const int percent : {120, 75, 130}) {
        score.ScaleWithUndo(building, percent);
        checkWords("scaled by " + std::to_string(percent));
    }
    for (const int barsPerLine : {2, 8, 9}) { // No line holds eight.
        PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, barsPerLine);
        checkWords(std::to_string(barsPerLine) + " bars to a line");
        // Two bars always fit, so that wish must be met exactly. The larger numbers are only
        // limits, and the lines take what they can hold.
        EXPECT_TRUE(Line(0).GetColumns().size() == 2 || barsPerLine > 2) << Breaks();
        for (const auto& bar : Manager().GetSystems())
            EXPECT_TRUE(HasRoomForMusic(bar.get())) << barsPerLine << ": " << bar->GetIndex();
    }
}

TEST_F(PaginationTest, BarsOfAPhraseThatTheUserHoldsTogetherStaySoInOtherLines)
{
    BuildPart(1, 12);
    for (int bar = 0; bar < 12; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    PageRefill(building, Part()).SetBarsPerLine(0, 11, 3);
    // With three bars to a line, each bar that does not begin one is bound to the bar before it,
    // apart from bar 11. The phrases thus match the lines.
    const std::vector<int> held = {1, 2, 4, 5, 7, 8, 10};
    for (const int bar : held)
        SetBreak(bar, CBarlineChunk::NeverBreak);
    Paginate();
    const auto countHeld = [&] {
        return std::count_if(held.begin(), held.end(), [&](int bar) { return Bar(bar).HasNoBreak(); });
    };
    const auto count = static_cast<int>(held.size());
    CheckEach({{"larger", [&] { score.ScaleWithUndo(edit, 130); }, [&] { EXPECT_EQ(countHeld(), count); }},
               {"the last one, too",
                [&] { SetLayoutBreakWithUndo(edit, Part(), *Bar(11).GetStartBarline(), CBarlineChunk::NeverBreak); },
                [&] {
                    // Binding bar 11 as well completes the last phrase. It already stands in that
                    // line, so nothing moves.
                    EXPECT_EQ(countHeld(), count);
                    EXPECT_EQ(FirstBarsOfLines(), (std::vector<int>{0, 3, 6, 9}));
                }},
               {"within a line that the user has chosen",
                [&] {
                    for (const int bar : held)
                        Bar(bar).GetStartBarline()->SetParamWithUndo(edit, CBarlineChunk::LayoutBreakParam,
                                                                     CBarlineChunk::DefaultBreak);
                    const PageFormat page = Part().pageSetup.GetPageFormat(0);
                    // The user's own lines are made of two, five and five bars, without any bound
                    // ones. Bars 3 and 4 stand together in the second, so binding them gives no
                    // reason to choose the lines anew.
                    FillLine(edit, {&Bar(0), &Bar(1)}, page);
                    FillLine(edit, {&Bar(2), &Bar(3), &Bar(4), &Bar(5), &Bar(6)}, page);
                    FillLine(edit, {&Bar(7), &Bar(8), &Bar(9), &Bar(10), &Bar(11)}, page);
                    Paginate();
                    SetLayoutBreakWithUndo(edit, Part(), *Bar(4).GetStartBarline(), CBarlineChunk::NeverBreak);
                },
                [&] {
                    EXPECT_EQ(FirstBarsOfLines(), (std::vector<int>{0, 2, 7}));
                }},
               {"too large for a phrase", [&] { score.ScaleWithUndo(edit, 350); },
                [&] {
                    // At this size a line holds less than a phrase of three bars, so some of the
                    // bonds have to go, but only those at which a line must begin.
                    EXPECT_LT(countHeld(), count);
                    EXPECT_GT(countHeld(), 0) << "Only where a line must end within one it does so.";
                }}});
}

TEST_F(PaginationTest, BlankLinesOfAWorksheetStayOnTheirOwn)
{
    constexpr int BarCount = 16, BlankBars = 4;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    // Two lines of four empty bars each follow the music, beginning with bars 16 and 20.
    Part().AppendLines(building, 2, BlankBars);
    const auto check = [&] {
        Paginate();
        const std::vector<int> lines = FirstBarsOfLines();
        // Empty bars need little room and would easily go into the line before them. Each group
        // must still begin a line of its own.
        for (const int bar : {BarCount, BarCount + BlankBars})
            EXPECT_EQ(std::count(lines.begin(), lines.end(), bar), 1) << bar;
    };
    CheckEach({{"smaller", [&] { score.ScaleWithUndo(edit, 60); }, check},
               {"larger", [&] { score.ScaleWithUndo(edit, 130); }, check},
               {"filled anew", [&] { RefillAllLines(edit, Part()); }, check}});
}

TEST_F(PaginationTest, AnUpbeatGetsItsFormerWidthWhenABreakBehindItIsTakenBack)
{
    BuildPart(1, 8, 10000);
    for (int bar = 0; bar < 8; ++bar)
        AddNote(Measure(0, bar), 0, duration::Whole);
    Part().pageSetup = LooseLeaves(40000, 10 * LineHeight);
    ASSERT_EQ(Paginate(), "4 4");
    const int32_t width = Bar(0).GetWidth();
    // The bar is alone before the break and is stretched to the whole width of 40000, four times
    // its first one.
    SetLayoutBreakWithUndo(edit, Part(), *Bar(0).GetEndBarline(), CBarlineChunk::BreakPage);
    ASSERT_EQ(Line(0).GetBars().size(), 1U);
    SetLayoutBreakWithUndo(edit, Part(), *Bar(0).GetEndBarline(), CBarlineChunk::DefaultBreak);
    Paginate();
    // When it goes back among the others, that stretched width must be forgotten. It would
    // otherwise take most of the line.
    EXPECT_LT(Bar(0).GetWidth(), width * 3 / 2);
}

TEST_F(PaginationTest, AChosenNumberOfBarsLeavesNoLineAloneOnTheLastPage)
{
    // Several of the tried numbers leave exactly one line over: 57 bars make 57 lines of one (four
    // pages and one line), 29 lines of two (two pages and one) and 15 lines of four (one page and
    // one).
    constexpr int BarCount = 57; // fourteen lines fill a page
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    for (const int barsPerLine : {1, 2, 3, 4, 5, 6}) {
        PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, barsPerLine);
        Paginate();
        EXPECT_GT(Part().GetPages().back()->GetLines().size(), 1U) << barsPerLine << ": " << Breaks();
    }
}

TEST_F(PaginationTest, MusicGoesOnWhereAPageHasRunOverUnlessItBeginsWithABreak)
{
    BuildPart(1, 10, 40000);
    // Each line has five staff spaces above, four for the staff and five below, so four lines fill
    // the page exactly.
    Part().pageSetup = LooseLeaves(40000, 4 * 14 * StaffSpace);
    for (int bar = 0; bar < 10; ++bar)
        Measure(0, bar).SetSpacingWithUndo(building, 5 * StaffSpace, 5 * StaffSpace, StaffSpace);
    // Bar 4 runs over to a second page, and the break at bar 5 leaves it alone there.
    for (const int bar : {5, 8, 9})
        SetBreak(bar, CBarlineChunk::BreakPage);
    ASSERT_EQ(Paginate(), "1 1 1 1 | 1 | 1 1 1 | 1 | 1");
    DropBreaksBehindOverflow(building, Part());
    // The break at bar 5 goes, as the page before it only took what had run over. The page of bar
    // 8 is just as short, but it begins with a break itself, so the one behind it is meant and
    // stays.
    EXPECT_EQ(Breaks(), "1 1 1 1 | 1 1 1 1 | 1 | 1");
}

TEST_F(PaginationTest, WordsMoveApartWhenTheUserWantsMoreBarsInLinesThatHeHasChosen)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar) {
        AddFourQuarters(Measure(0, bar));
        const std::vector<CVerticalEventChunk*> events = Measure(0, bar).CollectVerticalEvents();
        // The long words stand at the first two beats only, so the bar is crowded at its beginning
        // and has free room at its end. The words get apart only if the notes move within the bar.
        for (size_t i = 0; i < events.size(); ++i)
            events[i]->SetLyricTextWithUndo(building, 0, i < 2 ? "thoughtful" : "I", ' ');
    }
    LayOutNewMusic(building, Part());
    // The bars are wide in lines of one, and have to be spaced again for three.
    for (const int barsPerLine : {1, 3}) {
        PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, barsPerLine);
        Paginate();
        EXPECT_EQ(Line(0).GetColumns().size(), size_t(barsPerLine));
        for (int bar = 0; bar < BarCount; ++bar)
            EXPECT_FALSE(HasCrowdedLyrics(Measure(0, bar), 0)) << barsPerLine << ", " << bar;
    }
}

TEST_F(PaginationTest, LargerWordsMoveApartAlsoInLinesThatTheProgramHasNotChosen)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar) {
        AddFourQuarters(Measure(0, bar));
        for (CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
            event->SetLyricTextWithUndo(building, 0, bar % 3 == 0 ? "thought" : "I", ' ');
    }
    LayOutNewMusic(building, Part());
    // Three bars to a line are now the choice of the user, and no longer that of the program.
    PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, 3);
    const auto findCrowded = [&] {
        Paginate();
        std::vector<CSystem*> crowded;
        for (const auto& bar : Manager().GetSystems()) {
            if (HasCrowdedLyrics(*bar->GetMeasure(0), 0))
                crowded.push_back(bar.get());
        }
        return crowded;
    };
    ASSERT_TRUE(findCrowded().empty());
    // The refill is made while the words still have their old size, and gets the bars that are
    // crowded once they are larger.
    PageRefill lines(building, Part());
    int32_t& height = score.textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    // Only the font changes, and no bar hears of it. The words therefore have to touch at first,
    // which the assertion below makes sure of.
    height = height * 3 / 2;
    const std::vector<CSystem*> crowded = findCrowded();
    ASSERT_FALSE(crowded.empty());
    lines.Run(crowded);
    EXPECT_TRUE(findCrowded().empty()) << Breaks();
}

TEST_F(PaginationTest, LinesThatTheUserHasChosenKeepTheirBarsAsLongAsTheseHaveRoom)
{
    constexpr int BarCount = 24;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    // Seven sharps make the first line the tightest one, and check counts the bars there.
    Measure(0, 0).SetKeySignatureWithUndo(building, 7, false);
    LayOutNewMusic(building, Part());
    PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, 3);
    const auto check = [&](const char* edit, size_t mostBars) {
        Paginate();
        // The number must be met exactly, as a line that loses a bar without need is as wrong as
        // one that is too full.
        EXPECT_EQ(Line(0).GetColumns().size(), mostBars) << edit;
        for (const auto& bar : Manager().GetSystems())
            EXPECT_TRUE(HasRoomForMusic(bar.get())) << edit << ": " << bar->GetIndex();
    };
    score.ScaleWithUndo(building, 70);
    check("smaller", 3);
    Part().SetStaffLineSpacing(building, CMeasure::DefaultLineSpacing);
    check("staves as large as before", 3);
    DocumentPageSetup narrow = Part().pageSetup;
    for (PageFormat& format : narrow.templates)
        format.Scale(80);
    Part().SetPageSetupWithUndo(building, narrow, true);
    check("on smaller paper", 3);
    // The size is now so large that three bars can't stand in a line any more. Then the choice of
    // the user gives way, down to one bar.
    score.ScaleWithUndo(building, 300);
    check("very large", 1);
}

TEST_F(PaginationTest, SignsThatStandALittleBesideTheirNotesStayThereWhateverWidthTheBarsGet)
{
    constexpr int BarCount = 24;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    // The bars take turns with their first three notes, so that signs are tried at the beginning
    // and in the middle of a bar.
    const auto noteOf = [&](int bar) { return Measure(0, bar).CollectVerticalEvents()[bar % 3]; };
    for (const int barsPerLine : {0, 3}) { // Some lines are the program's, others the user has chosen.
        if (barsPerLine != 0)
            PageRefill(building, Part()).SetBarsPerLine(0, BarCount - 1, barsPerLine);
        Paginate();
        for (int bar = 0; bar < BarCount; ++bar) {
            const CVerticalEventChunk& note = *noteOf(bar);
            // The sign stands beside its note by 1.1 of the clearance to the right in even bars,
            // and by 0.7 of it to the left in odd ones.
            const int32_t aside = Measure(0, bar).GetLayoutClearance() * (bar % 2 == 0 ? 11 : -7) / 10;
            // The first pass has left a sign in each bar. It goes, since the check looks at one
            // sign per bar.
            if (CMeasureChunk* former = Measure(0, bar).FindChunkByTag(tags::Dynamic))
                former->DeleteWithUndo(building);
            InsertDynamic(building, Measure(0, bar), CDynaSymbolChunk::P, note.GetPosition() + aside);
        }
        const std::pair<const char*, std::function<void()>> edits[] = {
            {"bars are deleted",
             [&] {
                 for (const int bar : {12, 13})
                     Measure(0, bar).SelectMeasure();
                 Part().DeleteSelection(edit);
             }},
            {"a new page begins",
             [&] { SetLayoutBreakWithUndo(edit, Part(), *Bar(10).GetEndBarline(), CBarlineChunk::BreakPage); }},
            {"all is larger", [&] { score.ScaleWithUndo(edit, 130); }},
            {"the staves are larger", [&] { Part().SetStaffLineSpacing(edit, StaffSpace * 5 / 4); }},
        };
        for (const auto& [name, change] : edits) {
            edit.BeginOperation(undo::Properties);
            change();
            edit.EndOperation();
            Paginate();
            // The number of bars is read again each time, as the first edit leaves only 22 of
            // them.
            for (int bar = 0; bar < Manager().GetSystemCount(); ++bar) {
                const CMeasureChunk& sign = *Measure(0, bar).FindChunkByTag(tags::Dynamic);
                const CVerticalEventChunk* note = Measure(0, bar).FindEventOfSign(sign.GetPosition());
                ASSERT_NE(note, nullptr) << name << ", bar " << bar;
                // The distance is measured in clearances, so it is comparable for every width and
                // size. 0.9 with a tolerance of 0.25 covers both 0.7 and 1.1, but neither a sign
                // that was drawn to its note nor one that was carried away with the width of the
                // bar.
                EXPECT_NEAR(std::abs(sign.GetPosition() - note->GetPosition()) /
                                double(Measure(0, bar).GetLayoutClearance()),
                            0.9, 0.25)
                    << name << ", bar " << bar;
            }
            history.Undo();
            Paginate();
        }
    }
}

TEST_F(PaginationTest, NoLineIsAloneOnTheLastPageWhenChosenLinesGetAnotherSize)
{
    for (int barCount = 16; barCount <= 32; barCount += 2) {
        BuildPart(1, barCount);
        for (int bar = 0; bar < barCount; ++bar) {
            // Low and high notes alternate, so each line needs its full height and no page can win
            // a line by pressing them together.
            for (int beat = 0; beat < 4; ++beat) // The lines can't move together.
                AddNote(Measure(0, bar), 4000 + beat * 7000, duration::Quarter, beat % 2 == 0 ? -8 : 16);
        }
        LayOutNewMusic(building, Part());
        // With two bars to a line, the music has from 8 to 16 lines, so that different remainders
        // come to the last page.
        PageRefill(building, Part()).SetBarsPerLine(0, barCount - 1, 2);
        Paginate();
        // The sizes follow each other without an undo: 80, then 92, then about 129 per cent of the
        // first.
        for (const int percent : {80, 115, 140}) {
            score.ScaleWithUndo(building, percent);
            Paginate();
            EXPECT_TRUE(Part().GetPages().size() == 1 || Part().LastPage()->GetLines().size() > 1) << Breaks();
        }
        // The part is removed, so that the next number of bars is tried on a score without the
        // former ones.
        score.DeletePartWithUndo(Part(), building);
    }
}

TEST_F(PaginationTest, ATablatureInAPartIsLargerThanTheOtherStavesAndACueIsSmaller)
{
    constexpr int32_t StaffSpaceOfPart = 457;
    BuildPart(2, 2);
    Measure(1, 0).GetStartClef()->ChangeKindWithUndo(building, CClefChunk::Tablature);
    // The cue comes in below the first staff and gets the index 1. The tablature moves on to 2,
    // which is where the last line of this test looks for it.
    CMeasure& cue = *Staff(0).GetOrCreateOssia(building, CStaff::OssiaBelow, 0, Staff(0))->GetMeasure(1);
    cue.SetParam(CMeasure::LineSpacing, StaffSpace * 3 / 4);
    Part().SetStaffLineSpacing(building, StaffSpaceOfPart);
    EXPECT_EQ(Measure(0, 1).GetParam(CMeasure::LineSpacing), StaffSpaceOfPart);
    // The cue had three quarters of the usual size, and keeps this share of the new one.
    EXPECT_NEAR(cue.GetParam(CMeasure::LineSpacing), StaffSpaceOfPart * 3 / 4, 1);
    EXPECT_GT(Measure(2, 1).GetParam(CMeasure::LineSpacing), StaffSpaceOfPart);
}

TEST_F(PaginationTest, AChoirEntersAtTheBeginningOfALine)
{
    constexpr int BarCount = 30;
    BuildPart(4, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(3, bar));
    for (int entry = 12; entry < 18; ++entry) {
        for (int staff = 0; staff < 3; ++staff) {
            // The three upper staves are hidden until the entry, so a line that begins earlier
            // would show them with empty bars.
            for (int bar = 0; bar < BarCount; ++bar)
                Measure(staff, bar).SetVisible(bar >= entry);
        }
        LayOutNewMusic(building, Part());
        // The entry moves through six places in a row, so it can't fall on the beginning of a line
        // merely by chance each time.
        EXPECT_EQ(&Part().FindSystemLineOfBar(Bar(entry))->FirstBar(), &Bar(entry)) << entry << ": " << Breaks();
    }
}

TEST_F(PaginationTest, ChordSymbolsAndPedalsOfNewMusicStandSideBySide)
{
    BuildPart(1, 2);
    AddNote(Measure(0, 0), 4000, duration::Whole, 4, building);
    CGuitarChunkData chord;
    chord.SetChordName(1, 0, "m7", "", "");
    // The chords stand much closer than the single note of the bar asks for, so their own widths
    // have to decide.
    for (const int32_t position : {4000, 14000, 18000, 22000})
        CGuitarChordChunk::Insert(building, Measure(0, 0), position, chord);
    for (int32_t position = 4000; position < 30000; position += 7000) {
        AddNote(Measure(0, 1), position, duration::Quarter, 4, building);
        for (const int32_t kind : {CPedalChunk::Release, CPedalChunk::Press})
            CSimpleMeasureChunk::InsertWithUndo(building, Measure(0, 1), tags::Pedal, kind,
                                                position - (kind == CPedalChunk::Press ? 1 : 500));
    }
    LayOutNewMusic(building, Part());

    Line(0).FirstStaff()->EnsureDisplayItems();
    for (const auto& [bar, tag] : {std::pair(0, tags::GuitarChord), std::pair(1, tags::Pedal)}) {
        int32_t end = 0;
        for (const auto& chunk : Measure(0, bar).GetChunks()) {
            if (chunk->tag != tag)
                continue;
            // Each sign may begin at most half a staff space before the end of the former one. The
            // chunks are visited in their order within the bar, which has to be that from left to
            // right.
            EXPECT_GE(chunk->GetFirstHandleItem()->left, end - StaffSpace / 2) << bar;
            end = chunk->GetFirstHandleItem()->right;
        }
        // The end is still 0 if no sign of this kind was found, and the loop would then have
        // checked nothing.
        EXPECT_GT(end, 0);
    }
}

TEST_F(PaginationTest, AChordSymbolAboveAnotherStaysThere)
{
    BuildPart(1, 2);
    AddNote(Measure(0, 0), 4000, duration::Whole, 4, building);
    CGuitarChunkData chord;
    chord.SetChordName(1, 0, "m7", "", "");
    const CMeasureChunk& usual = CGuitarChordChunk::Insert(building, Measure(0, 0), 4001, chord);
    // The two chords are one unit apart, which would normally count as overlapping.
    CGuitarChordChunk& other = CGuitarChordChunk::Insert(building, Measure(0, 0), 4002, chord);
    // The second one stands eight steps higher and does not touch the first, so there is no reason
    // to move it to the side.
    other.SetPitch(other.GetPitch() + HeightAt(8) - HeightAt(0));
    LayOutNewMusic(building, Part());
    EXPECT_NEAR(other.GetLinearX(), usual.GetLinearX(), StaffSpace / 2);
}

TEST_F(PaginationTest, TheNumberOfAFirstFretHasRoomBesideItsDiagram)
{
    BuildPart(1, 4);
    for (const int bar : {1, 2}) {
        CGuitarChunkData chord;
        chord.SetChordName(1, 0, "", "", "");
        // The bars have the same notes and chords. Only the diagrams of bar 2 begin at another
        // fret, which puts a number beside them.
        chord.firstFret = bar == 1 ? 1 : 8;
        for (int32_t position = 4000; position < 30000; position += 7000) {
            AddNote(Measure(0, bar), position, duration::Quarter, 4, building);
            CGuitarChordChunk::Insert(building, Measure(0, bar), position, chord, 1 + setting::ChordNameAndFretboard);
        }
    }
    LayOutNewMusic(building, Part());
    EXPECT_GT(Bar(2).GetNominalWidth(), Bar(1).GetNominalWidth());
}

TEST_F(PaginationTest, WhatIsAddedBehindAShortPieceGoesIntoItsLine)
{
    BuildPart(1, 1);
    AddNote(Measure(0, 0), 4000, duration::Whole, 4, building);
    LayOutNewMusic(building, Part());
    // A single short bar is not stretched to the margin. The free rest of the line is kept as a
    // right indent of the bar that begins it.
    ASSERT_GT(Bar(0).GetParam(CSystem::RightIndent), CSystem::DefaultWidth);
    Manager().InsertSystemWithUndo(building, 1, false);
    // The new bar goes into that free rest instead of opening a second line.
    EXPECT_EQ(Paginate(), "2");
}

TEST_F(PaginationTest, ALastLineWithFewBarsEndsBeforeTheMarginUntilMoreAreAdded)
{
    constexpr int BarCount = 9;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    // The last list names the bars that begin the second and third line, so the music is laid out
    // in given lines with a single bar left for the last.
    LayOutNewMusic(building, Part(), {}, 0, [] { return false; }, {}, {4, 8}); // The lines of its file are kept.
    ASSERT_EQ(Paginate(), "4 4 1");
    const auto roomOf = [&](int bar) { return Measure(0, bar).GetContentWidth(); };
    // The last bar gets about as much room for notes as the one before it, and the line ends where
    // that is used up.
    EXPECT_NEAR(roomOf(8), roomOf(7), 2 * StaffSpace);
    Manager().InsertSystemWithUndo(building, BarCount, false);
    EXPECT_EQ(Paginate(), "4 4 2");
}

TEST_F(PaginationTest, ALastLineThatIsToBeWrittenIntoReachesTheMargin)
{
    constexpr int BarCount = 9;
    BuildPart(1, BarCount);
    // The last bar stays empty, unlike in the test before.
    for (int bar = 0; bar + 1 < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part(), {}, 0, [] { return false; }, {}, {4, 8});
    ASSERT_EQ(Paginate(), "4 4 1");
    // An empty bar is room for writing, so the line goes up to the margin and has no right indent.
    EXPECT_EQ(Bar(8).GetParam(CSystem::RightIndent), 0);
}

TEST_F(PaginationTest, AShortPieceIsAsWideAsItsStavesAskForOnAnyPaper)
{
    BuildPart(1, 2);
    AddNote(Measure(0, 0), 4000, duration::Quarter, 4, building);
    for (const int32_t position : {4000, 18000})
        AddNote(Measure(0, 1), position, duration::Half, 4, building);
    LayOutNewMusic(building, Part());
    Paginate();
    // The width is counted in staff spaces, which makes it independent of the size of the paper
    // and the staves. Both are whole numbers, so a difference of one is allowed.
    const auto widthInSpaces = [&] { return Line(0).GetBarAreaWidth() / Line(0).FirstStaff()->GetStaffSpace(); };
    const int32_t width = widthInSpaces();
    const auto check = [&] {
        EXPECT_EQ(Paginate(), "2");
        EXPECT_NEAR(widthInSpaces(), width, 1);
    };
    for (const int percent : {50, 71, 130, 200}) {
        SCOPED_TRACE(percent);
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            format.Scale(percent);
        // Each of the three edits changes the ratio of paper and staves in its own way. The piece
        // must neither be stretched to the margin nor stay at its old length.
        CheckEach({{"paper", [&] { Part().SetPageSetupWithUndo(edit, setup, true); }, check},
                   {"score", [&] { score.ScaleWithUndo(edit, percent); }, check},
                   {"staves", [&] { Part().SetStaffLineSpacing(edit, StaffSpace * percent / 100); }, check}});
    }
}

TEST_F(PaginationTest, NewLinesAreNotAsShortAsTheLastOne)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    Part().pageSetup = LooseLeaves(66000, 90000);
    for (int bar = 0; bar < BarCount; ++bar) {
        AddFourQuarters(Measure(0, bar));
        // Ten bars of 6600 fill the 66000 of the first line exactly. The last two have 26000 and,
        // with the right indent of 40000, fill theirs as well.
        Bar(bar).SetWidth(bar < 10 ? 6600 : 13000);
        Bar(bar).SetParam(CSystem::RightIndent, bar == 0 ? 0 : 40000); // as a bar says that may begin the last line
    }
    ASSERT_EQ(Paginate(), "10 2");
    const auto check = [&](size_t newLines) {
        // Bars that stood inside a line come to the head of one, and still carry the indent of a
        // last line. It has to go there, or a full line would end far before the margin.
        Paginate();
        for (size_t line = 0; line < newLines; ++line)
            EXPECT_EQ(Line(line).GetRightIndent(), 0) << line << " of " << Breaks();
    };
    CheckEach(
        {{"four to a line", [&] { PageRefill(edit, Part()).SetBarsPerLine(0, BarCount - 1, 4); }, [&] { check(3); }},
         {"scaled", [&] { score.ScaleWithUndo(edit, 130); }, [&] { check(2); }},
         {"another break",
          [&] { SetLayoutBreakWithUndo(edit, Part(), *Bar(5).GetStartBarline(), CBarlineChunk::BreakPage); },
          [&] { check(2); }},
         {"lines at the end", [&] { Part().AppendLines(edit, 1, 4); },
          [&] {
              Paginate();
              // The appended line is now the last one and is there to be written into, so it
              // reaches the margin.
              EXPECT_EQ(Part().CollectLines().back()->GetRightIndent(), 0);
          }}});
}

/// In a book that was joined to its cover, the style of the titles comes twice.
TEST_F(PaginationTest, TitlesFromOtherScoresAreAsLargeAsTheOthersAfterAChangeOfSize)
{
    BuildPart(1, 4);
    // The style gets a name so that the one from the other score can be merged under the same name
    // with its own size.
    score.textStyles.styles[CETextStyleMgr::TitleStyle].name = "Title";
    CETextStyleMgr others = score.textStyles;
    others.styles[CETextStyleMgr::TitleStyle].font.height = -28;
    tagETextStyle& own = others.styles.emplace_back();
    own.name = "Words";
    own.font.height = -20;
    // After this the title style is there twice, once with its own size and once with -28.
    score.textStyles.MergeStyles(others);
    score.ScaleWithUndo(building, 50);
    std::map<std::string, std::vector<int32_t>> sizes;
    for (const tagETextStyle& style : score.textStyles.styles)
        sizes[style.name.ToStdString()].push_back(style.font.height);
    // Titles keep their size when the score is scaled, and that has to be true of the merged one
    // as well. A fresh style manager gives the size for comparison.
    EXPECT_EQ(sizes["Title"],
              std::vector<int32_t>({CETextStyleMgr().GetStyle(CETextStyleMgr::TitleStyle).font.height, -28}));
    // Other styles follow the scale: -20 becomes -10 at 50 per cent.
    EXPECT_EQ(sizes["Words"], std::vector<int32_t>({-10}));
}

TEST_F(PaginationTest, TheHalvesOfACutLineNeverOverlap)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount);
    for (int bar = 0; bar < BarCount; ++bar)
        AddFourQuarters(Measure(0, bar));
    LayOutNewMusic(building, Part());
    Paginate();
    SystemLine& last = *Part().CollectLines().back();
    // The widths are made firm first, so that the cut falls where the line shows its first bar to
    // end.
    last.FixWidthsWithUndo(building);
    // The line is cut behind its first bar. `last` belongs to the layout before the cut and is not
    // used after the next Paginate.
    last.SplitWidthWithUndo(building, last.FirstBar(), last.FirstBar().GetWidth());
    Paginate();
    const auto areClear = [&] {
        Paginate();
        for (const SystemLine* line : Part().CollectLines()) {
            const SystemLine* former = line->PreviousLine();
            // Lines on different pages can't overlap, and the first line has none before it.
            if (former == nullptr || &former->GetPage() != &line->GetPage())
                continue;
            const int32_t down =
                line->GetStaffLineY(*line->FirstStaff()) - former->GetStaffLineY(*former->FirstStaff());
            const bool isBeside = line->GetLeftIndent() >= former->GetLeftIndent() + former->GetBarAreaWidth();
            // There are two good places for the second half: beside the first, beginning where
            // that ends and at the same height, or below it by more than the height of the staff.
            // Anything between would overlap.
            EXPECT_TRUE(isBeside ? down == 0 : down > former->FirstStaff()->GetHeight()) << Breaks() << ": " << down;
        }
    };
    areClear();
    for (const int percent : {71, 80, 130, 150}) {
        SCOPED_TRACE(percent);
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            format.Scale(percent);
        CheckEach({{"paper", [&] { Part().SetPageSetupWithUndo(edit, setup, true); }, areClear},
                   {"score", [&] { score.ScaleWithUndo(edit, percent); }, areClear}});
    }
}

TEST_F(PaginationTest, ABarThatIsAddedInTheLongViewLeavesTheFirstLineAsItWas)
{
    BuildPart(1, 40);
    Bar(0).SetParam(CSystem::RightIndent, 3000);
    score.SetViewMode(CScore::LongView);
    Paginate();
    ASSERT_EQ(Part().CollectLines().size(), 1U);
    Manager().InsertSystemWithUndo(building, 40, false);
    // In the long view all bars stand in one line, so the first bar seems to begin the line into
    // which the new one goes. On paper it belongs to another, and its indent must not be cleared.
    EXPECT_EQ(Bar(0).GetParam(CSystem::RightIndent), 3000);
}

TEST_F(PaginationTest, PagesFollowBarsAndPartsThatComeAndGo)
{
    BuildPart(1, 1);
    score.InsertPartWithUndo(building, 1);
    score.UpdateLayout();
    ASSERT_EQ(score.GetPages().size(), 2U); // One empty bar is a page too.
    EXPECT_EQ(score.GetPages()[1]->GetScoreIndex(), 1);

    // The counter tells others that the layout has changed, so an update without any change must
    // leave it alone.
    const int32_t counter = score.GetLayoutCounter();
    score.UpdateLayout();
    EXPECT_EQ(score.GetLayoutCounter(), counter);

    // The only bar is replaced by another one while the layout still shows the old one.
    Manager().InsertSystemWithUndo(building, 1, false);
    Bar(0).DeleteWithUndo(building);
    score.DeletePartWithUndo(*score.GetParts()[1], building);
    // The page of the deleted part is gone at once, even before the next update.
    EXPECT_EQ(score.GetPages().size(), 1U);
    score.UpdateLayout();
    // The line must show the new bar. A layout that still held the old one would refer to a bar
    // that no longer exists in the score.
    EXPECT_EQ(&Line(0).FirstBar(), &Bar(0));
}

/// They were printed close together, at the beginning of their bars.
TEST_F(PaginationTest, WordsThatTouchGetApartInLinesThatTheUserHasChosen)
{
    BuildPart(1, 6);
    Part().pageSetup = LooseLeaves(90000, 200000);
    for (int bar = 0; bar < 6; ++bar) {
        // Three notes stand 1000 apart at the beginning of each bar and one far behind, so the
        // words of the first three run into each other.
        for (const int32_t position : {4000, 5000, 6000, 24000})
            AddNote(Measure(0, bar), position, duration::Quarter).SetLyricTextWithUndo(building, 0, "through", ' ');
        // The widths of 30000 and 60000 together fill a line of 90000.
        Bar(bar).SetWidth(bar % 2 == 0 ? 30000 : 60000);
    }
    ASSERT_EQ(Paginate(), "2 2 2");
    // With a bar to each line there is room enough for all words, but only if the notes are spaced
    // again. Wider bars alone would leave the first three close together.
    PageRefill(edit, Part()).SetBarsPerLine(0, 5, 1);
    ASSERT_EQ(Paginate(), "1 1 1 1 1 1");
    EXPECT_TRUE(FindBarsWithCrowdedWords(Part()).empty());
}

TEST_F(PaginationTest, TheWordsOfATempoEndWithTheirLine)
{
    BuildPart(1, 2, 30000);
    Part().pageSetup = LooseLeaves(60000, 100000);
    // The tempo takes just the last quarter of the last bar in the line, and its words are longer
    // than that.
    CLongChunkData& tempo =
        *CLongChunkData::CreateWithUndo(building, tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                        {&Measure(0, 1), MeasureWidth * 3 / 4}, {&Measure(0, 1), MeasureWidth});
    tempo.SetName("molto rit. e morendo");
    ASSERT_EQ(Paginate(), "2");
    StaffObstacles::ForEachStretch(tempo, [&](const CMeasure& measure, int32_t from, int32_t to) {
        // The stretch that other signs have to avoid may pass the end of the bar by one staff
        // space at most, as the words are moved to the left rather than drawn beyond the line.
        EXPECT_LE(measure.XOfPosition(to), measure.GetSystemWidth() + StaffSpace);
        EXPECT_GT(from, 0);
    });
}

/// As on other paper, where the program tries one size after the other.
TEST_F(PaginationTest, StavesThatWereTooLargeInOneAttemptAreAsBeforeWhenAllIsUndone)
{
    constexpr int Notes = 64;
    BuildPart(1, 1);
    // The 64 notes are spread evenly over the bar, at 1/65, 2/65 and so on of its width, which is
    // far more than a line of this paper holds at the usual size.
    for (int i = 0; i < Notes; ++i)
        AddNote(Measure(0, 0), (i + 1) * MeasureWidth / (Notes + 1), duration::SixtyFourth, i % 2);
    Part().Relayout();
    const auto chooseSize = [&](int32_t space) { Measure(0, 0).SetParam(CMeasure::LineSpacing, space); };
    const auto layOut = [&] {
        // The values are remembered before the first attempt. Sizes set by chooseSize do not go
        // through a transaction, so the undo can only know them from here.
        const LayoutValues former(Part());
        chooseSize(StaffSpace * 3 / 4);
        LineFiller(edit, {&Bar(0)}, Paper(33000, 45000)).FillLines({1});
        // The line is too full at three quarters of the size, so the filler makes the staff
        // smaller by itself. This shows that the first attempt did fail.
        EXPECT_LT(Measure(0, 0).GetParam(CMeasure::LineSpacing), StaffSpace / 2);
        chooseSize(StaffSpace / 2);
        // Only now is the difference between the remembered values and the present ones recorded.
        // The undo must lead back to the size before both attempts, not to one that was tried in
        // between.
        former.MakeUndoable(edit);
    };
    // The check is empty, because what matters here is the state after the change has been taken
    // back.
    CheckEach({{"two attempts", layOut, [] {}}});
}

/// Though those of a crowded line before it stand nearer.
TEST_F(PaginationTest, TheLastLineEndsNoEarlierThanItsNotesAllow)
{
    constexpr int Last = 6;
    BuildPart(1, Last + 1);
    for (int bar = 0; bar < Last; ++bar)
        AddFourQuarters(Measure(0, bar));
    const CVerticalEventChunk& chord = AddNote(Measure(0, Last), 3000, duration::Whole);
    // Double flats on five neighbouring steps can't stand above each other, so this chord needs a
    // wide room for them.
    for (const int step : {3, 4, 5, 6, 7})
        InsertNote(building, *chord.CollectStems().front(), NotePositionAt(step))
            .SetAccidentalWithUndo(building, CNoteChunk::DoubleFlat);
    Part().Relayout();
    std::vector<CSystem*> bars;
    for (const auto& bar : Manager().GetSystems())
        bars.push_back(bar.get());
    LineFiller filler(building, bars, Paper(36000, 90000));
    // The numbers say where the lines end: the first holds bars 0 to 5, the second bar 6 alone.
    filler.FillLines({Last, Last + 1});
    const int32_t space = Measure(0, Last).GetParam(CMeasure::LineSpacing);
    // The last line may end before the margin, with its notes about as close as those of the line
    // before. The flats need more than that, so it must stop early enough to leave them room.
    EXPECT_TRUE(filler.EndLastLineEarly(0, Last));
    // If the line were made too short, the filler would have to shrink the staff to get the flats
    // in. An unchanged size shows that this was not needed.
    EXPECT_EQ(Measure(0, Last).GetParam(CMeasure::LineSpacing), space);
}

} // namespace
} // namespace vx
