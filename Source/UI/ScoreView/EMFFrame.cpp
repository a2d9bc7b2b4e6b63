#include "UI/ScoreView/EMFFrame.h"

#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/Commands.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/ScoreView/PageImageCache.h"
#include "UI/ScoreView/StatusPanes.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QFile>

#include <algorithm>

namespace vx {

namespace {

using Panes = CEMFSplitter::Panes;
using SplitMode = CEMFSplitter::SplitMode;

constexpr std::pair<int, int> StatusPaneWidths[] = {
    {status_pane::Part, 70},      {status_pane::Page, 70}, {status_pane::Position, 100},
    {status_pane::PageName, 200}, {status_pane::Zoom, 35},
};

CommandDefinition<CEMFFrame> SplitCommand(CommandId command, SplitMode mode)
{
    return {int(command), [=](CEMFFrame* frame) { frame->GetSplitter().SetSplitMode(mode); },
            [=](CEMFFrame* frame, CCmdUI* ui) { ui->SetChecked(frame->GetSplitter().GetSplitMode() == mode); }};
}

CommandDefinition<CEMFFrame> OverlayCommand()
{
    CommandDefinition<CEMFFrame> command = SplitCommand(commands::Overlay, SplitMode::Overlay);
    command.update = [setChecked = command.update](CEMFFrame* frame, CCmdUI* ui) {
        setChecked(frame, ui);
        CVexmora4View& pane = *frame->GetSplitter().GetScorePane();
        ui->SetEnabled(pane.GetContext() != nullptr && HasPageImages(pane.GetScore()));
    };
    return command;
}

/// Asks whether scores shall go on opening with it.
void CloseOverlay(CEMFFrame* frame)
{
    constexpr TextId Caption = 22507, KeepOrSplit = 22504, DoNotShowAgain = 63051, Keep = 22505, Split = 22506;
    IPropertiesOwner& settings = ProgramSettings();
    if (settings.GetBool(app_setting::AskOverlayOrSplit)) {
        bool isLast = false;
        const int reply = CCheckedMessageBox::RunWithButtonIds(Caption, KeepOrSplit, DoNotShowAgain, {Keep, Split},
                                                               box::Question, isLast);
        settings.SetPageBool(app_setting::AlwaysUseOverlay, reply == answer::Yes);
        settings.SetBool(app_setting::AskOverlayOrSplit, !isLast);
    }
    frame->GetSplitter().SetSplitMode(SplitMode::Horizontal);
}

void UpdateCloseOverlay(CEMFFrame* frame, CCmdUI* ui)
{
    ui->SetEnabled(frame->GetSplitter().GetSplitMode() == SplitMode::Overlay);
}

CommandDefinition<CEMFFrame> PanesCommand(CommandId command, Panes panes)
{
    return {int(command), [=](CEMFFrame* frame) { frame->GetSplitter().ShowPanes(panes); },
            [=](CEMFFrame* frame, CCmdUI* ui) { ui->SetRadioState(frame->GetSplitter().GetVisiblePanes() == panes); }};
}

Panes GetPreferredPanes()
{
    switch (ProgramSettings().GetPageInt(app_setting::PanesShown)) {
    case app_setting::ImageOnly:
        return Panes::ImageOnly;
    case app_setting::ScoreOnly:
        return Panes::ScoreOnly;
    default:
        return Panes::Both;
    }
}

bool IsPageImageMissing(const PageImage& image)
{
    return !image.path.IsEmpty() && !QFile::exists(image.path.ToQString());
}

bool AreAllPageImagesThere(const CScore& score)
{
    return std::none_of(score.GetParts().begin(), score.GetParts().end(), [](const auto& part) {
        return std::any_of(part->pageImages.begin(), part->pageImages.end(), &IsPageImageMissing);
    });
}

} // namespace

void CEMFFrame::RegisterCommands()
{
    RegisterCommandTable<CEMFFrame>(CommandTarget::Frame,
                                    {
                                        SplitCommand(commands::SplitHorizontal, SplitMode::Horizontal),
                                        SplitCommand(commands::SplitVertical, SplitMode::Vertical),
                                        OverlayCommand(),
                                        {int(commands::CloseOverlay), &CloseOverlay, &UpdateCloseOverlay},
                                        PanesCommand(commands::ViewImageAndScore, Panes::Both),
                                        PanesCommand(commands::ViewImageOnly, Panes::ImageOnly),
                                        PanesCommand(commands::ViewScoreOnly, Panes::ScoreOnly),
                                    });
}

bool CEMFFrame::CreateClientView(CreateContext* context)
{
    for (const auto& [pane, width] : StatusPaneWidths)
        GetStatusBar()->SetPaneWidth(pane, width);
    if (!splitter.CreatePanes(*this, context))
        return false;
    SetCurrentView(splitter.GetScorePane(), false);
    return true;
}

void CEMFFrame::InitialUpdate(CDocument* document, bool makeVisible)
{
    CChildFrame::InitialUpdate(document, makeVisible);
    const CScore& score = splitter.GetScorePane()->GetScore();
    if (!HasPageImages(score) || !AreAllPageImagesThere(score))
        return;
    if (score.laidOutByRecognition && ProgramSettings().GetPageBool(app_setting::AlwaysUseOverlay))
        splitter.SetSplitMode(SplitMode::Overlay);
    else
        splitter.ShowPanes(GetPreferredPanes());
}

} // namespace vx
