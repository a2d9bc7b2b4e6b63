#include "UI/ScoreView/PaperLayout.h"

#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr int32_t LeastMargin = 2286; // a quarter of an inch, for the notes that stand out of the staves

int32_t NarrowestMargin(const PageFormat& page)
{
    return std::min({page.leftMargin, page.topMargin, page.rightMargin, page.bottomMargin});
}

bool WouldCutOffMusic(const DocumentPageSetup& own, const DocumentPageSetup& centred)
{
    for (int page = 0; page < int(own.pages.size()); ++page) {
        const int32_t needed = std::min(LeastMargin, NarrowestMargin(own.GetPageFormat(page)));
        if (NarrowestMargin(centred.GetPageFormat(page)) < needed)
            return true;
    }
    return false;
}

} // namespace

PaperLayout::PaperLayout(CScore& score)
    : score(score), viewMode(score.GetViewMode()), showedHidden(score.ShowsHiddenElements())
{
    const bool centres = ProgramSettings().GetPageBool(app_setting::CenterMusicOnPage);
    for (const auto& part : score.GetParts()) {
        if (!centres || part->pageSetup.mode != DocumentPageSetup::FromRecognition)
            continue;
        DocumentPageSetup centred = part->pageSetup;
        CDialogDocumentPageSetup::ConvertToCenterOnPage(centred);
        if (!WouldCutOffMusic(part->pageSetup, centred))
            ownSetups.emplace_back(part.get(), std::exchange(part->pageSetup, centred));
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
