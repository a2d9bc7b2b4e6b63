#include "UI/EditorTest.h"

namespace vx {

namespace {

using ViewCommands = EditorTest;

/// For looking at the score: they also work in the print preview.
constexpr CommandId ViewingCommands[] = {commands::HandTool,    commands::ZoomTool,    commands::ViewFacing,
                                         commands::ColorByPart, commands::ShowMargins, commands::MeasureNumbers};
constexpr CommandId ChangingCommands[] = {commands::PaletteNoteBreve,
                                          commands::PaletteRehearsalMark,
                                          commands::ProgramChange,
                                          commands::SymbolSelection,
                                          commands::LastUsedSymbols,
                                          commands::SymbolsTuplets,
                                          commands::ResetTempo,
                                          commands::SelectAll,
                                          commands::Undo,
                                          commands::ViewLong};

} // namespace

TEST_F(ViewCommands, AreGreyWithoutAScoreAndChangeNothingInThePreview)
{
    const auto expectEnabled = [&](bool viewing, bool changing) {
        for (const CommandId command : ViewingCommands)
            EXPECT_EQ(ActionOf(command).isEnabled(), viewing) << command;
        for (const CommandId command : ChangingCommands)
            EXPECT_EQ(ActionOf(command).isEnabled(), changing) << command;
    };
    expectEnabled(true, true);
    Run(commands::SelectTool);
    Context().showsPrintPreview = true;
    expectEnabled(true, false);
    PressMouse(PointOf({0, 0, 0}));
    EXPECT_FALSE(Context().IsDragging());

    ActiveDocument()->SetModified(false);
    Run(commands::Close);
    expectEnabled(false, false);
}

TEST_F(ViewCommands, EachOptionIsTickedWhileItHoldsAndShowsAtOnce)
{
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
    app->SetPageBool(app_setting::NotifyHiddenSymbols, false);
    CStemChunk& sung = AddNote({0, 0, 0});
    sung.GetVerticalEvent()->SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    sung.ChangeVoice(Edit(), 1);
    AddNote({0, 0, 1}).SetHidden(true);
    ShowScore();
    for (const Row& row : rows) {
        if (ActionOf(row.on).isChecked() || row.on != row.off)
            Run(row.off);
        const QImage without = Shown();
        EXPECT_FALSE(ActionOf(row.on).isChecked()) << row.on;
        Run(row.on);
        EXPECT_TRUE(ActionOf(row.on).isChecked()) << row.on;
        EXPECT_TRUE(Shown() != without) << row.on;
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
    EXPECT_EQ(Stem(0, 0, 0).GetVoice(), 2);
    Run(commands::Undo);
    EXPECT_EQ(Stem(0, 0, 0).GetVoice(), 0);
}

TEST_F(ViewCommands, AShortcutWithShiftWorksOnTheToolThatWasHeldBefore)
{
    for (const uint32_t tool : {editmode::Zoom, editmode::Insert}) {
        QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier);
        Run(commands::ZoomTool);
        QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
        EXPECT_EQ(Palette().GetModeWord() & editmode::Tools, tool);
    }
}

} // namespace vx
