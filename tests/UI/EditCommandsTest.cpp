/*
 * Runs editing commands on an open score the way a user does, by selecting or clicking, running
 * the command and then looking at the score, the status bar, the clipboard or a saved file. The
 * score begins with two staves and six bars in two lines of three, which is where most of the
 * expected bar numbers come from. Direct edits are followed by ShowScore before the mouse is used,
 * since the places to click are taken from the layout. Answers to a dialog are put into replies
 * before the click that opens it. Several tests compare the stored bytes from before and after, so
 * that a leftover anywhere in the stored score is noticed.
 */
#include "Framework/Controls/StatusBarMac.h"
#include "MIDI/LogDevices.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/MeasureBuilding.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/ShortScore.h"
#include "UI/Dialogs/Staves/StaffPropDlg.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"
#include "UI/ScoreView/RulerMarkers.h"

#include <QRadioButton>

#include <future>

namespace vx {
namespace {

using namespace commands;

// Holds the gestures that several tests begin with: a band around notes, a command at a clicked
// place, and a score that is split into two pieces.
class EditCommandsTest : public EditingTest
{
protected:
    // The tests rely on the band catching the four notes of bar 1 on staff 0: they beam to a group
    // of four, and a paste of them gives four events.
    void SelectNotes()
    {
        Choose({}, PropertiesTool);
        Run(SelectTool);
        DragBand(false);
    }
    /// As from the menu of the right button.
    void RunAt(At at, CommandId command)
    {
        // Run is not told any place, so the click before it is what tells the command which staff
        // and bar are meant.
        Choose({}, HandTool);
        ClickAt(PointOf(at));
        ActionOf(command);
        Run(command);
    }
    /// Returns the barline before it.
    CBarlineChunk& BeginPieceAt(int bar)
    {
        // The new piece has to open a line, so the lines are broken every bar bars; the
        // expectation at the end confirms it. The barline returned is the start barline of that
        // bar, yet it closes the piece before and is therefore Final.
        Bars().GetPart().SetBarsPerLine(Edit(), 0, Bars().GetSystemCount() - 1, bar);
        CBarlineChunk& barline = *Bars().GetSystem(bar)->GetStartBarline();
        barline.SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::Final);
        CTextChunk& title = *CTextChunk::Insert(Edit(), Measure(0, bar), 0);
        title.SetTextDataWithUndo(Edit(), TextData("Heather", CETextStyleMgr::TitleStyle));
        title.SetPitchWithUndo(Edit(), HeightAt(40));
        ShowScore();
        EXPECT_TRUE(Bars().GetSystem(bar)->OpensLine());
        return barline;
    }
    int CountLines() const { return int(Bars().GetPart().CollectLines().size()); }
};

TEST_F(EditCommandsTest, WorkOnWhatIsSelected)
{
    // Quarters take no beam, so the notes become eighths. The four of them fill half a bar, which
    // the metre later splits into two beams of two.
    for (size_t index = 0; index < 4; ++index)
        Stem(0, 1, index).SetDurationCodeWithUndo(Edit(), duration::Eighth);
    ShowScore();
    const auto onNotes = [&](CommandId command) {
        // The inner function runs in CheckRows, after this call has returned, so it copies the
        // command; a reference to the parameter would dangle.
        return [=] {
            SelectNotes();
            Run(command);
        };
    };
    const auto onMeasure = [&](std::function<void()> change) {
        return [=] {
            Choose({}, PropertiesTool);
            Run(SelectTool);
            // A drag with the right button selects the measure itself and not single notes, so the
            // commands meet a different kind of selection here.
            DragMouse(PointOf({0, 1, 0}), PointOf({0, 1, 2}), Qt::RightButton);
            change();
        };
    };
    CheckRows({
        {"flip those of a measure", onMeasure([=] { Run(FlipStem); }),
         [&] { EXPECT_TRUE(Stem(0, 1, 3).IsStemDown()); }},
        {"move those of a measure",
         onMeasure([=] { QTest::keyClick(View().GetWidget(), Qt::Key_Up, Qt::ControlModifier); }),
         [&, before = Stem(0, 1, 3).GetNote(0)->GetPosition()] {
             EXPECT_EQ(Stem(0, 1, 3).GetNote(0)->GetPosition(), before + 1);
         }},
        {"beam", onNotes(BeamNotes), [&] { EXPECT_EQ(Stem(0, 1, 0).GetBeam()->GetStems().size(), 4u); }},
        {"flip", onNotes(FlipStem), [&] { EXPECT_TRUE(Stem(0, 1, 3).IsStemDown()); }},
        {"delete", onNotes(Delete),
         [&] { EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 2) << "the next bar has moved up"; }},
        {"beam by the metre",
         [&] {
             Run(SelectAll);
             Run(ApplyAutoBeaming);
         },
         [&] { EXPECT_EQ(Stem(0, 1, 0).GetBeam()->GetStems().size(), 2u); }},
    });

    // Nothing is selected at this point, so the command changes no spacing and only asks for a
    // selection.
    Run(ApplyAutoSpacing);
    EXPECT_THAT(messages, testing::ElementsAre(QStringLiteral("Please use EDIT > Select All. Then apply.")));
    const auto message = [this] { return app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage(); };
    const QString idle = message();
    // Without a selection FlipStem switches a mode on or off instead of turning stems, and the
    // status bar tells which.
    Run(FlipStem);
    EXPECT_TRUE(PaletteManager::Instance().HasMode(editmode::StemsReversed));
    const QString reversed = message();
    EXPECT_NE(reversed, idle);
    // The mode is not tied to one score: a score opened now has to show it as well.
    Open(MakeScore("other.enf"));
    EXPECT_EQ(message(), reversed);
    Run(FlipStem);
    EXPECT_EQ(message(), idle);
    // The mode was switched off while the other window was in front, so the first window must not
    // show its old message when it comes back.
    app->GetFrame()->GetMdiArea()->activatePreviousSubWindow();
    Settle();
    EXPECT_EQ(message(), idle);
}

TEST_F(EditCommandsTest, ALongerNoteEndsTheBeam)
{
    // Staff 1 gets a bar of rest, then two eighths, a quarter and four eighths, which fill four
    // beats. Stems 0 and 1 should form one beam, stem 2 none and stems 3 to 6 another.
    WriteShortScore(Edit(), Bars(), 1, "1:r | 8:50 8:50 4:50 8:50 8:50 8:50 8:50");
    ShowScore();
    Run(SelectAll);
    Run(BeamNotes);
    const auto sizeAt = [&](size_t index) {
        const CStemChunk& stem = Stem(1, 1, index);
        // A stem without a beam counts as 0, which keeps GetBeam from being dereferenced where
        // there is none.
        return stem.HasBeam() ? stem.GetBeam()->GetStems().size() : 0;
    };
    EXPECT_TRUE(sizeAt(0) == 2 && sizeAt(2) == 0 && sizeAt(3) == 4);
}

TEST_F(EditCommandsTest, BeamsGiveBackTheRoomOfFlags)
{
    for (size_t index = 0; index < 4; ++index) {
        CStemChunk& stem = Stem(0, 1, index);
        stem.SetDurationCodeWithUndo(Edit(), duration::Sixteenth);
        // Turns just the stems that point the wrong way, so that the first two point down and the
        // last two up. A flag on an upward stem reaches into the gap behind it and needs more room
        // than one on a downward stem.
        if (stem.IsStemDown() != (index < 2))
            stem.FlipStem(Edit());
    }
    Measure(0, 1).GetSystem().Respace(Edit());
    ShowScore();
    const auto gap = [&](size_t index) {
        return Stem(0, 1, index + 1).GetPosition() - Stem(0, 1, index).GetPosition();
    };
    // If gap(0) is 400, gap(2) has to exceed 500 while the flags are there, and must come within
    // 20 of 400 once the beam has replaced them.
    ASSERT_GT(gap(2), gap(0) * 5 / 4); // a flag stands on the right of its stem
    SelectNotes();
    // The test does no spacing of its own after the beam, so BeamNotes has to do it under this
    // mode.
    Palette().SetModeBits(0, editmode::AutoSpacing);
    Run(BeamNotes);
    EXPECT_NEAR(gap(2), gap(0), gap(0) / 20);
}

TEST_F(EditCommandsTest, ACueTakesItsRoomFromTheGapsOfAFullPage)
{
    CPart& part = Bars().GetPart();
    constexpr int32_t Gap = 20000;
    // Bar 3 opens the second line, so this puts a gap between the two lines, from which the ossia
    // can later take its room.
    Bars().GetSystem(3)->SetParamWithUndo(Edit(), CSystem::TopOffset, Gap);
    ShowScore();
    const ScorePage& page = *part.FirstPage();
    // What header and music leave over is cut from the height of the paper: with a content height
    // of 100000, a header of 10000 and 75000 used, 15000 goes. The page is then exactly full, and
    // an ossia that took nothing from the gap would need a second page.
    const int32_t free = page.GetContentHeight() - page.GetHeaderHeight() - page.GetUsedHeight();
    ASSERT_GT(free, 0);
    // Each template is cut by the same amount, so it does not matter which of them the page uses.
    for (PageFormat& format : part.pageSetup.templates)
        format.height -= free;
    part.Relayout();
    ShowScore();
    ASSERT_EQ(part.GetPageCount(), 1);
    RunAt({0, 1, 1}, InsertOssiaAbove);
    EXPECT_TRUE(Measure(0, 1).GetStaff().IsOssia());
    EXPECT_EQ(part.GetPageCount(), 1);
}

TEST_F(EditCommandsTest, ChangeTheStructure)
{
    CheckRows({
        {"a line before the first",
         [&] {
             RunAt({0, 0, 1}, InsertSystemAbove);
         },
         [&] {
             // The new line is now the beginning of the score, so it must carry the time signature
             // and the clef that stood at the old one.
             EXPECT_TRUE(CountLines() == 3 && LineOf(0, 0).GetMeasures().size() == 3 &&
                         Bars().GetSystem(0)->BeginsTimeSignature() && Measure(1, 0).GetStartClef());
         }},
        {"a line after it",
         [&] {
             RunAt({0, 0, 1}, InsertSystemBelow);
         },
         [&] { EXPECT_TRUE(CountLines() == 3 && LineOf(0, 3).GetMeasures().size() == 3); }},
        {"without a line",
         [&] {
             RunAt({0, 0, 1}, RemoveSystem);
         },
         [&] {
             // The second line has become the first and has to show its own clef, here the bass
             // clef of staff 1.
             EXPECT_TRUE(Bars().GetSystemCount() == 3 && Measure(1, 0).GetStartClef()->GetKind() == CClefChunk::Bass);
         }},
        {"without a staff",
         [&] {
             // Bar 4 is in the second line, so the staff vanishes from bar 3 on and stays visible
             // in bar 2.
             RunAt({1, 4, 1}, RemoveStaff);
         },
         [&] { EXPECT_TRUE(Measure(1, 2).IsVisible() && !Measure(1, 3).IsVisible()); }},
        {"an ossia",
         [&] {
             RunAt({0, 1, 1}, InsertOssiaAbove);
         },
         [&] {
             // The ossia takes index 0 and pushes the other staves down by one. It shows in the
             // first line, where it was asked for, and not in bar 3 on the next.
             EXPECT_TRUE(Measure(0, 1).GetStaff().IsOssia() && Measure(0, 1).IsVisible() && !Measure(0, 3).IsVisible());
         }},
    });

    constexpr int32_t RoomForNames = 5000;
    // The first line gives up as much width as it is indented, as if names stood before it.
    LineOf(0, 0).GetSystemLine().StretchWithUndo(Edit(), -RoomForNames);
    LineOf(0, 0).GetSystemLine().SetLeftIndentWithUndo(Edit(), RoomForNames);
    // The id is kept because the tempo mark has to turn up in another bar, the new first one.
    const int32_t tempo = CTempoMarkChunk::Insert(Edit(), Measure(0, 0), 0)->GetId();
    ShowScore();
    RunAt({0, 0, 1}, InsertSystemAbove);
    EXPECT_NE(Measure(0, 0).FindChunkById(tempo), nullptr) << "it holds from the new beginning on";
    // The indent goes with the place at the head of the score: the new first line takes it over,
    // and the old one, now starting at bar 3, loses it.
    EXPECT_EQ(LineOf(0, 0).GetSystemLine().GetLeftIndent(), RoomForNames);
    EXPECT_EQ(LineOf(0, 3).GetSystemLine().GetLeftIndent(), 0);
    EXPECT_EQ(LineOf(0, 3).GetMeasures().size(), 3u);
    // Takes the inserted line away again, so that the checks below count bars and staves from the
    // usual score.
    Run(Undo);

    Measure(0, 0).SetParamWithUndo(Edit(), CMeasure::SpaceAbove, 5 * CMeasure::DefaultSpace); // as under a title
    ShowScore();
    const std::vector<uint8_t> before = Stored();
    RunAt({1, 1, 1}, InsertOssiaBelow);
    // An ossia below staff 1 has index 2, so that is where it is clicked. Removing it has to put
    // back whatever the insertion changed, down to the last stored byte.
    RunAt({2, 1, 1}, RemoveOssia);
    EXPECT_TRUE(Stored() == before);

    const int top = LineOf(0, 0).GetRect().top;
    // From here on the ossia is staff 0 and the staff it belongs to is staff 1.
    RunAt({0, 1, 1}, InsertOssiaAbove);
    EXPECT_EQ(LineOf(1, 0).GetRect().top, top) << "it stands under the title";
    const int heightOfOssia = PointOf({0, 1, 1, 4}).y();
    for (const int bar : {1, 2}) {
        // Both points have the height of the ossia, but it covers only bar 1. Over bar 2 the same
        // height has to mean the full staff below.
        MoveMouse({PointOf({1, bar, 1, 4}).x(), heightOfOssia});
        EXPECT_EQ(Context().GetCurrentStaffLine()->IsOssia(), bar == 1) << "beside it, clicks mean its staff";
    }
    RunAt({0, 1, 1}, RemoveOssia);
    EXPECT_TRUE(Stored() == before);
}

TEST_F(EditCommandsTest, NewLinesBetweenTwoPiecesGoToTheOneThatIsClicked)
{
    // Each piece fills one line of three bars. A line added to the first piece moves the second to
    // bar 6, while a line added to the second leaves its start at bar 3.
    constexpr int Next = 3;
    const CBarlineChunk& barline = BeginPieceAt(Next);
    const CTextChunk& title = *FindPlacedTexts(&LineOf(0, Next), IsAnyText).front().text;
    // Bar 0 is not in this list, so one entry means that there are still just two pieces.
    const auto startsOfPieces = [&] {
        std::vector<int> starts;
        for (const auto& bar : Bars().GetSystems())
            if (BeginsMovement(*bar))
                starts.push_back(bar->GetIndex());
        return starts;
    };
    const auto barOfTitle = [&] { return title.GetMeasure()->GetIndex(); };
    CheckRows({{"below the end of the first",
                [&] {
                    RunAt({0, Next - 1, 1}, InsertSystemBelow);
                },
                [&] {
                    EXPECT_THAT(startsOfPieces(), testing::ElementsAre(2 * Next));
                    EXPECT_EQ(barOfTitle(), 2 * Next);
                    EXPECT_EQ(barline.GetFollowingBar()->GetIndex(), 2 * Next);
                }},
               {"above the start of the second",
                [&] {
                    RunAt({0, Next, 1}, InsertSystemAbove);
                },
                [&] {
                    EXPECT_THAT(startsOfPieces(), testing::ElementsAre(Next));
                    // The old first bar of the second piece is now bar 6, so the title has to move
                    // to the new bar in front of it.
                    EXPECT_EQ(barOfTitle(), Next);
                }}});
}

TEST_F(EditCommandsTest, TheCopyrightStaysAtTheFootWhenLinesComeAndGo)
{
    const StaffLine& last = LineOf(1, 5);
    const int fromFoot = 15 * UnitsPerMillimetre;
    // The distance from the staff down to a point 15 mm above the lower edge of the paper.
    const int below =
        last.GetSystemLine().GetPage().GetFormat().height - fromFoot - last.GetSystemLine().GetStaffLineY(last);
    auto* copyright = CTextChunk::Insert(Edit(), Measure(1, 5), 0);
    copyright->SetTextData(TextData("Copyright", 0));
    // Turns that distance into a step: the top line is step 8 and a staff space is two steps. With
    // a space of 100, a point 500 below gives 8 - 10 = -2.
    copyright->SetPitch(HeightAt(8 - 2 * below / last.GetStaffSpace()));
    ShowScore();
    const auto barOfCopyright = [&] {
        std::vector<int> bars;
        for (const auto& bar : Bars().GetSystems())
            for (const auto& chunk : bar->GetMeasure(1)->GetChunks())
                if (chunk->tag == tags::Text)
                    bars.push_back(bar->GetIndex());
        return bars;
    };
    CheckRows({
        {"behind it",
         [&] {
             RunAt({0, 5, 1}, InsertSystemBelow);
         },
         [&] { EXPECT_THAT(barOfCopyright(), testing::ElementsAre(8)); }},
        {"its own line",
         [&] {
             RunAt({0, 5, 1}, RemoveSystem);
         },
         [&] { EXPECT_THAT(barOfCopyright(), testing::ElementsAre(1)); }},
    });
}

TEST_F(EditCommandsTest, TitleAndCopyrightStayOnThePaperWhenStavesMove)
{
    constexpr int FirstStaffTop = 0x500, SecondStaffTop = 0x501; // markers of the ruler
    Measure(0, 0).SetParamWithUndo(Edit(), CMeasure::SpaceAbove, 8 * CMeasure::DefaultSpace);
    ShowScore();
    const auto addText = [&](int staff, int bar, const char* words, int y) {
        const StaffLine& line = LineOf(staff, bar);
        const int below = y - line.GetSystemLine().GetStaffLineY(line);
        auto* text = CTextChunk::Insert(Edit(), Measure(staff, bar), 0);
        text->SetTextData(TextData(words, 0));
        text->SetPitch(HeightAt(8 - 2 * below / line.GetStaffSpace()));
    };
    // Looks the page up anew on each call, because the edits in between lay the score out again.
    const auto page = [&]() -> const ScorePage& { return LineOf(0, 0).GetSystemLine().GetPage(); };
    addText(0, 0, "Title", page().GetFormat().topMargin);
    addText(1, 5, "Copyright", page().GetFormat().height - 15 * UnitsPerMillimetre);
    ShowScore();
    // Gives -1 unless there is exactly one text, so one that was lost, doubled or no longer
    // counted as head or foot fails as well.
    const auto topOf = [](const std::vector<PlacedText>& texts) { return texts.size() == 1 ? texts[0].box.top : -1; };
    const int title = topOf(FindHead(page())), copyright = topOf(FindFoot(page()));
    ASSERT_TRUE(title > 0 && copyright > 0);
    const auto check = [&] {
        ShowScore();
        // The staves are dragged by 10 mm and the texts may move by 1 mm at most, so a text that
        // followed its staff would be noticed.
        EXPECT_NEAR(topOf(FindHead(page())), title, UnitsPerMillimetre);
        EXPECT_NEAR(topOf(FindFoot(page())), copyright, UnitsPerMillimetre);
    };
    const auto drag = [&](int marker, int staff) {
        // ApplyRulerDrag receives no staff of its own beyond the marker, so the mouse first goes
        // to the staff that is meant.
        MoveMouse(PointOf({staff, 0, 0}));
        const StaffLine& line = LineOf(staff, 0);
        ApplyRulerDrag(Context(), marker, line.GetSystemLine().GetStaffLineY(line) + 10 * UnitsPerMillimetre);
    };
    CheckRows({
        {"first staff", [&] { drag(FirstStaffTop, 0); }, check},
        {"second staff", [&] { drag(SecondStaffTop, 1); }, check},
        {"ossia above",
         [&] {
             RunAt({0, 1, 1}, InsertOssiaAbove);
         },
         check},
        {"ossia between",
         [&] {
             RunAt({1, 1, 1}, InsertOssiaAbove);
         },
         check},
        {"ossia at the foot",
         [&] {
             RunAt({1, 5, 1}, InsertOssiaBelow);
         },
         check},
    });
    // The ossia above staff 1 takes index 1, so the same place that inserts it also hits it for
    // its removal. It is added outside the rows because the row needs one to begin with.
    RunAt({1, 1, 1}, InsertOssiaAbove);
    CheckRows({{"without the ossia", [&] { RunAt({1, 1, 1}, RemoveOssia); }, check}});
}

TEST_F(EditCommandsTest, AnOssiaOverTheFirstLineKeepsOffTheTextsAboveIt)
{
    Score().composer = "Composer"; // Its line ends where the music begins.
    Measure(0, 0).SetParamWithUndo(Edit(), CMeasure::SpaceAbove, 2 * CMeasure::DefaultLineSpacing);
    ShowScore();
    // Kept so that the last check can show that removing the ossia gives the space above the line
    // back exactly.
    const int32_t before = Measure(0, 0).GetParam(CMeasure::SpaceAbove);
    RunAt({0, 0, 1}, InsertOssiaAbove);
    ShowScore();
    const SystemLine& line = *Bars().GetPart().FirstPage()->GetLines().front();
    const StaffLine& ossia = *line.GetStaffLines().front();
    ASSERT_TRUE(ossia.IsOssia());
    // Asks for three staff spaces of the ossia's own size, so the limit follows the size in which
    // it is drawn.
    EXPECT_GE(ossia.GetSpaceAbove(), 3 * ossia.GetStaffSpace());
    RunAt({0, 0, 1}, RemoveOssia);
    EXPECT_EQ(Measure(0, 0).GetParam(CMeasure::SpaceAbove), before);
}

TEST_F(EditCommandsTest, CopiedNotesArePastedByAClick)
{
    SelectNotes();
    Run(Copy);
    // Paste alone puts nothing into the score; the next click decides where the notes go.
    Run(Paste);
    CheckRows({
        {"at a position",
         [&] {
             ClickAt(PointOf({1, 3, 0}));
         },
         [&] {
             EXPECT_TRUE(Measure(1, 3).CountVerticalEvents() == 4 && Stem(1, 3, 0).GetNote(0)->GetMidiKey() == 69);
         }},
        {"as a new bar",
         [&] {
             // The replies are used in turn: the first picks the insertion of a new bar, the
             // second closes the dialog. They have to be ready before the click, since the dialog
             // opens during it.
             replies = {[](QWidget& dialog) { Find<QRadioButton>(dialog, "radioButtonInsert").click(); },
                        Press(QDialogButtonBox::Ok)};
             ClickAt(PointOf(BarlineAfter(3)));
         },
         [&] { EXPECT_TRUE(Bars().GetSystemCount() == 7 && Measure(0, 4).CountVerticalEvents() == 4); }},
    });

    // After Cancel the paste must no longer be waiting. The click that follows would otherwise put
    // notes into bar 4, and the stored bytes would differ.
    replies = {Press(QDialogButtonBox::Cancel)};
    ClickAt(PointOf(BarlineAfter(3)));
    const std::vector<uint8_t> before = Stored();
    ClickAt(PointOf({1, 4, 0}));
    EXPECT_TRUE(Stored() == before) << "Cancel puts the paste away";
}

TEST_F(EditCommandsTest, BetweenTwoPiecesNewBarsGoToTheOneWhoseBarlineIsClicked)
{
    constexpr int Next = 3;
    CBarlineChunk& barline = BeginPieceAt(Next);
    SelectNotes();
    Run(Copy);
    Run(Paste);
    // One barline is drawn at the end of the first line and again at the start of the second. The
    // bar picks which of the two is clicked; without a place, the dialog keeps its own choice
    // between before and behind.
    const auto pasteAt = [&](int bar, const char* place = nullptr) {
        replies = {[=](QWidget& dialog) {
                       Find<QRadioButton>(dialog, "radioButtonInsert").click();
                       if (place != nullptr)
                           Find<QRadioButton>(dialog, place).click();
                   },
                   Press(QDialogButtonBox::Ok)};
        ClickAt(PointOnItem(View(), Score(), *barline.FindHandleItem(&LineOf(0, bar))));
        ASSERT_EQ(Bars().GetSystemCount(), 7);
    };
    // The pasted bar gets index 3 in each case. If the final barline is at its start, the bar
    // belongs to the second piece; if it is at the start of bar 4, the bar belongs to the first.
    const auto isFinal = [&](int bar) {
        return Bars().GetSystem(bar)->GetStartBarline()->GetKind() == CBarlineChunk::Final;
    };
    CheckRows({{"at its beginning", [&] { pasteAt(Next); }, [&] { EXPECT_TRUE(isFinal(Next) && !isFinal(Next + 1)); }},
               {"at its beginning, before the barline", [&] { pasteAt(Next, "radioButtonPasteBefore"); },
                [&] { EXPECT_TRUE(isFinal(Next) && !isFinal(Next + 1)); }},
               {"at the end of the other", [&] { pasteAt(Next - 1); },
                [&] { EXPECT_TRUE(!isFinal(Next) && isFinal(Next + 1)); }}});

    // Now the first piece ends with a repeat and a da capo. Music pasted behind them has to leave
    // both where they are and still end with a final barline.
    barline.SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    barline.AddJump(std::make_unique<CJumpChunk>(Edit().NextObjectId(), CJumpChunk::DaCapo));
    ShowScore();
    CheckRows({{"behind its repeat", [&] { pasteAt(Next - 1, "radioButtonPasteAfter"); },
                [&] {
                    const CBarlineChunk& repeat = *Bars().GetSystem(Next)->GetStartBarline();
                    EXPECT_EQ(repeat.GetKind(), CBarlineChunk::EndRepeat);
                    EXPECT_TRUE(repeat.HasJump(CJumpChunk::DaCapo));
                    // The barline object stays with its old bar, which is now bar 4, so the jump
                    // must have passed from it to the barline in front of the pasted bar.
                    EXPECT_TRUE(isFinal(Next + 1) && barline.GetJumps().empty());
                }}});
}

TEST_F(EditCommandsTest, AnEndingThatOpensBehindAPieceLeavesTheNextOneItsTitle)
{
    CBarlineChunk& barline = BeginPieceAt(3);
    const auto openEnding = [&] {
        // Gathers the change into one undo step, which closes when the lambda ends.
        const EditLevel step(Edit(), undo::InsertEnding);
        barline.SetEndingNumbersWithUndo(Edit(), 1);
    };
    CheckRows({{"an ending", openEnding, [&] { EXPECT_EQ(barline.GetKind(), CBarlineChunk::Final); }}});
}

TEST_F(EditCommandsTest, MusicIsPastedAtTheNoteThatIsClickedThoughTheOtherStaffIsNearer)
{
    CVerticalEventChunk& event = InsertVerticalEvent(Edit(), Measure(1, 1), PositionOf({1, 1, 0}));
    // Step 28 lies so high above staff 1 that the note comes close to staff 0.
    InsertNote(Edit(), *GetOrInsertStem(Edit(), event, 0, duration::Quarter), NotePositionAt(28));
    ShowScore();
    const QPoint high = PointOf(*Stem(1, 1, 0).GetNote(0));
    SelectNotes();
    Run(Copy);
    Run(Paste);
    MoveMouse(high + QPoint(30, 0));
    // Makes sure that the place beside the note really counts as the upper staff; otherwise the
    // click would prove nothing about the note taking precedence.
    ASSERT_EQ(Context().GetCurrentStaffLine(), &LineOf(0, 1));
    CheckRows({{"at the note", [&] { ClickAt(high); }, [&] { EXPECT_GE(Measure(1, 1).CountVerticalEvents(), 4); }}});
}

TEST_F(EditCommandsTest, MusicIsPastedAtTheNoteThatIsClickedBesideATablature)
{
    // One note in each staff of bar 4 and two notes to copy in bar 3 of staff 1.
    for (const At at : {At{0, 4, 0}, {1, 4, 0}, {1, 3, 0}, {1, 3, 1}})
        AddNote(at);
    CStaff& tablature = *Bars().GetStaff(0);
    tablature.ConvertToTablatureWithUndo(Edit(), 6, {}, true);
    tablature.SetLineSpacingRange(Edit(), 900, 0, Bars().GetSystemCount() - 1);
    ShowScore();
    for (const CVerticalEventChunk* event : Measure(1, 3).CollectVerticalEvents())
        event->GetVoiceChunk(0)->Select();
    Run(Copy);
    Run(Paste);
    CheckRows({{"at the note", [&] { ClickAt(PointOf(*Stem(1, 4, 0).GetNote(0))); },
                [&] {
                    // The tablature keeps its single note, and the pasted ones arrive in the staff
                    // whose note was clicked.
                    EXPECT_EQ(Measure(0, 4).CountVerticalEvents(), 1);
                    EXPECT_GE(Measure(1, 4).CountVerticalEvents(), 2);
                }}});
}

TEST_F(EditCommandsTest, WhereAStaffRestsOrHoldsANoteTheOtherHandTellsWhenNotesArePasted)
{
    // Pastes one note at a beat of staff 1 and expects an event with exactly that one note there.
    // Bar and beat are copied into the functions because the row runs after this call has ended.
    const auto paste = [&](int bar, int beat) {
        return Row{"paste",
                   [=] {
                       ClickAt(PointOf({1, bar, double(beat)}));
                   },
                   [=] {
                       const CVerticalEventChunk* event =
                           Measure(1, bar).FindVerticalEventAtTime(beat * DurationLength(duration::Quarter, 0), false);
                       EXPECT_TRUE(event != nullptr && event->CollectNotes().size() == 1) << bar << " " << beat;
                   }};
    };
    for (const int beat : {0, 1, 2, 3})
        AddNote({0, 3, double(beat)});
    // A whole rest gives bars 1 and 4 of staff 1 a single event at beat 0, so the later beats can
    // only be told from staff 0.
    for (const int bar : {1, 4})
        InsertRest(Edit(), InsertVerticalEvent(Edit(), Measure(1, bar), PositionOf({1, bar, 0})), 0, duration::Whole);
    const auto addLongNote = [&](At at, int32_t value) {
        CVerticalEventChunk& event = InsertVerticalEvent(Edit(), Measure(at.staff, at.bar), PositionOf(at));
        InsertNote(Edit(), *GetOrInsertStem(Edit(), event, 0, value), NotePositionAt(0));
    };
    // A whole note on staff 1 sounds through bar 3, while staff 0 has a note on each of its beats.
    addLongNote({1, 3, 0}, duration::Whole);
    addLongNote({0, 4, 0}, duration::Half);
    // This note is cut to fill the clipboard. It leaves staff 0 with a half note in bar 4, so beat
    // 2 is then marked only by the end of that note.
    AddNote({0, 4, 2}).Select();
    ShowScore();
    Run(Cut);
    Run(Paste);
    CheckRows({paste(1, 0), paste(1, 1), paste(1, 2), paste(1, 3), paste(3, 2), paste(4, 2)});
}

TEST_F(EditCommandsTest, CutDeletesNothingThatItCouldNotCopy)
{
    // The selection spans two parts, which Cut cannot copy together, so all four notes of bar 1
    // have to stay.
    CMeasure& other = *Score().InsertPartWithUndo(Edit(), 1)->GetSystemManager().GetSystem(0)->GetMeasure(0);
    InsertNoteAt(Edit(), other, 60, 0, 128, 0)->GetStem()->Select();
    Stem(0, 1, 0).Select();
    Run(Cut);
    EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 4);

    // With one part left in the selection, the same command copies and deletes a single note.
    other.DeselectAll();
    Run(Cut);
    EXPECT_TRUE(Measure(0, 1).CountVerticalEvents() == 3 && app->GetScoreClipboard().HasData());
}

TEST_F(EditCommandsTest, StrokesAndSmoothingChangeWhatIsPlayed)
{
    // Saves the score as MIDI and returns the bytes, so a change is judged by what would be played
    // and not by what is stored.
    const auto performance = [&] {
        ActiveDocument()->SaveInFormat(PathOf("played.mid"), SaveFormat::MidiFormat1, true);
        return Contents(PathOf("played.mid"));
    };
    const QByteArray plain = performance();
    for (const CommandId curve : {ShowVelocityControllers, ShowTempoControllers}) {
        Run(curve);
        // The stroke rises from before the first beat to behind the last, so the values along the
        // bar differ from one another.
        DragMouse(PointOf({0, 1, -0.3, -3}), PointOf({0, 1, 3.5, 12}));
        EXPECT_NE(performance(), plain);
        Run(Undo);
        EXPECT_EQ(performance(), plain);
    }

    Note(0).SetVelocityWithUndo(Edit(), 45);
    Run(NormalizeVelocity60);
    EXPECT_EQ(Note(0).GetVelocity(), 57);
}

TEST_F(EditCommandsTest, ABassGetsATablatureThatReachesItsNotes)
{
    WriteShortScore(Edit(), Bars(), 1, "4:40 4:43 4:45 4:52");
    CStaff& staff = Measure(1, 0).GetStaff();
    for (const int strings : {4, 6}) {
        StaffChanges wanted;
        wanted.type = StaffType{StaffType::Tablature, {strings}, {}};
        ApplyStaffChanges(Context(), staff, wanted);
        const QString message = app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage();
        // The comparison works both ways: the hint must appear for six strings and must not appear
        // for four.
        EXPECT_EQ(message.contains(QLatin1String("another octave")), strings == 6) << message.toStdString();
        // Takes the change back, so that the second round and the dialog below start from the
        // plain staff.
        History().Undo();
    }
    CStaffPropDlg dialog(staff, nullptr);
    dialog.ProposeTablature(staff);
    EXPECT_EQ(dialog.GetChanges().type->lines.count, 4);
}

TEST_F(EditCommandsTest, NotesUnderTheClefOfAGuitarGetItsTablature)
{
    CStaff& staff = Measure(1, 0).GetStaff();
    // The clef is changed before the notes are written, so that they are entered under the one the
    // dialog has to judge by.
    Measure(1, 0).GetStartClef()->ChangeKindWithUndo(Edit(), CClefChunk::TrebleDown);
    WriteShortScore(Edit(), Bars(), 1, "4:50 4:53 4:55 4:57");
    CStaffPropDlg dialog(staff, nullptr);
    dialog.ProposeTablature(staff);
    EXPECT_EQ(dialog.GetChanges().type->lines.count, 6);
    EXPECT_TRUE(staff.ConvertToTablatureWithUndo(Edit(), 6, {}, true));
    std::vector<int> sounding;
    for (const CVerticalEventChunk* event : Measure(1, 0).CollectVerticalEvents())
        sounding.push_back(event->CollectNotes().front()->GetMidiKey() + staff.GetVoiceInstrument(0).GetTranspose());
    EXPECT_EQ(sounding, (std::vector{50, 53, 55, 57}));
}

TEST_F(EditCommandsTest, JobsChangeStavesAndPagesInOneStep)
{
    const auto become = [&](StaffType::Kind kind, int lines) {
        StaffChanges wanted;
        wanted.type = StaffType{kind, {lines}, {}};
        ApplyStaffChanges(Context(), Measure(0, 0).GetStaff(), wanted);
    };
    ScoreFormat format;
    format.barsPerLine = 2;
    ScoreFormat smaller = format;
    smaller.scalePercent = 80;
    CheckRows({
        {"tablature", [&] { become(StaffType::Tablature, 6); },
         [&] { EXPECT_EQ(Event(0, 1, 0).CollectNotes().at(0)->tag, tags::TabulatureNote); }},
        {"percussion", [&] { become(StaffType::Percussion, 3); },
         [&] { EXPECT_TRUE(Measure(0, 5).GetStaff().IsPercussion() && Measure(0, 5).GetLineCount() == 3); }},
        {"two bars to a line", [&] { ApplyFormat(Context(), format); }, [&] { EXPECT_EQ(CountLines(), 3); }},
        {"two smaller bars to a line", [&] { ApplyFormat(Context(), smaller); }, [&] { EXPECT_EQ(CountLines(), 3); }},
    });

    // Going to tablature and back must not change what the first note sounds.
    become(StaffType::Tablature, 6);
    become(StaffType::Normal, 5);
    EXPECT_EQ(Note(0).GetMidiKey(), 69);

    // A scan may be read with a line too many, and then with the numbers of a tablature.
    Measure(0, 0).GetStaff().SetLineLayoutRange(Edit(), 2, 3, 6, ReferenceStep - 1, 0);
    CVerticalEventChunk& event = Event(0, 1, 0);
    InsertTabNoteForKey(Edit(), *GetOrInsertTabStem(Edit(), event, 1, duration::Quarter), 60);
    ASSERT_EQ(event.CollectNotes().back()->tag, tags::TabulatureNote);
    become(StaffType::Normal, 5);
    EXPECT_EQ(Event(0, 1, 0).CollectNotes().back()->tag, tags::Note);
    // Bar 2 was one of the uneven bars: both the number of lines and the step of the lowest one
    // have to be back to normal.
    EXPECT_EQ(Measure(0, 2).GetLineCount(), 5);
    EXPECT_EQ(Measure(0, 2).GetBottomLinePosition(), ReferenceStep);
}

TEST_F(EditCommandsTest, MusicHasStoppedAndIsRewoundBeforeAJobBegins)
{
    // Playback time advances only through Pass, so the position does not depend on how fast the
    // test runs.
    ManualTimer timer;
    LogDevices devices(&timer);
    GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b10);
    Run(PlayPause);
    timer.Pass(500);
    Settle();
    CMidi& midi = ActiveDocument()->GetMidi();
    // Music must be playing and have moved on; otherwise a stopped player at position 0 would
    // prove nothing inside the job.
    ASSERT_TRUE(midi.IsPlaying());
    ASSERT_GT(midi.GetPlaybackSession().GetPlayPosition(), 0);

    RunJob(Context(), undo::StaffProperties, {[&] {
               EXPECT_FALSE(midi.IsPlaying());
               EXPECT_EQ(midi.GetPlaybackSession().GetPlayPosition(), 0);
           }});
}

TEST_F(EditCommandsTest, ACancelledJobLeavesTheScoreAsItWas)
{
    const std::vector<uint8_t> before = Stored();
    const size_t steps = History().UndoCount();
    CStaff& staff = Measure(0, 0).GetStaff();
    // Staff and transaction are fetched before the job starts, since the view gives no context
    // while it runs, as the expectation below shows.
    CEditTransaction& transaction = Edit();

    // The job waits, with half of its work done, until its dialog shows and the user has cancelled it.
    std::promise<void> cancelled;
    // Acts as the user: it looks for the dialog each millisecond and presses Escape once it is
    // visible.
    QTimer user;
    user.callOnTimeout([&] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (dialog != nullptr && dialog->isVisible()) {
            EXPECT_EQ(View().GetContext(), nullptr);
            QTest::keyClick(dialog, Qt::Key_Escape);
            // The timer stops before the promise is set, because a promise can be set only once
            // and a second round would throw.
            user.stop();
            cancelled.set_value();
        }
    });
    user.start(1);
    // The first step changes the staff, and the second blocks until Escape has been pressed, so
    // the job is cancelled with work already done. The wait must not hold up the thread of the
    // user interface, since the timer that ends it runs there.
    EXPECT_FALSE(RunJob(
        Context(), undo::StaffProperties,
        {[&] { staff.ConvertToTablatureWithUndo(transaction, 6, {}, true); }, [&] { cancelled.get_future().wait(); }}));
    // Equal bytes show that the finished half was taken back, and the equal count that no undo
    // step is left behind.
    EXPECT_TRUE(Stored() == before && History().UndoCount() == steps);
}

} // namespace
} // namespace vx
