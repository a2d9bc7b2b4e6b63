#pragma once

#include "Framework/Document/MDIFrameWnd.h"

#include <QMainWindow>

namespace vx {

class CStatusBarMac;

/// The main window of the drawing program: a menu bar, the drawings, and the status bar of the active one.
class CDrawingMainFrame : public QMainWindow, public CMDIFrameWnd
{
    VX_CLASS(CDrawingMainFrame, CMDIFrameWnd)

public:
    CDrawingMainFrame();

    static void RegisterCommands();

    VXQtMdiArea* GetMdiArea() override { return area; }
    int OnCreate(CreateRecord& record) override;
    void OnClose() override;

private:
    void BuildMenus();
    void ShowStatusBar(CStatusBarMac* statusBar);
    void ToggleTabs();

    VXQtMdiArea* area;
    QPointer<CStatusBarMac> shownStatusBar;
};

} // namespace vx
