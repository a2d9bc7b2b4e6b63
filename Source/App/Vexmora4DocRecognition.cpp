// A new score from pages that are recognised.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Windows/WndPointer.h"
#include "Recognition/job/RecogManager.h"
#include "Resources/Commands.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Recognition/RecognitionDlg.h"
#include "UI/Dialogs/Recognition/SummaryAfterRecogDlg.h"
#include "UI/ScoreView/ViewCommands.h"

#include <QThread>

#include <optional>

namespace vx {

namespace {

CDocTemplate* ImageEditorTemplate() { return TheApp().GetTemplateByMask(window_kind::Image); }

/// Nothing when the user does not want to begin.
std::optional<CRecogList> BuildRecogList()
{
    CRecognitionDlg dialog;
    dialog.startImage = std::exchange(TheApp().recognitionStartImage, {});
    dialog.hasImageEditor = ImageEditorTemplate() != nullptr;
    if (dialog.RunModal() == answer::Ok)
        return dialog.resultList;
    if (!dialog.imageToEdit.IsEmpty())
        PostTask([path = dialog.imageToEdit] { TheApp().OpenWithTemplate(ImageEditorTemplate(), path); });
    return std::nullopt;
}

CString ProposedPath(const CRecogList& list)
{
    CString folder = TheApp().GetString(app_setting::ScoreFolder);
    folder.TrimEndChar('/');
    return folder + "/" + FileNameForTitle(list.parts.front().name) + ".enf";
}

void OpenPagesInImageEditor(const CScore& score)
{
    std::vector<CString> paths;
    for (const auto& part : score.GetParts())
        for (const PageImage& image : part->pageImages)
            if (std::count(paths.begin(), paths.end(), image.path) == 0)
                paths.push_back(image.path);
    for (const CString& path : paths)
        TheApp().OpenWithTemplate(ImageEditorTemplate(), path);
}

/// Waits for it, unlike a command that is posted. One that is grey does nothing.
void RunCommandNow(CommandId command)
{
    GetAcceleratorManager().UpdateCommandStates();
    if (QAction* action = GetAcceleratorManager().FindAction(int(command)))
        action->trigger();
}

void ShowRecognitionSummary(CVexmora4View& view, const RecogSummary& summary)
{
    // The pages that were read may have come to the front, but all that follows is about the score.
    view.FindParentFrame()->ShowAndActivate(show::AsAppropriate);
    IPropertiesOwner& settings = TheApp();
    if (settings.GetPageBool(app_setting::ShowRecognitionSummary)) {
        std::vector<CSummaryAfterRecogDlg::Remedy> remedies = {CSummaryAfterRecogDlg::OpenSuperSystem};
        if (ImageEditorTemplate() != nullptr)
            remedies.push_back(CSummaryAfterRecogDlg::OpenImageEditor);
        CSummaryAfterRecogDlg report(summary, remedies);
        const int chosen = report.RunModal();
        if (report.hideReports)
            settings.SetPageBool(app_setting::ShowRecognitionSummary, false);
        if (chosen == CSummaryAfterRecogDlg::OpenImageEditor)
            return OpenPagesInImageEditor(view.GetScore()); // the score is no longer the active window
        if (chosen == CSummaryAfterRecogDlg::OpenSuperSystem && view.GetContext() != nullptr) {
            ShowSystemManager(*view.GetContext(), true);
            view.NotifyAllViews();
        }
    }
    if (settings.GetPageBool(app_setting::UnifyAfterRecognition))
        RunCommandNow(commands::UnifySignatures);
    if (settings.GetPageBool(app_setting::SaveAfterRecognition))
        RunCommandNow(commands::SaveAs);
}

} // namespace

bool CVexmora4Doc::RecognizeIntoDocument()
{
    const std::optional<CRecogList> list = BuildRecogList();
    if (!list)
        return false;
    CRecogManager job(GetScore(), *list);
    CMultithreadProgressDlg progress(QThread::idealThreadCount(), list->CountItems(),
                                     [&](CMultithreadProgressDlg& dialog) { return job.Run(dialog); });
    if (!progress.Run())
        return false;
    MakeRoomForUnprinted(*this);
    CentreTitles(*this);

    BecomeScoreDocument();
    SetPathName(ProposedPath(*list), false);
    saveAsPending = true;
    SetModified(true); // so that it is not lost when the user puts off saving it
    // Its window is shown when this has returned.
    PostTask([view = WndPointer(FindMainScoreView()), summary = job.Summarize()] {
        if (view)
            ShowRecognitionSummary(static_cast<CVexmora4View&>(*view.Get()), summary);
    });
    return true;
}

} // namespace vx
