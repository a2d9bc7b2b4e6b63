// The commands of the main window, and its questions at the start.

#include "App/MainFrame.h"
#include "App/Manuals.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Program/TaskDlg.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QScopedValueRollback>

namespace vx {

namespace {

constexpr TextId UserGuideCaption = 64217;
constexpr TextId UserGuideQuestion = 64218;
constexpr TextId DoNotShowAgain = 63051;

// The keys that work the transport from the keyboard, each with the command that it triggers. A
// further pair here is enough for a further key.
constexpr std::pair<Qt::Key, CommandId> TransportKeys[] = {
    {Qt::Key_Space, commands::PlayPause},
    {Qt::Key_Comma, commands::Rewind},
};

} // namespace

void CMainFrame::RegisterCommands()
{
    RegisterCommandTable<CMainFrame>(
        CommandTarget::MainWindow,
        {
            {commands::TabbedView, &CMainFrame::OnTabbedView,
             [](CMainFrame* frame, CCmdUI* ui) { ui->SetChecked(frame->area->IsTabbedView()); }},
            {commands::ScoreStructure, [](CMainFrame*) { CVexmora4Doc::EditScoreStructure(); }},
            {commands::TaskWindow, &CMainFrame::OnTaskWindow},
            {commands::OfferUserGuide, &CMainFrame::OfferUserGuide},
            {commands::FocusToolSearch, &CMainFrame::OnFocusToolSearch},
            {commands::MidiPanic, [](CMainFrame*) { GetMidiPlayback().Panic(); }},
        });
    // The commands for the sound devices and the jukebox have a table of their own, for the same
    // target.
    RegisterSoundCommands();
}

void CMainFrame::AddTransportKeys()
{
    for (const auto& [key, command] : TransportKeys) {
        // The action is looked up once, while the keys are being set up, and not at each press. If
        // there is none by then, the key does nothing.
        const auto press = [this, action = GetAcceleratorManager().FindAction(int(command))] {
            if (action == nullptr || !action->isEnabled())
                return;
            action->trigger();
            ribbon->ShowTab(ribbon_page::Playback);
        };
        // An application shortcut also works while another window of the program has the focus.
        CreateShortcut(key, this, press, Qt::ApplicationShortcut);
    }
}

void CMainFrame::OnTabbedView()
{
    area->SetTabbedView(!area->IsTabbedView());
    area->ApplyStoredArrangement();
}

void CMainFrame::OnTaskWindow() { CTaskDlg().RunModal(); }

void CMainFrame::OnFocusToolSearch()
{
    // The pointer is a QPointer, so it is null both when no status bar is shown and when the shown
    // one has been destroyed.
    if (!shownStatusBar)
        return;
    activateWindow(); // The mixer or a palette may have the keys.
    shownStatusBar->FocusSearch();
}

// Questions at the start

void CMainFrame::ShowStartPrompts()
{
    // Must be set before the first question, because CloseOpenPrompts may clear it while that
    // question is open.
    arePromptsWanted = true;
    // One manual at a start: the next question would stand in the same place, as if this one had not heard the answer.
    if (TheApp().GetBool(app_setting::OfferUserGuide))
        OfferUserGuide();
    else
        ShowQuickKeysPrompt();
    // Tested only after the question has been answered, so a document that was opened in the
    // meantime keeps the task window away.
    if (arePromptsWanted && GetActiveChild() == nullptr && TheApp().GetPageBool(app_setting::ShowTaskWindow))
        OnTaskWindow();
}

void CMainFrame::OfferUserGuide()
{
    // The file is looked for first, so nobody is asked about a manual that is not there.
    if (HasManual(Manual::UserGuide) &&
        AskUnlessSwitchedOff(app_setting::OfferUserGuide, StringTableText(UserGuideCaption),
                             StringTableText(UserGuideQuestion)))
        OpenManual(Manual::UserGuide);
}

void CMainFrame::ShowQuickKeysPrompt()
{
    if (HasManual(Manual::QuickKeysMap) &&
        AskUnlessSwitchedOff(app_setting::OfferQuickKeysMap, tr("Vexmora 64 Quick-keys Map"),
                             tr("Do you want to open keyboard shortcuts for Vexmora 64 (Quick-keys Map)?")))
        OpenManual(Manual::QuickKeysMap);
}

// Returns true only for Yes. A question that is switched off counts as not agreed to, and no box
// appears.
bool CMainFrame::AskUnlessSwitchedOff(uint32_t settingId, const CString& caption, const CString& question)
{
    if (!TheApp().GetBool(settingId))
        return false;
    CCheckedMessageBox prompt(this);
    // CloseOpenPrompts reaches the box through this pointer. Being declared after the box, the
    // rollback runs before the box is destroyed, so the pointer never outlives it.
    const QScopedValueRollback whileOpen(openPrompt, &prompt);
    const int pressed =
        prompt.ShowMessage(caption, question, StringTableText(DoNotShowAgain), box::YesNo | box::Question);
    // The tick counts whatever button was pressed: Yes with a tick still opens the manual this
    // time, and No with a tick ends the question for later starts.
    if (prompt.checked)
        TheApp().SetBool(settingId, false);
    return pressed == answer::Yes;
}

void CMainFrame::CloseOpenPrompts()
{
    // Cleared before the box is ended. ShowStartPrompts goes on as soon as the box returns, and it
    // must find the flag false or it would open the task window. Cancel is not Yes, so no manual
    // opens either.
    arePromptsWanted = false;
    if (openPrompt != nullptr)
        openPrompt->EndWithResult(answer::Cancel);
    CloseTaskWindow();
}

} // namespace vx
