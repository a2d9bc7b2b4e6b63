/*
 * Builds the tool bars at the left of the main window and decides when the symbol selector and the
 * windows for custom numbers open. The constructor first brings the palette's state up to date,
 * since the bars and windows made after it show that state. Later calls read the PaletteManager
 * again and adjust the buttons and windows to it. Two members remember what was already shown, so
 * that a window the user has closed is not forced open again.
 */
#include "UI/Palettes/PaletteWindows.h"

#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Theme/Theme.h"

#include <QMainWindow>
#include <QToolBar>

#include <algorithm>
#include <cassert>
#include <utility>

namespace vx {

namespace {

constexpr CommandId AfterTheNotes[] = {
    commands::PaletteDot,     commands::PaletteSharp,       commands::PaletteFlat,      commands::PaletteNatural,
    commands::PaletteCluster, commands::PaletteMultipleTie, commands::PaletteBeamRight, commands::PaletteAcciaccatura,
    commands::PaletteTriplet, commands::SymbolSelection};

// Becomes null by itself when the object is destroyed along with the main window, its parent.
QPointer<PaletteWindows> thePaletteWindows;

QToolBar& AddPaletteBar(QMainWindow& mainWindow, const char* name)
{
    auto* bar = new QToolBar(&mainWindow);
    // QMainWindow tells its bars apart by this name when it saves and restores their state.
    bar->setObjectName(QLatin1String(name));
    bar->setMovable(false);
    bar->setFloatable(false);
    bar->setAllowedAreas(Qt::LeftToolBarArea);
    bar->toggleViewAction()->setVisible(false); // the window's context menu does not offer to hide it
    bar->setStyleSheet(GetCurrentTheme().MakeToolBarStyleSheet());
    mainWindow.addToolBar(Qt::LeftToolBarArea, bar);
    return *bar;
}

// Both ends belong to the range, and the command numbers between them must be consecutive.
std::vector<int> MembersOf(CommandRange range)
{
    std::vector<int> members;
    for (CommandId command = range.first; command <= range.last; ++command)
        members.push_back(int(command));
    return members;
}

} // namespace

PaletteWindows& PaletteWindows::Instance()
{
    assert(thePaletteWindows);
    return *thePaletteWindows;
}

PaletteWindows::PaletteWindows(QMainWindow& mainWindow) : QObject(&mainWindow)
{
    thePaletteWindows = this;
    PaletteManager& palette = PaletteManager::Instance();
    palette.PersistRecent(false);
    // The empty mask clears nothing, so this only adds the bit and leaves the tool as it is.
    palette.SetModeBits(0, editmode::AutoSpacing); // as for a new score: who goes on with an old one expects the same
    palette.RestoreAutoBeaming();
    CreateToolBars(mainWindow);
    // Needs the list read by PersistRecent above. It is forced because the new buttons have no
    // command yet, and a locked bar would stay blank.
    RefreshRecentBar(true);
    selector.CreateForm();
    customDialogs = {std::make_unique<CPalCustomRestDlg>(palette.customValues),
                     std::make_unique<CPalCustomTimeSignatureDlg>(palette.customValues),
                     std::make_unique<CPalCustomRhytmicGroupDlg>(palette.customValues)};
    for (const auto& dialog : customDialogs)
        dialog->CreateForm();
}

// The bars

void PaletteWindows::CreateToolBars(QMainWindow& mainWindow)
{
    QToolBar& rests = AddPaletteBar(mainWindow, "restsBar");
    for (const int command : MembersOf({commands::PaletteRestBreve, commands::PaletteMultiMeasureRest}))
        AddButton(rests, command);
    AddButton(rests, commands::SymbolSelection);

    QToolBar& recent = AddPaletteBar(mainWindow, "recentBar");
    auto* space = new QWidget;
    space->setFixedHeight(CVXToolBtn::StandardSize.height() / 2);
    recent.addWidget(space);
    AddButton(recent, commands::LastUsedSymbols);
    while (recentButtons.size() < RecentSymbolList::Capacity)
        recentButtons.push_back(&AddButton(recent, CVXToolBtn::NoCommand));

    // The rests and the recent symbols share one column; the break puts the notes in a second.
    mainWindow.addToolBarBreak(Qt::LeftToolBarArea);
    QToolBar& notes = AddPaletteBar(mainWindow, "notesBar");
    for (const int command : MembersOf(symbols::Notes))
        AddButton(notes, command);
    for (const CommandId command : AfterTheNotes) {
        CVXToolBtn& button = AddButton(notes, int(command));
        // A button whose command belongs to the beams or the graces offers that whole family in
        // its drop-down.
        for (const CommandRange& group : {symbols::Beams, symbols::Graces})
            if (group.Contains(command))
                button.SetDropDownCommands(MembersOf(group));
    }
}

CVXToolBtn& PaletteWindows::AddButton(QToolBar& bar, int command)
{
    auto* button = new CVXToolBtn(CVXToolBtn::StandardSize, command, &bar);
    button->setFocusPolicy(Qt::NoFocus);
    bar.addWidget(button);
    // The buttons for recent symbols are connected too, although they get their commands only
    // later.
    if (command != int(commands::SymbolSelection) && command != int(commands::LastUsedSymbols))
        connect(button, &QToolButton::clicked, this, &PaletteWindows::AutoOpenSymbolSelector);
    return *button;
}

void PaletteWindows::RefreshRecentBar(bool force)
{
    if (!force && !ProgramSettings().GetBool(app_setting::CycleLastUsedSymbols))
        return;
    // Each symbol appears once, where it is first met: a dotted quarter followed by a plain
    // quarter gives the quarter and the dot. One entry can supply up to four commands, so there
    // may be more than there are buttons.
    std::vector<CommandId> shown;
    for (const PaletteSnapshot& entry : PaletteManager::Instance().GetRecentSymbols().GetEntries())
        for (const CommandId command : {entry.command, entry.beamCommand, entry.dotCommand, entry.graceCommand})
            if (command != 0 && std::find(shown.begin(), shown.end(), command) == shown.end())
                shown.push_back(command);
    // Surplus commands are dropped, and surplus buttons keep what they had.
    for (size_t place = 0; place < std::min(shown.size(), recentButtons.size()); ++place)
        if (recentButtons[place]->GetCommand() != int(shown[place]))
            recentButtons[place]->SetCommand(int(shown[place]));
}

// The windows

void PaletteWindows::AutoOpenSymbolSelector()
{
    // The setting is tested first, so the single opening is not used up while the user has it
    // switched off.
    if (!ProgramSettings().GetPageBool(app_setting::NoAutomaticSymbolSelector) &&
        !std::exchange(hasOpenedSelector, true))
        selector.Show(true);
}

void PaletteWindows::ShowCustomDialogs()
{
    const CommandId symbol = PaletteManager::Instance().GetCurrentTool();
    // Stores the symbol and compares it with the previous one in a single step, so a second call
    // with the same symbol only refreshes the values.
    const bool isNewSymbol = std::exchange(shownSymbol, symbol) != symbol;
    for (const auto& dialog : customDialogs) {
        dialog->ShowValues();
        if (isNewSymbol) // one that the user has closed stays closed
            dialog->Show(dialog->GetSymbol() == symbol);
    }
}

// With 0 stored, the same symbol counts as new in the next ShowCustomDialogs. Another symbol's
// record is left alone.
void PaletteWindows::ForgetCustomDialogOf(CommandId symbol)
{
    if (shownSymbol == symbol)
        shownSymbol = 0;
}

} // namespace vx
