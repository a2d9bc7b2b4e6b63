// The commands that choose a tool, or one of its options.

#include "App/Vexmora4App.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/ProgramSettings.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

constexpr TextId HiddenSymbolsHint = 132;
constexpr TextId DoNotAskAgain = 30;

// Gives back a test, not an answer: the bits are copied into it and the palette is asked at each
// run, so a button follows changes made by other commands.
ContextTest HasMode(uint32_t bits)
{
    return [=](ScoreContext&) { return Palette().HasMode(bits); };
}

// Pressing the button of the held tool sets the same tool again; use TogglingToolCommand where a
// second press should be passed on as a toggle.
ViewCommand ToolCommand(CommandId command, uint32_t tool)
{
    return OptionCommand(
        command, [=](ScoreContext&) { Palette().SetTool(tool); }, HasMode(tool));
}

ViewCommand TogglingToolCommand(CommandId command, uint32_t tool)
{
    return OptionCommand(
        command, [=](ScoreContext&) { Palette().ToggleTool(tool); }, HasMode(tool));
}

// For options that stand beside the tool: the bits are flipped without a call to SetTool.
ViewCommand ModeCommand(CommandId command, uint32_t option)
{
    return OptionCommand(
        command, [=](ScoreContext&) { Palette().FlipModeBits(option); }, HasMode(option));
}

/// The tool first, and when none is held what is selected.
void PutEverythingAway(ScoreContext& context)
{
    // Has to come before SetTool, which would make the first condition true for any tool. With a
    // symbol held for inserting, the first press puts the symbol away and leaves the score's
    // selection; the second finds Properties without a symbol and clears that too.
    if (Palette().HasMode(editmode::Properties) && Palette().GetCurrentTool() == 0)
        context.ClearSelection(true);
    Palette().SetTool(editmode::Properties);
    Palette().ClearSelection(true);
}

/// From deleting the chosen kind of symbol to deleting any, and back.
void StepDeleteTool(ScoreContext&)
{
    // Three steps in turn: another tool becomes Delete, Delete with a symbol loses the symbol, and
    // Delete without one goes back through RestoreLastTool.
    if (!Palette().HasMode(editmode::Delete))
        return Palette().SetTool(editmode::Delete);
    if (Palette().GetCurrentTool() == 0)
        return Palette().RestoreLastTool();
    // Recorded first, since after ClearSelection there is no chosen symbol left to record.
    Palette().RecordRecent();
    Palette().ClearSelection(false);
}

void ToggleAutoBeaming(ScoreContext&)
{
    Palette().FlipModeBits(editmode::AutoBeaming);
    // Stores the state after the flip, so the two lines must keep their order. AutoSpacing, a
    // plain ModeCommand, has no such step.
    TheApp().SetBool(app_setting::BeamsAutomatically, Palette().HasMode(editmode::AutoBeaming));
}

void ToggleHiddenSymbols(ScoreContext&)
{
    Palette().FlipModeBits(editmode::Hidden);
    TheApp().UpdateAllDocuments();
    // The hint belongs to switching the option on; switching it off stays silent.
    if (Palette().HasMode(editmode::Hidden) && TheApp().GetPageBool(app_setting::NotifyHiddenSymbols)) {
        bool never = false;
        CCheckedMessageBox::Run(CCheckedMessageBox::ProductTitle, HiddenSymbolsHint, DoNotAskAgain, box::Information,
                                never);
        // The setting says whether to notify, the box whether to stop, hence the negation: a
        // ticked box stores false.
        TheApp().SetPageBool(app_setting::NotifyHiddenSymbols, !never);
    }
}

} // namespace

void RegisterToolCommands()
{
    // The Delete button and the Delete key differ on purpose: DeleteTool just sets the tool, while
    // KeyDeleteTool goes through the steps of StepDeleteTool.
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            ToolCommand(commands::InsertTool, editmode::Insert),
            ToolCommand(commands::KeyInsertTool, editmode::Insert),
            ToolCommand(commands::DeleteTool, editmode::Delete),
            ToolCommand(commands::PropertiesTool, editmode::Properties),
            ToolCommand(commands::HandTool, editmode::Hand),
            TogglingToolCommand(commands::NudgeTool, editmode::Shapes),
            TogglingToolCommand(commands::SelectTool, editmode::Select),
            TogglingToolCommand(commands::ZoomTool, editmode::Zoom),
            OptionCommand(commands::KeyDeleteTool, &StepDeleteTool),
            OptionCommand(commands::ChoosePropertiesTool, &PutEverythingAway),

            OptionCommand(commands::HiddenSymbols, &ToggleHiddenSymbols, HasMode(editmode::Hidden)),
            OptionCommand(commands::AutoBeaming, &ToggleAutoBeaming, HasMode(editmode::AutoBeaming)),
            ModeCommand(commands::AutoSpacing, editmode::AutoSpacing),
        });
}

} // namespace vx
