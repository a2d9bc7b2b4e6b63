/*
 * Gives each drawing a window with a splitter, whose upper pane has the height 0 while the window
 * is not split.
 */
#include "Desktop/Drawings/DrawingFrame.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/View.h"
#include "Resources/Commands.h"

namespace vx {

void CDrawingFrame::RegisterCommands()
{
    RegisterCommandTable<CDrawingFrame>(
        CommandTarget::Frame,
        {{commands::SplitWindow, &CDrawingFrame::ToggleSplit,
          [](CDrawingFrame* frame, CCmdUI* ui) { ui->SetChecked(frame->splitter.GetFirstPaneHeight() > 0); }}});
}

bool CDrawingFrame::CreateClientView(CreateContext* context)
{
    if (!splitter.Create(this, {0, 0}, context, 0, CSplitterWnd::FirstPaneId))
        return false;
    // The lower pane is the one that stays when the upper one is collapsed, so its view becomes
    // the current one.
    SetCurrentView(static_cast<CView*>(splitter.GetPane(1, 0)), false);
    return true;
}

void CDrawingFrame::ToggleSplit()
{
    if (splitter.GetFirstPaneHeight() > 0)
        splitter.CollapseFirstPane();
    else
        splitter.SetSplitPosition(splitter.GetClientArea().Height() / 2);
}

} // namespace vx
