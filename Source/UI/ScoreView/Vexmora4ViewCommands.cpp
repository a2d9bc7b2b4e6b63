#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/DialogUndoRedo.h"
#include "UI/Dialogs/Document/NewEmfDlg.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QCursor>
#include <QWidget>

#include <algorithm>

namespace vx {

namespace {

using View = CVexmora4View;

CommandDefinition<View> PageCommand(CommandId command, int step)
{
    return {int(command), [=](View* view) { view->GoToPage(view->GetContext()->GetPageIndex() + step); },
            [=](View* view, CCmdUI* ui) {
                const ScoreContext* pages = view->GetContext();
                ui->SetEnabled(pages != nullptr && (step < 0 ? pages->GetPageIndex() > 0 : !pages->IsLastPage()));
            }};
}

CommandDefinition<View> ViewModeCommand(CommandId command, CScore::ViewMode mode)
{
    return {int(command),
            [=](View* view) {
                const int page = view->GetContext()->GetPageIndex();
                view->GetScore().SetViewMode(mode);
                view->GetDocument()->NotifyAllViews(nullptr);
                view->GoToPage(page);
            },
            [=](View* view, CCmdUI* ui) {
                const bool showsScore = view->GetContext() != nullptr;
                ui->SetEnabled(showsScore);
                ui->SetChecked(showsScore && view->GetScore().GetViewMode() == mode);
            }};
}

CommandDefinition<View> SwitchCommand(CommandId command, uint32_t settingId)
{
    return {int(command),
            [=](View*) {
                TheApp().SetPageBool(settingId, !TheApp().GetPageBool(settingId));
                TheApp().UpdateAllDocuments();
            },
            [=](View*, CCmdUI* ui) { ui->SetChecked(TheApp().GetPageBool(settingId)); }};
}

void ChangeTextStyles(View* view)
{
    if (EditTextStyles(view->GetScore(), CETextStyleMgr::DefaultStyle, false) < 0)
        return;
    view->GetScore().RefreshPageLines();
    view->GetDocument()->NotifyAllViews(nullptr);
}

CommandDefinition<View> VoiceColourCommand(CommandId command)
{
    constexpr uint32_t ModeBits = 3;
    const uint32_t mode = command - commands::VoicesBlack;
    const auto stored = [] { return TheApp().GetDword(app_setting::VoiceColourMode); };
    return {int(command),
            [=](View*) {
                TheApp().SetDword(app_setting::VoiceColourMode, (stored() & ~ModeBits) | mode);
                TheApp().UpdateAllDocuments();
            },
            [=](View*, CCmdUI* ui) { ui->SetChecked((stored() & ModeBits) == mode); }};
}

/// Below the command's button, where a toolbar shows one.
int ChooseSteps(CommandId command, const CUndoHistory& history, bool ofRedo)
{
    QRect button(QCursor::pos(), QSize());
    for (const QWidget* widget : GetAcceleratorManager().FindAction(int(command))->associatedWidgets())
        if (widget->inherits("QToolButton") && widget->isVisible())
            button = QRect(widget->mapToGlobal({}), widget->size());
    return CDialogUndoRedo(history, ofRedo).ChooseStepsBelow(button);
}

CommandDefinition<View> HistoryCommand(CommandId command)
{
    const bool ofRedo = command == commands::Redo || command == commands::RedoList;
    const bool asks = command == commands::UndoList || command == commands::RedoList;
    return {int(command),
            [=](View* view) {
                CUndoHistory& history = view->GetScoreDocument().GetHistory();
                const int steps = asks ? ChooseSteps(command, history, ofRedo) : 1;
                for (int step = 0; step < steps; ++step)
                    ofRedo ? history.Redo() : history.Undo();
                if (steps > 0)
                    view->ShowEditedScore();
            },
            [=](View* view, CCmdUI* ui) {
                const CUndoHistory& history = view->GetScoreDocument().GetHistory();
                ui->SetEnabled(view->GetContext() != nullptr && (ofRedo ? history.CanRedo() : history.CanUndo()));
            }};
}

void NeedsScore(View* view, CCmdUI* ui) { ui->SetEnabled(view->GetContext() != nullptr); }

} // namespace

void CVexmora4View::RegisterCommands()
{
    RegisterCommandTable<View>(CommandTarget::View,
                               {
                                   PageCommand(commands::PreviousPage, -1),
                                   PageCommand(commands::NextPage, +1),
                                   ViewModeCommand(commands::ViewHorizontal, CScore::HorizontalView),
                                   ViewModeCommand(commands::ViewVertical, CScore::VerticalView),
                                   ViewModeCommand(commands::ViewFacing, CScore::FacingView),
                                   ViewModeCommand(commands::ViewLong, CScore::LongView),
                                   SwitchCommand(commands::ShowMargins, app_setting::ShowMargins),
                                   {commands::TextStyles, &ChangeTextStyles, &NeedsScore},
                                   VoiceColourCommand(commands::VoicesBlack),
                                   VoiceColourCommand(commands::ColorByVoice),
                                   VoiceColourCommand(commands::ColorByPart),
                                   {commands::DocumentPreferences, &View::OnDocumentPreferences, &NeedsScore},
                                   {commands::TextStyles, &View::OnTextStyles, &NeedsScore},
                                   {commands::PageSetup, &View::OnPageSetup, &NeedsScore},
                                   {commands::InsertPartBefore, [](View* view) { view->InsertPart(0); }, &NeedsScore},
                                   {commands::InsertPartAfter, [](View* view) { view->InsertPart(1); }, &NeedsScore},
                                   HistoryCommand(commands::Undo),
                                   HistoryCommand(commands::UndoList),
                                   HistoryCommand(commands::Redo),
                                   HistoryCommand(commands::RedoList),
                               });
}

void CVexmora4View::OnDocumentPreferences()
{
    if (!GetScoreDocument().ShowPreferences())
        return;
    for (const auto& part : GetScore().GetParts())
        part->GetSystemManager().RenumberBars();
    ShowEditedScore();
}

void CVexmora4View::ShowEditedScore()
{
    GetScore().RelayoutParts();
    GetDocument()->NotifyAllViews(nullptr);
}

void CVexmora4View::OnTextStyles()
{
    if (EditTextStyles(GetScore(), 0, false) >= 0)
        ShowEditedScore();
}

void CVexmora4View::OnPageSetup()
{
    CScore& score = GetScore();
    CPart& part = GetContext()->GetCurrentPage().GetPart();
    CDialogDocumentPageSetup dialog;
    dialog.pageSetup = part.pageSetup;
    dialog.partCount = int(score.GetParts().size());
    dialog.RunAndApply([&] {
        CEditTransaction& transaction = GetScoreDocument().GetTransaction();
        {
            const EditLevel step(transaction, undo::PageSettings);
            if (dialog.allParts)
                score.ApplyPageSetup(transaction, dialog.pageSetup, true);
            else
                part.SetPageSetupWithUndo(transaction, dialog.pageSetup, true);
            if (score.laidOutByRecognition)
                score.SetParamWithUndo(transaction, CScore::LaidOutByRecognition, false);
        }
        ShowEditedScore();
    });
}

void CVexmora4View::InsertPart(int offset)
{
    CScore& score = GetScore();
    const int index = score.IndexOfPart(GetContext()->GetCurrentPage().GetPart()) + offset;
    CNewEmfDlg dialog;
    if (dialog.RunModalForPart() != answer::Ok)
        return;
    const CPart* part = score.InsertPartFromStructureWithUndo(GetScoreDocument().GetTransaction(), index, dialog.params,
                                                              dialog.layout, dialog.pageSetup);
    ShowEditedScore();
    const auto& pages = score.GetPages();
    const auto first =
        std::find_if(pages.begin(), pages.end(), [&](const ScorePage* page) { return &page->GetPart() == part; });
    if (first != pages.end())
        GoToPage(int(first - pages.begin()));
}

} // namespace vx
