/*
 * Builds the command definitions for score windows, each with a function that runs the command and
 * one that updates its button. Running it goes from the pane that received it to the one with the
 * score, ends a drag, ends or suspends typing where the command requires it, does the action and
 * then calls a method that shows the result. EditCommand and OptionCommand choose that method, and
 * EditCommand adds a test for the print preview.
 */
#include "UI/ScoreView/ViewCommands.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/CmdUI.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Ribbon/BlueTabBar.h"
#include "UI/Ribbon/RibbonPages.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

namespace {

bool WorksWhileTyping(CommandId command)
{
    using namespace commands;
    return command == Copy || command == Cut || command == Paste || command == PasteReplace || command == Delete ||
           command == SelectAll;
}

/// Whoever only puts the score on paper or into another file means to type on.
bool InterruptsTyping(CommandId command)
{
    using namespace commands;
    return command == SaveAsPdf || command == SaveAsMp3 || command == Print || command == PrintDirect;
}

ViewCommand MakeCommand(CommandId command, ContextAction action, void (CVexmora4View::*show)(), ContextTest isEnabled,
                        ContextTest isChecked)
{
    const auto run = [=](CVexmora4View* view) {
        CVexmora4View& pane = view->GetScorePane();
        ScoreContext* editing = pane.GetContext();
        if (editing == nullptr)
            return;
        // The action may destroy the pane, so it is asked again before the result is shown.
        const WndPointer alive(&pane);
        editing->EndDrag();
        pane.ClearMessage();
        Palette().EndTemporaryNudge(); // Shift was held for a shortcut
        ScoreTyping& typing = editing->GetTyping();
        if (typing.IsActive() && InterruptsTyping(command)) {
            typing.GoOnAfter([&] { action(*editing); });
        }
        else {
            if (!WorksWhileTyping(command))
                typing.End();
            action(*editing);
        }
        if (alive)
            (pane.*show)();
    };
    const auto update = [=](CVexmora4View* view, CCmdUI* ui) {
        ScoreContext* editing = view->GetScorePane().GetContext();
        // The context is tested first, because the tests take a reference. A command without a
        // test is enabled wherever there is a score.
        ui->SetEnabled(editing != nullptr && (!isEnabled || isEnabled(*editing)));
        if (isChecked)
            ui->SetChecked(editing != nullptr && isChecked(*editing));
    };
    return {int(command), run, update};
}

} // namespace

ViewCommand EditCommand(CommandId command, ContextAction action, ContextTest isEnabled, ContextTest isChecked)
{
    const auto mayRun = [=](ScoreContext& editing) {
        return !editing.IsPrintPreview() && (!isEnabled || isEnabled(editing));
    };
    return MakeCommand(command, std::move(action), &CVexmora4View::NotifyAllViews, mayRun, std::move(isChecked));
}

ViewCommand OptionCommand(CommandId command, ContextAction action, ContextTest isChecked, ContextTest isEnabled)
{
    // The tests change places here: MakeCommand takes the one for enabling first. Both have the
    // same type, so the compiler would not notice a mix-up.
    return MakeCommand(command, std::move(action), &CVexmora4View::ShowChosenTool, std::move(isEnabled),
                       std::move(isChecked));
}

void ShowNoteEditorTab() { TheApp().GetFrame()->GetBlueTabBar()->ShowTab(ribbon_page::NoteEditor); }

} // namespace vx
