/*
 * Divides a score window between an image pane and a score pane, stacked or side by side.
 * CreatePanes comes first, since the other methods work on the Qt splitter and most of them on the
 * two pane pointers that it stores. A change of mode runs through SetSplitMode, which opens or
 * closes panes and leaves the turning to Arrange, where orientation, grid counts and pane ids
 * change together. ShowPanes and SetSplitPosition both end in SetImageShare, which counts in the
 * image's share whichever pane stands first.
 */
#include "UI/ScoreView/EMFSplitter.h"

#include "Framework/Windows/Splitters.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QSplitter>

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr CSize SmallestPane(10, 10);
constexpr float LargestImageShare = 0.95F;
constexpr int HorizontalBar = 0, VerticalBar = 1;

} // namespace

bool CEMFSplitter::CreatePanes(CWnd& frame, CreateContext* context)
{
    if (!Create(&frame, SmallestPane, context, 0, FirstPaneId))
        return false;
    imagePane = GetPane(0, 0);
    scorePane = GetPane(1, 0);
    GetImagePane()->BecomeImagePane();
    imagePane->ShowScrollBar(HorizontalBar, false);
    // When the window grows, a closed pane stays closed.
    GetSplitter()->setSizes({0, 1});
    return true;
}

CVexmora4View* CEMFSplitter::GetImagePane() const { return static_cast<CVexmora4View*>(imagePane.Get()); }

CVexmora4View* CEMFSplitter::GetScorePane() const { return static_cast<CVexmora4View*>(scorePane.Get()); }

void CEMFSplitter::SetSplitMode(SplitMode newMode)
{
    const SplitMode oldMode = std::exchange(splitMode, newMode);
    if (oldMode == newMode)
        return;
    // Only entering or leaving the overlay opens or closes a pane here. The overlay keeps the
    // orientation that it finds, so Arrange is not called for it.
    if (newMode == SplitMode::Overlay || oldMode == SplitMode::Overlay) {
        ShowPanes(newMode == SplitMode::Overlay ? Panes::ScoreOnly : Panes::Both);
        GetScorePane()->Invalidate();
    }
    if (newMode != SplitMode::Overlay)
        Arrange(newMode == SplitMode::Vertical);
}

bool CEMFSplitter::StandSideBySide() const { return GetSplitter()->orientation() == Qt::Horizontal; }

void CEMFSplitter::Arrange(bool sideBySide)
{
    if (StandSideBySide() == sideBySide)
        return;
    SetSplitterOrientation(*GetSplitter(), sideBySide ? Qt::Horizontal : Qt::Vertical);
    // Two rows by one column become one by two, so the far pane's id is PaneId(0, 1) side by side
    // and PaneId(1, 0) when stacked.
    std::swap(rowCount, columnCount);
    // The first pane makes room for the other's new id.
    (sideBySide ? imagePane : scorePane)->SetControlId(PaneId(rowCount - 1, columnCount - 1));
    (sideBySide ? scorePane : imagePane)->SetControlId(PaneId(0, 0));

    // No bar stands between the panes.
    imagePane->ShowScrollBar(HorizontalBar, sideBySide);
    scorePane->ShowScrollBar(VerticalBar, !sideBySide);
    if (sideBySide)
        ShowPanes(Panes::Both);
}

CEMFSplitter::Panes CEMFSplitter::GetVisiblePanes() const
{
    const auto isClosed = [this](const WndPointer& pane) {
        // A pane that the splitter doesn't hold has the index -1, for which value() gives 0, so it
        // counts as closed.
        return GetSplitter()->sizes().value(GetSplitter()->indexOf(pane->GetWidget())) == 0;
    };
    return isClosed(imagePane) ? Panes::ScoreOnly : isClosed(scorePane) ? Panes::ImageOnly : Panes::Both;
}

void CEMFSplitter::ShowPanes(Panes panes)
{
    SetImageShare(panes == Panes::Both ? 0.5F : panes == Panes::ImageOnly ? 1.0F : 0.0F);
}

QList<int> CEMFSplitter::GetPaneSizes() const { return GetSplitter()->sizes(); }

void CEMFSplitter::SetPaneSizes(const QList<int>& sizes) { GetSplitter()->setSizes(sizes); }

void CEMFSplitter::SetSplitPosition(int imageExtent)
{
    const CRect area = GetClientArea();
    const int extent = StandSideBySide() ? area.Width() : area.Height();
    // An image of 990 in a room of 1000 is cut from 0.99 to 0.95. Without any extent there is
    // nothing to divide by, and the panes stay as they are.
    if (extent > 0)
        SetImageShare(std::min(float(imageExtent) / float(extent), LargestImageShare));
}

void CEMFSplitter::SetImageShare(float share)
{
    // Side by side the score is the first pane, so an image share of 0.95 becomes a ratio of 0.05.
    SetSplitterRatio(*GetSplitter(), StandSideBySide() ? 1 - share : share);
}

} // namespace vx
