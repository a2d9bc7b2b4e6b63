/*
 * Gives a score its paper form in the constructor and takes that back in the destructor. A part
 * whose page setup comes from recognition gets a centred one, unless WouldCutOffMusic finds a page
 * where something would come too near the edge. The setups that were replaced wait in ownSetups,
 * by plain pointers to their parts, so no part may be deleted meanwhile.
 */
#include "UI/ScoreView/PaperLayout.h"

#include "Score/Edits/PageTexts.h"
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

/// Titles stand above the music, in its margin.
int32_t FindRoomAboveHead(const ScorePage& page)
{
    // Starting from the margin, a page without a head yields the margin itself.
    int32_t room = page.GetFormat().topMargin;
    for (const PlacedText& placed : FindHead(page))
        room = std::min(room, placed.box.top);
    return room;
}

/// The name of the poet may stand beside those of the staves, before an indented line.
int32_t FindRoomBeforeHead(const ScorePage& page)
{
    int32_t room = page.GetFormat().leftMargin;
    for (const PlacedText& placed : FindHead(page))
        room = std::min(room, placed.box.left);
    return room;
}

// A single page that fails is enough, because the setup holds for the whole part.
bool WouldCutOffMusic(const CPart& part, const DocumentPageSetup& centred)
{
    for (const auto& page : part.GetPages()) {
        const PageFormat& own = page->GetFormat();
        const PageFormat other = centred.GetPageFormat(page->GetIndex());
        const int32_t above = FindRoomAboveHead(*page), before = FindRoomBeforeHead(*page);
        // Room may shrink to LeastMargin, or stay as small as it was. With a title at 3000, a top
        // margin cut from 5000 to 4500 leaves 2500, which passes; cut to 4000 it leaves 2000,
        // which fails.
        if (NarrowestMargin(other) < std::min(LeastMargin, NarrowestMargin(own)) ||
            above + other.topMargin - own.topMargin < std::min(LeastMargin, above) ||
            before + other.leftMargin - own.leftMargin < std::min(LeastMargin, before))
            return true;
    }
    return false;
}

} // namespace

PaperLayout::PaperLayout(CScore& score)
    : score(score), viewMode(score.GetViewMode()), showedHidden(score.ShowsHiddenElements())
{
    score.ShowHiddenElements(false);
    score.SetViewMode(CScore::VerticalView);
    const bool centres = ProgramSettings().GetPageBool(app_setting::CenterMusicOnPage);
    for (const auto& part : score.GetParts()) {
        if (!centres || part->pageSetup.mode != DocumentPageSetup::FromRecognition)
            continue;
        DocumentPageSetup centred = part->pageSetup;
        CDialogDocumentPageSetup::ConvertToCenterOnPage(centred);
        // The exchange puts the centred setup into the part and the former one into the list.
        if (!WouldCutOffMusic(*part, centred))
            ownSetups.emplace_back(part.get(), std::exchange(part->pageSetup, centred));
    }
    if (!ownSetups.empty())
        score.RelayoutParts();
}

PaperLayout::~PaperLayout()
{
    for (const auto& [part, setup] : ownSetups)
        part->pageSetup = setup;
    score.ShowHiddenElements(showedHidden);
    score.SetViewMode(viewMode);
}

} // namespace vx
