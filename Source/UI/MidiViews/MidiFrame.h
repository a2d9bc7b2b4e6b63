#pragma once

#include "Framework/Windows/SplitterWnd.h"
#include "UI/MidiViews/MidiBaseFrame.h"

namespace vx {

class CMidiViewBase;

/// The view of the template above, and a controllers view below it.
class CMidiSplitter : public CSplitterWnd
{
    VX_CREATABLE_CLASS(CMidiSplitter, CSplitterWnd)

public:
    bool CreatePanes(CWnd& frame, CreateContext context);
};

/// The window of a piano roll and its controllers view. It keeps the two on the same track, time and scale.
class CMidiFrame : public CMidiBaseFrame
{
    VX_CREATABLE_CLASS(CMidiFrame, CMidiBaseFrame)

public:
    CMidiViewBase* GetOtherPane(const CMidiViewBase& view) const; ///< Null while the panes are made or ended.

    // A pane calls these when it has changed. What the other one then says is not passed back.
    void SyncScrollToOtherPane(CMidiViewBase& view); ///< Also the header's width and the horizontal scale.
    void SyncModeToOtherPane(CMidiViewBase& view);
    void SyncAllToOtherPane(CMidiViewBase& view); ///< Part and track, and all the above.

    bool CreateClientView(CreateContext* context) override;
    void InitialUpdate(CDocument* document, bool makeVisible) override;
    void CloseSubWindow() override;

private:
    template <class Change>
    void Sync(const CMidiViewBase& view, Change change);

    bool syncing = false;
    CMidiSplitter splitter;
};

} // namespace vx
