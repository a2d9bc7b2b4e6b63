// The commands that choose a symbol, and those of the palettes' windows.

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Score/DocumentSettings.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

// Print preview rules a command out here, since a preview is no place for editing tools or their
// windows.
bool IsNoPreview(ScoreContext& editing) { return !editing.IsPrintPreview(); }

// Symbols

bool MayChoose(ScoreContext& editing, CommandId symbol)
{
    // Lyrics depend on the document as well as on the palette: while its page setting hides them,
    // the lyric symbol stays disabled even if the palette would allow it.
    if (symbol == commands::PaletteLyric &&
        editing.GetScore().GetDocument().GetPageInt(setting::Lyrics) == setting::HideLyrics)
        return false;
    return Palette().IsEnabled(symbol) && !editing.IsPrintPreview();
}

// The command and the symbol are separate ids because a command may stand for a symbol with
// another number, as ProgramChange does for PaletteProgramChange. Both tests ask the palette when
// they run, so nothing about the choice is stored here.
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
        // Read before the selection changes, or a first press would look like a second one.
        // Presses in a row give Insert, then Delete, then Insert again; a press while another
        // symbol is held starts over with Insert.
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
    // A beam needs a note with a flag, so without one selected the key does nothing.
    if (Palette().FindSelectedInRange(symbols::FlaggedNotes) == 0)
        return;
    const CommandId beam = Palette().FindSelectedInRange(symbols::Beams);
    // Steps through the range and wraps round: no beam or the last one leads to the first, any
    // other to the next id. The ids of the beams must therefore be consecutive.
    Palette().SelectCommand(beam == 0 || beam == symbols::Beams.last ? symbols::Beams.first : beam + 1);
}

void ToggleCluster(ScoreContext&)
{
    // Taken before anything is selected, so that both decisions below rest on the mode in which
    // the key was pressed. An active cluster is dropped for the last value only in Insert or
    // Delete; under another tool it stays and just the tool changes.
    const bool usesSymbols = Palette().HasMode(editmode::Insert | editmode::Delete);
    if (!Palette().IsActive(commands::PaletteCluster))
        Palette().SelectCommand(commands::PaletteCluster);
    else if (usesSymbols)
        Palette().SelectLastValueTool();
    // Delete is kept, so a cluster can be chosen for deleting too.
    if (!usesSymbols)
        Palette().SetTool(editmode::Insert);
}

// The palettes' windows

CPaletteSelectorDlg& Selector() { return PaletteWindows::Instance().GetSelector(); }

/// The key of the page that is shown already puts the window away.
ViewCommand SelectorPageCommand(CommandId command)
{
    // The page is the distance from the first command, so SymbolsAccidentals gives 0 and the next
    // id 1. The ids must stay in the order of the selector's pages.
    const auto page = int(command - commands::SymbolsAccidentals);
    const auto turn = [=](ScoreContext&) {
        // Must be asked before the page is set, because afterwards the page would match every
        // time. With page 2 open, the key of page 2 hides the window, while that of page 3 turns
        // to page 3 and leaves it open.
        const bool wasShown = Selector().IsVisible() && Selector().GetCurrentPage() == page;
        Selector().SetCurrentPage(page);
        Selector().Show(!wasShown);
    };
    return OptionCommand(command, turn, {}, &IsNoPreview);
}

bool CyclesLastSymbols(ScoreContext&) { return ProgramSettings().GetBool(app_setting::CycleLastUsedSymbols); }

void ToggleLastSymbols(ScoreContext& editing)
{
    IPropertiesOwner& settings = ProgramSettings();
    if (settings.GetBool(app_setting::ExplainLastUsedSymbols)) {
        CCheckedMessageBox explanation;
        explanation.ShowMessage(
            QObject::tr("Show Last Used Symbols"),
            QObject::tr("When activated, this button will cycle the last selected symbols.\n"
                        "When it is deactivated, it will stop cycling and \"lock in\" the last used symbols."),
            QObject::tr("Don't show this message again."), box::Information);
        // Ticking the box stores false, which keeps the explanation from coming up again;
        // otherwise it returns at the next press.
        settings.SetBool(app_setting::ExplainLastUsedSymbols, !explanation.checked);
    }
    settings.SetBool(app_setting::CycleLastUsedSymbols, !CyclesLastSymbols(editing));
    PaletteWindows::Instance().RefreshRecentBar(false);
}

} // namespace

void ChooseSymbol(ScoreContext&, CommandId symbol)
{
    // A second click puts the symbol away, but not when it has been with another tool, such as Delete, meanwhile.
    if (Palette().HasMode(editmode::Insert) || !Palette().IsSelected(symbol))
        Palette().SelectCommand(symbol);
    // Comes after the test above, which needs the mode that the click found. A symbol selected
    // under Delete is thus kept, and just the tool changes to Insert.
    Palette().SetTool(editmode::Insert);
    Palette().RecordRecent();
    Palette().PersistRecent(true);
    PaletteWindows::Instance().RefreshRecentBar(false);
    PaletteWindows::Instance().ForgetCustomDialogOf(symbol);
    PaletteWindows::Instance().GetSelector().ShowPageOfCommand(symbol);
    ShowNoteEditorTab();
}

void RegisterPaletteCommands()
{
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            SymbolCommand(commands::ProgramChange, commands::PaletteProgramChange),
            SymbolKeyCommand(commands::KeyDot, commands::PaletteDot),
            SymbolKeyCommand(commands::KeyMultipleTie, commands::PaletteMultipleTie),
            OptionCommand(commands::KeyNextBeam, &StepBeam),
            OptionCommand(commands::KeyCluster, &ToggleCluster),
            OptionCommand(
                commands::SymbolSelection, [](ScoreContext&) { Selector().Show(!Selector().IsVisible()); },
                [](ScoreContext&) { return Selector().IsVisible(); }, &IsNoPreview),
            OptionCommand(commands::LastUsedSymbols, &ToggleLastSymbols, &CyclesLastSymbols, &IsNoPreview),
        });
    // Ids in this range serve as command and symbol alike, hence the same argument twice. Both
    // ends belong to the range.
    for (CommandId symbol = symbols::All.first; symbol <= symbols::All.last; ++symbol)
        RegisterCommandTable<CVexmora4View>(CommandTarget::View, {SymbolCommand(symbol, symbol)});
    for (CommandId page = commands::SymbolsAccidentals; page <= commands::SymbolsTuplets; ++page)
        RegisterCommandTable<CVexmora4View>(CommandTarget::View, {SelectorPageCommand(page)});
}

} // namespace vx
