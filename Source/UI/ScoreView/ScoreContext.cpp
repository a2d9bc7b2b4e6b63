#include "UI/ScoreView/ScoreContext.h"

#include "Score/Layout/ScorePage.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <utility>

namespace vx {

ScoreContext::ScoreContext(CScore& score) : score(score), drawContext(score.textStyles)
{
    drawContext.SetDocument(&score.GetDocument());
}

// Keeping in step with the layout

void ScoreContext::SetZoom(double factor)
{
    if (factor == drawContext.GetScale())
        return;
    drawContext.SetScale(factor);
    seenLayoutCounter = 0;
}

bool ScoreContext::KeepInStep()
{
    score.UpdateLayout();
    if (seenLayoutCounter != score.GetLayoutCounter())
        Resync();
    return !score.GetPages().empty();
}

void ScoreContext::Resync()
{
    SetPageIndex(pageIndex);
    drawContext.ResetPageLayout(PageFlowMode(score.GetViewMode()));
    score.RegisterPages(drawContext);
    drawContext.ReleaseFonts(); // the document's settings may name others
    ReleasePageImages();
    seenLayoutCounter = score.GetLayoutCounter();
}

// Pages

bool ScoreContext::SetPageIndex(int index)
{
    const int kept = std::max(std::min(index, int(score.GetPages().size()) - 1), 0);
    return std::exchange(pageIndex, kept) != kept;
}

bool ScoreContext::IsLastPage() const { return pageIndex + 1 == int(score.GetPages().size()); }

ScorePage& ScoreContext::GetCurrentPage() const { return *score.GetPages()[pageIndex]; }

int ScoreContext::CountPagesOfCurrentPart() const
{
    const CPart* part = &GetCurrentPage().GetPart();
    return int(std::count_if(score.GetPages().begin(), score.GetPages().end(),
                             [=](const ScorePage* page) { return &page->GetPart() == part; }));
}

int ScoreContext::FindPageToStayOn(const CRect& window) const
{
    const auto shownOf = [&](int index) {
        const QRect shown = drawContext.GetPageRect(index).ToQRect() & window.ToQRect();
        return int64_t(shown.width()) * shown.height();
    };
    int most = pageIndex;
    for (int index = 0; index < drawContext.GetPageCount(); ++index)
        if (shownOf(index) > shownOf(most))
            most = index;
    return 2 * shownOf(pageIndex) >= shownOf(most) ? pageIndex : most;
}

CSize ScoreContext::GetPageSize() const { return GetCurrentPage().GetSize(); }

CPoint ScoreContext::GetPageOrigin() const { return drawContext.GetPageOrigin(pageIndex); }

CSize ScoreContext::GetLayoutExtent() const
{
    const CSize canvas = drawContext.GetCanvasExtents();
    return {drawContext.ToDevice(canvas.cx), drawContext.ToDevice(canvas.cy)};
}

} // namespace vx
