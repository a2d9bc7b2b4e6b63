#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/LayoutFixture.h"
#include "Score/StaffBracketing.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

class PlayersPartTest : public WithFonts, public LayoutFixture
{};

TEST_F(PlayersPartTest, TheLinesOfTwoHandsMoveTogetherToo)
{
    constexpr int32_t Gap = 6 * StaffSpace, LineHeight = 8 * StaffSpace + 4 * Gap;
    BuildPart(2, 5, 40000);
    Part().pageSetup = LooseLeaves(40000, 4 * LineHeight + LineHeight / 2);
    for (int bar = 0; bar < 5; ++bar) {
        for (const int staff : {0, 1})
            Measure(staff, bar).SetSpacingWithUndo(building, Gap, Gap, StaffSpace);
    }
    AddNote(Measure(1, 2), 0, duration::Quarter, -10); // It lies five spaces below the staff.
    ASSERT_EQ(Paginate(), "1 1 1 1 | 1");
    SaveLastPage(building, Part());
    EXPECT_EQ(Breaks(), "1 1 1 1 1");
    EXPECT_EQ(Measure(0, 3).GetParam(CMeasure::SpaceBelow), Gap) << "The hands stay as far apart.";
    EXPECT_LT(Measure(1, 3).GetParam(CMeasure::SpaceBelow), Gap);
    EXPECT_GT(Measure(1, 2).GetParam(CMeasure::SpaceBelow), 5 * StaffSpace);
}

TEST_F(PlayersPartTest, LinesThatMoveTogetherKeepTheRoomOfTheirSigns)
{
    constexpr int32_t Gap = 6 * StaffSpace, LineHeight = 4 * StaffSpace + 2 * Gap;
    BuildPart(1, 7, 40000);
    Part().pageSetup = LooseLeaves(40000, 6 * LineHeight + LineHeight / 2);
    for (int bar = 0; bar < 7; ++bar)
        Measure(0, bar).SetSpacingWithUndo(building, Gap, Gap, StaffSpace);
    AddNote(Measure(0, 2), 0, duration::Quarter, -10); // It lies five spaces below the staff,
    auto& tempo = AddChunk<CTextChunk>(Measure(0, 3), 0);
    tempo.SetTextData(TextData("Presto", 0));
    tempo.SetPitch(HeightAt(20)); // and this six above the next one.
    ASSERT_EQ(Paginate(), "1 1 1 1 1 1 | 1");
    SaveLastPage(building, Part());
    EXPECT_EQ(Breaks(), "1 1 1 1 1 1 1");
    EXPECT_GT(Line(2).FirstStaff()->GetSpaceBelow(), 5 * StaffSpace);
    EXPECT_GT(Line(3).FirstStaff()->GetSpaceAbove(), 6 * StaffSpace);
    EXPECT_LT(Line(4).FirstStaff()->GetSpaceAbove(), Gap);
}

TEST_F(PlayersPartTest, EveryPlayerIsToldWhereTheMusicGoesBack)
{
    BuildPart(2, 1);
    auto& text = AddChunk<CTextChunk>(Measure(0, 0), MeasureWidth);
    for (const auto& [words, isForAll] : {std::pair("M.D.C.", true), {"D.S.", true}, {"dolce", false}}) {
        text.SetTextData(TextData(words, 0));
        EXPECT_EQ(ConcernsAll(text), isForAll) << words;
    }
}

TEST_F(PlayersPartTest, AllTemposOfAnotherStaffComeAlongAndNoneTwice)
{
    BuildPart(2, 1);
    const auto add = [&](int staff, int32_t position, CTempoSymbolChunk::Kind kind, int32_t tempo) {
        AddChunk<CTempoSymbolChunk>(Measure(staff, 0), position, kind).SetTempoValue(tempo);
    };
    add(0, 1000, CTempoSymbolChunk::Allegro, 0);
    add(0, 4000, CTempoSymbolChunk::ATempo, 0);
    add(0, 20000, CTempoSymbolChunk::Andante, 60); // step by step
    add(0, 22000, CTempoSymbolChunk::Andante, 55);
    add(1, 1500, CTempoSymbolChunk::Allegro, 0);
    CopySharedSigns(building, {&Staff(0)}, Staff(1));
    std::vector<std::pair<int32_t, int32_t>> found;
    for (const auto& chunk : Measure(1, 0).GetChunks()) {
        if (chunk->tag == tags::TempoSymbol)
            found.emplace_back(chunk->GetPosition(), static_cast<const CTempoSymbolChunk&>(*chunk).GetKind());
    }
    EXPECT_EQ(found, (std::vector<std::pair<int32_t, int32_t>>{{1500, CTempoSymbolChunk::Allegro},
                                                               {4000, CTempoSymbolChunk::ATempo},
                                                               {20000, CTempoSymbolChunk::Andante},
                                                               {22000, CTempoSymbolChunk::Andante}}));
}

TEST_F(PlayersPartTest, AHeadingOfHisOwnIsEnoughForAPlayer)
{
    BuildPart(2, 2);
    const auto add = [&](int staff, int bar, const char* words) {
        auto& text = AddChunk<CTextChunk>(Measure(staff, bar), 1000);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(14));
    };
    add(0, 0, "Exercise in C");
    add(1, 0, "Exercise in D");
    add(0, 1, "Exercise in F");
    CopySharedSigns(building, {&Staff(0)}, Staff(1));
    std::string found;
    for (const CMeasure* measure : Staff(1).GetMeasures()) {
        for (const auto& chunk : measure->GetChunks())
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                found += QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + ", ";
    }
    EXPECT_EQ(found, "Exercise in D, Exercise in F, ");
}

/// The score plays the number that the horn shows. That of the violin came from a MIDI file, and nobody sees it.
TEST_F(PlayersPartTest, BothHandsOfAPianistHaveOneTempoWord)
{
    BuildPart(3, 2);
    for (const int hand : {1, 2})
        Staff(hand).SetBracketing(bracketing::Brace.member |
                                  (hand == 1 ? bracketing::Brace.starts : bracketing::Brace.ends));
    for (const int staff : {0, 2})
        AddChunk<CTempoSymbolChunk>(Measure(staff, 0), 1000, CTempoSymbolChunk::ATempo);
    AddChunk<CTempoSymbolChunk>(Measure(0, 1), 1000, CTempoSymbolChunk::ATempo); // only the singer's
    const auto countIn = [&](int staff) {
        int count = 0;
        for (const CMeasure* measure : Staff(staff).GetMeasures())
            count += measure->FindChunkByTag(tags::TempoSymbol) != nullptr ? 1 : 0;
        return count;
    };
    CheckEach({
        {"the singer goes", [&] { Staff(0).DeleteWithUndo(edit); },
         [&] { EXPECT_EQ(std::pair(countIn(0), countIn(1)), std::pair(1, 1)); }},
        {"the right hand gets a part of its own",
         [&] {
             CopySharedSigns(edit, {&Staff(0), &Staff(2)}, Staff(1));
         },
         [&] { EXPECT_EQ(countIn(1), 2); }},
    });
}

TEST_F(PlayersPartTest, ThePlayedTempoIsThatOfTheScore)
{
    constexpr int Horn = 0, Violin = 1;
    for (const int player : {Horn, Violin}) {
        BuildPart(2, 1);
        AddNote(Measure(Horn, 0), 1000, duration::Whole);
        AddNote(Measure(Violin, 0), 1000, duration::Whole);
        AddChunk<CTempoMarkChunk>(Measure(Horn, 0), 1000).SetTempoData(duration::Quarter, 0, 69, true);
        AddChunk<CTempoMarkChunk>(Measure(Violin, 0), 0).SetTempoData(duration::Quarter, 0, 88, false);
        auto& word = AddChunk<CTempoSymbolChunk>(Measure(Horn, 0), 1000, CTempoSymbolChunk::Andante);
        auto& twin = AddChunk<CTempoSymbolChunk>(Measure(Violin, 0), 1000, CTempoSymbolChunk::Andante);
        twin.SetHidden(true);
        ASSERT_FALSE(word.IsHidden());
        CopySharedSigns(building, {&Staff(1 - player)}, Staff(player));
        std::vector<int> numbers;
        for (const auto& chunk : Measure(player, 0).GetChunks()) {
            if (chunk->tag == tags::TempoMark)
                numbers.push_back(static_cast<const CTempoMarkChunk&>(*chunk).GetBeatsPerMinute());
            EXPECT_FALSE(chunk->IsHidden()) << "Only the upper player had the word.";
        }
        EXPECT_EQ(numbers, std::vector{69}) << player;
    }
}

TEST_F(PlayersPartTest, BarsCloseUpOnlyWhereMostOfTheirLinesAreHalfEmpty)
{
    struct Case
    {
        int notesOfFirst, notesOfOthers;
        const char* breaks;
    };
    for (const auto& [notesOfFirst, notesOfOthers, breaks] :
         {Case{4, 4, "3 3"}, {32, 32, "1 1 1 1 1 1"}, {32, 4, "1 3 2"}}) {
        SCOPED_TRACE(breaks);
        BuildPart(1, 6, 40000);
        Part().pageSetup = LooseLeaves(40000, 90000);
        for (int bar = 0; bar < 6; ++bar) {
            const int notes = bar == 0 ? notesOfFirst : notesOfOthers;
            for (int note = 0; note < notes; ++note)
                AddNote(Measure(0, bar), 1000 + note * MeasureWidth / notes,
                        notes == 4 ? duration::Quarter : duration::ThirtySecond);
        }
        ASSERT_EQ(Paginate(), "1 1 1 1 1 1");
        CloseUpLines(building, Part());
        EXPECT_EQ(Breaks(), breaks);
    }
}

TEST_F(PlayersPartTest, OnlyTheLineWithTheNameIsIndented)
{
    constexpr int BarCount = 12;
    BuildPart(1, BarCount, 40000);
    Part().pageSetup = LooseLeaves(40000, 90000);
    for (int bar = 0; bar < BarCount; ++bar) {
        Bar(bar).SetParam(CSystem::LeftIndent, 2000); // beside the abbreviations that the score had
        AddNote(Measure(0, bar), 4000, duration::Whole);
    }
    Paginate();
    NameInstruments(building, Part());
    Paginate();
    CloseUpLines(building, Part());
    EXPECT_GT(Line(0).GetLeftIndent(), 0);
    ASSERT_GT(Line(0).GetColumns().size(), 1U);
    for (size_t line = 1; line < Part().CollectLines().size(); ++line)
        EXPECT_EQ(Line(line).GetLeftIndent(), 0) << line;
}

TEST_F(PlayersPartTest, NamesLeaveAMarginInWhichNothingIsPrinted)
{
    constexpr int32_t Narrow = 10 * UnitsPerMillimetre, IntoMargin = -7 * UnitsPerMillimetre;
    BuildPart(1, 1, 40000);
    Part().pageSetup.templates[DocumentPageSetup::SingleTemplate].leftMargin = Narrow;
    Staff(0).SetName("Alto");
    Bar(0).SetParam(CSystem::LabelPosition, IntoMargin);
    Bar(0).SetParam(CSystem::LeftIndent, Narrow); // The name would have room.
    Paginate();
    NameInstruments(building, Part());
    Paginate();
    EXPECT_GE(Narrow + Line(0).GetNamesX(), 5 * UnitsPerMillimetre);
    EXPECT_GT(Line(0).GetLeftIndent(), Narrow);
}

TEST_F(PlayersPartTest, AStaffThatWasNeverNamedGetsNoName)
{
    for (const auto& [name, shown] :
         {std::pair("PianoR", setting::NoPartNames), std::pair("Alto", setting::NamesOnly)}) {
        BuildPart(1, 1, 40000);
        document.SetPageInt(setting::PartNames, setting::NoPartNames);
        Staff(0).SetName(name);
        Paginate();
        NameInstruments(building, Part());
        Paginate();
        EXPECT_EQ(document.GetPageInt(setting::PartNames), shown);
        EXPECT_EQ(Line(0).GetLeftIndent() > 0, shown == setting::NamesOnly);
    }
}

/// The score had more staves, and so fuller pages.
TEST_F(PlayersPartTest, ItsPagesEndWhereTheyAreFullOrAMovementEndsOnTheirLowerHalf)
{
    constexpr int32_t Gap = 6 * StaffSpace, LineHeight = 4 * StaffSpace + 2 * Gap;
    const struct
    {
        bool beginsMovement;
        int linesPerPage;
        const char* after;
    } rows[] = {{false, 6, "1 1 1 1 1"}, {false, 3, "1 1 1 | 1 1"}, {true, 6, "1 1 1 1 1"}, {true, 3, "1 1 | 1 1 1"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::PrintToString(row.linesPerPage) + (row.beginsMovement ? ", movements" : ""));
        BuildPart(1, 5, 40000);
        Part().pageSetup = LooseLeaves(40000, row.linesPerPage * LineHeight + LineHeight / 2);
        CBarlineChunk& barline = *Manager().GetSystem(2)->GetStartBarline();
        barline.SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
        if (row.beginsMovement)
            barline.SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
        for (int bar = 0; bar < 5; ++bar) {
            Measure(0, bar).SetSpacingWithUndo(building, Gap, Gap, StaffSpace);
            for (int note = 0; note < 32; ++note)
                AddNote(Measure(0, bar), 1000 + note * 1000, duration::ThirtySecond);
        }
        ASSERT_EQ(Paginate(), "1 1 | 1 1 1");
        CloseUpLines(building, Part());
        EXPECT_EQ(Breaks(), row.after);
    }
}

TEST_F(PlayersPartTest, ATextThatIsLongerThanItsLineGoesOnBelow)
{
    BuildPart(1, 4, 5000);
    Part().pageSetup = LooseLeaves(20000, 40000);
    auto& text = AddChunk<CTextChunk>(Measure(0, 1), MeasureWidth / 2);
    text.SetPitch(HeightAt(12));
    Paginate();
    StaffLine& line = *Line(0).FirstStaff();
    const auto findBox = [&](const char* words) {
        text.SetTextData(TextData(words, 0));
        line.BuildDisplayItems();
        return *text.GetFirstHandleItem();
    };
    const HitItem one = findBox("Anna");
    const HitItem several = findBox("Anna sings this to her brother while he plays on a recorder made of wood");
    EXPECT_GE(several.left, 0);
    EXPECT_LE(several.right, line.GetWidth());
    EXPECT_GE(several.bottom - several.top, 2 * (one.bottom - one.top));
    EXPECT_EQ(text.GetTextData().lines.size(), 1U) << "It is whole again on wider paper.";
    EXPECT_EQ(
        findBox("Annasingsthistoherbrotherwhileheplaysonarecorder and_allothersaresilentuntilshehasfinished").left, 0);
}

TEST_F(PlayersPartTest, WordsAtTheEndOfALineBeginEarlierThanRunIntoTheMargin)
{
    BuildPart(1, 4, 5000);
    Part().pageSetup = LooseLeaves(20000, 40000);
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 2), 20000);
    auto& text = AddChunk<CTextChunk>(Measure(0, 3), 8000);
    text.SetTextData(TextData("sempre dolcissimo", 0));
    tempo.SetPitch(HeightAt(12));
    text.SetPitch(HeightAt(12));
    Paginate();
    KeepSignsClear(building, Line(0));
    EXPECT_EQ(tempo.GetPosition(), 20000);
    Line(0).FirstStaff()->BuildDisplayItems();
    EXPECT_LE(text.GetFirstHandleItem()->right, Line(0).FirstStaff()->GetWidth());
    EXPECT_EQ(text.GetMeasure()->GetIndex(), 3) << "Though that is narrower, the words are for its notes.";
    EXPECT_GT(tempo.GetPitch(), text.GetPitch());
}

TEST_F(PlayersPartTest, WordsMayBeginInTheMarginButNotRunOffThePaper)
{
    BuildPart(1, 4, 5000);
    constexpr int32_t RightMargin = 10000;
    Part().pageSetup = LooseLeaves(20000, 40000);
    for (PageFormat& format : Part().pageSetup.templates) {
        format.width += RightMargin - format.rightMargin;
        format.rightMargin = RightMargin;
    }
    Paginate();
    StaffLine& line = *Line(0).FirstStaff();
    const PageFormat& page = Line(0).GetPage().GetFormat();
    const auto rightOf = [&](const char* words, int32_t position) {
        auto& text = AddChunk<CTextChunk>(Measure(0, 3), position);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(12));
        line.BuildDisplayItems();
        return text.GetFirstHandleItem()->right;
    };
    EXPECT_LE(rightOf("dolce", 30000), line.GetWidth());
    for (const char* words : {"V.S.", "Volti subito, ma senza rumore"}) {
        const int32_t right = rightOf(words, MeasureWidth + 2000);
        EXPECT_GT(right, line.GetWidth()) << words;
        EXPECT_LE(page.leftMargin + right, page.width) << words;
    }
}

TEST_F(PlayersPartTest, AFullPageKeepsItsLinesWhenASignOverOneOfThemNeedsRoom)
{
    constexpr int Lines = 4;
    BuildPart(1, Lines, 20000);
    constexpr int32_t LineHeight = 4 * StaffSpace + 2 * CMeasure::DefaultSpace, Gap = 2 * CMeasure::DefaultSpace;
    Part().pageSetup = LooseLeaves(20000, Lines * LineHeight + (Lines - 1) * Gap);
    for (int line = 1; line < Lines; ++line)
        Bar(line).SetParam(CSystem::TopOffset, Gap);
    for (int line = 0; line < Lines; ++line) {
        SCOPED_TRACE(line);
        ASSERT_EQ(Paginate(), "1 1 1 1");
        auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, line), 8000);
        tempo.SetPitch(HeightAt(20));
        const int32_t before = Measure(0, line).GetParam(CMeasure::SpaceAbove);
        KeepSignsClear(building, Part());
        EXPECT_GT(Measure(0, line).GetParam(CMeasure::SpaceAbove), before);
    }
    EXPECT_EQ(Paginate(), "1 1 1 1");
}

/// Its word is wider than a narrow bar, and its room an estimate.
TEST_F(PlayersPartTest, AMetronomeMarkStaysBesideItsWord)
{
    BuildPart(1, 4, 10000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    auto& word = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 3000);
    word.SetName("Adagio ma non troppo");
    auto& mark = AddChunk<CTempoMarkChunk>(Measure(0, 0), 3000);
    word.SetPitch(HeightAt(12));
    mark.SetPitch(HeightAt(12));
    Paginate();
    KeepSignsClear(building, Line(0));
    EXPECT_EQ(mark.GetPitch(), word.GetPitch());
}

/// It was read from a page, and so has a style of its own.
TEST_F(PlayersPartTest, TheTitleOfALaterPieceStaysOverItsTempo)
{
    BuildPart(1, 2);
    AddNote(Measure(0, 1), 4000, duration::Whole, 16);
    Bar(1).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    score.textStyles.styles.resize(CETextStyleMgr::FirstOwnStyle + 1, score.textStyles.GetStyle(0));
    auto& title = AddChunk<CTextChunk>(Measure(0, 1), 4000);
    title.SetTextData(TextData("Mazurka", CETextStyleMgr::FirstOwnStyle));
    title.SetPitch(HeightAt(24));
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 1), 4000, CTempoSymbolChunk::Presto);
    tempo.SetPitch(HeightAt(14));
    Paginate();
    const SystemLine& line = *Part().FindSystemLineOfBar(Bar(1));
    ASSERT_EQ(&line.FirstBar(), &Bar(1)) << "a new piece begins a line";
    KeepSignsClear(building, line);
    EXPECT_GT(tempo.GetPitch(), HeightAt(16));
    EXPECT_GT(title.GetPitch(), tempo.GetPitch());
}

TEST_F(PlayersPartTest, ALetterStaysOverItsTempo)
{
    BuildPart(1, 1, 40000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    auto& letter = AddChunk<CRehearsalChunk>(Measure(0, 0), 8000);
    letter.SetTextData(TextData("A", CETextStyleMgr::RehearsalStyle));
    letter.SetPitch(HeightAt(18));
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 8100);
    tempo.SetName("Medium Swing");
    tempo.SetPitch(HeightAt(12));
    ASSERT_EQ(Paginate(), "1");
    KeepSignsClear(building, Line(0));
    EXPECT_GE(StaffSign(letter).GetExtent().bottom, StaffSign(tempo).GetExtent().top + GapBetweenSigns);
}

TEST_F(PlayersPartTest, AFineStandsOverTheFermataOfThePartThatIsLeft)
{
    BuildPart(1, 1, 40000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    CDurationChunk& last = *AddNote(Measure(0, 0), MeasureWidth - 2000, duration::Quarter).CollectVoices().front();
    last.SetFermataWithUndo(building, -1);
    CBarlineChunk& barline = *Bar(0).GetEndBarline();
    barline.AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Fine));
    CJumpChunk& fine = *barline.GetJumps().front();
    fine.SetPlace(ExtentOfFermata(last).bottom, 0);
    ASSERT_EQ(Paginate(), "1");
    KeepSignsClear(building, Line(0));
    EXPECT_GE(fine.GetPitch() - SignOf(tags::Jump).below, ExtentOfFermata(last).top + GapBetweenSigns);
}

TEST_F(PlayersPartTest, ACodaStaysBesideTheWordsThatLeadToItWhenBothMakeWayForNotes)
{
    BuildPart(1, 3, 20000);
    AddNote(Measure(0, 0), MeasureWidth * 3 / 4, duration::Quarter, 16); // under the words
    AddNote(Measure(0, 1), 0, duration::Quarter, 20);                    // under the sign
    CBarlineChunk& barline = *Bar(0).GetEndBarline();
    for (const CJumpChunk::Kind kind : {CJumpChunk::DalSegnoAlCoda, CJumpChunk::Coda})
        barline.AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), kind));
    const int32_t before = barline.GetJumps().front()->GetPitch();
    Paginate();
    KeepSignsClear(building, Line(0), true);
    EXPECT_GT(barline.GetJumps().front()->GetPitch(), before);
    EXPECT_EQ(barline.GetJumps().front()->GetPitch(), barline.GetJumps().back()->GetPitch());
}

TEST_F(PlayersPartTest, ATempoKeepsADistanceFromTheStemsUnderIt)
{
    BuildPart(1, 1, 40000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    const CDurationChunk& stem = *AddNote(Measure(0, 0), 8000, duration::Quarter, 7).CollectVoices().front();
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 8000);
    tempo.SetPitch(stem.GetTop() + HeightOfStep + 10);
    ASSERT_EQ(Paginate(), "1");
    KeepSignsClear(building, Line(0));
    EXPECT_GE(tempo.GetPitch(), stem.GetTop() + 3 * HeightOfStep / 2);
}

TEST_F(PlayersPartTest, ATempoStandsAboveTheFingersUnderIt)
{
    BuildPart(1, 1, 20000);
    Part().pageSetup = LooseLeaves(20000, 90000);
    AddNote(Measure(0, 0), 8000, duration::Half);
    auto& finger = AddChunk<CTextChunk>(Measure(0, 0), 8500);
    finger.SetTextData(TextData("3", CETextStyleMgr::DefaultStyle));
    finger.SetPitch(HeightAt(12));
    auto& tempo = AddChunk<CTempoSymbolChunk>(Measure(0, 0), 6000);
    tempo.SetPitch(HeightAt(12));
    Paginate();
    KeepSignsClear(building, Line(0));
    EXPECT_GT(StaffSign(tempo).GetExtent().bottom, StaffSign(finger).GetExtent().top);
}

TEST_F(PlayersPartTest, ARepeatGetsTheRoomForItsDotsFromOtherBars)
{
    BuildPart(1, 3, 20000);
    Part().pageSetup = LooseLeaves(24000, 40000);
    Bar(0).SetWidth(4000);
    AddNote(Measure(0, 0), 10000, duration::Half);
    AddNote(Measure(0, 0), MeasureWidth - 5000, duration::Half);
    Bar(0).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    ASSERT_EQ(Paginate(), "2 1");
    ASSERT_TRUE(CoversRepeatDots(Bar(0)));
    KeepRepeatDotsFree(building, Line(0));
    ASSERT_EQ(Paginate(), "2 1");
    EXPECT_FALSE(CoversRepeatDots(Bar(0)));
}

TEST_F(PlayersPartTest, SignsStandClearOfBarNumbersAndOfTheCircleOfALetter)
{
    BuildPart(1, 3, 12000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    ASSERT_EQ(Paginate(), "3");
    const auto add = [&](CTextChunk& text, const char* words) {
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(12));
        return &text;
    };
    CTextChunk* letter = add(AddChunk<CRehearsalChunk>(Measure(0, 1), 0), "B");
    CTextChunk* tempo = add(AddChunk<CTextChunk>(Measure(0, 1), MeasureWidth / 8), "Tempo I");
    KeepSignsClear(building, Line(0));
    EXPECT_GT(letter->GetPitch(), HeightAt(12));
    EXPECT_GT(StaffSign(*letter).GetExtent().bottom, StaffSign(*tempo).GetExtent().top);
}

/// Over an upbeat a tempo reaches the next barline.
TEST_F(PlayersPartTest, ANewTempoStandsClearOfTheNumberOfTheNextBar)
{
    BuildPart(1, 8);
    document.SetPageInt(setting::BarNumbers, setting::NumberEveryBar);
    AddNote(Measure(0, 0), MeasureWidth / 2, duration::Eighth);
    for (int bar = 1; bar < 8; ++bar) {
        for (int beat = 0; beat < 4; ++beat)
            AddNote(Measure(0, bar), beat * MeasureWidth / 4 + 1000, duration::Quarter);
    }
    auto& tempo = AddChunk<CTempoMarkChunk>(Measure(0, 0), MeasureWidth / 2);
    LayOutNewMusic(building, Part());
    const StaffSign sign(tempo);
    ASSERT_GT(sign.GetStretches().front().to, MeasureWidth);
    EXPECT_GT(sign.GetExtent().bottom, ExtentOfLines(Measure(0, 0)).top + NumberOfBar.top);
}

TEST_F(PlayersPartTest, SignsThatTheUserHasPutCloseTogetherStaySo)
{
    BuildPart(1, 6, 12000);
    Part().pageSetup = LooseLeaves(40000, 40000);
    ASSERT_EQ(Paginate(), "3 3");
    const auto add = [&](CTextChunk& text, const char* words, int32_t height) {
        text.SetTextData(TextData(words, 0));
        text.SetPitch(height);
        return &text;
    };
    CTextChunk* word = add(AddChunk<CTextChunk>(Measure(0, 4), 0), "solo", HeightAt(24));
    CTextChunk* letter = add(AddChunk<CRehearsalChunk>(Measure(0, 4), 0), "B", HeightAt(24));
    const auto extentOf = [](CTextChunk& text) { return StaffSign(text).GetExtent(); };
    letter->SetPitch(HeightAt(24) + extentOf(*word).top - extentOf(*letter).bottom);
    CTextChunk* tempo = add(AddChunk<CTextChunk>(Measure(0, 4), 0), "Tempo I", letter->GetPitch());
    const auto reachOf = [](CTextChunk& text) { return StaffSign(text).GetStretches().front(); };
    tempo->SetPosition(reachOf(*letter).to - reachOf(*tempo).from -
                       StaffObstacles::AsPositions(Measure(0, 4), StaffSpace / 2));
    const std::vector<int32_t> before = {word->GetPitch(), letter->GetPitch(), tempo->GetPitch()};
    KeepSignsClear(building, Part());
    EXPECT_EQ(before, std::vector<int32_t>({word->GetPitch(), letter->GetPitch(), tempo->GetPitch()}));
}

TEST_F(PlayersPartTest, NoLineIsAloneOnALastPageAfterAChangeOfSize)
{
    BuildPart(1, 30, 20000);
    Part().pageSetup = LooseLeaves(20000, 100000);
    for (int bar = 0; bar < 30; ++bar) {
        Measure(0, bar).SetSpacingWithUndo(building, 4 * StaffSpace, 4 * StaffSpace, StaffSpace);
        AddNote(Measure(0, bar), MeasureWidth / 4, duration::Whole);
    }
    Paginate();
    const int linesOfPage = static_cast<int>(Part().FirstPage()->GetLines().size());
    while (Manager().GetSystemCount() > 2 * linesOfPage)
        Manager().GetLastSystem()->DeleteWithUndo(building);
    Paginate();
    ASSERT_EQ(Part().GetPageCount(), 2);
    score.ScaleWithUndo(building, 107);
    Paginate();
    EXPECT_EQ(Part().GetPageCount(), 2);
}

TEST_F(PlayersPartTest, StavesCatchUpWithWordsThatWereTooLargeForThem)
{
    BuildPart(1, 12);
    tagETextStyle words = score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle);
    score.textStyles.styles.push_back(words);
    const auto style = static_cast<int32_t>(score.textStyles.styles.size()) - 1;
    AddChunk<CTextChunk>(Measure(0, 3), 1000).SetTextData(TextData("pizz.", style));
    Part().SetStaffLineSpacing(building, StaffSpace / 2); // as in an orchestra
    const auto sizeOfWords = [&] { return score.textStyles.GetStyle(style).font.height; };
    score.ScaleWithUndo(building, 200);
    EXPECT_EQ(Measure(0, 3).GetParam(CMeasure::LineSpacing), StaffSpace / 2 * 2);
    EXPECT_NEAR(sizeOfWords(), words.font.height, 1);
    score.ScaleWithUndo(building, 150);
    EXPECT_NEAR(sizeOfWords(), words.font.height * 1.5, 1);
}

} // namespace

} // namespace vx
