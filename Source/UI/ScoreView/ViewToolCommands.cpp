// The commands that choose a tool, one of its options, or a symbol of the palettes.

#include "App/Vexmora4App.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/DocumentSettings.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

constexpr TextId HiddenSymbolsHint = 132;
constexpr TextId DoNotShowHintAgain = 30;

PaletteManager& Palette() { return PaletteManager::Instance(); }

// Tools

ContextTest HasMode(uint32_t bits)
{
    return [=](ScoreContext&) { return Palette().HasMode(bits); };
}

ViewCommand ToolCommand(CommandId command, uint32_t tool)
{
    const auto choose = [=](ScoreContext&) {
        Palette().EndTemporaryNudge(); // its key may be part of the shortcut
        Palette().SetTool(tool);
    };
    return OptionCommand(command, choose, HasMode(tool));
}

ViewCommand TogglingToolCommand(CommandId command, uint32_t tool)
{
    return OptionCommand(
        command, [=](ScoreContext&) { Palette().ToggleTool(tool); }, HasMode(tool));
}

ViewCommand ModeCommand(CommandId command, uint32_t option)
{
    return OptionCommand(
        command, [=](ScoreContext&) { Palette().FlipModeBits(option); }, HasMode(option));
}

void PutEverythingAway(ScoreContext&)
{
    Palette().SetTool(editmode::Properties);
    Palette().ClearSelection(true);
}

/// From deleting the chosen kind of symbol to deleting any, and back.
void StepDeleteTool(ScoreContext&)
{
    if (!Palette().HasMode(editmode::Delete))
        return Palette().SetTool(editmode::Delete);
    if (Palette().GetCurrentTool() == 0)
        return Palette().RestoreLastTool();
    Palette().RecordRecent();
    Palette().ClearSelection(false);
}

void ToggleHiddenSymbols(ScoreContext&)
{
    Palette().FlipModeBits(editmode::Hidden);
    TheApp().UpdateAllDocuments();
    if (Palette().HasMode(editmode::Hidden) && TheApp().GetPageBool(app_setting::NotifyHiddenSymbols)) {
        bool never = false;
        CCheckedMessageBox::Run(CCheckedMessageBox::ProductTitle, HiddenSymbolsHint, DoNotShowHintAgain,
                                box::Information, never);
        TheApp().SetPageBool(app_setting::NotifyHiddenSymbols, !never);
    }
}

// Symbols

void ChooseSymbol(ScoreContext&, CommandId symbol)
{
    // The key of a rest is Shift and a digit, and so began as a nudge.
    Palette().EndTemporaryNudge();
    Palette().SelectCommand(symbol);
    Palette().SetTool(editmode::Insert);
    Palette().RecordRecent();
}

bool MayChoose(ScoreContext& editing, CommandId symbol)
{
    if (symbol == commands::PaletteLyric &&
        editing.GetScore().GetDocument().GetPageInt(setting::Lyrics) == setting::HideLyrics)
        return false;
    return Palette().IsEnabled(symbol) && !editing.IsPrintPreview();
}

ViewCommand SymbolCommand(CommandId command, CommandId symbol)
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { ChooseSymbol(editing, symbol); },
        [=](ScoreContext&) { return Palette().IsActive(symbol); },
        [=](ScoreContext& editing) { return MayChoose(editing, symbol); });
}

/// The first press chooses the symbol alone; further ones change between inserting and deleting it.
ViewCommand SymbolKeyCommand(CommandId command, CommandId symbol)
{
    return OptionCommand(command, [=](ScoreContext&) {
        const bool wasChosen = Palette().GetCurrentTool() == symbol;
        if (!wasChosen) {
            Palette().ClearSelection(true);
            Palette().SelectCommand(symbol);
        }
        Palette().SetTool(wasChosen && Palette().HasMode(editmode::Insert) ? editmode::Delete : editmode::Insert);
    });
}

void StepBeam(ScoreContext&)
{
    if (Palette().FindSelectedInRange(symbols::FlaggedNotes) == 0)
        return;
    const CommandId beam = Palette().FindSelectedInRange(symbols::Beams);
    Palette().SelectCommand(beam == 0 || beam == symbols::Beams.last ? symbols::Beams.first : beam + 1);
}

void ToggleCluster(ScoreContext&)
{
    if (Palette().IsActive(commands::PaletteCluster))
        Palette().SelectLastValueTool();
    else
        Palette().SelectCommand(commands::PaletteCluster);
}

} // namespace

void RegisterToolCommands()
{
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
            ModeCommand(commands::AutoBeaming, editmode::AutoBeaming),
            ModeCommand(commands::AutoSpacing, editmode::AutoSpacing),

            SymbolCommand(commands::ProgramChange, commands::PaletteProgramChange),
            SymbolKeyCommand(commands::KeyDot, commands::PaletteDot),
            SymbolKeyCommand(commands::KeyMultipleTie, commands::PaletteMultipleTie),
            OptionCommand(commands::KeyNextBeam, &StepBeam),
            OptionCommand(commands::KeyCluster, &ToggleCluster),
        });
    for (CommandId symbol = symbols::All.first; symbol <= symbols::All.last; ++symbol)
        RegisterCommandTable<CVexmora4View>(CommandTarget::View, {SymbolCommand(symbol, symbol)});
}

} // namespace vx
