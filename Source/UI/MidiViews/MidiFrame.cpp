/*
 * Builds a window of two stacked panes, and carries what changes in one over to the other. The
 * three calls for panes all go through Sync, which finds the other pane and applies a change to
 * it. They share one flag with creation and closing: while it is set, Sync does nothing, so the
 * answer of the changed pane does not come back.
 */
#include "UI/MidiViews/MidiFrame.h"

#include "Framework/Document/DocTemplate.h"
#include "UI/MidiViews/MidiControllersView.h"

#include <QScopedValueRollback>
#include <QSplitter>

namespace vx {

bool CMidiSplitter::CreatePanes(CWnd& frame, CreateContext context)
{
    if (!CreateStatic(&frame, 2, 1, 0, FirstPaneId) || !CreatePaneView(0, 0, &context))
        return false;
    // The context is a copy, so the caller's keeps the class of the upper view.
    context.viewClass = CMidiControllersView::ClassRecord();
    if (!CreatePaneView(1, 0, &context))
        return false;
    GetPane(0, 0)->ShowScrollBar(0, false); // that of the lower pane moves both
    GetSplitter()->setChildrenCollapsible(false);
    GetSplitter()->setSizes({6000, 4000}); // only their shares count
    return true;
}

bool CMidiFrame::CreateClientView(CreateContext* context)
{
    // A pane may report a change while it is being made, before there is another to pass it to.
    const QScopedValueRollback<bool> guard(syncing, true);
    if (!splitter.CreatePanes(*this, *context))
        return false;
    SetCurrentView(static_cast<CView*>(splitter.GetPane(0, 0)), false);
    return true;
}

// A piano roll is only ever a further window of its document, so there is nothing to explain about that.
void CMidiFrame::InitialUpdate(CDocument* document, bool makeVisible)
{
    CChildFrame::InitialUpdate(document, makeVisible);
}

void CMidiFrame::CloseSubWindow()
{
    // Stays set, since no pane is left to keep in step.
    syncing = true;
    splitter.DestroyAllPanes();
    CMidiBaseFrame::CloseSubWindow();
}

CMidiViewBase* CMidiFrame::GetOtherPane(const CMidiViewBase& view) const
{
    return DynamicDowncast<CMidiViewBase>(splitter.GetPane(splitter.GetPane(0, 0) == &view ? 1 : 0, 0));
}

template <class Change>
void CMidiFrame::Sync(const CMidiViewBase& view, Change change)
{
    // The flag is tested first, so the splitter is not asked for panes while it makes or destroys
    // them.
    CMidiViewBase* other = syncing ? nullptr : GetOtherPane(view);
    if (other == nullptr)
        return;
    const QScopedValueRollback<bool> guard(syncing, true);
    change(*other);
}

void CMidiFrame::SyncScrollToOtherPane(CMidiViewBase& view)
{
    Sync(view, [&](CMidiViewBase& other) {
        other.SetHeaderWidth(view.GetHeaderWidth());
        // The scale goes before the position, which is in pixels and means the same time only at
        // the same scale.
        other.SetHorizontalScale(view.GetScales().x);
        other.ScrollAcrossTo(view.GetDeviceScrollPosition().x);
        view.ScrollAcrossTo(other.GetDeviceScrollPosition().x); // in the middle of a resize it may not get as far
    });
}

void CMidiFrame::SyncModeToOtherPane(CMidiViewBase& view)
{
    Sync(view, [&](CMidiViewBase& other) { other.SetNotatedMode(view.IsNotatedMode()); });
}

void CMidiFrame::SyncAllToOtherPane(CMidiViewBase& view)
{
    Sync(view, [&](CMidiViewBase& other) {
        if (CMidiTrack* track = dynamic_cast<CMidiPerTrackView&>(view).GetTrack())
            dynamic_cast<CMidiPerTrackView&>(other).SetTrack(track);
        else
            other.SetPart(view.GetPart());
    });
    // These two stand outside the lambda above: within it the flag is still set, and Sync would
    // drop them.
    SyncModeToOtherPane(view);
    SyncScrollToOtherPane(view);
}

} // namespace vx
