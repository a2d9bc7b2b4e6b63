/*
 * Keeps a view's current page, part, line and staff valid while the score is laid out anew.
 * KeepInStep compares the score's layout counter with the one seen last, and on a difference
 * Resync registers the pages, looks the places up by their indices and drops what was drawn.
 * Pointers to the current place hold only until the next layout, so they are used after such a
 * check.
 */
#include "UI/ScoreView/ScoreContext.h"

#include "MIDI/Midi.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/Editing/SpannerTool.h"
#include "UI/ScoreView/HandleDrag.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>

namespace vx {

namespace {

/// Brings the index into the list first. Returns null for an empty list.
template <class List>
auto* ClampedEntry(const List& list, int& index)
{
    // With 3 entries an index of 7 becomes 2; for an empty list it becomes 0. The corrected index
    // is written back and kept.
    index = std::max(std::min(index, int(list.size()) - 1), 0);
    return list.empty() ? nullptr : &*list[index];
}

} // namespace

// The helpers receive this object while it is still being built. They are declared last, so the
// other members already exist by then.
ScoreContext::ScoreContext(CScore& score, CEditTransaction& transaction, CVexmora4View& view)
    : score(score), transaction(transaction), view(view), palette(PaletteManager::Instance()),
      drawContext(score.textStyles), noteCursor(drawContext), typing(std::make_unique<ScoreTyping>(*this)),
      handleDrag(std::make_unique<HandleDrag>(*this)), curves(std::make_unique<ControllerCurves>(*this)),
      spannerTool(std::make_unique<SpannerTool>(*this))
{
    drawContext.SetDocument(&score.GetDocument());
}

// Defined here, where the types behind the unique pointers are complete.
ScoreContext::~ScoreContext() = default;

void ScoreContext::SetZoom(double factor)
{
    if (factor == drawContext.GetScale())
        return;
    drawContext.SetScale(factor);
    seenLayoutCounter = 0;
    ReleasePageImages();
}

bool ScoreContext::KeepInStep()
{
    // Comes first, because the comparison below needs the counter of the finished layout.
    score.UpdateLayout();
    if (score.ShowsHiddenElements() != IsHiddenMode()) {
        score.ShowHiddenElements(IsHiddenMode());
        // Stepped by hand, so that the comparison below sees the change, as does every other
        // context of this score.
        score.StepLayoutCounter();
    }
    if (seenLayoutCounter != score.GetLayoutCounter())
        Resync();
    return currentSystemLine != nullptr;
}

void ScoreContext::Resync()
{
    drawContext.ResetPageLayout(PageFlowMode(score.GetViewMode()));
    // Has to precede FindCurrentPlace, which uses the draw context for the staff rectangles of the
    // current page.
    score.RegisterPages(drawContext);
    drawContext.ReleaseFonts(); // the document's settings may name others
    seenLayoutCounter = score.GetLayoutCounter();
    FindCurrentPlace();
    hotItem = {};
    noteCursor.Hide();
    typing->PlaceEditor();
    DropPicture();
}

void ScoreContext::FindCurrentPlace()
{
    // Null passes down the chain: a page without lines still gives a page and a part, but no line
    // or staff.
    currentPage = ClampedEntry(score.GetPages(), pageIndex);
    currentPart = currentPage ? &currentPage->GetPart() : nullptr;
    currentSystemLine = currentPage ? ClampedEntry(currentPage->GetLines(), lineIndex) : nullptr;
    currentStaffLine = currentSystemLine ? ClampedEntry(currentSystemLine->GetStaffLines(), staffLineIndex) : nullptr;
    if (currentPage != nullptr)
        currentPage->UpdateStaffLineRects(drawContext);
}

void ScoreContext::RefreshIfChanged()
{
    if (seenLayoutCounter != score.GetLayoutCounter())
        KeepInStep(); // the part may have gone
    if (currentPart != nullptr)
        currentPart->Relayout();
    // The relayout may have replaced the pages, so the places are checked a second time.
    KeepInStep();
}

void ScoreContext::RelayoutPageLines()
{
    if (KeepInStep())
        currentPage->RelayoutLines();
    // Dropped explicitly, because no check of the counter follows the relayout here.
    DropPicture();
}

void ScoreContext::NotifyViews() { view.NotifyAllViews(); }

void ScoreContext::InvalidateViews()
{
    view.InvalidateView();
    if (CVexmora4View* partner = view.GetPartnerPane())
        partner->InvalidateView();
}

ViewPosition ScoreContext::PositionAt(CPoint pixel) const
{
    return {pixel, {drawContext.ToLayout(pixel.x), drawContext.ToLayout(pixel.y)}};
}

bool ScoreContext::IsHiddenMode() const { return palette.HasMode(editmode::Hidden); }

bool ScoreContext::IsPlaying() const { return score.GetDocument().GetMidi().IsPlaying(); }

} // namespace vx
