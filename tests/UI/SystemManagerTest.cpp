/*
 * Drives the dialogs that manage the staves of a line, link their music or insert new ones, and
 * checks the score or the new document that comes of it. A test hands over a command, a line and a
 * queue of replies, which act on the windows as a user would; the queue must be used up at the
 * end. Results are read from the active document, often as a short text with one group of
 * characters for each line. Some checks take their change back by undo and leave the score as it
 * was, while plain runs stay in force for the steps after them.
 */
#include "Framework/Dialogs/Dialog.h"
#include "IO/MusicXmlComposer.h"
#include "IO/XmlFiles.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffSign.h"
#include "Score/ShortScore.h"
#include "UI/Dialogs/WholeScore/InstrumentTemplatesDialog.h"
#include "UI/EditingTest.h"

#include <QComboBox>
#include <QLabel>
#include <QTreeWidget>

#include <set>

namespace vx {

namespace {

using namespace commands;

/// Four staves in three lines. Each measure has a note, on the step that is the index of its staff.
class SystemManagerTest : public EditorTest
{
protected:
    void SetUp() override
    {
        EditorTest::SetUp();
        // Otherwise the explanation would open as a window of its own and use up a reply that is
        // meant for the dialog.
        app->SetPageBool(app_setting::ExplainSuperSystem, false);
        for (const int staff : {2, 3})
            Bars().GetPart().InsertStaffWithUndo(Edit(), staff, CStaff::Normal, Bars().GetStaff(0));
        AddBars(9);
        for (int staff = 0; staff < 4; ++staff)
            for (int bar = 0; bar < 9; ++bar)
                AddNote({staff, bar, 0, staff});
        ShowScore();
    }

    /// For each line, the steps of the notes on its staves; "-" for a staff that is hidden.
    std::string Describe() const
    {
        std::string text;
        // The step of 3 relies on lines of three bars: the first bar speaks for its line. The
        // digit tells which music stands there, not which row it is: "0123 01-3 0123 " has the
        // third staff hidden in the middle line, whereas "013" has lost it altogether. A visible
        // staff without a first voice gives "o".
        for (int bar = 0; bar < Bars().GetSystemCount(); bar += 3) {
            for (const auto& measure : Bars().GetSystem(bar)->GetMeasures()) {
                if (!measure->IsVisible() || !measure->HasVoice(0))
                    text += measure->IsVisible() ? 'o' : '-';
                else
                    text += char('0' + Stem(measure->GetStaffIndex(), bar, 0).GetTopNotePosition() - NotePositionAt(0));
            }
            text += ' ';
        }
        return text;
    }

    void RunOnLine(CommandId command, int line, std::deque<Reply> userDoes)
    {
        Context().GoToLine(*Bars().GetPart().CollectLines().at(size_t(line)));
        // The replies must be in place before the command runs, because the dialog is worked and
        // closed within Run. A reply that is left over shows that an expected window did not open.
        replies = std::move(userDoes);
        ActionOf(command);
        Run(command);
        EXPECT_TRUE(replies.empty());
    }

    /// The dialog makes one step, which is then taken back.
    void Check(CommandId command, std::deque<Reply> userDoes, const std::string& wanted)
    {
        const std::vector<uint8_t> before = Stored();
        const size_t steps = History().UndoCount();
        RunOnLine(command, 1, std::move(userDoes));
        EXPECT_EQ(Describe(), wanted);
        // Undo is tried just when exactly one step was added. The bytes that are stored afterwards
        // must equal the former ones, so a leftover that cannot be seen on the page is found as
        // well. Later checks of a test can therefore start from the same score.
        EXPECT_TRUE(History().UndoCount() == steps + 1 && History().Undo()) << wanted;
        EXPECT_TRUE(Stored() == before) << wanted;
        ShowScore();
    }

    static Reply Tick(int row, bool on)
    {
        // The values are captured by copy because the reply runs long after this function has
        // returned.
        return [=](QWidget& window) {
            Find<QTreeWidget>(window, "listWidget")
                .topLevelItem(row)
                ->setCheckState(0, on ? Qt::Checked : Qt::Unchecked);
        };
    }
    static Reply Pick(const char* list, int index)
    {
        return [=](QWidget& window) { Find<QComboBox>(window, list).setCurrentIndex(index); };
    }
    static Reply TypeInCell(int row, int column, const char* text)
    {
        return [=](QWidget& window) {
            auto& list = Find<QTreeWidget>(window, "listWidget");
            list.setCurrentItem(list.topLevelItem(row));
            list.editItem(list.topLevelItem(row), column);
            auto& editor = *static_cast<QComboBox*>(list.itemWidget(list.topLevelItem(row), column));
            // An editable box is typed into key by key, so an empty text presses no key and leaves
            // the name as it was. A box that is not editable takes the entry with this text from
            // its list.
            if (editor.isEditable())
                QTest::keyClicks(&editor, QLatin1String(text));
            else
                editor.setCurrentText(QLatin1String(text));
            // The text has to be committed before the editor is closed, or the cell would keep its
            // former value.
            emit list.itemDelegate()->commitData(&editor);
            emit list.itemDelegate()->closeEditor(&editor);
        };
    }
    /// From the list of the cell
    static Reply ChooseName(int row, const char* text)
    {
        return [=](QWidget& window) {
            auto& list = Find<QTreeWidget>(window, "listWidget");
            list.setCurrentItem(list.topLevelItem(row));
            list.editItem(list.topLevelItem(row), 0);
            auto& editor = *static_cast<QComboBox*>(list.itemWidget(list.topLevelItem(row), 0));
            // The entry is taken with Return from the open list, as a user does it. Setting the
            // index by code would not send the signal by which the box tells that a user has
            // chosen. The text must be in the list.
            editor.showPopup();
            editor.view()->setCurrentIndex(editor.model()->index(editor.findText(QLatin1String(text)), 0));
            QTest::keyClick(editor.view(), Qt::Key_Return);
            emit list.itemDelegate()->commitData(&editor);
            emit list.itemDelegate()->closeEditor(&editor);
        };
    }
    /// The window that it opens gets the next reply.
    static void Ok(QWidget& window)
    {
        // The button is pressed from the event loop, after this reply has returned. Pressed at
        // once, it would open the next window while this reply is still running. The timer belongs
        // to the window and dies with it.
        QTimer::singleShot(0, &window, [&window] { Press(QDialogButtonBox::Ok)(window); });
    }
    static void SecondButton(QWidget& box) { Find<QAbstractButton>(box, "secondButton").click(); }
};

TEST_F(SystemManagerTest, AStaffGoesAsFarAsApplyToSays)
{
    // The index is that of the scope in the list: 0 is this line, 1 this line and those after it,
    // 2 all lines, and 4 takes the staff out of the score, so that no "-" remains. The null
    // pointer fills the place of 3, which is not tried.
    const char* results[] = {"0123 01-3 0123 ", "0123 01-3 01-3 ", "01-3 01-3 01-3 ", nullptr, "013 013 013 "};
    for (const int scope : {0, 1, 2, 4})
        Check(SystemManager, {Pick("comboBoxApplyTo", scope), Tick(2, false), Ok, SecondButton}, results[scope]);

    // Escape at the question leads back to the dialog, which is still open and needs the Cancel;
    // nothing may have changed by then.
    const Reply escape = [](QWidget& box) { QTest::keyClick(&box, Qt::Key_Escape); };
    RunOnLine(SystemManager, 1, {Tick(2, false), Ok, escape, Press(QDialogButtonBox::Cancel)});
    EXPECT_EQ(Describe(), "0123 0123 0123 ");

    // The second staff loses its first voice but stays visible, hence "o" and not "-". The change
    // is made by Apply, and the Ok after it must neither ask again nor add a second step.
    const Reply withoutVoice = [](QWidget& window) {
        auto& list = Find<QTreeWidget>(window, "listWidget");
        list.setCurrentItem(list.topLevelItem(1));
        Find<QAbstractButton>(window, "checkBoxVoice1").click();
    };
    Check(SystemManager, {Pick("comboBoxApplyTo", 1), withoutVoice, Click("btnApply"), SecondButton, Ok},
          "0123 0o23 0o23 ");

    // A line cannot lose all its staves. The first Ok brings a message, the second reply closes
    // that, and the dialog is still there to be cancelled.
    RunOnLine(SystemManager, 0,
              {Tick(0, false), Tick(1, false), Tick(2, false), Tick(3, false), Ok, Press(QDialogButtonBox::Ok),
               Press(QDialogButtonBox::Cancel)});
    EXPECT_TRUE(messages.size() == 1 && Describe() == "0123 0123 0123 ");
}

TEST_F(SystemManagerTest, AStaffThatOnlyOtherLinesHaveStaysThereUntilTheUserUnticksIt)
{
    // This run is not undone: in all the checks that follow, the third staff is hidden in the
    // middle line and shown in the other two.
    RunOnLine(SystemManager, 1, {Pick("comboBoxApplyTo", 0), Tick(2, false), Ok, SecondButton});
    ASSERT_EQ(Describe(), "0123 01-3 0123 ");
    // The third staff is already unticked when the dialog opens on the middle line. As the user
    // did not touch that row, the last line keeps the staff and gives "012-"; only the fourth
    // staff goes.
    Check(SystemManager, {Pick("comboBoxApplyTo", 1), Tick(3, false), Ok, SecondButton}, "0123 01-- 012- ");
    Check(SystemManager, {Pick("comboBoxApplyTo", 4), Tick(3, false), Ok, SecondButton}, "012 01- 012 ");
    // Ticking and unticking the row makes it the user's own decision, and now the staff is taken
    // out of the lines that showed it too.
    Check(SystemManager, {Pick("comboBoxApplyTo", 4), Tick(2, true), Tick(2, false), Ok, SecondButton}, "013 013 013 ");
}

TEST_F(SystemManagerTest, TheWordsOfAStaffThatGoesStandOverTheNotesOfTheNextOne)
{
    constexpr int HighStep = 24;
    // The note on the second staff reaches step 24, while the words stand at the height of step 16
    // over the first. If they came down with their height unchanged, they would stand below the
    // top of that note.
    AddNote({1, 0, 1, HighStep});
    CTextChunk& tempo = *CTextChunk::Insert(Edit(), Measure(0, 0), Stem(1, 0, 1).GetPosition());
    tempo.SetTextDataWithUndo(Edit(), TextData("Allegro", 0));
    tempo.SetPitchWithUndo(Edit(), HeightAt(16));
    ShowScore();
    RunOnLine(SystemManager, 1, {Pick("comboBoxApplyTo", 4), Tick(0, false), Ok, SecondButton});
    // The first staff is gone, so this is the measure of the former second one. The words are
    // looked up again there by their tag.
    const CMeasureChunk* moved = Measure(0, 0).FindChunkByTag(tags::Text);
    ASSERT_NE(moved, nullptr);
    EXPECT_GT(moved->GetPitch(), HeightAt(HighStep));
}

TEST_F(SystemManagerTest, AStaffAboveAllOthersStandsBelowTheTitle)
{
    CTextChunk& title = *CTextChunk::Insert(Edit(), Measure(0, 0), MeasureWidth / 2);
    title.SetTextDataWithUndo(Edit(), TextData("Waltz", 0));
    title.SetPitchWithUndo(Edit(), HeightAt(30));
    ShowScore();
    const auto select = [](int row) -> Reply {
        return [=](QWidget& window) {
            auto& list = Find<QTreeWidget>(window, "listWidget");
            list.setCurrentItem(list.topLevelItem(row));
        };
    };
    constexpr int Super = 1;
    RunOnLine(SystemManager, 0,
              {Pick("comboBoxControllingSystem", Super), select(3), Click("btnRemove"), select(2), Click("btnRemove"),
               select(0), Click("btnInsertAbove"), Ok});
    EXPECT_EQ(Describe(), "o01 o01 o01 ");
    // The title has moved to the new top staff, where it must still stand high above the lines.
    const CMeasureChunk* const moved = Measure(0, 0).FindChunkByTag(tags::Text);
    ASSERT_NE(moved, nullptr);
    EXPECT_GT(moved->GetPitch(), HeightAt(16));
}

TEST_F(SystemManagerTest, AStaffThatIsToGoFromOneLineGoesFromThatLineOfTheCopy)
{
    // The first button answers the question with a copy, the second with the score itself. The
    // copy is then the active document, so the description below is that of the copy: the staff is
    // missing from its middle line alone.
    const Reply inCopy = [](QWidget& box) { Find<QAbstractButton>(box, "firstButton").click(); };
    RunOnLine(SystemManager, 1, {Pick("comboBoxApplyTo", 0), Tick(2, false), Ok, inCopy});
    EXPECT_EQ(CountWindows(), 2);
    EXPECT_EQ(Describe(), "0123 01-3 0123 ");
}

TEST_F(SystemManagerTest, ApplyToNewLeavesTheFirstDocumentAlone)
{
    const CVexmora4Doc& first = *ActiveDocument();
    // The mark stands on the first staff, which is not taken into the new document. It is expected
    // on the staff that comes first there, since it holds for all players.
    CTextChunk::Insert(Edit(), *Bars().GetStaff(0)->GetMeasure(4), 0, tags::Rehearsal);
    constexpr int32_t BetweenLines = 9000; // what the page of the score had left
    Bars().GetSystem(4)->SetParam(CSystem::TopOffset, BetweenLines);
    ShowScore();
    // No scope is picked, yet the unticked staves are missing from all lines of the new document:
    // "12 12 12 ". The distance set above for one bar must be back to 0 there, and the first
    // document must still have its four staves.
    RunOnLine(SystemManager, 1, {Tick(0, false), Tick(3, false), Click("btnApplyToNew")});
    EXPECT_TRUE(CountWindows() == 2 && ActiveDocument() != &first);
    EXPECT_EQ(Describe(), "12 12 12 ");
    EXPECT_NE(Bars().GetStaff(0)->GetMeasure(4)->FindChunkByTag(tags::Rehearsal), nullptr);
    EXPECT_EQ(Bars().GetSystem(4)->GetParam(CSystem::TopOffset), 0);
    EXPECT_EQ(first.GetScore().GetParts().front()->GetSystemManager().GetStaffCount(), 4);
}

TEST_F(SystemManagerTest, QuestionsBelowTheMusicStandOnTheSheetOfEachSinger)
{
    // The question hangs on the lowest staff, at a height far below it, and that staff is not
    // among those of the new part.
    CTextChunk& question = *CTextChunk::Insert(Edit(), *Bars().GetLastSystem()->GetMeasure(3), 0);
    question.SetTextDataWithUndo(Edit(), TextData("1. In which key is it?", 0));
    question.SetPitchWithUndo(Edit(), HeightAt(-30));
    ShowScore();
    RunOnLine(SystemManager, 0, {Tick(1, false), Tick(2, false), Tick(3, false), Click("btnApplyToNew")});
    ASSERT_EQ(Bars().GetStaffCount(), 1);
    const StaffLine& last = LineOf(0, Bars().GetSystemCount() - 1);
    const std::vector<PlacedText> texts = FindPlacedTexts(&last, IsAnyText);
    ASSERT_EQ(texts.size(), 1U);
    // Places on the page grow downwards, unlike the heights of signs at a staff: the top of the
    // text must be greater than the lower edge of the staff.
    EXPECT_GT(texts.front().box.top, last.GetSystemLine().GetStaffLineY(last) + last.GetHeight());
}

TEST_F(SystemManagerTest, APartHasStavesAsLargeAsThoseOfItsScore)
{
    constexpr int32_t Large = 914;
    Bars().GetStaff(0)->GetPart().SetStaffLineSpacing(Edit(), Large);
    ShowScore();
    RunOnLine(SystemManager, 0, {Tick(0, false), Click("btnApplyToNew")});
    ASSERT_EQ(CountWindows(), 2);
    EXPECT_EQ(Bars().GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::LineSpacing), Large);
}

TEST_F(SystemManagerTest, APartFillsItsLinesWhereThePagesOfTheScoreHadASingleBar)
{
    // Wide bars and a page break before each bar but the first give nine pages, which is asserted
    // before the dialog is used. In the part neither may survive: one page, with more than two
    // bars in its first line.
    for (const auto& bar : Bars().GetSystems()) {
        bar->ResizeWithUndo(Edit(), 70000);
        if (!bar->IsFirstInPart())
            bar->GetStartBarline()->SetParamWithUndo(Edit(), CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    }
    ShowScore();
    ASSERT_EQ(Bars().GetPart().GetPageCount(), 9);
    RunOnLine(SystemManager, 0, {Tick(1, false), Tick(2, false), Tick(3, false), Click("btnApplyToNew")});
    ASSERT_EQ(CountWindows(), 2);
    EXPECT_EQ(Bars().GetPart().GetPageCount(), 1);
    EXPECT_GT(LineOf(0, 0).GetMeasures().size(), 2U);
}

/// A dynamic between two staves, which has room above the lower one, comes down to it with the staff that goes.
TEST_F(SystemManagerTest, DynamicsOfAPlayersPartStandClearOfItsNotes)
{
    using namespace compose;
    const XmlFiles files;
    const auto hand = [](const char* pitch, int staff) {
        Text notes;
        for (int note = 0; note < 4; ++note)
            notes += Note(pitch, 1, "quarter", Tag("staff", staff), staff);
        return notes;
    };
    // Backup leads back by the four quarters of the first hand, so that both hands begin together.
    // The dynamic is written for the upper staff, which is then left out.
    Measures music(8,
                   Direction(Tag("dynamics", Tag("f")), Tag("staff", 1)) + hand("G5", 1) + Backup(4) + hand("C2", 2));
    // Time, staves and clefs have to come before the first note, so they are put in front of the
    // first measure only.
    music.front() = compose::Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + music.front();
    Open(files.MakeFile(compose::Score({music})));
    ASSERT_EQ(Bars().GetStaffCount(), 2);
    RunOnLine(SystemManager, 0, {Tick(0, false), Click("btnApplyToNew")});
    ASSERT_EQ(Bars().GetStaffCount(), 1);
    int dynamics = 0;
    for (const CMeasure* measure : Bars().GetStaff(0)->GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != tags::Dynamic || chunk->IsHidden())
                continue;
            ++dynamics;
            const Extent extent = StaffSign::Find(*chunk)->GetExtent();
            const CVerticalEventChunk& note = *measure->CollectVerticalEvents().front();
            // Heights grow upwards here, so a top below the bottom of the note means that the sign
            // is wholly under it, and a bottom above its top that it is wholly over it. One of the
            // two must hold.
            EXPECT_TRUE(extent.top < note.GetBottom() || extent.bottom > note.GetTop()) << measure->GetIndex();
        }
    }
    // Without this the test would also pass if no dynamic had come along, as the loop would have
    // nothing to compare.
    EXPECT_GT(dynamics, 0);
}

/// Beside the first voice neither its rests nor the number of its triplet were to be seen.
TEST_F(SystemManagerTest, TheSecondPlayerOfAStaffHasAllThatHeNeeds)
{
    for (int bar = 0; bar < 3; ++bar)
        Measure(1, bar).DeleteMusicWithUndo(Edit());
    WriteShortScore(Edit(), Bars(), 1,
                    "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 4:65 4:r 4:r | 1:72 | 2:74 2:76 & 2:r 2:60");
    // The score is brought into the state of a page with two voices: the number of the second
    // voice's triplet is hidden, and its rests in the first and third bar are deleted.
    for (const auto& spanner : Bars().GetStaff(1)->GetSpanners()) {
        if (spanner->tag == tags::Tuplet && spanner->GetVoice() == 1)
            spanner->HideWithUndo(Edit(), true);
    }
    for (const int bar : {0, 2}) {
        for (CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents()) {
            if (event->GetVoiceChunk(1) != nullptr && event->GetVoiceChunk(1)->tag == tags::Rest)
                event->GetVoiceChunk(1)->DeleteWithUndo(Edit());
        }
    }
    ShowScore();
    const Reply withoutFirstVoice = [](QWidget& window) {
        auto& list = Find<QTreeWidget>(window, "listWidget");
        list.setCurrentItem(list.topLevelItem(1));
        Find<QAbstractButton>(window, "checkBoxVoice1").click();
    };
    RunOnLine(SystemManager, 0,
              {Tick(0, false), Tick(2, false), Tick(3, false), withoutFirstVoice, Click("btnApplyToNew")});
    // The deleted rests are back, with the two quarters written as one half. In the second bar the
    // player had nothing, so he gets a whole rest instead of the note of the first voice.
    EXPECT_THAT(ListShortScore(Bars(), 0), testing::StartsWith("8t:60 8t:62 8t:64 4:65 2:r | 1:r | 2:r 2:60 | 1:r"));
    // In the part the second voice has become the first, hence the index 0. Neither a note, a rest
    // nor the triplet may still be hidden.
    for (const CMeasure* measure : Bars().GetStaff(0)->GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            EXPECT_FALSE(event->GetVoiceChunk(0)->IsHidden()) << measure->GetIndex();
    }
    EXPECT_FALSE(Bars().GetStaff(0)->GetSpanners().front()->IsHidden());
}

/// They stand between the staves of a choir, once for all.
TEST_F(SystemManagerTest, TheLowVoicesOfAChoirTakeTheWordsAlong)
{
    constexpr uint8_t ChoirAahs = 52;
    for (int staff = 0; staff < 2; ++staff) {
        // The sound of a choir and a common bracket, which starts at the first staff and ends at
        // the second, mark the two staves as one choir. The words are written under the upper
        // staff alone.
        Bars().GetStaff(staff)->SetVoiceInstrumentWithUndo(Edit(), 0, ChoirAahs);
        Bars().GetStaff(staff)->SetBracketing(bracketing::Bracket.member |
                                              (staff == 0 ? bracketing::Bracket.starts : bracketing::Bracket.ends));
    }
    for (const CMeasure* measure : Bars().GetStaff(0)->GetMeasures())
        measure->CollectVerticalEvents().front()->SetLyricTextWithUndo(Edit(), 0, "la", LyricSyllable::EndOfWord);
    ShowScore();
    RunOnLine(SystemManager, 0, {Tick(0, false), Tick(2, false), Tick(3, false), Click("btnApplyToNew")});
    ASSERT_EQ(Bars().GetStaffCount(), 1);
    for (const CMeasure* measure : Bars().GetStaff(0)->GetMeasures())
        EXPECT_EQ(measure->CollectVerticalEvents().front()->GetLyric(0).text, "la") << measure->GetIndex();
}

TEST_F(SystemManagerTest, EachPlayersPartIsSavedUnderANameOfItsOwn)
{
    Score().title = "Quartet";
    const CString path = ActiveDocument()->GetPathName();
    std::set<QString> names;
    for (int staff = 0; staff < 4; ++staff) {
        // Two staves are both called "Violin", so the name of the staff does not suffice to tell
        // their files apart: four different names are wanted at the end.
        Bars().GetStaff(staff)->SetName(staff < 2 ? "Violin" : staff == 2 ? "Viola" : "Cello");
        ShowScore();
    }
    for (int staff = 0; staff < 4; ++staff) {
        std::deque<Reply> userDoes;
        // All rows are set, not just those that go, so the outcome does not depend on how the
        // dialog opens.
        for (int other = 0; other < 4; ++other)
            userDoes.push_back(Tick(other, other == staff));
        userDoes.push_back(Click("btnApplyToNew"));
        RunOnLine(SystemManager, 0, std::move(userDoes));
        const QString name = ActiveDocument()->DefaultSaveName().ToQString();
        EXPECT_TRUE(name.contains(Bars().GetStaff(0)->GetName().ToQString())) << name.toStdString();
        names.insert(name);
        // The new part is now the active document, so the full score has to be opened again before
        // the next staff has its turn.
        Open(path);
    }
    EXPECT_EQ(names.size(), 4u);
}

TEST_F(SystemManagerTest, PartsAreNamedAfterTheirPlayers)
{
    const CString path = ActiveDocument()->GetPathName();
    for (int hand = 0; hand < 2; ++hand) {
        // Two staves of the same name within one brace are one player, whose name must appear once
        // in the title and not as "Piano, Piano".
        Bars().GetStaff(hand)->SetName("Piano");
        Bars().GetStaff(hand)->SetBracketing(bracketing::Brace.member |
                                             (hand == 0 ? bracketing::Brace.starts : bracketing::Brace.ends));
    }
    ShowScore();
    RunOnLine(SystemManager, 0, {Tick(2, false), Tick(3, false), Click("btnApplyToNew")});
    ASSERT_EQ(Bars().GetStaffCount(), 2);
    EXPECT_STREQ(ActiveDocument()->GetTitle(), "edited - Piano");

    Open(path);
    Bars().GetStaff(2)->SetName("Violin");
    ShowScore();
    RunOnLine(SystemManager, 0, {Tick(3, false), Click("btnApplyToNew")});
    ASSERT_EQ(Bars().GetStaffCount(), 3);
    EXPECT_STREQ(ActiveDocument()->GetTitle(), "edited - Piano, Violin");
}

TEST_F(SystemManagerTest, NamesBringTheirSoundsAndLeaveOtherStavesAlone)
{
    Score().instrumentTable.InitBuiltIn();
    Bars().GetStaff(3)->ConvertToPercussionWithUndo(Edit());
    ShowScore();
    // The first name is found whatever its case and takes the spelling of the table, "Flute", with
    // its sound. The third reply goes to the column of sounds, so that staff gets a tuba without
    // being renamed.
    RunOnLine(SystemManager, 0,
              {TypeInCell(0, 0, "flute"), TypeInCell(1, 0, "A name of twenty letters"), TypeInCell(2, 2, "Tuba"), Ok});
    EXPECT_STREQ(Bars().GetStaff(0)->GetName(), "Flute");
    EXPECT_EQ(Bars().GetStaff(0)->GetVoiceProgram(0), 73);
    // The name is unknown, so a short one is made from it: the first 14 characters, "A name of
    // twen", and a full stop.
    EXPECT_EQ(Bars().GetStaff(1)->GetShortName(), "A name of twen.");
    EXPECT_EQ(Bars().GetStaff(2)->GetVoiceProgram(0), 58);
    EXPECT_EQ(Bars().GetStaff(2)->GetVoiceProgram(1), 58) << "which only another line may show";
    EXPECT_TRUE(Bars().GetStaff(3)->IsPercussion());

    // The staff is already called "Flute" but sounds differently. A change of case alone is kept
    // as typed and must not bring back the sound of the table.
    Bars().GetStaff(0)->SetVoiceInstrumentWithUndo(Edit(), 0, 40);
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "FLUTE"), Ok});
    EXPECT_STREQ(Bars().GetStaff(0)->GetName(), "FLUTE");
    EXPECT_EQ(Bars().GetStaff(0)->GetVoiceProgram(0), 40);
}

TEST_F(SystemManagerTest, ANameIsPrintedAlsoWhereThePageHadNone)
{
    const auto shown = [&] { return ActiveDocument()->GetPageInt(setting::PartNames); };
    ActiveDocument()->SetPageInt(setting::PartNames, setting::NoPartNames);
    // Closing the dialog with no new name must leave the setting as it is. A typed name turns the
    // printing of names on, and one undo takes that back together with the name.
    RunOnLine(SystemManager, 0, {Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(shown(), setting::NoPartNames);
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Bassoon"), Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(shown(), setting::NamesOnly);
    History().Undo();
    EXPECT_EQ(shown(), setting::NoPartNames);
}

TEST_F(SystemManagerTest, OnlyTheNameOfAnotherInstrumentChangesTheKindOfStaff)
{
    Score().instrumentTable.InitBuiltIn();
    enum Kind
    {
        Ordinary,
        Percussion,
        Tablature
    };
    // The kind of staff changes when the name belongs to an instrument of another kind: "Viola"
    // ends percussion and "Flute" ends tablature. A name without an instrument, such as "Lead" or
    // "Melody", leaves the kind alone, and so does one that fits, such as "Triangle" on a
    // percussion staff.
    const struct
    {
        Kind before;
        const char* name;
        Kind wanted;
    } cases[] = {
        {Percussion, "Drums", Percussion}, {Percussion, "Snare drum", Percussion}, {Percussion, "Triangle", Percussion},
        {Percussion, "Viola", Ordinary},   {Tablature, "Lead", Tablature},         {Tablature, "Guitar 2", Tablature},
        {Tablature, "Flute", Ordinary},    {Ordinary, "Drum", Percussion},         {Ordinary, "Melody", Ordinary}};
    for (const auto& [before, name, wanted] : cases) {
        const size_t steps = History().UndoCount();
        {
            const EditLevel step(Edit(), undo::Properties);
            if (before == Percussion)
                Bars().GetStaff(1)->ConvertToPercussionWithUndo(Edit());
            if (before == Tablature)
                Bars().GetStaff(1)->ConvertToTablatureWithUndo(Edit(), 6, {64, 59, 55, 50, 45, 40}, true);
        }
        ShowScore();
        RunOnLine(SystemManager, 0, {TypeInCell(1, 0, name), Ok});
        const CStaff& staff = *Bars().GetStaff(1);
        EXPECT_EQ(staff.IsPercussion() ? Percussion : staff.IsTablature() ? Tablature : Ordinary, wanted) << name;
        EXPECT_STREQ(Bars().GetStaff(1)->GetName(), name);
        // Both the conversion and the renaming are undone, so that the next case starts from an
        // ordinary staff again.
        while (History().UndoCount() > steps && History().Undo()) {
        }
    }
}

TEST_F(SystemManagerTest, DrumsAreNotCalledByTheSoundOfTheirVoice)
{
    Bars().GetStaff(1)->ConvertToPercussionWithUndo(Edit());
    ShowScore();
    // The reply only reads the column of sounds and closes the window. The ordinary staff beside
    // it shows that the column does name the sound elsewhere.
    RunOnLine(SystemManager, 0, {[](QWidget& window) {
                  const auto& list = Find<QTreeWidget>(window, "listWidget");
                  EXPECT_EQ(list.topLevelItem(1)->text(2), QLatin1String("Percussion"));
                  EXPECT_EQ(list.topLevelItem(0)->text(2), QLatin1String("Grand Piano"));
                  window.close();
              }});
}

TEST_F(SystemManagerTest, ANameMayBeTheBeginningOfAnother)
{
    Score().instrumentTable.InitBuiltIn(); // with "Violin I" and "Alto Sax (Eb)"
    // Neither name may be completed to the longer entry that begins with it. "Alto" must also not
    // get the sound of the saxophone but that of a voice.
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Violin"), TypeInCell(1, 0, "Alto"), Ok});
    EXPECT_STREQ(Bars().GetStaff(0)->GetName(), "Violin");
    EXPECT_EQ(Bars().GetStaff(0)->GetShortName(), "Violin");
    constexpr int Choir = 52;
    EXPECT_STREQ(Bars().GetStaff(1)->GetName(), "Alto");
    EXPECT_EQ(Bars().GetStaff(1)->GetVoiceProgram(0), Choir);
}

TEST_F(SystemManagerTest, ExplainsOnlyWhatTheUserCanDo)
{
    const auto explain = [&](CommandId command) {
        std::string explanation;
        const Reply read = [&](QWidget& box) {
            explanation = Find<QLabel>(box, "messageLabel").text().toStdString();
            box.close();
        };
        // The setting is turned on before each call, whatever the last showing of the box has done
        // to it. The first reply reads and closes the box, the second cancels the dialog behind
        // it.
        app->SetPageBool(app_setting::ExplainSuperSystem, true);
        RunOnLine(command, 0, {read, Press(QDialogButtonBox::Cancel)});
        return explanation;
    };
    app->SetPageBool(app_setting::ExplainSuperSystem, true);
    RunOnLine(SystemManager, 0, {Press(QDialogButtonBox::Cancel)}); // four staves: no room for another
    // Index 0 twice, since the next staff moves up after the first deletion. With two staves left
    // there is room to add some, so now the explanation has something to offer.
    for (int staff = 0; staff < 2; ++staff)
        Bars().GetStaff(0)->DeleteWithUndo(Edit());
    ShowScore();
    EXPECT_THAT(explain(SystemManager),
                testing::AllOf(testing::HasSubstr("Add Part"), testing::HasSubstr("Insert Above")));
    EXPECT_THAT(explain(InsertStaff), testing::Not(testing::HasSubstr("Add Part")));
}

TEST_F(SystemManagerTest, ARenamedStaffTransposesAsItsNewInstrumentDoes)
{
    Score().instrumentTable.InitBuiltIn();
    const auto transposition = [&](int staff) { return Bars().GetStaff(staff)->GetVoiceInstrument(0).GetTranspose(); };
    // Both staves get the same odd value, so that it can be seen that renaming one resets it to 0
    // and leaves the 5 of the other.
    for (const int staff : {0, 1})
        Bars().GetStaff(staff)->GetVoiceInstrument(0).SetTranspose(5);
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Flute"), Ok});
    EXPECT_EQ(std::pair(transposition(0), transposition(1)), std::pair(0, 5));
    History().Undo();
    EXPECT_EQ(transposition(0), 5);

    Bars().GetStaff(0)->SetName("Clarinet in A");
    Bars().GetStaff(0)->GetVoiceInstrument(0).SetTranspose(-3);
    ShowScore();
    // The names are given one after another without undo. "Solo Clarinet" is the same instrument
    // with no pitch of its own and "My own part" is unknown, so both keep -3; "Clarinet in Eb"
    // names another pitch and gets 3.
    for (const auto& [name, semitones] : {std::pair("Solo Clarinet", -3), {"My own part", -3}, {"Clarinet in Eb", 3}}) {
        RunOnLine(SystemManager, 0, {TypeInCell(0, 0, name), Ok});
        EXPECT_EQ(transposition(0), semitones) << name;
    }

    Bars().GetStaff(0)->SetName("Trumpet 1"); // which sounds as it is written
    Bars().GetStaff(0)->GetVoiceInstrument(0).SetTranspose(0);
    ShowScore();
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Trumpet (Bb)"), Ok});
    EXPECT_EQ(transposition(0), -2);
}

TEST_F(SystemManagerTest, ATrumpetWithoutAPitchIsInThatOfTheOthersOrInTheOneThatWasChosenForIt)
{
    Score().instrumentTable.InitBuiltIn();
    const auto transposition = [&](int staff) { return Bars().GetStaff(staff)->GetVoiceInstrument(0).GetTranspose(); };
    for (const int staff : {0, 1})
        Bars().GetStaff(staff)->SetName("Soprano");
    ShowScore();
    // Both names are typed before Ok. The second has no pitch, so the 0 that came with "Trumpet C"
    // stays.
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Trumpet C"), TypeInCell(0, 0, "Trumpet 1"), Ok});
    EXPECT_EQ(transposition(0), 0);
    // "Trumpet 2" names no pitch either and follows the trumpet that is already there, with 0. A
    // clarinet has no other of its kind to follow and gets -2.
    RunOnLine(SystemManager, 0, {TypeInCell(1, 0, "Trumpet 2"), Ok});
    EXPECT_EQ(transposition(1), 0);
    RunOnLine(SystemManager, 0, {TypeInCell(1, 0, "Clarinet"), Ok});
    EXPECT_EQ(transposition(1), -2);
}

TEST_F(SystemManagerTest, AnInstrumentKeepsTheTranspositionWithWhichItWasChosenWhateverItsStaffIsCalled)
{
    Score().instrumentTable.InitBuiltIn();
    const auto transposition = [&](int staff) { return Bars().GetStaff(staff)->GetVoiceInstrument(0).GetTranspose(); };
    for (const auto& [staff, name] : {std::pair(0, "Horn 1 in F"), {1, "Horn 2 in A"}}) {
        Bars().GetStaff(staff)->SetName("Soprano");
        RunOnLine(SystemManager, 0, {TypeInCell(staff, 0, name), Ok});
    }
    ASSERT_EQ(std::pair(transposition(0), transposition(1)), std::pair(-7, -3));
    // The pitch is chosen with the first name and must outlast the second, which has none. "Horn
    // (G)" gives -5, and "Horn 1" may change that neither to -7, its value at the start, nor to
    // the -3 of the other horn.
    for (const auto& [name, semitones] : {std::pair("Horn (G)", -5), {"Horn (F)", -7}}) {
        RunOnLine(SystemManager, 0, {TypeInCell(0, 0, name), TypeInCell(0, 0, "Horn 1"), Ok});
        EXPECT_EQ(transposition(0), semitones) << name;
        EXPECT_EQ(Bars().GetStaff(0)->GetName(), "Horn 1");
    }
}

TEST_F(SystemManagerTest, ThePartOfASinglePlayerIsRenamedWithHisStaff)
{
    Score().instrumentTable.InitBuiltIn();
    while (Bars().GetNormalStaffCount() > 1)
        Bars().GetNormalStaff(1)->DeleteWithUndo(Edit());
    Bars().GetStaff(0)->SetName("Flute");
    CPart& part = *Score().GetParts().front();
    // A part that has the name of its staff is renamed with it, "Flute" becoming "Clarinet (Bb)".
    // One with a name of its own, "Solo", keeps it.
    for (const auto& [former, now] : {std::pair("Flute", "Clarinet (Bb)"), {"Solo", "Solo"}}) {
        part.name = former;
        ShowScore();
        RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Clarinet (Bb)"), Ok});
        EXPECT_EQ(part.name, now);
        Bars().GetStaff(0)->SetName("Flute");
    }
}

TEST_F(SystemManagerTest, AStaffGetsTheInstrumentThatHasItsNameSinceWhenTheNameIsGivenAgain)
{
    constexpr int ViolaSound = 41, SteelGuitar = 25;
    CStaff& staff = *Bars().GetStaff(0);
    for (const auto& [way, giveAgain] :
         {std::pair("typed", TypeInCell(0, 0, "Liuto")), {"chosen", ChooseName(0, "Liuto")}}) {
        // The table is reset in each round, so that "Liuto" is unknown again. Typed after "Viola",
        // it then keeps the viola's sound.
        Score().instrumentTable.InitBuiltIn();
        RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Viola"), TypeInCell(0, 0, "Liuto"), Ok});
        ASSERT_EQ(staff.GetVoiceProgram(0), ViolaSound);
        InstrumentEntry& entry = Score().instrumentTable.entries.emplace_back();
        entry.name = "Liuto";
        entry.program = SteelGuitar;
        entry.transposition = -12;

        // An empty text presses no key, so the name is not given again and the new entry has no
        // effect yet. Typing or choosing the same name once more does fetch its sound and its -12.
        RunOnLine(SystemManager, 0, {TypeInCell(0, 0, ""), Ok});
        EXPECT_EQ(staff.GetVoiceProgram(0), ViolaSound) << "nothing was typed";
        RunOnLine(SystemManager, 0, {giveAgain, Ok});
        EXPECT_EQ(staff.GetVoiceProgram(0), SteelGuitar) << way;
        EXPECT_EQ(staff.GetVoiceInstrument(0).GetTranspose(), -12) << way;
    }
}

TEST_F(SystemManagerTest, TwoStavesOfANameThatIsNewAmongTheInstrumentsBothGetItsOctave)
{
    Score().instrumentTable.InitBuiltIn();
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Viola"), TypeInCell(0, 0, "Liuto"), TypeInCell(1, 0, "Liuto"), Ok});
    InstrumentEntry& entry = Score().instrumentTable.entries.emplace_back();
    entry.name = "Liuto";
    entry.program = 25;
    entry.transposition = -12;
    // The staves are renamed in two runs. In the second, another staff of that name already has
    // the octave, and this one must get it all the same.
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Liuto"), Ok});
    RunOnLine(SystemManager, 0, {TypeInCell(1, 0, "Liuto"), Ok});
    for (const int staff : {0, 1})
        EXPECT_EQ(Bars().GetStaff(staff)->GetVoiceInstrument(0).GetTranspose(), -12) << staff;
}

TEST_F(SystemManagerTest, PendingChangesDoNotTakeBackWhatWasDoneToTheInstruments)
{
    Score().instrumentTable.InitBuiltIn();
    CStaff& staff = *Bars().GetStaff(1);
    // The staff has no name of its own and refers to entry 1 of the table, so a change of that
    // entry should show on it.
    staff.SetNamesWithUndo(Edit(), "", "");
    staff.SetTemplateWithUndo(Edit(), 1);
    const Reply renameInstrument = [](QWidget& window) {
        InstrumentEntry& entry = static_cast<CInstrumentTemplatesDialog*>(CWnd::FromWidget(&window))->table.entries[1];
        entry.name = "Serpent";
        entry.program = 58;
        Press(QDialogButtonBox::Ok)(window);
    };
    // "Lead" is still pending when the second dialog changes the table. The final Ok must write
    // that name without putting the former name or sound back on the staff that was not touched.
    RunOnLine(SystemManager, 0, {TypeInCell(0, 0, "Lead"), Click("btnInstrumentTemplates"), renameInstrument, Ok});
    EXPECT_STREQ(Bars().GetStaff(0)->GetName(), "Lead");
    EXPECT_STREQ(staff.GetName(), "Serpent");
    EXPECT_EQ(staff.GetVoiceProgram(0), 58);
}

TEST_F(SystemManagerTest, StavesAreRemovedAndInserted)
{
    Score().instrumentTable.InitBuiltIn();
    const auto select = [](int row) -> Reply {
        return [=](QWidget& window) {
            auto& list = Find<QTreeWidget>(window, "listWidget");
            list.setCurrentItem(list.topLevelItem(row));
        };
    };
    const Reply findNoRoom = [](QWidget& window) {
        const auto& button = Find<QPushButton>(window, "btnAddPart");
        EXPECT_TRUE(!button.isEnabled() && !button.toolTip().isEmpty());
    };
    constexpr int Super = 1;
    // Row 1 is removed twice, because the third staff moves up into it. Staves 0 and 3 remain, and
    // the new one between them has no notes: "0o3".
    RunOnLine(SystemManager, 0,
              {findNoRoom, Pick("comboBoxControllingSystem", Super), select(1), Click("btnRemove"), select(1),
               Click("btnRemove"), select(0), Click("btnInsertBelow"), Ok});
    EXPECT_EQ(Describe(), "0o3 0o3 0o3 ");
    EXPECT_STREQ(Bars().GetStaff(1)->GetName(), "Piano") << "and not that of a right hand";

    // Read before the insertion: the staff stands in row 1 afterwards and must still have the same
    // brackets.
    const int32_t bracketing = Bars().GetStaff(0)->GetBracketing();
    RunOnLine(SystemManager, 0,
              {Pick("comboBoxControllingSystem", Super), select(2), Click("btnRemove"), select(0),
               Click("btnInsertAbove"), Ok});
    ASSERT_NE(Measure(0, 0).GetStartClef(), nullptr) << "it begins like the staff under it";
    EXPECT_EQ(Measure(0, 0).GetStartClef()->GetKind(), Measure(1, 0).GetStartClef()->GetKind());
    EXPECT_EQ(Bars().GetStaff(1)->GetBracketing(), bracketing) << "but stands outside its group";
}

TEST_F(SystemManagerTest, TheMusicOfALineIsLinkedToOtherStavesOrMerged)
{
    for (const int staff : {1, 3})
        Bars().GetPart().CollectLines().at(1)->ClearStaffWithUndo(Edit(), staff, true);
    ShowScore();
    // The line has music for two staves. With row 1 ticked there are three rows, one too many, so
    // Ok is refused with a message. Once row 2 is unticked, rows 0 and 1 take the music of staves
    // 0 and 2, which reads "02--".
    Check(PartLinking, {Tick(1, true), Ok, Press(QDialogButtonBox::Ok), Tick(2, false), Ok}, "0123 02-- 0-2- ");
    EXPECT_THAT(messages.value(0).toStdString(), testing::HasSubstr("uncheck 1 "));
    Check(PartLinking, {Tick(0, false), Tick(3, true), Pick("comboBoxApply", 1), Ok}, "0123 --02 --02 ");

    // Going on to the next line keeps the links made here: the result is the same as with Ok, and
    // it is still a single step.
    Check(PartLinking,
          {Tick(1, true), Tick(2, false), Click("btnNextSystem"),
           [](QWidget& box) { static_cast<CDialog*>(CWnd::FromWidget(&box))->OnOK(); }, Ok},
          "0123 02-- 0-2- ");
    // This run stays in force for the merge below. There the two shown staves of this line and the
    // two of the next are put under each other, "02" and "02", and the score has one line less.
    RunOnLine(PartLinking, 1, {Tick(1, true), Tick(2, false), Ok});
    Check(PartLinking, {Click("checkBoxMerge"), Click("btnNextSystem"), Press(QDialogButtonBox::Cancel)}, "0123 0202 ");
}

TEST_F(SystemManagerTest, TabPassesTheButtonsThatLeadToOtherLinesBeforeOk)
{
    const Reply tabToOk = [](QWidget& window) {
        // Focus moves reliably only in an active window, so the keys have to wait for that.
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        const QWidget* ok = window.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        window.findChild<QTreeWidget*>()->setFocus();
        QStringList visited;
        // The limit of 50 ends the loop if Ok is never reached. The names on the way are kept and
        // printed if one of the two buttons is missing among them.
        while (window.focusWidget() != ok && visited.size() < 50) {
            QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
            visited += window.focusWidget()->objectName();
        }
        EXPECT_TRUE(visited.contains(QLatin1String("btnPrevSystem"))) << visited.join(u' ').toStdString();
        EXPECT_TRUE(visited.contains(QLatin1String("btnNextSystem"))) << visited.join(u' ').toStdString();
    };
    for (const CommandId command : {SystemManager, PartLinking})
        RunOnLine(command, 1, {tabToOk, Press(QDialogButtonBox::Cancel)});
}

} // namespace

} // namespace vx
