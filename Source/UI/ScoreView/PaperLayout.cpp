#include "UI/ScoreView/PaperLayout.h"

#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"

namespace vx {

PaperLayout::PaperLayout(CScore& score)
    : score(score), viewMode(score.GetViewMode()), showedHidden(score.ShowsHiddenElements())
{
    const bool centres = ProgramSettings().GetPageBool(app_setting::CenterMusicOnPage);
    for (const auto& part : score.GetParts()) {
        if (centres && part->pageSetup.mode == DocumentPageSetup::FromRecognition) {
            ownSetups.emplace_back(part.get(), part->pageSetup);
            CDialogDocumentPageSetup::ConvertToCenterOnPage(part->pageSetup);
        }
    }
    score.ShowHiddenElements(false);
    score.SetViewMode(CScore::VerticalView);
}

PaperLayout::~PaperLayout()
{
    for (const auto& [part, setup] : ownSetups)
        part->pageSetup = setup;
    score.ShowHiddenElements(showedHidden);
    score.SetViewMode(viewMode);
}

} // namespace vx
