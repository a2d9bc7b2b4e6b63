/*
 * Checks the commands of a score's window: when they are enabled or ticked, what they change in
 * the stored score and the picture, and whether Undo takes all of it back. The fixture sorts
 * command ids into lists by when they should be enabled, and the first two tests walk through
 * these lists. The others run single commands, answer the dialogs through functions queued in
 * replies beforehand, and compare layout, settings or the bytes from Stored. Where the history is
 * examined, it is emptied after the score is set up, so that just the command under test can be
 * undone.
 */
#include "Framework/WinApi/Windows.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/StaffSign.h"
#include "UI/EditorTest.h"
#include "UI/Palettes/PaletteCommands.h"

#include <QComboBox>
#include <QMenu>
#include <QSpinBox>

namespace vx {

namespace {

// Flattens runs of ids, both ends included. Each number inside a run is taken as a command, so a
// run must not span a gap: ExpectEnabled fails on an id that has no action.
std::vector<CommandId> Listed(std::initializer_list<CommandIds> runs)
{
    std::vector<CommandId> all;
    for (const CommandIds& run : runs) {
        for (int command = run.first; command <= run.last; ++command)
            all.push_back(CommandId(command));
    }
    return all;
}

/// All commands of a score's window.
class ViewCommands : public EditorTest
{
protected:
    ViewCommands()
    {
        using namespace commands;
        // clang-format off
        viewing = Listed({
            Print, PrintDirect, MainView, PageSetup, Save, SaveAs, SaveAsPdf, SaveAsMp3, SaveAsMusicXml, GoTo,
            {PartNamesAndAbbreviations, PartAbbreviationsFirstSystem}, {ScanViewImage, ScanViewScore},
            {ScanViewZoomNormal, ScanViewWindow}, ViewFacing, ViewHorizontal, ViewVertical, ShowActiveStaff,
            ShowMargins, ShowErrorMeasures, ShowLyrics, HideLyrics, MeasureNumbers, ChordNameAndFrets, ChordNameOnly,
            NoChordSymbols, PlayAsWritten, HiddenSymbols, AutoBeaming, AutoSpacing, InsertTool, KeyInsertTool, KeyDot,
            KeyMultipleTie, KeyNextBeam, KeyCluster, DeleteTool, KeyDeleteTool, NudgeTool, SelectTool, PropertiesTool,
            ChoosePropertiesTool, HandTool, ZoomTool, {ControllersInvisible, ControllersAsLines},
            ShowVelocityControllers, ShowTempoControllers, {VoicesBlack, ColorByPart}, VoiceVisibility,
            ScoreTestCommand, AutomaticDrumTrack});
        changing = Listed({
            PrintPreview, PrintPreviewFromMenu, ViewLong, SymbolSelection, LastUsedSymbols,
            {SymbolsAccidentals, SymbolsTuplets}, ProgramChange, Undo, UndoList, SelectAll, Copy, Cut, Paste,
            PasteReplace, Delete, BeamNotes, FlipStem, SplitVoices, VerticalAlignment, SwapStems,
            ChangeHalfBeamDirection, DeleteArticulations, RestoreDefaultVoices, ApplyAutoBeaming, ApplyAutoSpacing,
            AlignChordSymbols, InsertSystemAbove, InsertSystemBelow, RemoveSystem, InsertStaff, RemoveStaff,
            InsertPartBefore, InsertPartAfter, InsertOssiaAbove, InsertOssiaBelow, AddEmptyPages, SystemManager,
            StaffSpacing, StaffProperties, Tablature, PartLinking, Bracketing, ScoreHeader, TextStyles, ChordLibrary,
            UnifySignatures, FormatScore, Transpose, AssociateImageFiles, DocumentPreferences, ScoreProperties,
            ResetVelocity, ResetTempo, {NormalizeVelocity20, NormalizeVelocity80},
            {NormalizeTempo20, NormalizeTempo80}, {Voice1, Voice5}});
        idle = Listed({
            NextPage, PreviousPage, RemovePart, RemoveOssia, ImageInformation, PercussionMap, Redo, RedoList});
        // clang-format on
        palette = Listed({{symbols::All.first, symbols::All.last}});
    }

    // Brings the states up to date before reading them, or the check could see those from before
    // the last command. A missing action ends this helper but not the test that called it.
    static void ExpectEnabled(const std::vector<CommandId>& list, bool enabled)
    {
        GetAcceleratorManager().UpdateCommandStates();
        for (const CommandId command : list) {
            const QAction* action = GetAcceleratorManager().FindAction(int(command));
            ASSERT_NE(action, nullptr) << command;
            EXPECT_EQ(action->isEnabled(), enabled) << command;
        }
    }

    std::vector<CommandId> viewing;  ///< They also work in the print preview.
    std::vector<CommandId> changing; ///< They do not.
    std::vector<CommandId> idle;     ///< They have nothing to work on in this score.
    std::vector<CommandId> palette;
};

} // namespace

TEST_F(ViewCommands, AreGreyWithoutAScoreAndChangeNothingInThePreview)
{
    MoveMouse(PointOf({0, 0, 0}));
    Run(commands::ColorByVoice);
    // This tool is expected to be enabled once ColorByVoice has run, so it joins the list here and
    // not in the constructor.
    viewing.push_back(commands::VoiceColorTool);
    ExpectEnabled(viewing, true);
    ExpectEnabled(changing, true);
    ExpectEnabled(idle, false);
    // Symbols may differ in whether they suit the score, so each is held against the palette's own
    // answer. In the preview and after closing, all of them have to be off.
    for (const CommandId symbol : palette)
        ExpectEnabled({symbol}, Palette().IsEnabled(symbol));

    Run(commands::PrintPreview);
    ExpectEnabled(viewing, true);
    for (const auto& list : {changing, idle, palette})
        ExpectEnabled(list, false);
    // SelectTool stays enabled in the preview, but a press with it must not begin to drag
    // anything.
    Run(commands::SelectTool);
    PressMouse(PointOf({0, 0, 0}));
    EXPECT_FALSE(Context().IsDragging());

    // Without the flag there are no changes that Close could ask about; no reply is queued for
    // such a question.
    ActiveDocument()->SetModified(false);
    Run(commands::Close);
    // With the document gone even the viewing commands are off, and a tick left from it would be
    // wrong too.
    for (const auto& list : {viewing, changing, idle, palette}) {
        ExpectEnabled(list, false);
        for (const CommandId command : list)
            EXPECT_FALSE(GetAcceleratorManager().FindAction(int(command))->isChecked()) << command;
    }
}

TEST_F(ViewCommands, EachThatChangesTheScoreIsCancelledOrUndoneWithoutATrace)
{
    for (const double beat : {0.0, 1.0, 2.0})
        AddNote({0, 0, beat, int(beat)});
    ShowScore();
    // The steps that added the notes must go, or CanUndo would still be true after a command's own
    // step is undone.
    History().Forget();
    const std::vector<uint8_t> before = Stored();
    // A timer goes on firing inside a menu's own event loop, so a menu that a command pops up is
    // closed and Run can return.
    QTimer closesMenus;
    QObject::connect(&closesMenus, &QTimer::timeout, [] {
        if (QWidget* menu = QApplication::activePopupWidget())
            menu->close();
    });
    closesMenus.start(1);

    for (const CommandId command : changing) {
        // Selection and pointer are set anew for each command, because the one before may have
        // changed both.
        Run(commands::SelectAll);
        MoveMouse(PointOf({0, 0, 3}));
        // Assigning, rather than appending, drops the replies that the previous command left
        // unused. Up to three windows in a row are answered this way.
        replies.assign(3, [](QWidget& dialog) {
            if (!dialog.close()) // a hint has only its OK button
                QTest::keyClick(&dialog, Qt::Key_Return);
        });
        Run(command);
        // PrintPreview is in the list as well, and Undo is disabled in the preview, so the main
        // view has to come back first.
        Run(commands::MainView);
        ASSERT_FALSE(Edit().IsStepOpen()) << command;
        Run(commands::Undo);
        // One Undo must empty the history: a command that made two steps would leave one here. A
        // cancelled command made none, and then Undo has nothing to do.
        ASSERT_FALSE(History().CanUndo()) << command;
        ASSERT_TRUE(Stored() == before) << command;
    }
}

TEST_F(ViewCommands, ChordDiagramsHaveRoomWhileTheyAreShown)
{
    Run(commands::ChordNameOnly);
    const auto& symbol = CGuitarChordChunk::Insert(Edit(), Measure(0, 0), PositionOf({0, 0, 1}), {}, 0);
    CTextChunk& words = *CTextChunk::Insert(Edit(), Measure(0, 0), PositionOf({0, 0, 1}));
    words.SetTextData(TextData("Words and music", 0));
    // Places the words a little below the chord symbol, clear of its name but within reach of a
    // diagram.
    words.SetPitchWithUndo(Edit(), symbol.GetPitch() + HeightAt(10) - HeightAt(0));
    ShowScore();
    History().Forget();
    const std::vector<uint8_t> before = Stored();
    // Looks the item up at every call, since each change of the layout may move it.
    const auto itemOf = [&](const CMeasureChunk& chunk) { return *chunk.FindHandleItem(&LineOf(0, 0)); };
    // This must hold at the start, or a later overlap would say nothing about the diagrams.
    ASSERT_GT(itemOf(words).top, itemOf(symbol).bottom);

    Run(commands::ChordNameAndFrets);
    EXPECT_GT(itemOf(words).top, itemOf(symbol).bottom) << "the diagram lies on the words";
    const std::vector<uint8_t> withRoom = Stored();

    // The display option and the moved layout form one step: Undo has to bring back the tick of
    // the old option together with the old bytes, and Redo both of the new.
    Run(commands::Undo);
    EXPECT_TRUE(ActionOf(commands::ChordNameOnly).isChecked());
    EXPECT_TRUE(Stored() == before);
    Run(commands::Redo);
    EXPECT_TRUE(ActionOf(commands::ChordNameAndFrets).isChecked());
    EXPECT_TRUE(Stored() == withRoom);
    // Going back by command instead of Undo must give up the room as well, down to the same bytes.
    Run(commands::ChordNameOnly);
    EXPECT_TRUE(ActionOf(commands::ChordNameOnly).isChecked());
    EXPECT_TRUE(Stored() == before) << "names need no such room";

    // The same change made in the preferences takes another way than the menu command, and has to
    // make room too. The box is found by its control id.
    replies = {[](QWidget& window) {
        for (QComboBox* box : window.findChildren<QComboBox*>()) {
            if (const auto control = ReadControlId(box); control && uint32_t(control->id) == setting::ChordAppearance)
                box->setCurrentIndex(setting::ChordNameAndFretboard);
        }
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::DocumentPreferences);
    EXPECT_TRUE(ActionOf(commands::ChordNameAndFrets).isChecked());
    EXPECT_GT(itemOf(words).top, itemOf(symbol).bottom) << "the diagrams of the preferences have no room";

    replies = {[](QWidget& window) {
        for (QSpinBox* box : window.findChildren<QSpinBox*>()) {
            if (const auto control = ReadControlId(box); control && uint32_t(control->id) == setting::ChordScale)
                box->setValue(250);
        }
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::DocumentPreferences);
    ASSERT_EQ(ActiveDocument()->GetPageInt(setting::ChordScale), 250);
    EXPECT_GT(itemOf(words).top, itemOf(symbol).bottom) << "larger ones have no room";
    // A step that covered just the layout would leave the scale at 250 here.
    Run(commands::Undo);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::ChordScale), 100)
        << "they have lost their room, but not their size";
    Run(commands::Redo);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::ChordScale), 250);
}

TEST_F(ViewCommands, LargerChordNamesStandBesideEachOther)
{
    std::vector<CGuitarChordChunk*> symbols;
    for (const double beat : {0, 1, 2, 3}) {
        AddNote({0, 1, beat});
        CGuitarChunkData chord;
        chord.SetChordName(1, 5, "m", "7", "(sus4)");
        symbols.push_back(&CGuitarChordChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, beat}), chord, 0));
    }
    replies = {[](QWidget& window) {
        for (QSpinBox* box : window.findChildren<QSpinBox*>()) {
            if (const auto control = ReadControlId(box); control && uint32_t(control->id) == setting::ChordNameSize)
                box->setValue(200);
        }
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::DocumentPreferences);
    for (size_t i = 1; i < symbols.size(); ++i) {
        // Half of each neighbour's width is the least distance between two names centred on their
        // positions. The four chords are alike, so this comes to one full width.
        const int32_t width = (ChordSymbolSize(*symbols[i - 1]).width + ChordSymbolSize(*symbols[i]).width) / 2;
        EXPECT_GE(symbols[i]->GetLinearX() - symbols[i - 1]->GetLinearX(), width);
    }
}

TEST_F(ViewCommands, NoPdfIsMadeWhileTheScorePlays)
{
    // The note stands well into the score, so that playback still has something ahead while the
    // command is checked.
    AddNote({0, 5, 3});
    ShowScore();
    Run(commands::PlayPause);
    EXPECT_FALSE(ActionOf(commands::SaveAsPdf).isEnabled());
    Run(commands::Stop);
    EXPECT_TRUE(ActionOf(commands::SaveAsPdf).isEnabled());
}

TEST_F(ViewCommands, TheirLettersBelongToAMenuWhileItIsOpen)
{
    // Key events and shortcuts depend on the active window, so the test waits for it before it
    // opens the menu.
    app->GetFrame()->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(app->GetFrame()));
    bool chosen = false;
    QMenu menu(app->GetFrame());
    menu.addAction(QStringLiteral("&Open"), [&] { chosen = true; });
    menu.popup({50, 50});
    QTest::keyClick(&menu, Qt::Key_O);
    EXPECT_TRUE(chosen);
    EXPECT_FALSE(ActionOf(commands::SelectTool).isChecked());

    // Choosing the entry has closed the menu, so the same letter now reaches the tool. This also
    // shows that O is its key; otherwise the check before would pass without meaning anything.
    QTest::keyClick(View().GetWidget(), Qt::Key_O);
    EXPECT_TRUE(ActionOf(commands::SelectTool).isChecked());
}

TEST_F(ViewCommands, WordsThatAreShownAgainHaveRoom)
{
    // Long words on notes a fifth of a beat apart cannot fit at the spacing that the notes alone
    // need.
    for (int beat = 0; beat < 4; ++beat)
        AddNote({0, 0, beat * 0.2}).GetVerticalEvent()->SetLyricTextWithUndo(Edit(), 0, "straightforward", ' ');
    ShowScore();
    Run(commands::HideLyrics);
    Run(commands::SelectAll);
    Run(commands::ApplyAutoSpacing);
    // Setting the option directly shows the words without new spacing. That they are crowded
    // proves that the score needs the room which the command is to make.
    ActiveDocument()->SetPageInt(setting::Lyrics, setting::ShowLyrics);
    EXPECT_TRUE(HasCrowdedLyrics(Measure(0, 0), 0));
    // The option goes back first, so that the command itself has to turn the words on.
    ActiveDocument()->SetPageInt(setting::Lyrics, setting::HideLyrics);
    Run(commands::ShowLyrics);
    EXPECT_FALSE(HasCrowdedLyrics(Measure(0, 0), 0));
    Run(commands::Undo);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::Lyrics), setting::HideLyrics) << "One step takes back all of it.";
    Run(commands::Redo);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::Lyrics), setting::ShowLyrics);
    EXPECT_FALSE(HasCrowdedLyrics(Measure(0, 0), 0));
}

TEST_F(ViewCommands, EachOptionIsTickedWhileItHoldsAndShowsAtOnce)
{
    // A row with the same command twice is a switch, which turns its option off when run again.
    // The other rows have a separate command for that.
    struct Row
    {
        CommandId on;
        CommandId off;
    };
    const Row rows[] = {{commands::PartNumbers, commands::NoPartNames},
                        {commands::MeasureNumbers, commands::MeasureNumbers},
                        {commands::ShowErrorMeasures, commands::ShowErrorMeasures},
                        {commands::ShowLyrics, commands::HideLyrics},
                        {commands::ShowMargins, commands::ShowMargins},
                        {commands::ShowActiveStaff, commands::ShowActiveStaff},
                        {commands::ColorByVoice, commands::VoiceVisibility},
                        {commands::HiddenSymbols, commands::HiddenSymbols},
                        {commands::NudgeTool, commands::NudgeTool},
                        {commands::ShowVelocityControllers, commands::ControllersInvisible}};
    // No reply is queued for a notice about hidden symbols, so it is turned off.
    app->SetPageBool(app_setting::NotifyHiddenSymbols, false);
    // The score needs something for the options to act on: a lyric, a stem in another voice and a
    // hidden note. Without them the pictures with and without the option would be equal.
    CStemChunk& sung = AddNote({0, 0, 0});
    sung.GetVerticalEvent()->SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    sung.ChangeVoice(Edit(), 1);
    AddNote({0, 0, 1}).SetHidden(true);
    ShowScore();
    for (const Row& row : rows) {
        // A switch is run just when it is ticked, because running it while it is off would turn it
        // on.
        if (ActionOf(row.on).isChecked() || row.on != row.off)
            Run(row.off);
        const QImage without = Shown();
        EXPECT_FALSE(ActionOf(row.on).isChecked()) << row.on;
        Run(row.on);
        EXPECT_TRUE(ActionOf(row.on).isChecked()) << row.on;
        EXPECT_TRUE(Shown() != without) << row.on;
        // Turning the option off must restore the very same picture, which also gives the next row
        // a start without remains of this one.
        Run(row.off);
        EXPECT_TRUE(Shown() == without) << row.on;
    }
}

TEST_F(ViewCommands, TheVoiceToolPutsAStemIntoTheChosenVoice)
{
    AddNote({0, 0, 0});
    ShowScore();
    Palette().SetTool(editmode::ChangeVoice);
    Run(commands::Voice3);
    ClickAt(PointOf(Stem(0, 0, 0)));
    // Stems count voices from 0, so Voice3 is 2 and the stem began in voice 0.
    EXPECT_EQ(Stem(0, 0, 0).GetVoice(), 2);
    Run(commands::Undo);
    EXPECT_EQ(Stem(0, 0, 0).GetVoice(), 0);
}

TEST_F(ViewCommands, AShortcutWithShiftWorksOnTheToolThatWasHeldBefore)
{
    // The command is run twice and has to lead to Zoom and then back to Insert. It must therefore
    // look at the tool held before Shift, not at the temporary one that Shift brings, and its
    // choice must outlast the release of the key.
    for (const uint32_t tool : {editmode::Zoom, editmode::Insert}) {
        QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier);
        Run(commands::ZoomTool);
        QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
        EXPECT_EQ(Palette().GetModeWord() & editmode::Tools, tool);
    }
    // It may open a window that takes the focus, and hears that the key is released.
    QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier);
    EXPECT_TRUE(Palette().HasMode(editmode::Temporary));
    // The view loses the focus and gets no key release, yet must leave the temporary mode and
    // return to Insert.
    QFocusEvent leaving(QEvent::FocusOut);
    QApplication::sendEvent(View().GetWidget(), &leaving);
    EXPECT_EQ(Palette().GetModeWord() & editmode::Tools, editmode::Insert);
}

} // namespace vx
