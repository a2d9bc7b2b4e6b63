#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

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
                               });
}

void CVexmora4View::OnDocumentPreferences()
{
    if (!GetScoreDocument().ShowPreferences())
        return;
    for (const auto& part : GetScore().GetParts())
        part->GetSystemManager().RenumberBars();
    GetScore().RelayoutParts();
    GetDocument()->NotifyAllViews(nullptr);
}

} // namespace vx
